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
    OnFrame();
    m_user.clear();
    co_return;
}

common::Task<> TeamVoice::JoinGroupChannel(const std::string& name) {
    constexpr double TokenLifetime = 60; // s
    const std::string channel = m_joining = name;
    auto asked = m_tokens->GetTokenAsync("", TokenLifetime, "", "join", channel, m_user, "");
    const std::string token = co_await asked;
    if (m_joining != channel || !m_team) throw common::InvalidOperationError("The voice channel was left again.");
    m_team->LobbyNetwork.JoinVoice({channel, token});
    co_await m_join.emplace().GetTask();
}
common::Task<> TeamVoice::LeaveAllChannels() {
    EndJoin(false);
    m_isLeaving = true;
    co_return;
}
void TeamVoice::EndJoin(bool ok) {
    m_joining.clear();
    auto join = std::exchange(m_join, std::nullopt); // without a result, it fails at the end of this function
    if (join && ok) join->SetResult();
}

void TeamVoice::OnChannel(const VoiceChannelPacket& packet) {
    if (packet.Users.size() > VoiceChannelPacket::MaxUsers)
        throw common::DataError("a voice channel with too many players");
    const bool isNew = packet.Channel == m_joining;
    if (!isNew && ActiveChannels.empty()) return; // left since
    const bool isIn = std::ranges::count(packet.Users, std::atoi(m_user.c_str())) > 0;
    SetChannel(packet.Channel, isIn ? packet.Users : std::vector<int32_t>());
    if (!isNew) return;
    if (isIn) m_isLeaving = false;
    EndJoin(isIn);
}
void TeamVoice::SetChannel(const std::string& name, const std::vector<int32_t>& users) {
    Participants now = ActiveChannels.empty() ? Participants() : ActiveChannels.begin()->second;
    const Participants before = now;
    Participants added;
    std::erase_if(now, [&](const auto& each) { return std::ranges::count(users, UserOf(each)) == 0; });
    if (!users.empty()) Speech::Start(m_team->LobbyNetwork.SpeechSender()); // before participants can be muted
    for (const int32_t user : users) {
        if (std::ranges::count(before, user, UserOf) > 0) continue;
        auto participant = std::make_shared<Teammate>(user);
        participant->DisplayName = std::to_string(user);
        added.push_back(participant);
        if (participant->DisplayName != m_user) Speech::Add(user);
    }
    now.insert(now.end(), added.begin(), added.end());
    for (const auto& each : now) each->ChannelName = name;
    ActiveChannels.clear();
    if (!users.empty()) ActiveChannels[name] = now;
    for (const auto& each : before) {
        if (std::ranges::count(users, UserOf(each)) > 0) continue;
        Speech::Remove(UserOf(each));
        ParticipantRemoved.Raise(each);
    }
    for (const auto& each : added) ParticipantAdded.Raise(each);
    if (users.empty()) Speech::Stop();
}

void TeamVoice::OnFrame() {
    const bool isConnected = m_team && m_team->LobbyNetwork.IsConnected();
    if (m_isLeaving && m_joining.empty()) {
        m_isLeaving = false;
        if (isConnected) m_team->LobbyNetwork.JoinVoice({});
        return SetChannel("", {});
    }
    if (ActiveChannels.empty() && !m_join) return;
    if (!isConnected) {
        EndJoin(false);
        SetChannel("", {});
        return ConnectionFailedToRecover.Raise();
    }
    if (ActiveChannels.empty()) return; // still joining
    const Participants all = ActiveChannels.begin()->second;
    for (const auto& each : all) {
        const bool speaks = each->DisplayName == m_user ? Speech::IsSpeaking() : Speech::IsSpeaking(UserOf(each));
        if (std::exchange(each->SpeechDetected, speaks) != speaks) each->SpeechDetectedChanged.Raise();
    }
}

VoiceService::AudioDevice TeamVoice::Input() const { return FromSpeech(Speech::Microphone()); }
VoiceService::AudioDevice TeamVoice::Output() const { return FromSpeech(Speech::Loudspeaker()); }
void TeamVoice::SetInput(AudioDevice device) { Speech::SetMicrophone({device.Volume, device.IsMuted}); }
void TeamVoice::SetOutput(AudioDevice device) { Speech::SetLoudspeaker({device.Volume, device.IsMuted}); }
bool TeamVoice::IsRecording() const { return Speech::IsRecording(); }

} // namespace client
