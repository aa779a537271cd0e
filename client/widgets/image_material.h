#pragma once
#include "client/framework/res_manager.h"
#include "engine/render/material.h"
#include "engine/ui/image.h"

namespace client {

// A copy of a material for the Image on the same object as a component:
//     m_material.Copy(MaterialPath, *this);
//     m_material.Set("_AlphaClip", m_alphaClip);
//     m_material.Show();
class ImageMaterial {
  public:
    void Copy(const char* path, engine::Component& owner) { // replaces an earlier copy and its values
        m_owner = &owner;
        const auto* original = ResManager::Instance().LoadAssetSync<engine::Material>(path, &owner);
        m_copy = original ? std::make_shared<engine::Material>(*original) : nullptr;
    }
    template <class T>
    void Set(const char* name, const T& value) { // ignored if the material doesn't have the property
        const engine::PropertyId id = engine::Property(name);
        if (m_copy && m_copy->HasProperty(id)) m_copy->Values.Set(id, value);
    }
    void Show() {
        auto* image = m_copy ? m_owner->Owner().Get<engine::Image>() : nullptr;
        if (!image) return;
        Set("_UVRect", image->ActiveSprite().Uv);
        image->Material = m_copy;
    }
    const engine::MaterialPtr& Get() const { return m_copy; } // null: the material is missing
    void Release() {
        if (m_owner) ResManager::Instance().ReleaseAsset(m_owner);
    }

  private:
    engine::Component* m_owner = nullptr;
    engine::MaterialPtr m_copy;
};

} // namespace client
