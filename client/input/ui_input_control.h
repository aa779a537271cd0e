#pragma once
#include "client/bridge/sim_view_callbacks.h"
#include "client/framework/battle_panel.h"
#include "common/lifetimes.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"
#include "sim/model/input.h"

// The panel with all controls of the battle. It shows and hides them, counts the player's hits, and resends cached
// commands that came too early.
namespace engine {
struct Text;
}
namespace sim {
class Frame;
}
namespace client {

struct IndicatorExtraData {
    bool IsCancel = false, CanUse = false;
    lockstep::FixedVector3 Forward;
};
struct UIInputJoystickData { // state of the stick that the player aims with
    bool IsStart = false, IsCancel = false, CanUse = false;
    int MarkIndex = 0;
    lockstep::FixedVector3 Forward;
    sim::InputType Type = sim::InputType::Invalid;
    glm::vec2 Vector2{0};
    IndicatorExtraData ExtraData;
};

class UIInputControl : public SimViewCallbacks, public BattlePanel<UIInputControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/InputNode.prefab", *Layer = "UIGame40";
    static inline Ref<UIInputControl> Instance;
    static inline auto& IndicatorData = common::PerBattle<IndicatorExtraData>();

    // The current aim of the attack, throw and ability sticks; zero if there is none.
    static glm::vec2 GetMainAttackAxis();
    static glm::vec2 GetMainThrowAxis();
    static glm::vec2 GetMainSpellAxis();

    Ref<Object> moveShowNode, showNode; // parents of all controls, shown depending on the battle's phase
    Ref<Object> moveNode, attackNode, abilityNode, propNode, emoteNode, bloodBottleNode, buffNode, equipmentNode;
    Ref<Object> hitNode;
    Ref<engine::Text> hitText;
    float hitShowTime = 2; // seconds after the last hit

    static void SetIndicatorData(lockstep::FixedVector3 forward, bool canUse, bool isCancel);
    static UIInputJoystickData TempJoystickData();

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void OnFrame() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void CountHit();
    static void UseCacheCommand(lockstep::EntityHandle entity, int number);
    float m_hitShowTime = 0; // seconds left
    int m_hitShowNum = 0;
};

} // namespace client
