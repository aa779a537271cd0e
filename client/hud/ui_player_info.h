#pragma once
#include <string>
#include <vector>

#include "client/hud/ui_var_widgets.h"
#include "lockstep/frame/handles.h"

// What the panels over all players have: name, health, marks of what the player does, emotes. The followed player's is
// in ui_main_player_info.h, everybody else's in ui_other_player_info.h.
namespace engine {
struct Image;
struct Text;
class Animation;
} // namespace engine
namespace sim {
class Frame;
struct Avatar;
struct CombatFsm;
} // namespace sim
namespace client {

class EntityViewBase;
class ShootTextController;
class UIHealthView;
class UIFallHealthView;
struct UIProgressItem;
struct RoomData;

class UIPlayerInfo : public SimViewCallbacks {
  public:
    float showEmoteTime = 3; // seconds
    int32_t delayHideTick = 10;
    float foundDis = 5;
    Ref<Object> showNode;   // all of it
    Ref<Object> node;       // what goes some ticks after the player's death
    Ref<Object> offsetRect; // as high as the hero is tall
    Ref<engine::Text> nameText;
    Ref<UIHealthView> healthView;
    Ref<UIFallHealthView> fallHealthView;
    Ref<UIProgressItem> timeProgressItem;
    Ref<engine::Image> emoteImg;
    Ref<engine::Animation> injuredAn;
    Ref<Object> reloadNode, switchNode;
    Ref<engine::Image> reloadProgressImg;
    Ref<Object> eyes, eye1Node, eye2Node; // hides, and nobody sees him; somebody does
    Ref<Object> rewardScore, versusStock, versusStockPrefab;
    Ref<engine::Text> rewardScoreText;
    Ref<Object> find1002Node; // somebody whom all can see is near

    EntityViewBase* View() const; // over which it is
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

    // The start's waiting screens have the picture for themselves.
    static bool IsWaiting(const sim::Frame& frame);

  protected:
    static constexpr const char* Layer = "UIGame/UIGameInfo50";
    void ShowNumbers(); // of what happens to the view's entity
    void UpdateHero(const sim::Avatar& avatar);
    void UpdateName(const std::string& name);
    void UpdateHealth(sim::Frame& frame, const sim::CombatFsm& fsm);
    void ShowEyes(bool isHidden, bool isSeen);
    void UpdateScores(sim::Frame& frame);
    void ShowReload(int32_t ticksLeft, int32_t total);
    void UpdateFind1002();
    void PlayInjured();
    void ShowEmote(int32_t id);
    void CountEmote();
    void HideEmote();
    bool IsBodyShown(const sim::Frame& frame) const {
        return m_hideTick == 0 || NumberOf(frame) - m_hideTick < delayHideTick;
    }
    // The middle of the panel on the canvas, from the view's place.
    bool PointOf(glm::vec2& point) const;

    Ref<EntityViewBase> m_view;
    Ref<ShootTextController> m_shootText;
    lockstep::EntityHandle m_entity;
    int32_t m_hideTick = 0; // 0: none
    glm::vec3 m_at{0};      // of the view
    float m_height = 0;
    EntityWidgets m_widgets;

  private:
    static int32_t NumberOf(const sim::Frame& frame);
    void UpdateStock(sim::Frame& frame);

    int32_t m_avatarId = 0;
    std::string m_name;
    int32_t m_score = -1;
    std::vector<int32_t> m_fruits; // whose pictures the stock shows
    std::vector<int32_t> m_counts;
    float m_emoteTime = 0; // left
};

} // namespace client
