#pragma once
#include <vector>

#include "client/hud/ui_var_widgets.h"
#include "common/pools/object_pool.h"
#include "engine/render/material.h"

// Health and armour bars over destructible objects. An object needs only this component beside its view:
//     "UIDamageableView": {"offset": [0, 1.6, 0]}
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

using engine::Object, engine::Ref;

class CameraVisibility;
class EntityViewBase;
struct UIProgressItem;

class UIDamageableInfo : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/DamageableInfo.prefab";
    using Item = Ref<UIDamageableInfo>;
    static common::ObjectPool<Item>& InfoPool();
    static Item GetInfo();
    static Item CreateInfo();
    static void DestroyInfo(Item info);
    static void RecycleInfo(Item& info); // also clears the reference

    Ref<Object> healthNode, armorNode;
    Ref<engine::Image> healthFillImage, armorFillImage;
    Ref<engine::Text> healthText, armorText;
    Ref<UIProgressItem> timeProgressItem;

    void InitInfo(EntityViewBase& view, bool showHealth, bool showShootText);
    void UpdateInfo(sim::Frame& frame, lockstep::EntityHandle entity);
    void UpdatePos(glm::vec3 position, glm::vec3 offset, float correctLeft, float correctUp);
    EntityViewBase* View() const; // the view whose entity the panel shows

    void OnAwake() override;
    void OnLateFrame() override;

  private:
    void Place();
    void UpdateHealth(sim::Frame& frame, lockstep::EntityHandle entity);

    Ref<EntityViewBase> m_view;
    bool _showHealth = true;
    int32_t _healthVal = -1, _healthTopVal = -1, _armorVal = -1, m_armorTopVal = -1;
    const char* m_colorName = "";
    std::shared_ptr<engine::Material> m_material;
    glm::vec3 m_position{0}, m_offset{0};
    float _correctLeft = 1, _correctUp = 1;
    EntityWidgets m_widgets;
};

} // namespace client
