#pragma once
#include <glm/vec2.hpp>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/reflect/color.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The reward mode's part of the info panel: target score, time left, the scoreboard of all players, and notices.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

class RewardScoreItem : public engine::Component {
  public:
    static constexpr const char *rankKeyPrefix = "RewardRank", *starSelf = "RewardStarSelf",
                                *starOther = "RewardStarOther";
    static constexpr engine::Color SelfCol{0x2A, 0xDF, 0x2E, 0xFF};

    Ref<engine::Text> name, score;
    Ref<engine::Image> rankImg, star;
    Ref<Object> boost;       // kills give extra points, as the player is far behind
    Ref<Object> scoreEffect; // shown when one more point wins

    void init(const std::string& playerName);
    void SetColor(engine::Color color);
    // Returns whether the rank has changed.
    bool RewardScoreItemUpdate(int32_t points, bool isBoost, int32_t rank, bool isSelf, bool isWinning);
    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override { m_isSelf = m_index = -1; } // the row may be reused for another player

    void MoveTo(glm::vec2 place, float seconds, bool isNew); // isNew: appears there without animation
    void UpdateBack(bool isCovered);                         // isCovered: another row overlaps it
    engine::Tween tween;                                     // moves the row to Place
    glm::vec2 Place{0};

  private:
    int32_t m_index = -1, m_score = -1;
    int m_isSelf = -1;    // -1: not known yet
    engine::Color m_back; // at rest
};

class UIRewardInfoControl : public engine::Component {
  public:
    Ref<Object> scoreBoard; // a row for each rank
    Ref<engine::Text> targetScore, countDown, endCountingText;
    Ref<Object> RewardTime, RewardInfo, InBountyText;
    Ref<Object> timePlace; // box around the time; hidden in overtime, when other content takes its place
    Ref<engine::Image> currentRank;
    Ref<engine::Text> lastKill;
    float lastKillShowTime = 5, bountyShowTime = 5, tweenTime = 0.5f; // seconds

    void UpdateRewardInfo(sim::Frame& frame); // at each view update
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    struct Row {
        uint32_t Index; // index of the player's entity
        Ref<RewardScoreItem> Item;
    };
    void UpdateTime(sim::Frame& frame);
    void Alarm(std::vector<engine::Tween>& alarm, engine::Color color);
    void StopAlarm(std::vector<engine::Tween>& alarm);
    void UpdateBoard(sim::Frame& frame);
    RewardScoreItem* RowOf(lockstep::EntityHandle entity, int32_t rank);
    void ClearRow(lockstep::EntityHandle entity); // frees the row of a player who isn't shown
    void ShowFor(const Ref<Object>& banner, float seconds);

    std::vector<glm::vec2> scoreBoardItemPos;
    std::vector<Row> scoreDict;
    Ref<Object> m_lastKillBG;
    std::vector<engine::Tween> m_endGameTween1, m_endGameTween2; // alarms of the last 30 and the last 10 seconds
    int32_t m_second = -1, m_target = -1;
};

} // namespace client
