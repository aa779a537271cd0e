#include "client/screens/mode_end_panels.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/object_tools.h"
#include "client/screens/mode_waiting.h"
#include "client/screens/ui_watch_control.h"
#include "client/widgets/ui_head.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/animation/tween.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/stack.h"
#include "engine/ui/text.h"
#include "sim/match/versus_system.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/model/squad_flag.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/versus_game_config.h"

namespace client {

using common::Format, engine::Object, engine::Ref;

COMPONENT(ModeEndPanel, engine::Component, winNode, loseNode, finishShowTime, OnLobbyClick, OnNextClick)
COMPONENT(RewardResultItem, engine::Component, playerName, score, head, back)
COMPONENT(UIRewardWatchControl, ModeEndPanel, lostText, otherRank, rewardResult, rewardResultList, selfResult, self1st,
          selfOther)
COMPONENT(VersusResultItem, engine::Component, head, name, score, back)
COMPONENT(UIVersusResult, engine::Component, blueTeam, redTeam, blueProgress, redProgress, blueWinFx, redWinFx,
          blueFinal, redFinal, statisticsControl, blueResult, redResult, blueScore, redScore, time, blueAnimation,
          redAnimation, blueCurve, redCurve, draw, winAnimation, loseAnimation, progressBaseHeight, maxAnimationTime,
          ShowStatistics)
COMPONENT(UIVersusWatchControl, ModeEndPanel, drawNode, lobbyBtn, versusResult)

// --- Both

template <class Panel>
static void Open(Ref<Panel>& instance) {
    if (instance && instance->Owner().IsActive()) return;
    Panel::IsShow = true;
    if (!instance)
        ObjectTools::AddUIGameObject(Panel::Path, "UIGame30");
    else
        instance->Owner().SetActive(true);
    if (instance) instance->Owner().SetSiblingIndex(1 << 20);
    UIWatchControl::Show(); // so that it is there, hidden
    UIWatchControl::Hide();
    for (auto* panel : {&Panels::Knapsack, &Panels::Map, &Panels::PickProp, &Panels::Signal}) panel->Hide();
}

void ModeEndPanel::ShowMessage(const Ref<Object>& message) {
    SetShown(message, true);
    m_message = message;
    m_left = std::max(finishShowTime, 0.001f);
}
void ModeEndPanel::OnFrame() {
    if (m_left <= 0 || (m_left -= engine::Time::Delta()) > 0) return;
    SetShown(m_message, false);
    ShowResults();
}
void ModeEndPanel::OnLobbyClick() {
    HideIt();
    ShowResultNode();
}
void ModeEndPanel::ShowAgain() {
    ShowIt();
    m_left = 0;
    ShowResults();
}
void ModeEndPanel::ShowResultNode() {
    UIWatchControl::LeaveBattle([options = LobbyOptionsAfter(), self = Ref<ModeEndPanel>(this)](bool hasLeft) {
        if (!hasLeft) { // another try
            if (self) self->ShowAgain();
            return;
        }
        VorlanConstants::LeaveRoom();
        DuvSceneManager::Instance().LoadScene("Lobby", options);
    });
}

// --- Reward

static Ref<UIRewardWatchControl> s_reward;

void UIRewardWatchControl::Show() { Open(s_reward); }
void UIRewardWatchControl::ShowEnd() {
    Show();
    if (s_reward) s_reward->UpdateEnd();
}
void UIRewardWatchControl::Hide() {
    IsShow = false;
    if (s_reward) s_reward->Owner().SetActive(false);
}
void UIRewardWatchControl::OnAwake() { s_reward = this; }
void UIRewardWatchControl::OnDestroy() {
    if (s_reward == this) s_reward = nullptr, IsShow = false;
}
void UIRewardWatchControl::OnEnable() {
    for (const auto& node : {winNode, loseNode, rewardResult, selfResult}) SetShown(node, false);
    SetShown(rewardResultList, true);
    for (Object* row : rewardResultList->Children()) row->SetActive(false);
}

static int32_t CountPlayers(sim::Frame& frame) {
    int32_t players = 0;
    for ([[maybe_unused]] auto [entity, each] : frame.All<sim::KdaRecord>()) ++players;
    return players;
}
void UIRewardWatchControl::UpdateEnd() {
    sim::Frame* frame = VorlanTools::GetFrame();
    const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(CameraFollow::GetEntity(true)) : nullptr;
    if (!kda) return;
    const int32_t rank = kda->CurrData.RewardRank;
    if (rank == 0) return ShowMessage(winNode);
    lostText->text =
        Format("#<color=#00DBFF><size=98>{0}<color=#FFFFFF><size=44> / {1}", rank + 1, CountPlayers(*frame));
    ShowMessage(loseNode);
}
void UIRewardWatchControl::ShowResults() {
    Panels::Info.Hide();
    SetShown(rewardResult, true);
    UpdateResults();
}
void UIRewardWatchControl::UpdateResults() {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame) return;
    const auto rows = rewardResultList->Children();
    constexpr int32_t FewPlayers = 14; // whose rows can be taller
    if (auto* grid = rewardResultList->Get<engine::Grid>())
        grid->cellSize.y = CountPlayers(*frame) > FewPlayers ? 42 : 56;
    for (auto [entity, kda] : frame->All<sim::KdaRecord>()) {
        const int32_t rank = kda->CurrData.RewardRank;
        const RoomData* data = RoomData::GetData(entity);
        if (size_t(rank) >= rows.size() || !data) continue;
        auto* row = rows[size_t(rank)]->GetBelow<RewardResultItem>(engine::Which::All);
        row->SetInfo(data->Name, kda->CurrData.RewardScore, CameraFollow::IsSelf(entity));
        if (const auto* avatar = frame->TryGet<sim::Avatar>(entity))
            row->head->UpdateImg(UIWatchControl::GetHeadInfo(avatar->UserId).Icon, 0);
        if (CameraFollow::IsSelf(entity)) m_selfRank = rank;
        row->Owner().SetActive(true);
        rows[size_t(rank)]->SetActive(true);
    }
}
void UIRewardWatchControl::UpdateSelfResult() {
    SetShown(self1st, m_selfRank == 0);
    SetShown(selfOther, m_selfRank != 0);
    if (m_selfRank == 0) return;
    const char* ending = m_selfRank == 1 ? "nd" : m_selfRank == 2 ? "rd" : "th";
    otherRank->text = Format("<size=72>{0}</size>{1}", m_selfRank + 1, ending);
}
common::Value UIRewardWatchControl::LobbyOptionsAfter() const {
    return BattleMatchData::ModeData.roomSize == 1 ? BattleData::BackLobbyData : common::Value();
}
void RewardResultItem::SetInfo(const std::string& name, int32_t points, bool isSelf) {
    constexpr engine::Color SelfCol{42, 223, 46, 255};
    playerName->text = name;
    playerName->color = isSelf ? SelfCol : engine::Color();
    back->sprite = isSelf ? "CardOn" : "Card";
    score->text = Format("{0}", points);
}

// --- Versus

static Ref<UIVersusWatchControl> s_versus;

void UIVersusWatchControl::Show() { Open(s_versus); }
void UIVersusWatchControl::ShowEnd() {
    Show();
    if (s_versus) s_versus->UpdateEnd();
}
void UIVersusWatchControl::Hide() {
    IsShow = false;
    if (s_versus) s_versus->Owner().SetActive(false);
}
void UIVersusWatchControl::OnAwake() { s_versus = this; }
void UIVersusWatchControl::OnDestroy() {
    if (s_versus == this) s_versus = nullptr, IsShow = false;
}
void UIVersusWatchControl::OnEnable() {
    for (const auto& node : {winNode, loseNode, drawNode, lobbyBtn}) SetShown(node, false);
    versusResult->Owner().SetActive(false);
}
void UIVersusWatchControl::UpdateEnd() {
    const sim::Frame* frame = VorlanTools::GetFrame();
    const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(CameraFollow::GetEntity(true)) : nullptr;
    if (kda) ShowMessage(kda->CurrData.Rank == 2 ? drawNode : kda->CurrData.Rank == 1 ? winNode : loseNode);
}
void UIVersusWatchControl::ShowResults() {
    Panels::Info.Hide();
    versusResult->Owner().SetActive(true);
    versusResult->UpdateResults();
    SetShown(lobbyBtn, true);
}
common::Value UIVersusWatchControl::LobbyOptionsAfter() const { return BattleData::BackLobbyData; }

void UIVersusResult::ShowEnd() {
    Show();
    if (UIVersusResult* panel = Find()) panel->UpdateResults();
}
void UIVersusResult::OnAwake() {
    m_won = blueResult->sprite;
    m_lost = redResult->sprite;
}
void UIVersusResult::OnEnable() {
    for (const auto& team : {blueTeam, redTeam})
        for (Object* row : team->Children()) row->SetActive(false);
    for (const auto& node : {blueWinFx, redWinFx, blueFinal, redFinal}) SetShown(node, false);
}
void UIVersusResult::ShowStatistics() { SetShown(statisticsControl, true); }

void UIVersusResult::UpdateResults() {
    sim::Frame* frame = VorlanTools::GetFrame();
    if (!frame) return;
    const auto scores = sim::VersusSystem::CalcScore(*frame);
    const int32_t blue = scores.Even, red = scores.Odd, perSecond = sim::PrototypeConfig::UpdateFPS();
    const int32_t ticks = frame->Global()->GameEndTick - frame->Global()->GameStartTick;
    const int32_t seconds = perSecond > 0 ? ticks / perSecond : 0;
    time->text = Format("{0:D2}:{1:D2}", seconds / 60, seconds % 60);
    for (const bool isRed : {false, true}) {
        const auto rows = (isRed ? redTeam : blueTeam)->Children();
        const auto people = PeopleOfSide(*frame, isRed);
        constexpr float Fitting = 8; // rows; of more, each is smaller
        (isRed ? redTeam : blueTeam)->Scale =
            glm::vec3(std::min(1.f, Fitting / float(std::max<size_t>(people.size(), 1))));
        for (size_t i = 0; i < std::min(rows.size(), people.size()); ++i) {
            const auto* kda = frame->TryGet<sim::KdaRecord>(people[i]);
            const auto head = UIWatchControl::GetHeadInfo(frame->Get<sim::Avatar>(people[i]).UserId);
            rows[i]
                ->GetBelow<VersusResultItem>(engine::Which::All)
                ->UpdateData(people[i], kda ? kda->ResultData.VersusScore : 0, head.Icon, head.Frame);
            rows[i]->SetActive(true);
        }
    }
    const float width = engine::SizeOf(*blueProgress).x;
    Grow(true, blue, width, blue >= red);
    Grow(false, red, width, red > blue);
    blueResult->sprite = blue == red ? draw : blue > red ? m_won : m_lost;
    redResult->sprite = blue == red ? draw : red > blue ? m_won : m_lost;
    for (auto [animation, wins] : {std::pair(blueAnimation, blue > red), {redAnimation, red > blue}})
        if (animation) animation->Play(wins ? winAnimation : loseAnimation);
    SetShown(blueWinFx, blue > red);
    SetShown(redWinFx, red > blue);
}

// The bar and its number, to their shares of the target. Who has won shows when both stand still.
void UIVersusResult::Grow(bool isBlue, int32_t points, float width, bool isLast) {
    const float part = std::min(float(points) / float(std::max(sim::VersusGameConfig::TargetScore, 1)), 1.f);
    const float seconds = std::max(maxAnimationTime * part, 0.01f), height = progressBaseHeight * part;
    const Ref<Object>& bar = isBlue ? blueProgress : redProgress;
    const Ref<engine::Text>& number = isBlue ? blueScore : redScore;
    engine::SetWidth(*bar, width);
    engine::SetHeight(*bar, 0);
    engine::TweenValue(0, 1, seconds,
                       [=](float value) {
                           engine::SetHeight(*bar, height * value);
                           number->text = Format("{0}", int32_t(float(points) * value));
                       })
        .Ease(isBlue ? blueCurve : redCurve)
        .EndWith(Owner())
        .OnComplete([=, this] {
            if (!isLast) return;
            SetShown(blueFinal, true);
            SetShown(redFinal, true);
        });
}

void VersusResultItem::UpdateData(lockstep::EntityHandle entity, int32_t points, int32_t iconId, int32_t frameId) {
    constexpr engine::Color Own{0, 255, 79, 255};
    const RoomData* data = RoomData::GetData(entity);
    name->text = data ? data->Name : "";
    name->color = CameraFollow::IsSelf(entity) ? Own : engine::Color();
    back->sprite = CameraFollow::IsSelf(entity) ? "CardOn" : "Card";
    score->text = Format("{0}", points);
    head->UpdateImg(iconId, frameId);
}

} // namespace client
