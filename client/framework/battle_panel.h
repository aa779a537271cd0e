#pragma once
#include "client/framework/object_tools.h"
#include "common/lifetimes.h"
#include "engine/scene/object.h"

namespace client {

// A panel that is instantiated when first shown, from the prefab T::Path under the layer T::Layer, and destroyed with
// the battle:
//     class UIInfoControl : public engine::Component, public BattlePanel<UIInfoControl> {
//         static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/InfoNode.prefab", *Layer = "UIGame45";
//     };
//     UIInfoControl::Show();
// Where the template depends on the battle, Path is a function.
template <class T>
class BattlePanel {
  public:
    static T* Find() { return s_made.Panel.Get(); } // null: not shown in this battle yet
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
    static void Make() {
        engine::Object* made = ObjectTools::AddUIGameObject(PathOf(), T::Layer); // null: no such prefab
        s_made.Root = made;
        s_made.Panel = made ? made->GetBelow<T>(engine::Which::All) : nullptr;
    }
    static void Show(bool isShown) {
        if (isShown && !Find()) Make();
        if (T* panel = Find(); panel && panel->Owner().IsActive() != isShown) panel->Owner().SetActive(isShown);
    }
    struct Made { // reset for each battle, which destroys the panel
        engine::Ref<engine::Object> Root;
        engine::Ref<T> Panel;
        ~Made() {
            if (Root) Root->Destroy();
        }
    };
    static inline Made& s_made = common::PerBattle<Made>();
};

} // namespace client
