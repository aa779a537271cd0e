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
    common::Task<> JoinGroupChannel(const std::string& name) override;
    common::Task<> LeaveAllChannels() override;
    AudioDevice Input() const override;
    AudioDevice Output() const override;
    void SetInput(AudioDevice device) override;
    void SetOutput(AudioDevice device) override;

  private:
    void OnChannel(const wire::VoiceChannelPacket& packet);
    void SetUsers(const std::vector<int32_t>& users);
    void Close();

    std::shared_ptr<VoiceTokenProvider> m_tokens;
    engine::Ref<LobbyTeamUtils> m_team;         // has the connection
    std::string m_user;                         // the own user id; empty: not logged in
    std::string m_channel;                      // joined or joining; empty: none
    std::optional<common::TaskSource<>> m_join; // until the server's answer
};

} // namespace client
