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
// Where the template depends on the battle, Path is a function.
template <class T>
class BattlePanel {
  public:
    static T* Find() { return s_made.Panel.Get(); } // null: nobody has asked for it
    static T* Instance() {                          // null: there is no such template
        if (s_made.Panel) return s_made.Panel.Get();
        engine::Object* made = ObjectTools::AddUIGameObject(PathOf(), T::Layer);
        s_made.Root = made;
        s_made.Panel = made ? made->GetBelow<T>(engine::Which::All) : nullptr;
        return s_made.Panel.Get();
    }
    static void Show() { Show(true); }
    static void Hide() { Show(false); }
    static void Remove() {
        if (s_made.Root) s_made.Root->Destroy();
        s_made.Root = nullptr;
        s_made.Panel = nullptr;
    }

  private:
    static std::string PathOf() {
        if constexpr (requires { T::Path(); })
            return T::Path();
        else
            return T::Path;
    }
    static void Show(bool isShown) {
        T* panel = isShown ? Instance() : Find();
        if (panel && panel->Owner().IsActive() != isShown) panel->Owner().SetActive(isShown);
    }
    struct Made { // the next battle shows nothing of this one
        engine::Ref<engine::Object> Root;
        engine::Ref<T> Panel;
        ~Made() {
            if (Root) Root->Destroy();
        }
    };
    static inline Made& s_made = common::PerBattle<Made>();
};

} // namespace client
