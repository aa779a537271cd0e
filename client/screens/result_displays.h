#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/scene/object.h"

// The parts of the result screen that count up what the battle brought. The last two play whenever their object is
// shown.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class UINodeItem;

// The place, and its stars.
class UIResultAnimationRank : public engine::Component {
  public:
    engine::Ref<DuvText> rankText;
    engine::Ref<engine::Object> rankNo1, rankDefeat, rankDraw; // won, lost, drawn
    engine::Ref<engine::Object> rankOtherNode, rankNoOther2, rankNoOther3;
    engine::Ref<engine::Text> rankOtherText;
    std::vector<engine::Ref<engine::Object>> starList;
    float time = 10; // seconds until the callback

    void InitData(int32_t rank, int32_t stars);
    void InitRank();
    void InitStars();
    void Play(std::function<void()> callback);
    void OnFrame() override;

  private:
    int32_t m_rank = 0, m_stars = 0;
    float m_time = 0;
    std::function<void()> m_callback;
};

// Stars towards the chest, or experience of the season's pass.
class UIResultAnimationPass : public engine::Component {
  public:
    bool isPass = false; // the season's
    engine::Ref<engine::Object> node, bgNode, passTextNode;
    engine::Ref<DuvText> addText;
    engine::Ref<engine::Object> expNode; // there was nothing to gain

    void InitData(int32_t passExp);
    void Play(std::function<void()> callback);
    void SetCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    void OnEnable() override;

  private:
    int32_t m_passExp = 0;
    std::function<void()> m_callback;
};

// The hero's mastery, from what it was to what it is, across a level if need be.
class UIResultAnimationMastery : public engine::Component {
  public:
    engine::Ref<engine::Object> node;
    float masteryAnimationTime = 0.8f; // seconds
    engine::Ref<engine::Text> masteryLevelText;
    engine::Ref<UINodeItem> masteryLevelIcon; // six badges
    engine::Ref<engine::Image> masteryProgressImage;
    engine::Ref<engine::Text> masteryProgressText, masteryMaxText;
    engine::Ref<engine::Object> fillNode; // of the progress
    engine::Ref<DuvText> masteryAddText;

    void InitData(int32_t val);
    void UpdateLevelData(int32_t score, bool isAdd); // negative: the score after the battle; not isAdd: the level below
    void Play(std::function<void()> callback);
    void SetCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    void OnEnable() override;

  private:
    struct Phase { // numbers and fill that run for a time
        float From, To;
        int32_t CountFrom, CountTo;
        float Time;
    };
    void Run(const Phase& phase, std::function<void()> done, bool countEnds = false);
    void Finish();
    void PlayWithin(int32_t level);
    void PlayUp(int32_t level, int32_t newLevel);
    void PlayDown(int32_t level);
    int32_t m_val = 0, m_masteryScore = 0;
    std::function<void()> m_callback;
};

} // namespace client
