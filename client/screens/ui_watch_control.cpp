#include "client/screens/ui_watch_control.h"

#include <charconv>

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/object_tools.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/match_utils.h"
#include "client/screens/load_controller.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/item_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_head.h"
#include "client/widgets/ui_loading.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "lockstep/session/network.h"
#include "lockstep/session/runner.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/kda.h"
#include "sim/tables/birth_config.h"

namespace client {

using common::Format, engine::Object, engine::Ref;

COMPONENT(UIWatchChampionItem, engine::Component, nameText, head)
COMPONENT(UIWatchControl, engine::Component, btnNode, defeatedNode, failNode, failWatchNode, championNode, winNode,
          watchNameText, lobbyBaseTexts, lobbyTexts, defeatNameText, failRankText, rankText, rank2Text, championItems,
          crewNode, outNode, nextNodes, delayShowFailTime, delayWatchTeamTime, delayWatchChampionTime,
          delayBackLobbyTime, OnWatchClick, OnLobbyClick)

static auto& s_dict = common::PerBattle<std::map<int32_t, Constants::PlayerValues>>(); // the players' profiles

// --- Opening and closing

void UIWatchControl::Show() {
    if (Find() && Find()->Owner().IsActive()) return;
    IsShow = true;
    BattlePanel::Show();
    if (Find()) Find()->Owner().MoveToFront();
    for (auto* panel : {&Panels::Knapsack, &Panels::Map, &Panels::PickProp, &Panels::Signal}) panel->Hide();
}
void UIWatchControl::Hide() {
    IsShow = false;
    BattlePanel::Hide();
}
void UIWatchControl::ShowEnd() {
    Show();
    if (Find()) Find()->UpdateEndNodes();
}
void UIWatchControl::ShowTeamDeath(bool inWatchTeaming) {
    Show();
    if (Find()) Find()->UpdateNodes(inWatchTeaming);
}

void UIWatchControl::OnAwake() {
    GameEvent::RegEvent("UIWatchControl_ToLobby", this,
                        [this](const GameEvent::Args& args) { BackToLobby(args.empty() ? common::Value() : args[0]); });
}
void UIWatchControl::OnDestroy() { GameEvent::UnRegAllEvent(this); }

void UIWatchControl::OnEnable() {
    m_nextAc = nullptr;
    m_delayTime1 = m_delayTime2 = 0;
    for (const auto& node : {defeatedNode, failNode, championNode, winNode, btnNode}) SetShown(node, false);
    SetShown(defeatNameText, false); // may still show the last battle's killer
    watchNameText->SetTextKey("Watch_WATCHING");
    m_lastTime = -1;
    for (const auto& text : lobbyTexts) SetShown(text, false);
    for (const auto& text : lobbyBaseTexts) SetShown(text, true);
    UpdateNodes(false);
}

// --- Death

void UIWatchControl::After(float seconds, void (UIWatchControl::*step)()) {
    m_delayTime1 = seconds;
    m_nextAc = step;
}

void UIWatchControl::UpdateNodes(bool inWatchTeaming) {
    if (BattleResultData::IsEnd) return;
    const bool isOut = BattleResultData::TeamRank != 0;
    if (!isOut && (inWatchTeaming || BattleResultData::Rank == 0)) return;
    if (!inWatchTeaming) {
        SetShown(defeatedNode, true);
        UpdateBeingKill();
    }
    if (isOut)
        After(inWatchTeaming ? 0.01f : delayShowFailTime, &UIWatchControl::FailStep);
    else
        After(delayWatchTeamTime, &UIWatchControl::WatchStep);
}

void UIWatchControl::FailStep() {
    SetShown(btnNode, false);
    SetShown(defeatedNode, false);
    SetShown(failNode, true);
    SetShown(failWatchNode, false);
    failRankText->text = Format("#<color=#00DBFF><size=98>{0}<color=#FFFFFF><size=44> /{1}", BattleResultData::TeamRank,
                                BattleResultData::TotalTeamCount);
}
void UIWatchControl::WatchStep() {
    SetShown(defeatedNode, false);
    SetShown(btnNode, true);
    CameraFollow::FindNextFollow({});
}

void UIWatchControl::UpdateBeingKill() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto* fsm = frame ? frame->TryGet<sim::CombatFsm>(self) : nullptr;
    const auto* kda = frame ? frame->TryGet<sim::KdaRecord>(self) : nullptr;
    if (!fsm || fsm->State != sim::CombatState::Death || !kda) return;
    const auto* link = frame->TryGet<sim::InputLink>(self);
    if (link && link->IsLeave) return; // the player surrendered
    const auto* killer = frame->TryGet<sim::Avatar>(kda->Killer);
    if (killer) defeatNameText->SetTextKey("Watch_By", {BattleMatchData::GetName(killer->UserId)});
    SetShown(defeatNameText, killer != nullptr);
}

void UIWatchControl::OnWatchClick() {
    if (BattleResultData::TeamRank != 0) CameraFollow::IsWatchOther = true;
    for (const auto& node : {defeatedNode, failNode, championNode, winNode}) SetShown(node, false);
    SetShown(btnNode, true);
    CameraFollow::FindNextFollow({});
}

// --- The end

void UIWatchControl::UpdateEndNodes() {
    SetShown(failWatchNode, false);
    SetShown(btnNode, false);
    m_delayTime2 = delayBackLobbyTime;
    if (!BattleResultData::IsEnd) return;
    const int32_t rank = BattleResultData::TeamRank;
    if (rank == 1) return SetShown(winNode, true);
    if (rank == 2) return After(delayWatchChampionTime, &UIWatchControl::ChampionStep);
    if (CameraFollow::IsWatchOther) return ChampionStep();
    if (failNode->IsActive()) return; // the rank is shown already
    const bool isTold = defeatedNode->IsActive();
    SetShown(defeatedNode, true);
    After(isTold ? 0.01f : delayShowFailTime, &UIWatchControl::FailStep);
}

void UIWatchControl::ChampionStep() {
    SetShown(defeatedNode, false);
    SetShown(championNode, true);
    UpdateChampions();
    CameraFollow::IsWatchOther = true;
    CameraFollow::FindNextFollow({});
}

void UIWatchControl::UpdateChampions() {
    rankText->text = Format("{0}", BattleResultData::TeamRank);
    rank2Text->text = Format("/{0}", BattleResultData::TotalTeamCount);
    const std::vector<BattlePlayerResult> winners = BattleResultData::GetNo1();
    const bool hasPeople = std::ranges::any_of(winners, [](const BattlePlayerResult& winner) { return !winner.Art; });
    if (hasPeople && !BattleMatchData::IsLocal())
        for (const auto& item : championItems) SetShown(item, false);
    for (size_t i = 0; i < championItems.size(); ++i) {
        UIWatchChampionItem& item = *championItems[i];
        if (i < winners.size()) {
            const HeadInfo head = GetHeadInfo(winners[i].Id);
            item.nameText->text = winners[i].Name;
            item.head->InitHead({});
            item.head->UpdateImg(head.Icon, head.Frame);
        }
        SetShown(championItems[i], i < winners.size());
    }
}

void UIWatchControl::OnFrame() {
    const float passed = engine::Time::Delta();
    if (m_delayTime1 > 0 && (m_delayTime1 -= passed) <= 0)
        if (auto step = std::exchange(m_nextAc, nullptr)) (this->*step)();
    if (m_delayTime2 > 0) {
        m_delayTime2 -= passed;
        const int seconds = std::max(int(m_delayTime2), 0);
        if (seconds != m_lastTime) {
            m_lastTime = seconds;
            for (const auto& text : lobbyTexts) {
                text->SetArgs({seconds});
                SetShown(text, true);
            }
            for (const auto& text : lobbyBaseTexts) SetShown(text, false);
        }
        SetShown(btnNode, false);
        if (m_delayTime2 <= 0) return BackToLobby({});
    }
    // Online, the player's death may be known a moment before the killer.
    if (defeatedNode->IsActive() && !defeatNameText->Owner().IsActive()) UpdateBeingKill();
    UpdateButtons();
    const RoomData* watched = RoomData::GetData(CameraFollow::Followed());
    if (watched && watched->Name != watchNameText->textKey) watchNameText->SetTextKey(watched->Name);
}

void UIWatchControl::UpdateButtons() {
    const bool isOver = m_delayTime2 > 0; // its result stays
    // Players who leave before their team is defeated keep the rank of their own death.
    const bool crewFights = !isOver && BattleResultData::Rank != 0 && BattleResultData::TeamRank == 0;
    SetShown(crewNode, crewFights);
    // In challenges players respawn soon, and a press on the lobby button would end the lesson.
    SetShown(outNode, !crewFights && !sim::BirthConfig::IsChallenge());
    // Not before the defeat has been shown, as the thumb that fired may still tap there.
    const bool hasNext =
        !isOver && !defeatedNode->IsActive() && (!btnNode->IsActive() || CameraFollow::CanWatchList.size() > 1);
    for (const auto& node : nextNodes) SetShown(node, hasNext);
}

// --- Back to the lobby

void UIWatchControl::LeaveBattle(std::function<void(bool)> continuation) {
    static constexpr const char* Reason = "正在结算...";
    for (auto* panel : {&Panels::Knapsack, &Panels::Map, &Panels::PickProp, &Panels::Signal, &Panels::Info,
                        &Panels::Input, &Panels::MainPlayer, &Panels::Kda})
        panel->Hide();
    if (lockstep::SessionRunner* runner = lockstep::SessionRunner::Default()) runner->IsEnd = true;
    if (BattleMatchData::IsLocal()) {
        if (BattleData::IsLocal) continuation(true);
        return;
    }
    UILoading::Instance().Show(Reason);
    MatchUtils::LeaveMatch([continuation = std::move(continuation)](bool hasLeft) {
        if (!BattleResultData::GameResult.IsNull()) BattleLogData::Leave(BattleResultData::Rank);
        UILoading::Instance().Hide(Reason);
        continuation(hasLeft);
    });
}

void UIWatchControl::BackToLobby(common::Value options) {
    Hide();
    LoadController::LoadGame(false);
    LeaveBattle([options = std::move(options)](bool hasLeft) {
        if (!hasLeft) return Show(); // the player can try again
        if (!GuideAssetConfig::IsEnd()) engine::Settings::SetInt("GuideRank", BattleResultData::TeamRank);
        VorlanConstants::LeaveRoom();
        DuvSceneManager::Instance().LoadScene("Lobby", options.IsEmpty() ? BattleData::BackLobbyData : options);
    });
}

// --- Avatar pictures

common::Task<> UIWatchControl::UpdateHead(sim::Frame* frame) {
    if (!frame) frame = VorlanTools::GetFrameVerified();
    if (!frame || BattleMatchData::IsLocal()) co_return;
    std::vector<int32_t> users;
    for (auto [entity, avatar] : frame->All<sim::Avatar>())
        if (avatar->UserId >= 1) users.push_back(avatar->UserId);
    if (users.empty()) co_return;
    auto players = co_await Constants::GetPlayerData(std::move(users));
    players.merge(s_dict); // keeps known profiles that are missing in the response
    s_dict = std::move(players);
}

UIWatchControl::HeadInfo UIWatchControl::GetHeadInfo(int32_t userId) {
    if (const auto found = s_dict.find(userId); found != s_dict.end()) {
        auto read = [&](const char* key) {
            const common::Value* value = found->second.TryGet(key);
            const std::string text = value ? ToText(*value) : "";
            int32_t number = 0;
            std::from_chars(text.data(), text.data() + text.size(), number);
            return number;
        };
        return {read("pictureItemId"), read("frameItemId")};
    }
    const auto found = BattleResultData::HeadShotDict.find(userId);
    if (found == BattleResultData::HeadShotDict.end()) return {};
    int32_t icon = ItemConfig::GetHeadIconItemId(found->second.IconId);
    if (userId == GameData::UserId()) // the battle assigns random pictures, as for bots
        icon = GameData::AvatarItemId != 0 ? GameData::AvatarItemId : BattleResultData::SelfResult.AvatarId * 100;
    return {icon, ItemConfig::GetHeadFrameItemId(found->second.FrameId)};
}

} // namespace client
