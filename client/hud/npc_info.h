#pragma once
#include "client/hud/ui_var_widgets.h"
#include "common/pools/object_pool.h"

// The panel over a monster: health, and a mark for elite ones. Views take one while their monster is in the picture.
namespace sim {
class Frame;
}
namespace client {

class UIHealthView;

class NpcInfo : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/NpcInfo.prefab";
    using Item = Ref<NpcInfo>;
    static common::ObjectPool<Item>& Pool();
    static Item Get();               // none: there is no interface
    static void Recycle(Item& info); // forgets it, too

    // Of the template.
    Ref<Object> node, elite, assistNode; // all of it, the mark, and what shows while the player's aim is drawn to it
    Ref<UIHealthView> healthView;
    float eliteScale = 1.5f;

    void SetIsElite(bool isElite);
    void SetEntity(sim::Frame& frame, lockstep::EntityHandle entity);
    void ShowAssistNode(bool isShown);
    void OnAwake() override;

  private:
    EntityWidgets m_widgets;
    std::string m_healthSprite;
};

} // namespace client
