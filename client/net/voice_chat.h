#pragma once
#include <functional>
#include <vector>

#include "client/net/voice_service.h"
#include "engine/scene/component.h"

namespace client {

// The player's voice channel. One component, created on first use and destroyed at logout.
class VoiceChatControl : public engine::Component {
  public:
    static constexpr int MinVolume = -50, MaxVolume = 10; // of VoiceService::AudioDevice

    static VoiceChatControl& Instance();
    static void UnInit();
    static const VoiceService::Participants* Participants(); // of the current channel; null: there is none
    static const std::string& CurrTeamName();                // name of the current channel; empty: none
    static void SetCurrTeamName(const std::string& name);

    static common::Task<> AskForPermissions();
    bool IsMicPermissionGranted() const;
    static bool IsAndroid12AndUp();
    static std::string GetBluetoothConnectPermissionCode();

    common::Task<> Login();
    common::Task<> JoinRoom(std::string teamName);
    common::Task<> LeaveRoom(std::string teamName);
    common::Task<bool> SwitchRoom(std::string teamName); // false: nothing to do, or it failed
    bool PlayerInRoom(const std::string& userName) const;
    void MutePlayer(const std::string& playerName, bool isMute);

    float MicVolume() const; // volumes are 0 to 1
    void SetMicVolume(float volume);
    float SpeakerVolume() const;
    void SetSpeakerVolume(float volume);
    bool MicMute() const;
    void SetMicMute(bool isMute);
    bool SpeakerMute() const;
    void SetSpeakerMute(bool isMute);

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    void OnAdded(const std::shared_ptr<VoiceParticipant>& participant);
    void OnRemoved(const std::shared_ptr<VoiceParticipant>& participant);

    std::shared_ptr<VoiceService> m_service;
    bool m_isSwitchingRoom = false;
    std::optional<common::Task<>> m_leaving;
    std::string m_lost; // the channel to rejoin after a lost connection; empty: none
    int m_triesLeft = 0;
    float m_untilTry = 0; // seconds
};

// Voice chat for screens. Does nothing while voice is switched off.
namespace VoiceChatUtil {

// The microphone opens only for players who have agreed to be heard. The answer and the switches are stored for each
// player and server. Neither another player's answer nor the system's permission opens it.
bool WasAskedForMic();
bool IsMicAllowed();
void AllowMic(bool isAllowed); // the player's answer
void ForgetMicAnswer();        // the game will ask again
bool OpenMic();
void SetOpenMic(bool isOn);
bool OnJoinOpenMic(); // false: joining a channel closes the microphone
void SetOnJoinOpenMic(bool isOn);

bool OpenLobbyVoice();
bool OpenGameVoice();        // in online battles of teams
std::string LobbyTeamName(); // of the team room's channel; empty: none
bool InRoom();

void Init(); // unblocks all players
// ac(false): voice is off, or there is no name
void SwitchTeam(const std::string& teamName, std::function<void(bool)> ac);
void LeaveTeam(const std::string& teamName, std::function<void(bool)> ac);
void SetMicValue(float value);
void SetEarValue(float value);
common::Task<> MuteMic(); // applies OpenMic. If the system has a question of its own, the player answers it first
void MuteEar();
void ShieldOther(int32_t userId); // blocks or unblocks a player
bool CheckShield(int32_t userId);
bool OtherInRoom(int32_t userId);
std::vector<int32_t> Others();   // the other players in the channel, sorted
bool IsSpeaking(int32_t userId); // false for blocked players
bool IsMicOpen();                // others can hear the player

} // namespace VoiceChatUtil
} // namespace client
