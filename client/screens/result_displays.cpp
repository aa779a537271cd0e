#include "client/screens/result_displays.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/season_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ra_num.h"
#include "client/widgets/ui_node_item.h"
#include "common/format.h"
#include "engine/audio/audio.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "sim/tables/birth_config.h"

namespace client {

using common::Format, engine::Object;

COMPONENT(UIResultAnimationRank, engine::Component, rankText, rankNo1, rankDefeat, rankDraw, rankOtherNode,
          rankNoOther2, rankNoOther3, rankOtherText, starList, time)
COMPONENT(UIResultAnimationPass, engine::Component, isPass, node, bgNode, passTextNode, addText, expNode)
COMPONENT(UIResultAnimationMastery, engine::Component, node, masteryAnimationTime, masteryLevelText, masteryLevelIcon,
          masteryProgressImage, masteryProgressText, masteryMaxText, fillNode, masteryAddText)

// --- Rank

void UIResultAnimationRank::InitData(int32_t rank, int32_t stars) {
    m_rank = rank;
    m_stars = stars;
    InitRank();
    InitStars();
    LoggerManager::UWarn("UIResultAnimationRank InitData", rank, stars);
}

void UIResultAnimationRank::InitRank() {
    if (m_rank == 0) m_rank = 1;
    const int32_t limit = BattleMatchData::LastModeData.victoryRank;
    const bool hasWon = m_rank <= (limit == 0 ? 1 : limit);
    const bool isVersus = sim::BirthConfig::GameModel1 == sim::GameModel::Versus;
    SetShown(rankNo1, hasWon);
    if (rankText) rankText->SetArgs({m_rank});
    SetShown(rankText, hasWon); // lost battles have other titles
    SetShown(rankOtherNode, !hasWon && !isVersus);
    if (!hasWon && isVersus) {
        SetShown(rankDefeat, m_rank != 2);
        SetShown(rankDraw, m_rank == 2);
    }
    if (hasWon || isVersus) return;
    SetShown(rankNoOther2, m_rank == 2);
    SetShown(rankNoOther3, m_rank == 3);
    rankOtherText->Owner().SetActive(m_rank > 3);
    if (m_rank <= 3) return;
    const std::string digits = Format("{0}", m_rank);
    rankOtherText->text = m_rank < 10 ? Format("<sprite={0}>", digits)
                                      : Format("<sprite={0}><sprite={1}>", digits.substr(0, 1), digits.substr(1, 1));
}

void UIResultAnimationRank::InitStars() {
    for (size_t i = 0; i < starList.size(); ++i) SetShown(starList[i], int32_t(i) < m_stars);
}

void UIResultAnimationRank::Play(std::function<void()> callback) {
    m_callback = std::move(callback);
    m_time = time;
}
void UIResultAnimationRank::OnFrame() {
    if (m_time <= 0 || (m_time -= engine::Time::Delta()) > 0) return;
    if (auto callback = std::exchange(m_callback, {})) callback();
}

// --- Chest and season pass

void UIResultAnimationPass::OnEnable() {
    InitData(m_passExp);
    Play(m_callback);
}

void UIResultAnimationPass::InitData(int32_t passExp) {
    m_passExp = passExp;
    SetShown(node, false);
    const bool shows = !isPass || SeasonAssetConfig::InSeason();
    SetShown(bgNode, shows);
    if (!expNode || !shows) return;
    const ResultLuaData before = GameData::GetResultLuaData();
    const bool noGain = passExp == 0 && (before.Stamina == 0 || before.SeasonLevel >= SeasonAssetConfig::MaxLevel());
    SetShown(expNode, noGain);
    SetShown(passTextNode, !noGain);
}

void UIResultAnimationPass::Play(std::function<void()> callback) {
    LoggerManager::UWarn("10--->: 播放通行证经验动画");
    const bool shows = bgNode && bgNode->IsActive();
    SetShown(node, shows);
    if (shows && m_passExp != 0) return RANum::Play(*passTextNode, 0, m_passExp, 0, std::move(callback));
    if (shows) addText->SetArgs({0});
    if (callback) callback();
}

// --- Mastery

void UIResultAnimationMastery::OnEnable() {
    InitData(m_val);
    Play(m_callback);
}

void UIResultAnimationMastery::InitData(int32_t val) {
    m_val = val;
    m_masteryScore = GameData::GetResultLuaData().MasteryScore;
    LoggerManager::UWarn(Format("2--->: 初始化熟练度数据，当前熟练度分数:{0} 变化值:{1}", m_masteryScore, val));
    UpdateLevelData(m_masteryScore, true);
    masteryAddText->SetTextKey(val > 0 ? "+{0}" : val < 0 ? "{0}" : "+0");
    SetShown(node, false);
}

void UIResultAnimationMastery::UpdateLevelData(int32_t score, bool isAdd) {
    if (score < 0) score = m_masteryScore + m_val;
    const int32_t level = LobbyAssetConfig::GetLevel(score), shown = isAdd ? level : std::max(level - 1, 0);
    masteryLevelText->text = Format("{0}", shown);
    masteryLevelIcon->SetNode(std::clamp(shown / 3, 0, 5));
    const bool isTop = shown >= LobbyAssetConfig::TotalLevel();
    const int32_t low = isTop ? 0 : LobbyAssetConfig::GetLevelScore(shown);
    const int32_t span = isTop ? score : LobbyAssetConfig::GetLevelScore(shown + 1) - low;
    masteryProgressImage->fillAmount = isTop ? 1 : float(score - low) / float(span);
    masteryProgressText->text = Format("{0}", score - low);
    masteryProgressText->align = isTop ? engine::Align::Center : engine::Align::Right;
    masteryMaxText->Owner().SetActive(!isTop);
    if (!isTop) masteryMaxText->text = Format("/{0}", span);
}

void UIResultAnimationMastery::Run(const Phase& phase, std::function<void()> done, bool countEnds) {
    engine::Object& number = masteryProgressText->Owner();
    RANum::Play(number, phase.CountFrom, phase.CountTo - phase.CountFrom, phase.Time, countEnds ? done : nullptr);
    if (phase.From != phase.To || !countEnds)
        RAFill::Play(*fillNode, phase.From, phase.To - phase.From, phase.Time, countEnds ? nullptr : done);
}

void UIResultAnimationMastery::Finish() {
    UpdateLevelData(m_masteryScore + m_val, true);
    if (m_callback) m_callback();
}

void UIResultAnimationMastery::Play(std::function<void()> callback) {
    LoggerManager::UWarn("9--->: 播放熟练度动画, 熟练度经验:", m_val);
    SetShown(node, true);
    m_callback = std::move(callback);
    if (m_val == 0) {
        if (m_callback) m_callback();
        return;
    }
    RANum::Play(masteryAddText->Owner(), 0, m_val, masteryAnimationTime, {});
    const int32_t level = LobbyAssetConfig::GetLevel(m_masteryScore),
                  newLevel = LobbyAssetConfig::GetLevel(m_masteryScore + m_val);
    if (level == newLevel)
        PlayWithin(level);
    else if (level < newLevel)
        PlayUp(level, newLevel);
    else
        PlayDown(level);
}

static float Part(int32_t score, int32_t low, int32_t high) { return float(score - low) / float(high - low); }

void UIResultAnimationMastery::PlayWithin(int32_t level) {
    const int32_t from = m_masteryScore, to = from + m_val;
    if (level >= LobbyAssetConfig::TotalLevel())
        return Run({1, 1, from, to, masteryAnimationTime}, [this] { Finish(); }, true);
    const int32_t low = LobbyAssetConfig::GetLevelScore(level), high = LobbyAssetConfig::GetLevelScore(level + 1);
    Run({Part(from, low, high), Part(to, low, high), from - low, to - low, masteryAnimationTime}, [this] { Finish(); });
}

static const engine::NamedSound LevelReached("Level");

// Animates the bar to the end of the level, then from the start of the new level. Both phases have the same speed.
void UIResultAnimationMastery::PlayUp(int32_t level, int32_t newLevel) {
    const int32_t from = m_masteryScore, to = from + m_val;
    const int32_t low = LobbyAssetConfig::GetLevelScore(level), next = LobbyAssetConfig::GetLevelScore(level + 1);
    const float filled = Part(from, low, next);
    if (newLevel >= LobbyAssetConfig::TotalLevel()) {
        const float first = masteryAnimationTime * float(next - from) / float(to - from);
        const Phase second{1, 1, next, to, masteryAnimationTime - first};
        return Run(
            {filled, 1, from - low, next - low, first},
            [this, second] {
                LevelReached.Play();
                UpdateLevelData(m_masteryScore + m_val, true);
                Run(second, [this] { Finish(); }, true);
            },
            true);
    }
    const float rest = Part(to, next, LobbyAssetConfig::GetLevelScore(newLevel + 1));
    const float first = masteryAnimationTime * (1 - filled) / (1 - filled + rest);
    const Phase second{0, rest, 0, to - next, masteryAnimationTime - first};
    Run({filled, 1, from - low, next - low, first}, [this, next, second] {
        LoggerManager::UWarn("1--->: 更新等级数据,当前等级:", next);
        LevelReached.Play();
        UpdateLevelData(next, true);
        Run(second, [this] { Finish(); });
    });
}

// Animates the bar down to the start of the level, then down from the end of the level below.
void UIResultAnimationMastery::PlayDown(int32_t level) {
    const int32_t from = m_masteryScore, to = from + m_val;
    const int32_t start = LobbyAssetConfig::GetLevelScore(level), below = LobbyAssetConfig::GetLevelScore(level - 1);
    const float rest = Part(to, below, start);
    const bool wasTop = level >= LobbyAssetConfig::TotalLevel();
    const float filled = wasTop ? 0 : Part(from, start, LobbyAssetConfig::GetLevelScore(level + 1));
    const float first =
        masteryAnimationTime * (wasTop ? float(from - start) / float(from - to) : filled / (filled + 1 - rest));
    const Phase second{1, rest, start - below, to - below, masteryAnimationTime - first};
    const int32_t low = wasTop ? 0 : start; // the top level counts all points
    const Phase down{wasTop ? 1 : filled, wasTop ? 1.f : 0.f, from - low, start - low, first};
    Run(
        down,
        [this, start, second] {
            UpdateLevelData(start, false);
            Run(second, [this] { Finish(); });
        },
        wasTop);
}

} // namespace client
