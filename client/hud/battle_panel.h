#pragma once
#include "client/framework/object_tools.h"
#include "engine/scene/object.h"

namespace client {

// A panel that is made when it is first asked for, from T::Path under the layer T::Layer, and lives as long as the
// battle:
//     class UIBigMap : public engine::Component, public BattlePanel<UIBigMap> {
//         static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Battle/BigMap.prefab", *Layer = "UIGame45";
//     };
//     UIBigMap::Show();
template <class T>
class BattlePanel {
  public:
    static T* Find() { return s_instance.Get(); } // null: nobody has asked for it
    static T* Instance() {                        // null: there is no such template
        if (s_instance) return s_instance.Get();
        engine::Object* made = ObjectTools::AddUIGameObject(T::Path, T::Layer);
        s_instance = made ? made->GetBelow<T>(engine::Which::All) : nullptr;
        return s_instance.Get();
    }
    static void Show() { Show(true); }
    static void Hide() { Show(false); }
    static void Remove() {
        if (s_instance) s_instance->Owner().Destroy();
        s_instance = nullptr;
    }

  private:
    static void Show(bool isShown) {
        T* panel = isShown ? Instance() : Find();
        if (panel && panel->Owner().IsActive() != isShown) panel->Owner().SetActive(isShown);
    }
    static inline engine::Ref<T> s_instance;
};

} // namespace client
