#include "client/hud/ui_reward_info_control.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/framework/engine_object_extend.h"
#include "client/hud/count_down.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/widget_tools.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/reward_game_config.h"

namespace client {

using namespace engine;
using glm::vec2, glm::vec3;

COMPONENT(RewardScoreItem, Component, name, score, rankImg, star, boost, scoreEffect)
COMPONENT(UIRewardInfoControl, Component, scoreBoard, targetScore, countDown, endCountingText, RewardTime, timePlace,
          RewardInfo, InBountyText, currentRank, lastKill, lastKillShowTime, bountyShowTime, tweenTime)

static const Sprite* RankSprite(int32_t rank) {
    return BattleAssetConfig::Instance().GetSprite(RewardScoreItem::rankKeyPrefix + std::to_string(rank + 1));
}

// --- A row

void RewardScoreItem::init(const std::string& playerName) { name->text = playerName; }
void RewardScoreItem::SetColor(engine::Color color) { name->color = color; }
void RewardScoreItem::OnAwake() { m_back = Owner().Get<Image>()->color; }
void RewardScoreItem::OnEnable() { SetShown(scoreEffect, false); }

// Rows that overlap are opaque, so that only the upper text can be read.
void RewardScoreItem::UpdateBack(bool isCovered) {
    const bool isOpaque = isCovered || Owner().Rect->Position != Place;
    Owner().Get<Image>()->color = isOpaque ? engine::Color{m_back.R, m_back.G, m_back.B} : m_back;
}
// A rising row is drawn above the others, a new one below them.
void RewardScoreItem::MoveTo(vec2 place, float seconds, bool isNew) {
    tween.Kill();
    if (isNew)
        Owner().MoveToBack();
    else if (place.y > Place.y)
        Owner().MoveToFront();
    Place = place;
    if (isNew)
        Owner().Rect->Position = place;
    else
        tween = TweenPosition(Owner(), vec3(place, 0), seconds);
}

bool RewardScoreItem::RewardScoreItemUpdate(int32_t points, bool isBoost, int32_t rank, bool isSelf, bool isWinning) {
    if (points != m_score) score->text = std::to_string(m_score = points);
    SetShown(boost, isBoost);
    if (isWinning) SetShown(scoreEffect, true);
    if (m_isSelf != int(isSelf)) {
        m_isSelf = isSelf;
        SetColor(isSelf ? SelfCol : engine::Color());
        SetSprite(*star, BattleAssetConfig::Instance().GetSprite(isSelf ? starSelf : starOther));
        Owner().Scale = vec3(isSelf ? 1.375f : 1);
    }
    if (rank == m_index) return false;
    m_index = rank;
    SetSprite(*rankImg, RankSprite(rank));
    return true;
}

// --- The panel

void UIRewardInfoControl::OnAwake() {
    using lockstep::SimEventDispatcher::Subscribe;
    m_lastKillBG = lastKill->Owner().Parent();
    Subscribe<sim::EventLastKill>(this, [this](sim::EventLastKill& event) {
        constexpr const char* Key = "First reach <color=#fdc500><size=200%>{0}</size></color> points player will win";
        lastKill->text = common::Format(MultilingualAssetConfig::GetContentByKey(Key), event.score);
        ShowFor(m_lastKillBG, lastKillShowTime);
    });
    Subscribe<sim::EventInBounty>(this, [this](sim::EventInBounty&) { ShowFor(InBountyText, bountyShowTime); });
    for (const Object* row : scoreBoard->Children()) scoreBoardItemPos.push_back(row->Rect->Position);
}
void UIRewardInfoControl::OnDestroy() { lockstep::SimEventDispatcher::UnsubscribeAll(this); }

void UIRewardInfoControl::OnEnable() {
    const auto rows = scoreBoard->Children();
    for (size_t i = 0; i < rows.size(); ++i) {
        rows[i]->SetActive(false);
        rows[i]->Rect->Position = scoreBoardItemPos[i];
        if (auto* item = rows[i]->Get<RewardScoreItem>()) {
            item->tween.Kill();
            item->Place = scoreBoardItemPos[i];
        }
    }
    scoreDict.clear();
    StopAlarm(m_endGameTween1);
    StopAlarm(m_endGameTween2);
    SetShown(RewardTime, true); // it was hidden at the end of the last battle
    SetShown(endCountingText, false);
}

void UIRewardInfoControl::ShowFor(const Ref<Object>& banner, float seconds) {
    SetShown(banner, true);
    engine::CallLater(*this, seconds, [banner] { SetShown(banner, false); });
}

void UIRewardInfoControl::UpdateRewardInfo(sim::Frame& frame) {
    const bool isReward = sim::BirthConfig::GameModel1 == sim::GameModel::Reward;
    SetShown(&Owner(), isReward);
    SetShown(RewardInfo, isReward);
    SetShown(countDown, isReward);
    SetShown(timePlace, isReward && RewardTime->IsActive());
    const auto* info = isReward ? frame.TryGet<sim::RewardInfo>(frame.Global()->PoisonCircleEntity) : nullptr;
    if (!info || scoreBoardItemPos.empty()) return; // a rejoining player may get updates before OnAwake
    if (info->TargetScore != m_target) targetScore->text = std::to_string(m_target = info->TargetScore);
    UpdateTime(frame);
    UpdateBoard(frame);
}

// --- The time

void UIRewardInfoControl::UpdateTime(sim::Frame& frame) {
    const int32_t end = frame.Global()->GameStartTick + sim::RewardGameConfig::GameDuration;
    const int32_t left = std::max(0, (end - frame.Number()) / sim::PrototypeConfig::UpdateFPS());
    if (left != m_second) {
        m_second = left;
        countDown->text = ClockText(left);
        endCountingText->text = GetNumStr(left);
    }
    const bool isGaming = frame.GameStatus() == sim::GameStatus::Gaming;
    if (!isGaming) { // the result is shown in their place
        SetShown(m_lastKillBG, false);
        SetShown(InBountyText, false);
    }
    SetShown(endCountingText, isGaming && left > 0 && left <= 10);
    // A player has won before the time was up.
    if (frame.GameStatus() == sim::GameStatus::End && !m_endGameTween2.empty()) {
        StopAlarm(m_endGameTween1);
        StopAlarm(m_endGameTween2);
    }
    if (left > 30 || !isGaming) return;
    if (left == 0) SetShown(RewardTime, false);
    if (m_endGameTween1.empty() && m_endGameTween2.empty()) Alarm(m_endGameTween1, {255, 235, 4, 255});
    if (left > 10 || !m_endGameTween2.empty()) return;
    StopAlarm(m_endGameTween1);
    Alarm(m_endGameTween2, {255, 0, 0, 255});
}

void UIRewardInfoControl::Alarm(std::vector<Tween>& alarm, engine::Color color) {
    alarm = {TweenColor(countDown->Owner(), color, 1).From().Ease(Ease::Linear).Loops(-1),
             TweenScale(*RewardTime, vec3(1.5f), 1).From().Ease(Ease::OutCubic).Loops(-1)};
}
void UIRewardInfoControl::StopAlarm(std::vector<Tween>& alarm) {
    for (Tween& tween : alarm) tween.Kill();
    alarm.clear();
    countDown->color = {};
    RewardTime->Scale = countDown->Owner().Scale = vec3(1);
}

// --- The board

RewardScoreItem* UIRewardInfoControl::RowOf(lockstep::EntityHandle entity, int32_t rank) {
    const auto index = uint32_t(entity.Index);
    for (const Row& row : scoreDict)
        if (row.Index == index) return row.Item.Get();
    auto isFree = [this](const RewardScoreItem* item) {
        for (const Row& row : scoreDict)
            if (row.Item.Get() == item) return false;
        return item != nullptr;
    };
    // Prefers the row of the player's rank; before the ranks are known, any free row will do.
    const auto rows = scoreBoard->Children();
    for (size_t i = 0; i < rows.size(); ++i) {
        auto* item = rows[(size_t(std::max(rank, 0)) + i) % rows.size()]->Get<RewardScoreItem>();
        if (!isFree(item)) continue;
        scoreDict.push_back({index, item});
        return item;
    }
    return nullptr;
}

void UIRewardInfoControl::ClearRow(lockstep::EntityHandle entity) {
    const auto row = std::ranges::find(scoreDict, uint32_t(entity.Index), &Row::Index);
    if (row == scoreDict.end()) return;
    row->Item->tween.Kill();
    SetShown(row->Item, false);
    scoreDict.erase(row);
}

void UIRewardInfoControl::UpdateBoard(sim::Frame& frame) {
    const auto& info = frame.Get<sim::RewardInfo>(frame.Global()->PoisonCircleEntity);
    const std::vector<sim::RewardScore>& steps = *sim::RewardGameConfig::RewardGameScore;
    const int32_t boostGap = steps.empty() ? INT32_MAX : steps.front().DeltaScore;
    constexpr float OwnRoom = 8;      // extra height of the player's own row
    constexpr int32_t AbovePicks = 3; // rows that aren't covered by the list of items to pick up
    const auto all = int32_t(scoreBoardItemPos.size());
    const int32_t last = (UIPickPropControl::IsOpen() ? std::min(all, AbovePicks) : all) - 1;
    scoreBoard->Rect->SizeDelta.y =
        OwnRoom - scoreBoardItemPos[size_t(last)].y + scoreBoard->Children()[0]->Rect->SizeDelta.y;
    const auto* own = frame.TryGet<sim::KdaRecord>(CameraFollow::Self());
    const int32_t ownRank = own ? own->CurrData.RewardRank : -1, ownPlace = std::min(ownRank, last);
    // If there are more players than rows, the best ones are shown, and always the player's own row.
    auto isShown = [&](lockstep::EntityHandle entity, int32_t rank) {
        return CameraFollow::IsSelf(entity) || rank < last || (rank == last && ownRank <= last);
    };
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (const auto* kda = frame.TryGet<sim::KdaRecord>(entity); kda && !isShown(entity, kda->CurrData.RewardRank))
            ClearRow(entity);
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const auto* kda = frame.TryGet<sim::KdaRecord>(entity);
        if (!kda) continue;
        const int32_t rank = kda->CurrData.RewardRank, points = kda->CurrData.RewardScore;
        const bool isSelf = CameraFollow::IsSelf(entity);
        if (isSelf) SetSprite(*currentRank, RankSprite(rank));
        const int32_t index = std::clamp(rank, 0, last);
        RewardScoreItem* row = isShown(entity, rank) ? RowOf(entity, index) : nullptr;
        if (!row) continue;
        // The name may arrive after the player's entity.
        if (const RoomData* data = RoomData::GetData(entity)) row->init(data->Name);
        const bool isBoost = info.FirstScore - points >= boostGap;
        row->RewardScoreItemUpdate(points, isBoost, rank, isSelf, points == info.TargetScore - 1);
        vec2 place = scoreBoardItemPos[size_t(index)];
        if (ownPlace >= 0 && index > ownPlace) place.y -= OwnRoom;
        const bool isNew = !row->Owner().IsActive();
        if (isNew || place != row->Place) row->MoveTo(place, tweenTime, isNew);
        SetShown(&row->Owner(), true);
    }
    for (const Row& row : scoreDict) {
        const Rect& own = *row.Item->Owner().Rect;
        const auto overlaps = [&own](const Row& other) {
            return std::abs(other.Item->Owner().Rect->Position.y - own.Position.y) < own.SizeDelta.y;
        };
        row.Item->UpdateBack(std::ranges::count_if(scoreDict, overlaps) > 1); // counts itself, too
    }
}

} // namespace client
