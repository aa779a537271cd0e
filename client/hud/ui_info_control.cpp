#include "client/hud/ui_info_control.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/screen_host.h"
#include "client/hud/air_drop_clock.h"
#include "client/hud/map_airdrops.h"
#include "client/hud/ui_player_info.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_versus_info.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/tables/map_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_node_item.h"
#include "common/format.h"
#include "engine/reflect/register.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/birth_config.h"

namespace client {

using sim::GameModel;

COMPONENT(UIInfoControl, SimViewCallbacks, showNode, rewardInfoControl, versusInfo, tip, rankNode, rankText, rank2Text,
          effItems, effKeyName, teamEmoteNode, mapNode, OnClickSetting)

[[maybe_unused]] static const bool s_isInfoKnown =
    Panels::Add(Panels::Info, &UIInfoControl::Show, &UIInfoControl::Hide);

void UIInfoControl::OnAwake() {
    Instance = this;
    for (UIPoisonView* view : Owner().AllBelow<UIPoisonView>(engine::Which::All)) m_poisonViews.push_back(view);
    Listen();
    CameraFollow::OnUpdateCamera.Add(
        [this](sim::Frame&) {
            for (const auto& view : m_poisonViews)
                if (view) view->SetE(CameraFollow::Followed());
        },
        this);
    UIMiniAirdropControl::UpdateAirDropTip = [](int32_t ticks) {
        if (Instance) Instance->UpdateAirDropTip(ticks);
    };
}
void UIInfoControl::OnDestroy() {
    CameraFollow::OnUpdateCamera.RemoveOwner(this);
    lockstep::SimEventDispatcher::UnsubscribeAll(&m_poisonViews);
    if (Instance == this) Instance = nullptr;
}
void UIInfoControl::OnEnable() {
    SimViewCallbacks::OnEnable();
    UpdateAirDropTip(0);
    ShowTip(0); // hides the tip of the last battle
    UpdateMap();
}

// --- Simulation events. They are received while the panel is hidden, too.

void UIInfoControl::Listen() {
    using lockstep::SimEventDispatcher::Subscribe;
    const void* listener = &m_poisonViews;
    Subscribe<sim::EventOnNewbieTxt>(listener, [this](sim::EventOnNewbieTxt& e) {
        if (!sim::BirthConfig::IsChallenge()) ShowTip(e.TxtId);
    });
    Subscribe<sim::EventOnVersusTxt>(listener, [this](sim::EventOnVersusTxt& e) {
        if (e.Entity == CameraFollow::Self()) ShowTip(e.TxtId);
    });
    // Shown only by the next view update, the contents would miss the events of the fight's first tick.
    Subscribe<sim::EventGameStart>(listener,
                                   [this](sim::EventGameStart& e) { UpdateShowNode(VorlanTools::FrameOf(e.Game())); });
}
void UIInfoControl::OnGameResync(SimGame&) { ShowTip(0); } // the event that ends the tip may be among the skipped ones
void UIInfoControl::ShowTip(int32_t textId) {
    SetShown(tip, textId > 0);
    if (textId > 0) tip->SetTextKey(NewbieAssetConfig::Instance().GetTargetData(textId).txt2Key);
}

// --- At each view update

void UIInfoControl::OnUpdateView(sim::Frame& frame) {
    UpdateShowNode(frame);
    if (BattleResultData::IsEnd) UpdateAirDropTip(0); // hides the countdown, which isn't updated any more
    UpdateRank();
    UpdateEffect(frame);
    SetShown(teamEmoteNode, CameraFollow::IsFollowSelf() && frame.GameStatus() == sim::GameStatus::Gaming &&
                                frame.Global()->TeamPlayerNum > 1);
    if (rewardInfoControl) rewardInfoControl->UpdateRewardInfo(frame);
    if (versusInfo) versusInfo->OnUpdate(frame);
}

void UIInfoControl::UpdateShowNode(const sim::Frame& frame) {
    const bool isShown = !UIPlayerInfo::IsWaiting(frame);
    if (!showNode || showNode->IsActive() == isShown) return;
    showNode->SetActive(isShown);
    if (!isShown) return;
    UpdateMap();
}
void UIInfoControl::UpdateMap() { SetShown(mapNode, BattleMatchData::MapData().HasMin()); }

void UIInfoControl::UpdateRank() {
    using namespace BattleResultData;
    const bool isShown = !CameraFollow::IsFollowSelf() && sim::BirthConfig::GameModel1 == GameModel::Battle &&
                         TeamRank != 0 && CameraFollow::IsWatchOther;
    SetShown(rankNode, isShown);
    if (!isShown || (m_rank == TeamRank && m_totalRank == TotalTeamCount)) return;
    m_rank = TeamRank;
    m_totalRank = TotalTeamCount;
    rankText->text = std::to_string(m_rank);
    rank2Text->text = common::Format("/{0}", m_totalRank);
}

void UIInfoControl::UpdateEffect(sim::Frame& frame) {
    if (!effItems) return;
    const lockstep::EntityHandle entity = CameraFollow::Followed();
    const int32_t key = effKeyName.empty() ? -1 : sim::SdGraphConfig::GetVarKey(effKeyName);
    const bool isKnown = key != -1 && frame.Exists(entity) && !BattleResultData::IsEnd;
    effItems->SetNode(isKnown ? int32_t(sim::StateDevSystem::GetKeepVar(frame, entity, key).Raw >> 16) : -1);
}

void UIInfoControl::UpdateAirDropTip(int32_t ticks) {
    if (auto* clock = Owner().Get<AirDropClock>()) clock->UpdateAirDropTip(ticks);
}
void UIInfoControl::OnClickSetting() { Screens().ShowSettings(); }

} // namespace client
