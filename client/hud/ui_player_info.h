#pragma once
#include <string>
#include <vector>

#include "client/hud/ui_var_widgets.h"
#include "lockstep/frame/handles.h"

// The common parts of the panels over players: name, health, status icons, emotes. The followed player's panel is in
// ui_main_player_info.h, those of all others in ui_other_player_info.h.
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

using engine::Object, engine::Ref;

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
    Ref<Object> showNode;   // the whole panel
    Ref<Object> node;       // hidden delayHideTick ticks after the player's death
    Ref<Object> offsetRect; // moved up by the hero's infoOffsetY
    Ref<engine::Text> nameText;
    Ref<UIHealthView> healthView;
    Ref<UIFallHealthView> fallHealthView;
    Ref<UIProgressItem> timeProgressItem;
    Ref<engine::Image> emoteImg;
    Ref<engine::Animation> injuredAn;
    Ref<Object> reloadNode, switchNode;
    Ref<engine::Image> reloadProgressImg;
    Ref<Object> eyes, eye1Node, eye2Node; // eye1Node: hidden from enemies, eye2Node: hiding, but seen
    Ref<Object> rewardScore, versusStock, versusStockPrefab;
    Ref<engine::Text> rewardScoreText;
    Ref<Object> find1002Node; // shown if an enemy who is revealed to all players is within foundDis

    EntityViewBase* View() const; // the view whose entity the panel shows
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;

    // True during the waiting screens at the start, which hide the panels.
    static bool IsWaiting(const sim::Frame& frame);

  protected:
    static constexpr const char* Layer = "UIGame/UIGameInfo50";
    void ShowNumbers(); // shows the damage numbers of the view's entity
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
    // The panel's position on the canvas. False if there is no camera.
    bool PointOf(glm::vec2& point) const;

    Ref<EntityViewBase> m_view;
    Ref<ShootTextController> m_shootText;
    lockstep::EntityHandle m_entity;
    int32_t m_hideTick = 0; // tick of the player's death or of the battle's end; 0: none
    glm::vec3 m_at{0};      // position of the view
    float m_height = 0;
    EntityWidgets m_widgets;

  private:
    static int32_t NumberOf(const sim::Frame& frame);
    void UpdateStock(sim::Frame& frame);

    int32_t m_avatarId = 0;
    std::string m_name;
    int32_t m_score = -1;
    std::vector<int32_t> m_fruits; // fruit ids of the icons
    std::vector<int32_t> m_counts;
    float m_emoteTime = 0; // seconds left
};

} // namespace client
