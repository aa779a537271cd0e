#include "server/battles/voice_channels.h"

#include <algorithm>

#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"

namespace server {

using namespace wire;

static constexpr int64_t Second = 1'000'000, TokenLifetime = 60 * Second; // microseconds

static bool IsAllowed(const SpeechPacket& packet) {
    auto isAllowed = [](const SpeechFrame& frame) { return frame.Opus.size() <= SpeechFrame::MaxBytes; };
    return !packet.Frames.empty() && packet.Frames.size() <= SpeechPacket::MaxFrames &&
           std::ranges::all_of(packet.Frames, isAllowed);
}

bool VoiceChannels::MayJoin(int32_t user, const std::string& channel) const {
    if (!m_services.Options.HasVoice || channel.empty()) return false;
    const MatchRoom* battle = m_services.Matches->RoomOf(user);
    return channel == m_services.Teams->VoiceChannel(user) || (battle && channel == battle->VoiceChannel(user));
}

std::string VoiceChannels::NewToken(int32_t user, const std::string& channel) {
    if (!MayJoin(user, channel)) return {};
    return (m_tokens[user] = {RandomToken(), channel, ServerClock::Steady() + TokenLifetime}).Text;
}

void VoiceChannels::Join(int32_t user, const JoinVoicePacket& request) {
    Leave(user);
    if (request.Channel.empty()) return;
    const auto token = m_tokens.extract(user);
    const bool isValid = token && token.mapped().Text == request.Token && token.mapped().Channel == request.Channel &&
                         token.mapped().Until > ServerClock::Steady();
    if (!isValid || !MayJoin(user, request.Channel))
        return m_port.Send(user, LobbyPacketType::VoiceChannel, VoiceChannelPacket{request.Channel, {}});
    m_speakers[user].Channel = request.Channel;
    m_channels[request.Channel].push_back(user);
    Broadcast(request.Channel);
}

void VoiceChannels::Leave(int32_t user) {
    const auto speaker = m_speakers.extract(user);
    if (!speaker) return;
    const auto channel = m_channels.find(speaker.mapped().Channel);
    std::erase(channel->second, user);
    if (channel->second.empty())
        m_channels.erase(channel);
    else
        Broadcast(channel->first);
}

void VoiceChannels::Broadcast(const std::string& channel) {
    const std::vector<int32_t>& users = m_channels.at(channel);
    m_port.SendEach(users, LobbyPacketType::VoiceChannel, VoiceChannelPacket{channel, users});
}

void VoiceChannels::Relay(int32_t user, SpeechPacket packet) {
    const auto speaker = m_speakers.find(user);
    if (speaker == m_speakers.end() || !IsAllowed(packet) ||
        !speaker->second.Frames.TryConsume(double(packet.Frames.size()), ServerClock::Steady()))
        return;
    packet.Speaker = user;
    std::vector<int32_t> others = m_channels.at(speaker->second.Channel);
    std::erase(others, user);
    m_port.SendEach(others, LobbyPacketType::Speech, packet, UdpDelivery::Unreliable);
}

void VoiceChannels::Advance() {
    const int64_t now = ServerClock::Steady();
    if (now - m_checked < Second) return;
    m_checked = now;
    std::erase_if(m_tokens, [now](const auto& each) { return each.second.Until <= now; });
    std::vector<int32_t> gone;
    for (const auto& [user, speaker] : m_speakers)
        if (!MayJoin(user, speaker.Channel)) gone.push_back(user);
    for (const int32_t user : gone) {
        m_port.Send(user, LobbyPacketType::VoiceChannel, VoiceChannelPacket{m_speakers.at(user).Channel, {}});
        Leave(user);
    }
}

} // namespace server
