#include "client/net/voice_chat.h"

#include <algorithm>
#include <cmath>

#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/net/battle_match_data.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/tables/base_config.h"
#include "common/errors.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "engine/scene/time.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(VoiceChatControl, engine::Component)

namespace {

engine::Ref<VoiceChatControl> g_instance;
auto& g_currTeamName = common::PerPlayer<std::string>();

std::string OwnName() { return std::to_string(GameData::UserId()); }
// Error codes that don't affect the conversation.
bool IsHarmless(const std::exception& error) {
    std::string text = error.what();
    for (const char* number : {"5031", "20124", "10028"})
        if (text.find(number) != std::string::npos) return true;
    return false;
}

float FromDevice(int volume) { return std::clamp(float(volume + 50) / 60, 0.0f, 1.0f); }
int ToDevice(float volume) {
    if (volume < 0) return VoiceChatControl::MinVolume;
    return int(std::min(volume, 1.0f) * 60 - 50);
}

} // namespace

VoiceChatControl& VoiceChatControl::Instance() {
    if (g_instance) return *g_instance;
    engine::Object& object = engine::NewObject("Parlan");
    engine::KeepOverLoads(object);
    g_instance = &object.Add<VoiceChatControl>();
    return *g_instance;
}
void VoiceChatControl::UnInit() {
    if (!g_instance) return;
    g_instance->SetMicMute(true);
    g_instance->Owner().Destroy();
    g_instance = nullptr;
    SetCurrTeamName("");
}

void VoiceChatControl::OnAwake() {
    m_service = VoiceService::Instance();
    SetCurrTeamName("");
    m_service->ParticipantAdded.Add([this](auto participant) { OnAdded(participant); }, this);
    m_service->ParticipantRemoved.Add([this](auto participant) { OnRemoved(participant); }, this);
    auto forget = [this] {
        if (!CurrTeamName().empty()) {
            m_lost = CurrTeamName();
            m_triesLeft = 30;
        }
        SetCurrTeamName("");
    };
    m_service->ConnectionFailedToRecover.Add(forget, this);
}
// Pages join channels, too, but none does while a map loads.
void VoiceChatControl::OnFrame() {
    constexpr float Interval = 2;
    m_service->OnFrame();
    m_untilTry -= engine::Time::UnscaledDelta();
    if (m_lost.empty() || m_isSwitchingRoom || m_untilTry > 0 || m_triesLeft == 0) return;
    --m_triesLeft;
    m_untilTry = Interval;
    SwitchRoom(m_lost);
}
void VoiceChatControl::OnDestroy() {
    m_service->ParticipantAdded.RemoveOwner(this);
    m_service->ParticipantRemoved.RemoveOwner(this);
    m_service->ConnectionFailedToRecover.RemoveOwner(this);
    m_service->Logout();
}

const std::string& VoiceChatControl::CurrTeamName() { return g_currTeamName; }
void VoiceChatControl::SetCurrTeamName(const std::string& name) {
    if (g_currTeamName == name) return;
    g_currTeamName = name;
    GameEvent::DispatchEvent("Parlan_CurrTeamName", {name});
}
const VoiceService::Participants* VoiceChatControl::Participants() {
    if (g_currTeamName.empty()) return nullptr;
    auto& channels = VoiceService::Instance()->ActiveChannels;
    auto found = channels.find(g_currTeamName);
    if (found != channels.end()) return &found->second;
    SetCurrTeamName("");
    return nullptr;
}
bool VoiceChatControl::PlayerInRoom(const std::string& userName) const {
    const VoiceService::Participants* all = Participants();
    return all && std::ranges::any_of(*all, [&](const auto& each) { return each->DisplayName == userName; });
}
void VoiceChatControl::MutePlayer(const std::string& playerName, bool isMute) {
    const VoiceService::Participants* all = Participants();
    if (!all) return;
    auto found = std::ranges::find_if(*all, [&](const auto& each) { return each->DisplayName == playerName; });
    if (found == all->end()) return;
    isMute ? (*found)->MuteLocally() : (*found)->UnmuteLocally();
}

void VoiceChatControl::OnAdded(const std::shared_ptr<VoiceParticipant>& participant) {
    LoggerManager::UInfo("OnParticipantAdded " + participant->ChannelName + " " + participant->DisplayName);
    int32_t user = std::atoi(participant->DisplayName.c_str());
    participant->SpeechDetectedChanged.Add([user, speaker = participant.get()] {
        LoggerManager::UInfo(
            common::Format("OnParticipantSpeaking {0} {1}", speaker->DisplayName, speaker->SpeechDetected));
        GameEvent::DispatchEvent("OnParticipantSpeaking", {user, speaker->SpeechDetected});
    });
    if (VoiceChatUtil::CheckShield(user)) participant->MuteLocally(); // the service forgets it with the channel
    GameEvent::DispatchEvent("OnParticipantAdded", {user});
    GameEvent::DispatchEvent("OnParticipantChange");
}
void VoiceChatControl::OnRemoved(const std::shared_ptr<VoiceParticipant>& participant) {
    LoggerManager::UInfo("OnParticipantRemoved " + participant->ChannelName + " " + participant->DisplayName);
    GameEvent::DispatchEvent("OnParticipantRemoved", {std::atoi(participant->DisplayName.c_str())});
    GameEvent::DispatchEvent("OnParticipantChange");
}

// Android 12 has API level 31. Since then, Bluetooth headsets need a permission of their own.
bool VoiceChatControl::IsAndroid12AndUp() { return Host().AndroidLevel() > 30; }
std::string VoiceChatControl::GetBluetoothConnectPermissionCode() {
    return IsAndroid12AndUp() ? "android.permission.BLUETOOTH_CONNECT" : "";
}
bool VoiceChatControl::IsMicPermissionGranted() const {
    if (!Host().IsPermissionGranted) return true;
    return Host().IsPermissionGranted("android.permission.RECORD_AUDIO") &&
           (!IsAndroid12AndUp() || Host().IsPermissionGranted(GetBluetoothConnectPermissionCode()));
}
common::Task<> VoiceChatControl::AskForPermissions() {
    if (!Host().AskForPermission) co_return;
    if (IsAndroid12AndUp()) co_await Host().AskForPermission(GetBluetoothConnectPermissionCode());
    co_await Host().AskForPermission("android.permission.RECORD_AUDIO");
}

common::Task<> VoiceChatControl::Login() {
    auto service = m_service;
    if (service->IsLoggedIn()) co_return;
    try {
        co_await service->Login(OwnName());
    } catch (const std::exception& error) {
        if (!IsHarmless(error)) throw;
        LoggerManager::UError(error.what());
    }
}

common::Task<> VoiceChatControl::JoinRoom(std::string teamName) {
    auto service = m_service;
    if (!service->IsLoggedIn()) co_await Login();
    bool isRefused = false;
    try {
        co_await service->JoinGroupChannel(teamName);
    } catch (const common::InvalidOperationError&) {
        isRefused = true;
    } catch (const std::exception& error) {
        if (!IsHarmless(error)) throw;
        LoggerManager::UError(error.what());
    }
    if (isRefused) { // the next switch logs in again
        LoggerManager::UError("Parlan JoinRoom Failed");
        co_await service->Logout();
        co_return;
    }
    SetCurrTeamName(teamName);
}

common::Task<> VoiceChatControl::LeaveRoom(std::string) {
    m_lost.clear();
    if (m_leaving && !m_leaving->IsDone()) return *m_leaving;
    auto leave = [](std::shared_ptr<VoiceService> service) -> common::Task<> {
        co_await service->LeaveAllChannels();
        SetCurrTeamName("");
    };
    m_leaving = leave(m_service);
    return *m_leaving;
}

common::Task<bool> VoiceChatControl::SwitchRoom(std::string teamName) {
    if (m_isSwitchingRoom || (teamName == CurrTeamName() && PlayerInRoom(OwnName()))) co_return false;
    engine::Ref<VoiceChatControl> self = this;
    m_isSwitchingRoom = true;
    const std::string lost = m_lost;
    bool ok = true;
    try {
        co_await LeaveRoom(CurrTeamName());
        if (!self) co_return false;
        co_await JoinRoom(teamName);
    } catch (const std::exception& error) {
        common::SimLog::Error(error.what());
        ok = false;
    }
    if (!self) co_return false;
    m_isSwitchingRoom = false;
    if (CurrTeamName().empty() && teamName == lost) m_lost = lost; // tries again
    if (ok) LoggerManager::UInfo("Parlan SwitchRoom " + CurrTeamName());
    co_return ok;
}

float VoiceChatControl::MicVolume() const { return FromDevice(m_service->Input().Volume); }
void VoiceChatControl::SetMicVolume(float volume) {
    m_service->SetInput({ToDevice(volume), m_service->Input().IsMuted});
}
float VoiceChatControl::SpeakerVolume() const { return FromDevice(m_service->Output().Volume); }
void VoiceChatControl::SetSpeakerVolume(float volume) {
    m_service->SetOutput({ToDevice(volume), m_service->Output().IsMuted});
}
bool VoiceChatControl::MicMute() const { return m_service->Input().IsMuted; }
void VoiceChatControl::SetMicMute(bool isMute) { m_service->SetInput({m_service->Input().Volume, isMute}); }
bool VoiceChatControl::SpeakerMute() const { return m_service->Output().IsMuted; }
void VoiceChatControl::SetSpeakerMute(bool isMute) { m_service->SetOutput({m_service->Output().Volume, isMute}); }

namespace VoiceChatUtil {

static auto& g_shields = common::PerPlayer<std::vector<int32_t>>(); // ids of the blocked players
static auto& g_lastJoined = common::PerPlayer<std::string>();       // the last channel

bool OpenLobbyVoice() { return GameSetting::UsingVoice; }
bool OpenGameVoice() { return GameSetting::UsingVoice && !BattleData::IsLocal && BattleMatchData::TeamSize > 1; }
std::string LobbyTeamName() {
    if (!LobbyTeamUtils::InRoom() || MatchUtils::ModeData().teamSize <= 1) return {};
    return common::Format("Lobby_{0}__{1}", LobbyTeamUtils::Instance().RoomData().Id, BaseConfig::Version());
}
bool InRoom() { return VoiceChatControl::Instance().PlayerInRoom(OwnName()); }

void Init() {
    g_shields.clear();
    GameEvent::DispatchEvent("Parlan_Shield_Change", {0});
}

static bool IsOn(const std::string& key) { return engine::Settings::GetInt(key, 1) == 1; }
static std::string OwnKey(const char* key) { return GameSetting::ServerKey(common::Format("{0}_{1}", key, OwnName())); }
bool WasAskedForMic() { return engine::Settings::Has(OwnKey("MicAllowed")); }
bool IsMicAllowed() { return engine::Settings::GetInt(OwnKey("MicAllowed")) == 1; }
void AllowMic(bool isAllowed) {
    engine::Settings::SetInt(OwnKey("MicAllowed"), isAllowed);
    SetOpenMic(isAllowed);
}
void ForgetMicAnswer() {
    for (const char* key : {"MicAllowed", "OpenMic", "OnJoinOpenMic"}) engine::Settings::Remove(OwnKey(key));
}
bool OpenMic() { return IsMicAllowed() && IsOn(OwnKey("OpenMic")); }
void SetOpenMic(bool isOn) {
    engine::Settings::SetInt(OwnKey("OpenMic"), isOn);
    MuteMic();
}
bool OnJoinOpenMic() { return IsMicAllowed() && IsOn(OwnKey("OnJoinOpenMic")); }
void SetOnJoinOpenMic(bool isOn) { engine::Settings::SetInt(OwnKey("OnJoinOpenMic"), isOn); }

// Before joining, since others may listen there already.
static void ApplyJoinSettings() {
    engine::Settings::SetInt("OpenEar", IsOn("OnJoinOpenEar"));
    SetOpenMic(OpenMic() && OnJoinOpenMic()); // one that the player has closed stays closed
    MuteEar();
    SetMicValue(engine::Settings::GetFloat("MicVolume", 1));
    SetEarValue(engine::Settings::GetFloat("EarVolume", 1));
}
void SwitchTeam(const std::string& teamName, std::function<void(bool)> ac) {
    if (!GameSetting::UsingVoice || teamName.empty()) return ac ? ac(false) : void();
    // After a lost connection the player's own choice stays.
    if (std::exchange(g_lastJoined, teamName) != teamName) ApplyJoinSettings();
    VoiceChatControl::Instance().SwitchRoom(teamName);
}
void LeaveTeam(const std::string& teamName, std::function<void(bool)> ac) {
    g_lastJoined.clear();
    if (GameSetting::UsingVoice) return void(VoiceChatControl::Instance().LeaveRoom(teamName));
    if (ac) ac(false);
}

void SetMicValue(float value) {
    if (!GameSetting::UsingVoice) return;
    VoiceChatControl::Instance().SetMicVolume(value);
    LoggerManager::UInfo(common::Format("SetMicValue: {0}", VoiceChatControl::Instance().MicVolume()));
}
void SetEarValue(float value) {
    if (!GameSetting::UsingVoice) return;
    VoiceChatControl::Instance().SetSpeakerVolume(value);
    LoggerManager::UInfo(common::Format("SetEarValue: {0}", VoiceChatControl::Instance().SpeakerVolume()));
}
common::Task<> MuteMic() {
    if (!GameSetting::UsingVoice) co_return;
    if (OpenMic() && !VoiceChatControl::Instance().IsMicPermissionGranted())
        co_await VoiceChatControl::AskForPermissions();
    VoiceChatControl::Instance().SetMicMute(!OpenMic()); // the only place that opens it
    GameEvent::DispatchEvent("Parlan_Btn_Change");
}
void MuteEar() {
    if (!GameSetting::UsingVoice) return;
    VoiceChatControl::Instance().SetSpeakerMute(!IsOn("OpenEar"));
    GameEvent::DispatchEvent("Parlan_Btn_Change");
}

void ShieldOther(int32_t userId) {
    if (!GameSetting::UsingVoice) return;
    bool wasBlocked = std::erase(g_shields, userId) > 0;
    if (!wasBlocked) g_shields.push_back(userId);
    VoiceChatControl::Instance().MutePlayer(std::to_string(userId), !wasBlocked);
    GameEvent::DispatchEvent("Parlan_Shield_Change", {userId});
}
bool CheckShield(int32_t userId) { return GameSetting::UsingVoice && std::ranges::count(g_shields, userId) > 0; }
bool OtherInRoom(int32_t userId) {
    return GameSetting::UsingVoice && InRoom() && VoiceChatControl::Instance().PlayerInRoom(std::to_string(userId));
}

std::vector<int32_t> Others() {
    std::vector<int32_t> others;
    if (const VoiceService::Participants* all = VoiceChatControl::Participants())
        for (const auto& each : *all)
            if (each->DisplayName != OwnName()) others.push_back(std::atoi(each->DisplayName.c_str()));
    std::ranges::sort(others);
    return others;
}
bool IsSpeaking(int32_t userId) {
    const VoiceService::Participants* all = VoiceChatControl::Participants();
    const auto speaks = [name = std::to_string(userId)](const auto& each) {
        return each->DisplayName == name && each->SpeechDetected;
    };
    return all && std::ranges::any_of(*all, speaks) && !CheckShield(userId);
}
bool IsMicOpen() { return VoiceService::Instance()->IsRecording(); }

} // namespace VoiceChatUtil

SCRIPT_NAMESPACE(VoiceChatUtil)
    .Properties(SCRIPT_MEMBERS(VoiceChatUtil, OpenLobbyVoice, InRoom, WasAskedForMic))
    .Functions(SCRIPT_MEMBERS(VoiceChatUtil, ForgetMicAnswer, ShieldOther, CheckShield, IsSpeaking));

} // namespace client
