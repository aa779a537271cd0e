#include "server/battles/voice_channels.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"

namespace server {

using namespace wire;

static constexpr int64_t Second = 1'000'000, TokenLifetime = 60 * Second; // microseconds

bool VoiceChannels::MayJoin(int32_t user, const std::string& channel) const {
    if (!m_relay || channel.empty()) return false;
    return channel == m_services.Teams->VoiceChannel(user) || channel == BattleChannel(user);
}

std::string VoiceChannels::BattleChannel(int32_t user) const {
    const MatchRoom* battle = m_services.Matches->RoomOf(user);
    if (!battle) battle = m_services.Matches->Entered(user); // has ended, and the user still stands in it
    return battle ? battle->VoiceChannel(user) : "";
}

std::string VoiceChannels::NewToken(int32_t user, const std::string& channel) {
    if (!MayJoin(user, channel)) return {};
    return (m_tokens[user] = {RandomToken(), channel, ServerClock::Steady() + TokenLifetime}).Text;
}

void VoiceChannels::Join(int32_t user, const JoinVoicePacket& request) {
    const auto token = m_tokens.extract(user);
    const bool isValid = token && token.mapped().Text == request.Token && token.mapped().Channel == request.Channel &&
                         token.mapped().Until > ServerClock::Steady() && MayJoin(user, request.Channel);
    MoveTo(user, isValid ? request.Channel : "");
    if (!isValid && !request.Channel.empty())
        m_port.Send(user, LobbyPacketType::VoiceChannel, VoiceChannelPacket{request.Channel, {}});
}

void VoiceChannels::MoveTo(int32_t user, const std::string& channel) {
    std::vector<int32_t> affected;
    if (const auto speaker = m_speakers.find(user); speaker != m_speakers.end()) {
        affected = speaker->second.Channel.Users;
        const auto former = m_channels.find(speaker->second.Channel.Channel);
        std::erase(former->second, user);
        if (former->second.empty()) m_channels.erase(former);
        if (channel.empty()) {
            m_relay->Remove(speaker->second.Peer);
            m_speakers.erase(speaker);
        }
    }
    if (!channel.empty()) {
        m_speakers[user] = {m_port.PeerOf(user), {channel, {}}};
        m_channels[channel].push_back(user);
        Update(user);
        std::ranges::copy(m_speakers.at(user).Channel.Users, std::back_inserter(affected));
    }
    for (const int32_t other : affected) Update(other);
}

void VoiceChannels::Update(int32_t user) {
    const auto speaker = m_speakers.find(user);
    if (speaker == m_speakers.end()) return;
    VoiceChannelPacket& channel = speaker->second.Channel;
    std::vector<int32_t> users = m_channels.at(channel.Channel);
    if (const std::string battle = BattleChannel(user), team = m_services.Teams->VoiceChannel(user);
        !battle.empty() && !team.empty())
        for (const LobbyPlayerPacket& mate : m_services.Teams->RoomOf(user)->Players)
            if (m_speakers.contains(mate.Id) && BattleChannel(mate.Id) == battle) users.push_back(mate.Id);
    std::ranges::sort(users);
    const auto repeated = std::ranges::unique(users);
    users.erase(repeated.begin(), repeated.end());
    if (users == channel.Users) return;
    channel.Users = std::move(users);
    std::vector<int> listeners;
    for (const int32_t other : channel.Users)
        if (other != user) listeners.push_back(m_speakers.at(other).Peer);
    m_relay->SetListeners(speaker->second.Peer, user, std::move(listeners));
    m_port.Send(user, LobbyPacketType::VoiceChannel, channel);
}

void VoiceChannels::Advance() {
    const int64_t now = ServerClock::Steady();
    if (now - m_checked < Second) return;
    m_checked = now;
    std::erase_if(m_tokens, [now](const auto& each) { return each.second.Until <= now; });
    std::vector<int32_t> gone;
    for (const auto& [user, speaker] : m_speakers) {
        if (!MayJoin(user, speaker.Channel.Channel)) gone.push_back(user);
        Update(user);
    }
    for (const int32_t user : gone) { // who leaves a battle still hears their team room
        const std::string former = m_speakers.at(user).Channel.Channel, next = m_services.Teams->VoiceChannel(user);
        if (next.empty()) m_port.Send(user, LobbyPacketType::VoiceChannel, VoiceChannelPacket{former, {}});
        MoveTo(user, next);
    }
}

} // namespace server
