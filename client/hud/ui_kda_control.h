#pragma once
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "client/framework/battle_panel.h"

// Shows the number of the player's kills over the last victim.
namespace engine {
class Animation;
struct Text;
} // namespace engine
namespace sim {
class EventAvatarKill;
class EventKdaBillboard;
} // namespace sim
namespace client {

using engine::Object, engine::Ref, glm::vec2, glm::vec3;

class UIKdaItem : public engine::Component {
  public:
    Ref<engine::Animation> killAn;
    Ref<engine::Text> numText;
    vec3 v3{0, 2, 0}; // offset from the victim's position on the ground
    // Corrections of the position: world units towards the player, and the arguments of UIViewTools::Correct.
    float correctRadius = 2, correctLeft = -0.5f, correctUp = -1.4f;
    // Seconds; smoothing rate, per second; inset from the screen's edge, in UI units.
    float showKillTime = 3, radio = 10, uiCorrectRadius = 100;

    void UpdateData(bool isInit, vec3 point, int32_t num);
    void OnFrame() override;

  private:
    vec2 GetLocalPosition() const;
    vec3 m_targetPoint{0};
    float m_showKillTime = 0;
};

class UIKdaControl : public engine::Component, public BattlePanel<UIKdaControl> {
  public:
    static constexpr const char *Path = "Assets/Packages/Prefabs/UI/Game/KillNode.prefab", *Layer = "UIGame30";
    static void Show(); // as the topmost panel of its layer

    Ref<Object> showNode, fallNode;
    Ref<UIKdaItem> kdaItem;
    float showFallTime = 2;

    void OnAvatarKillEvent(sim::EventAvatarKill& e);
    void OnKdaBillboardEvent(sim::EventKdaBillboard& e);
    void ShowFallNode();

    void OnEnable() override;
    void OnDisable() override;
    void OnFrame() override;

  private:
    void UpdateShowNode();
    void HideFallNode();
    float m_showFallTime = 0; // seconds left
};

} // namespace client
