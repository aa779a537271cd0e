#pragma once
#include <glm/vec2.hpp>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/reflect/color.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"
#include "lockstep/frame/handles.h"

// The reward mode's part of the info bar: target, time, the board of all players, and what is at stake.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace sim {
class Frame;
}
namespace client {

using namespace engine;

class RewardScoreItem : public Component {
  public:
    static constexpr const char *rankKeyPrefix = "RewardRank", *starSelf = "RewardStarSelf",
                                *starOther = "RewardStarOther";
    static constexpr engine::Color SelfCol{0x2A, 0xDF, 0x2E, 0xFF};

    Ref<Text> name, score;
    Ref<Image> rankImg, star;
    Ref<Object> boost;       // he may catch up
    Ref<Object> scoreEffect; // one more point wins

    void init(const std::string& playerName);
    void SetColor(engine::Color color);
    // True: the rank has changed.
    bool RewardScoreItemUpdate(int32_t points, bool isBoost, int32_t rank, bool isSelf, bool isWinning);
    void OnEnable() override;
    void OnDisable() override { m_isSelf = m_index = -1; } // the next one is another player's

    void MoveTo(glm::vec2 place, float seconds, bool isNew); // new: it appears there
    Tween tween;                                             // its way there
    glm::vec2 Place{0};

  private:
    int32_t m_index = -1, m_score = -1;
    int m_isSelf = -1; // not known yet
};

class UIRewardInfoControl : public Component {
  public:
    Ref<Object> scoreBoard; // a row for each rank
    Ref<Text> targetScore, countDown, endCountingText;
    Ref<Object> RewardTime, RewardInfo, InBountyText;
    Ref<Object> timePlace; // around the time, in its row; in the overtime others have it
    Ref<Image> currentRank;
    Ref<Text> lastKill;
    float lastKillShowTime = 5, bountyShowTime = 5, tweenTime = 0.5f; // seconds

    void UpdateRewardInfo(sim::Frame& frame); // at each view update
    void OnAwake() override;
    void OnEnable() override;
    void OnDestroy() override;

  private:
    struct Row {
        uint32_t Index; // of the player's entity
        Ref<RewardScoreItem> Item;
    };
    void UpdateTime(sim::Frame& frame);
    void Alarm(std::vector<Tween>& alarm, engine::Color color);
    void StopAlarm(std::vector<Tween>& alarm);
    void UpdateBoard(sim::Frame& frame);
    RewardScoreItem* RowOf(lockstep::EntityHandle entity, int32_t rank);
    void ClearRow(lockstep::EntityHandle entity); // he isn't shown now
    void ShowFor(const Ref<Object>& banner, float seconds);

    std::vector<glm::vec2> scoreBoardItemPos;
    std::vector<Row> scoreDict;
    Ref<Object> m_lastKillBG;
    std::vector<Tween> m_endGameTween1, m_endGameTween2; // half a minute, ten seconds
    int32_t m_second = -1, m_target = -1;
    float m_boardScale = 1;
};

} // namespace client
