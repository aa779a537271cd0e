#pragma once
#include "client/hud/ui_var_widgets.h"
#include "common/pools/object_pool.h"

// The panel over an NPC: its health, and a mark for elite ones. NPC views take a panel from the pool while the NPC is
// on the screen.
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class UIHealthView;

class NpcInfo : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/UI/Game/Info/NpcInfo.prefab";
    using Item = Ref<NpcInfo>;
    static common::ObjectPool<Item>& Pool();
    static Item Get();               // null: no UI is loaded
    static void Recycle(Item& info); // also clears the reference

    Ref<Object> node, elite, assistNode; // whole panel; elite mark; shown while aim assist targets the NPC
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
