#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "client/net/voice_service.h"
#include "engine/scene/ref.h"
#include "wire/lobby_packets.h"

namespace client {

class LobbyTeamUtils;

// Voice chat over the connection to the team rooms, which lasts from the login through all battles.
class TeamVoice final : public VoiceService {
  public:
    common::Task<> Initialize(std::shared_ptr<VoiceTokenProvider> tokens) override;
    void OnFrame() override;
    bool IsLoggedIn() const override { return !m_user.empty(); }
    common::Task<> Login(const std::string& displayName) override;
    common::Task<> Logout() override;
    // The former channel stays until the next one is joined, so that teammates hear each other meanwhile. If that
    // fails, it stays until the next try; the server removes players who have left its team or battle.
    common::Task<> JoinGroupChannel(const std::string& name) override;
    common::Task<> LeaveAllChannels() override;
    AudioDevice Input() const override;
    AudioDevice Output() const override;
    void SetInput(AudioDevice device) override;
    void SetOutput(AudioDevice device) override;
    bool IsRecording() const override;

  private:
    void OnChannel(const wire::VoiceChannelPacket& packet);
    void SetChannel(const std::string& name, const std::vector<int32_t>& users); // no users: none
    void EndJoin(bool ok);

    std::shared_ptr<VoiceTokenProvider> m_tokens;
    engine::Ref<LobbyTeamUtils> m_team;         // has the connection
    std::string m_user;                         // the own user id; empty: not logged in
    std::string m_joining;                      // the next channel, until the server's answer; empty: none
    std::optional<common::TaskSource<>> m_join; // ends with that answer
    bool m_isLeaving = false;                   // the current channel, unless the next one is joined
};

} // namespace client
