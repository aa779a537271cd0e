#include "client/hud/ui_info_control.h"

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/panels.h"
#include "client/bridge/vorlan_constants.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/framework/content_ticks.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/screen_host.h"
#include "client/hud/map_airdrops.h"
#include "client/hud/ui_player_info.h"
#include "client/hud/ui_reward_info_control.h"
#include "client/hud/ui_versus_info.h"
#include "client/net/battle_match_data.h"
#include "client/net/battle_result_data.h"
#include "client/net/voice_chat.h"
#include "client/tables/map_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/widgets/duv_button.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/marks.h"
#include "client/widgets/ui_node_item.h"
#include "common/format.h"
#include "engine/animation/animation.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/render/material.h"
#include "engine/scene/time.h"
#include "engine/ui/button.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "sim/commands/cue.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/prototype_config.h"

namespace client {

using sim::GameModel;

COMPONENT(UIInfoControl, SimViewCallbacks, showNode, rewardInfoControl, versusInfo, tip, wifiNode, wifi1Node, wifi2Node,
          wifi3Node, wifiText, wifiMin, wifiMax, wifiInterval, networkTipNode, normalLag, chaseFrameLag, batteryNode,
          battery1Node, battery2Node, battery1Img, battery2Img, batteryInterval, battery1Top, testBatteryValue,
          rankNode, rankText, rank2Text, airDropNode, airdropTipNode, airdropAudio, airdropText, airdropImage,
          airDropAn, needPlayAirDropAn, splashScreenImage, causeHarmNode, causeHarmDelayTime, effItems, effKeyName,
          teamEmoteNode, helpBtn, warnBtn, resBtn, helpImg, warnImg, resImg, mapNode, voice1Btn, chat1Btn,
          voice1LimitNode, voice1BlackNode, chat1LimitNode, chat1BlackNode, OnClickSetting, OnClickEmoteBtn,
          OnClickVoice, OnClickMessage)

[[maybe_unused]] static const bool s_isKnown = Panels::Add(Panels::Info, &UIInfoControl::Show, &UIInfoControl::Hide);

static bool IsChallenge() { return sim::BirthConfig::GameModel1 == GameModel::Challenge; }

void UIInfoControl::OnAwake() {
    Instance = this;
    for (UIPoisonView* view : Owner().AllBelow<UIPoisonView>(Which::All)) m_poisonViews.push_back(view);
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
    m_causeHarmTime = 0;
    SetShown(causeHarmNode, false);
    m_splashScreenTime = m_splashScreenMaxTime = m_splashScreenAlpha = 0;
    SetShown(splashScreenImage, false);
    ShowTip(0); // of the last battle
    UpdateMap();
    UpdateVoice();
}

// --- What happens. It is heard while the display is hidden, too.

void UIInfoControl::Listen() {
    using lockstep::SimEventDispatcher::Subscribe;
    const void* listener = &m_poisonViews;
    Subscribe<sim::EventCauseHarm>(listener, [this](sim::EventCauseHarm& e) {
        if (e.Entity != CameraFollow::Self()) return;
        m_causeHarmTime = causeHarmDelayTime;
        SetShown(causeHarmNode, true);
    });
    Subscribe<sim::EventSplashScreen>(listener, [this](sim::EventSplashScreen& e) {
        if (!CameraFollow::IsFollow(e.Entity)) return;
        m_splashScreenTime = m_splashScreenMaxTime = float(e.Duration) / ContentTicks;
        m_splashScreenAlpha = ToFloat(e.Alpha);
        splashScreenImage->color = engine::ToColor(glm::vec4(ToScene(e.Color), m_splashScreenAlpha));
    });
    Subscribe<sim::EventOnNewbieTxt>(listener, [this](sim::EventOnNewbieTxt& e) {
        if (!IsChallenge()) ShowTip(e.TxtId);
    });
    Subscribe<sim::EventOnVersusTxt>(listener, [this](sim::EventOnVersusTxt& e) {
        if (e.Entity == CameraFollow::Self()) ShowTip(e.TxtId);
    });
}
void UIInfoControl::ShowTip(int32_t textId) {
    SetShown(tip, textId > 0);
    if (textId > 0) tip->SetTextKey(NewbieAssetConfig::Instance().GetTargetData(textId).txt2Key);
}

// --- At each view update

void UIInfoControl::OnUpdateView(SimGame&) {
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    UpdateShowNode(frame);
    if (!frame) return;
    if (BattleResultData::IsEnd) UpdateAirDropTip(0); // nobody counts on
    UpdateRank();
    UpdateEffect(*frame);
    SetShown(teamEmoteNode, CameraFollow::IsFollowSelf() && frame->GameStatus() == sim::GameStatus::Gaming &&
                                frame->Global()->TeamPlayerNum > 1);
    if (rewardInfoControl) rewardInfoControl->UpdateRewardInfo(*frame);
    if (versusInfo) versusInfo->OnUpdate(*frame);
}

void UIInfoControl::UpdateShowNode(const sim::Frame* frame) {
    const bool isShown = frame && !UIPlayerInfo::IsWaiting(*frame);
    if (!showNode || showNode->IsActive() == isShown) return;
    showNode->SetActive(isShown);
    if (!isShown) return;
    UpdateMap();
    UpdateVoice();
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
    constexpr int32_t Least = 10;
    constexpr float Whole = 300;
    const bool isShown = ticks >= Least && !BattleResultData::IsEnd;
    if (isShown && !airDropNode->IsActive() && airdropAudio) AudioManager::Instance().PlaySound(*airdropAudio);
    SetShown(airDropNode, isShown);
    SetShown(airdropTipNode, isShown && CameraFollow::OpenNewbieTip());
    if (!isShown) return;
    airdropImage->fillAmount = float(ticks) / Whole;
    const int32_t seconds = ticks / sim::PrototypeConfig::UpdateFPS() + 1;
    if (seconds == m_lastNum) return;
    m_lastNum = seconds;
    airdropText->text = std::to_string(seconds);
    if (airDropAn && std::ranges::find(needPlayAirDropAn, seconds) != needPlayAirDropAn.end()) {
        airDropAn->Rewind();
        airDropAn->Play();
    }
}

// --- In each frame

void UIInfoControl::OnFrame() {
    UpdateHarm();
    UpdateWifi();
    UpdateBattery();
    UpdateCues();
    UpdateSplash();
    UpdateVoice();
}

void UIInfoControl::UpdateHarm() {
    if (m_causeHarmTime > 0) m_causeHarmTime -= Time::Delta();
    SetShown(causeHarmNode, m_causeHarmTime > 0);
}
void UIInfoControl::UpdateSplash() {
    if (m_splashScreenTime > 0) m_splashScreenTime -= Time::Delta();
    const bool isShown = m_splashScreenTime > 0;
    SetShown(splashScreenImage, isShown);
    if (isShown)
        splashScreenImage->color.A =
            uint8_t(std::clamp(m_splashScreenAlpha * m_splashScreenTime / m_splashScreenMaxTime, 0.f, 1.f) * 255);
}

void UIInfoControl::UpdateWifi() {
    const int32_t ping = VorlanConstants::Ping();
    const auto runner = lockstep::SessionRunner::Default();
    SetShown(networkTipNode, ping > (runner && runner->IsStalling() ? chaseFrameLag : normalLag));
    SetShown(wifiNode, !IsChallenge());
    if (IsChallenge() || (m_wifiTime += Time::UnscaledDelta()) < wifiInterval) return;
    m_wifiTime = 0;
    const bool isGood = ping<wifiMin, isBad = ping> wifiMax;
    SetShown(wifi1Node, isGood);
    SetShown(wifi2Node, !isGood && !isBad);
    SetShown(wifi3Node, isBad);
    constexpr const char *Wifi1Format = "<color=#2ADF2E>{0} <size=14>ms</color>",
                         *Wifi2Format = "<color=#FF8400>{0} <size=14>ms</color>",
                         *Wifi3Format = "<color=#CD2B00>{0} <size=14>ms</color>";
    wifiText->text = common::Format(isGood ? Wifi1Format : isBad ? Wifi3Format : Wifi2Format, ping);
}

float UIInfoControl::BatteryLevel() { return engine::Device::Battery(); }
void UIInfoControl::UpdateBattery() {
    SetShown(batteryNode, !IsChallenge());
    if (IsChallenge() || !battery1Node) return;
    if (m_batteryTime > 0) {
        m_batteryTime -= Time::UnscaledDelta();
        return;
    }
    m_batteryTime = batteryInterval;
    float level = std::min(BatteryLevel(), 1.f);
    if (level < 0) level = testBatteryValue;
    SetShown(battery1Node, level >= 0 && level <= battery1Top);
    SetShown(battery2Node, level > battery1Top);
    if (level >= 0) battery1Img->fillAmount = battery2Img->fillAmount = level;
}

// --- Messages to the team

static int32_t CueTick(int32_t type) { // until it can be sent again; -1: never
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    return frame && frame->Exists(self) ? sim::CommandCue::GetTick(*frame, self, type) : -1;
}
void UIInfoControl::UpdateCues() {
    if (!teamEmoteNode || !teamEmoteNode->IsActive()) return;
    const std::array<Cue, 3> cues = Cues();
    for (int32_t type = 0; type < int32_t(cues.size()); ++type) {
        const int32_t ticks = CueTick(type);
        if (ticks < 0) return;
        cues[size_t(type)].Button->interactable = ticks < 1;
        cues[size_t(type)].Wait->fillAmount =
            ticks < 1 ? 0 : 1 - float(ticks) / float(std::max(sim::AvatarConfig::CueInterval1, 1));
    }
}
void UIInfoControl::OnClickEmoteBtn(int32_t type) {
    if (CueTick(type) == 0) LocalCommand::SendCueCommand(type);
}

// --- Voice and settings

void UIInfoControl::UpdateVoice() {
    const bool isOn = VoiceChatUtil::OpenGameVoice(), isThere = isOn && VoiceChatUtil::InRoom();
    voice1Btn->SetForbidden(!isThere);
    chat1Btn->SetForbidden(!isThere);
    SetShown(voice1BlackNode, !isThere);
    SetShown(chat1BlackNode, !isThere);
    SetShown(voice1LimitNode, isOn && !Screens().OpensMic());
    SetShown(chat1LimitNode, isOn && !Screens().OpensEar());
}
void UIInfoControl::OnClickVoice() {
    if (VoiceChatUtil::OpenGameVoice() && VoiceChatUtil::InRoom()) Screens().SwitchMic();
}
void UIInfoControl::OnClickMessage() {
    if (VoiceChatUtil::OpenGameVoice() && VoiceChatUtil::InRoom()) Screens().SwitchEar();
}
void UIInfoControl::OnClickSetting() { Screens().ShowSettings(); }

} // namespace client
