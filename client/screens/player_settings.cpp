#include "client/screens/player_settings.h"

#include <algorithm>
#include <utility>

#include "client/effects/audio_manager.h"
#include "client/effects/graphics_controller.h"
#include "client/effects/handheld_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/net/voice_chat.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_reporter_control.h"
#include "common/lifetimes.h"
#include "engine/app/application.h"
#include "engine/app/settings.h"

namespace client {

using engine::Settings::GetFloat, engine::Settings::GetInt, engine::Settings::SetFloat, engine::Settings::SetInt;

static bool IsOn(const char* key, bool otherwise = true) { return GetInt(key, otherwise) == 1; }

// --- Sound and music

static void ApplySound() {
    AudioManager::Instance().SetSoundVolume(PlayerSettings::OpenSound() ? PlayerSettings::SoundVolume() : 0);
}
static void ApplyMusic() {
    AudioManager::Instance().SetMusicVolume(PlayerSettings::OpenMusic() ? PlayerSettings::MusicVolume() : 0);
}
float PlayerSettings::SoundVolume() { return GetFloat("SoundVolume", 1); }
float PlayerSettings::MusicVolume() { return GetFloat("MusicVolume", 1); }
bool PlayerSettings::OpenSound() { return IsOn("OpenSound"); }
bool PlayerSettings::OpenMusic() { return IsOn("OpenMusic"); }
void PlayerSettings::SetSoundVolume(float volume) {
    SetFloat("SoundVolume", volume);
    ApplySound();
}
void PlayerSettings::SetMusicVolume(float volume) {
    SetFloat("MusicVolume", volume);
    ApplyMusic();
}
void PlayerSettings::SetOpenSound(bool isOn) {
    SetInt("OpenSound", isOn);
    ApplySound();
}
void PlayerSettings::SetOpenMusic(bool isOn) {
    SetInt("OpenMusic", isOn);
    ApplyMusic();
}

// --- Voice chat

// Asks whether teammates may hear the player.
static void AskForMic() {
    GameEvent::DispatchEvent("Parlan_Btn_Change"); // a switch that was turned on shows "off" until the answer
    static auto& s_isAsking = common::PerPlayer<bool>();
    if (std::exchange(s_isAsking, true)) return; // two quick taps
    const auto answer = [user = GameData::UserId()](bool isAllowed) {
        s_isAsking = false;
        if (user == GameData::UserId()) VoiceChatUtil::AllowMic(isAllowed); // logging out also closes the question
    };
    UIMessageController::Instance().ShowQuestionBox({.Message = "Voice_Ask",
                                                     .Destroys = true, // highlights the safe answer
                                                     .ConfirmText = "Voice_Speak",
                                                     .ConfirmCb = [answer] { answer(true); },
                                                     .CancelText = "Voice_Listen",
                                                     .CancelCb = [answer] { answer(false); }});
}

float PlayerSettings::MicVolume() { return GetFloat("MicVolume", 1); }
float PlayerSettings::EarVolume() { return GetFloat("EarVolume", 1); }
bool PlayerSettings::OpenMic() { return VoiceChatUtil::OpenMic(); }
bool PlayerSettings::OpenEar() { return IsOn("OpenEar"); }
bool PlayerSettings::OnJoinOpenMic() { return VoiceChatUtil::OnJoinOpenMic(); }
bool PlayerSettings::OnJoinOpenEar() { return IsOn("OnJoinOpenEar"); }
void PlayerSettings::SetMicVolume(float volume) {
    SetFloat("MicVolume", volume);
    VoiceChatUtil::SetMicValue(volume);
}
void PlayerSettings::SetEarVolume(float volume) {
    SetFloat("EarVolume", volume);
    VoiceChatUtil::SetEarValue(volume);
}
void PlayerSettings::SetOpenMic(bool isOn) {
    if (VoiceChatUtil::IsMicAllowed()) return VoiceChatUtil::SetOpenMic(isOn);
    if (isOn) AskForMic();
}
void PlayerSettings::SetOpenEar(bool isOn) {
    SetInt("OpenEar", isOn);
    VoiceChatUtil::MuteEar();
}
void PlayerSettings::SetOnJoinOpenMic(bool isOn) {
    if (VoiceChatUtil::IsMicAllowed()) return VoiceChatUtil::SetOnJoinOpenMic(isOn);
    if (isOn) AskForMic();
}
void PlayerSettings::SetOnJoinOpenEar(bool isOn) { SetInt("OnJoinOpenEar", isOn); }

// --- Device and graphics

static void ApplyFrameRate() {
    if (auto* application = engine::Application::Current())
        application->TargetFrameRate = PlayerSettings::Is30Frame() ? 30 : 60;
}
static void ApplyVisuals() {
    const int32_t type = PlayerSettings::VisualsType();
    GraphicsController& graphics = GraphicsController::Instance();
    graphics.AutoOptimize = type == 0;
    if (type >= 1) graphics.OptimizeLevel = type - 1;
}
bool PlayerSettings::OpenHandled() { return IsOn("OpenHandled"); }
bool PlayerSettings::Is30Frame() { return IsOn("Is30Frame", false); }
int32_t PlayerSettings::VisualsType() { return std::clamp(GetInt("VisualsType", 3), 0, 4); }
void PlayerSettings::SetOpenHandled(bool isOn) { SetInt("OpenHandled", isOn); }
void PlayerSettings::SetIs30Frame(bool isOn) {
    SetInt("Is30Frame", isOn);
    ApplyFrameRate();
}
void PlayerSettings::SetVisualsType(int32_t type) {
    SetInt("VisualsType", type);
    ApplyVisuals();
}

// --- Privacy and testing

bool PlayerSettings::BlockFriend() { return IsOn("BlockFriend", false); }
bool PlayerSettings::BlockTeam() { return IsOn("BlockTeam", false); }
void PlayerSettings::SetBlockFriend(bool isOn) { SetInt("BlockFriend", isOn); }
void PlayerSettings::SetBlockTeam(bool isOn) { SetInt("BlockTeam", isOn); }

static bool MayTest() { return GameAssetConfig::apiData().openTest; }
bool PlayerSettings::OpenBot() { return MayTest() && IsOn("OpenBot", false); }
void PlayerSettings::SetOpenBot(bool isOn) { SetInt("OpenBot", isOn); }
void PlayerSettings::SetOpenTest(bool isOn) {
    SetInt("OpenTest", isOn);
    LoggerManager::OpenTest = MayTest() && isOn;
}

void PlayerSettings::InitData() {
    ApplySound();
    ApplyMusic();
    HandheldManager::OpenHandheld = OpenHandled();
    ApplyFrameRate();
    ApplyVisuals();
    LoggerManager::OpenTest = MayTest() && IsOn("OpenTest", false);
    UIReporterControl::IsTest = [] { return LoggerManager::OpenTest; };
}

} // namespace client
