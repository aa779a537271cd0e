#include "client/net/team_voice.h"

#include <algorithm>
#include <utility>

#include "client/net/lobby_team_utils.h"
#include "common/errors.h"
#include "engine/audio/speech.h"

namespace client {

using namespace wire;
namespace Speech = engine::Speech;

namespace {

struct Teammate final : VoiceParticipant { // or the player
    explicit Teammate(int32_t user) : User(user) {}
    const int32_t User;
    void MuteLocally() override { Speech::Mute(User, true); }
    void UnmuteLocally() override { Speech::Mute(User, false); }
};
int32_t UserOf(const std::shared_ptr<VoiceParticipant>& participant) {
    return static_cast<const Teammate&>(*participant).User;
}
VoiceService::AudioDevice FromSpeech(Speech::Device device) { return {device.Volume, device.IsMuted}; }

} // namespace

common::Task<> TeamVoice::Initialize(std::shared_ptr<VoiceTokenProvider> tokens) {
    m_tokens = std::move(tokens);
    co_return;
}

common::Task<> TeamVoice::Login(const std::string& displayName) {
    m_user = displayName;
    m_team = &LobbyTeamUtils::Instance();
    m_team->LobbyNetwork.OnVoiceChannel = [this](const VoiceChannelPacket& packet) { OnChannel(packet); };
    co_return;
}
common::Task<> TeamVoice::Logout() {
    LeaveAllChannels();
    m_user.clear();
    co_return;
}

common::Task<> TeamVoice::JoinGroupChannel(const std::string& name) {
    constexpr double TokenLifetime = 60; // s
    Close();
    const std::string channel = m_channel = name;
    auto asked = m_tokens->GetTokenAsync("", TokenLifetime, "", "join", channel, m_user, "");
    const std::string token = co_await asked;
    if (m_channel != channel || !m_team) throw common::InvalidOperationError("The voice channel was left again.");
    m_team->LobbyNetwork.JoinVoice({channel, token});
    co_await m_join.emplace().GetTask();
}
common::Task<> TeamVoice::LeaveAllChannels() {
    if (!m_channel.empty() && m_team) m_team->LobbyNetwork.JoinVoice({});
    Close();
    co_return;
}
void TeamVoice::Close() {
    const auto pending = std::exchange(m_join, std::nullopt); // fails at the end of this function
    SetUsers({});
    ActiveChannels.clear();
    m_channel.clear();
    Speech::Stop();
}

void TeamVoice::OnChannel(const VoiceChannelPacket& packet) {
    if (packet.Channel != m_channel) return;
    if (std::ranges::count(packet.Users, std::atoi(m_user.c_str())) == 0) return Close();
    Speech::Start(m_team->LobbyNetwork.SpeechSender()); // before participants can be muted
    SetUsers(packet.Users);
    if (auto join = std::exchange(m_join, std::nullopt)) join->SetResult();
}
void TeamVoice::SetUsers(const std::vector<int32_t>& users) {
    Participants& now = ActiveChannels[m_channel];
    const Participants before = now;
    Participants added;
    std::erase_if(now, [&](const auto& each) { return std::ranges::count(users, UserOf(each)) == 0; });
    for (const int32_t user : users) {
        if (std::ranges::count(before, user, UserOf) > 0) continue;
        auto participant = std::make_shared<Teammate>(user);
        participant->DisplayName = std::to_string(user);
        participant->ChannelName = m_channel;
        added.push_back(participant);
        if (participant->DisplayName != m_user) Speech::Add(user);
    }
    now.insert(now.end(), added.begin(), added.end());
    for (const auto& each : before) {
        if (std::ranges::count(users, UserOf(each)) > 0) continue;
        Speech::Remove(UserOf(each));
        ParticipantRemoved.Raise(each);
    }
    for (const auto& each : added) ParticipantAdded.Raise(each);
}

void TeamVoice::OnFrame() {
    if (m_channel.empty()) return;
    if (!m_team || !m_team->LobbyNetwork.IsConnected()) {
        Close();
        return ConnectionFailedToRecover.Raise();
    }
    const auto channel = ActiveChannels.find(m_channel);
    if (channel == ActiveChannels.end()) return; // still joining
    const Participants all = channel->second;
    for (const auto& each : all) {
        const bool speaks = each->DisplayName == m_user ? Speech::IsSpeaking() : Speech::IsSpeaking(UserOf(each));
        if (std::exchange(each->SpeechDetected, speaks) != speaks) each->SpeechDetectedChanged.Raise();
    }
}

VoiceService::AudioDevice TeamVoice::Input() const { return FromSpeech(Speech::Microphone()); }
VoiceService::AudioDevice TeamVoice::Output() const { return FromSpeech(Speech::Loudspeaker()); }
void TeamVoice::SetInput(AudioDevice device) { Speech::SetMicrophone({device.Volume, device.IsMuted}); }
void TeamVoice::SetOutput(AudioDevice device) { Speech::SetLoudspeaker({device.Volume, device.IsMuted}); }

} // namespace client
