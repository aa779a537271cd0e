#pragma once
#include "client/framework/object_tools.h"
#include "common/lasting.h"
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
    static T* Find() { return s_made.Panel.Get(); } // null: nobody has asked for it
    static T* Instance() {                          // null: there is no such template
        if (s_made.Panel) return s_made.Panel.Get();
        engine::Object* made = ObjectTools::AddUIGameObject(T::Path, T::Layer);
        s_made.Panel = made ? made->GetBelow<T>(engine::Which::All) : nullptr;
        return s_made.Panel.Get();
    }
    static void Show() { Show(true); }
    static void Hide() { Show(false); }
    static void Remove() {
        if (s_made.Panel) s_made.Panel->Owner().Destroy();
        s_made.Panel = nullptr;
    }

  private:
    static void Show(bool isShown) {
        T* panel = isShown ? Instance() : Find();
        if (panel && panel->Owner().IsActive() != isShown) panel->Owner().SetActive(isShown);
    }
    struct Made { // the next battle shows nothing of this one
        engine::Ref<T> Panel;
        ~Made() {
            if (Panel) Panel->Owner().Destroy();
        }
    };
    static inline Made& s_made = common::PerBattle<Made>();
};

} // namespace client
