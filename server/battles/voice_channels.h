#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "server/battles/speech_relay.h"
#include "server/network/user_port.h"
#include "wire/lobby_packets.h"

namespace server {

// Voice chat: decides who hears whom, within a team room and within one side of a battle. Speech passes over the
// connections to the team rooms, which last through battles, and is neither stored nor logged. Each user is in one
// channel at a time. At the beginning of a battle, friends hear each other while some are in its channel already and
// others still load the map.
class VoiceChannels {
  public:
    VoiceChannels(Services& services, UserPort& port, SpeechRelay* relay)
        : m_services(services), m_port(port), m_relay(relay) {}

    // A token with which this user can join this channel once. Empty: they may not.
    std::string NewToken(int32_t user, const std::string& channel);
    void Join(int32_t user, const wire::JoinVoicePacket& request); // leaves the former channel
    void Leave(int32_t user) { MoveTo(user, {}); }
    void Advance(); // follows changes of team rooms and battles

  private:
    struct Token {
        std::string Text, Channel;
        int64_t Until = 0; // microseconds, by ServerClock::Steady()
    };
    struct Speaker {
        int Peer = 0;                     // the user's connection
        wire::VoiceChannelPacket Channel; // as sent to the user
    };
    bool MayJoin(int32_t user, const std::string& channel) const;
    std::string BattleChannel(int32_t user) const;         // of the user's side; empty: in no battle
    void MoveTo(int32_t user, const std::string& channel); // empty: to none
    void Update(int32_t user);                             // determines who hears the user, and tells them of a change

    Services& m_services;
    UserPort& m_port;
    SpeechRelay* const m_relay;                             // null: there is no voice chat
    std::map<int32_t, Token> m_tokens;                      // by user
    std::unordered_map<int32_t, Speaker> m_speakers;        // by user
    std::map<std::string, std::vector<int32_t>> m_channels; // users by channel
    int64_t m_checked = 0;                                  // time of the last check, in microseconds
};

} // namespace server
