#pragma once
#include <cstdint>
#include <functional>
#include <vector>

#include "engine/scene/object.h"

// Parts of the result screen that animate the rewards of a battle. UIResultAnimationPass and UIResultAnimationMastery
// play whenever their object is enabled.
namespace engine {
struct Image;
struct Text;
} // namespace engine
namespace client {

class DuvText;
class UINodeItem;

// The team's rank, and the stars for it.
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
    bool isPass = false; // true: the season's pass; false: the chest
    engine::Ref<engine::Object> node, bgNode, passTextNode;
    engine::Ref<DuvText> addText;
    engine::Ref<engine::Object> expNode; // shown when there was nothing to gain

    void InitData(int32_t passExp);
    void Play(std::function<void()> callback);
    void SetCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    void OnEnable() override;

  private:
    int32_t m_passExp = 0;
    std::function<void()> m_callback;
};

// The hero's mastery, animated from its score before the battle to the new one, even across a level.
class UIResultAnimationMastery : public engine::Component {
  public:
    engine::Ref<engine::Object> node;
    float masteryAnimationTime = 0.8f; // seconds
    engine::Ref<engine::Text> masteryLevelText;
    engine::Ref<UINodeItem> masteryLevelIcon; // six badges
    engine::Ref<engine::Image> masteryProgressImage;
    engine::Ref<engine::Text> masteryProgressText, masteryMaxText;
    engine::Ref<engine::Object> fillNode; // of the progress bar
    engine::Ref<DuvText> masteryAddText;

    void InitData(int32_t val);
    // score < 0: the one after the battle; isAdd false: shows the level below
    void UpdateLevelData(int32_t score, bool isAdd);
    void Play(std::function<void()> callback);
    void SetCallback(std::function<void()> callback) { m_callback = std::move(callback); }
    void OnEnable() override;

  private:
    struct Phase { // an animation of the number and the bar, for Time seconds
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
