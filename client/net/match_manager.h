#pragma once
#include "client/net/match_network.h"
#include "client/net/match_service.h"
#include "engine/scene/component.h"

namespace client {

// Takes the player from matchmaking into an online battle and back. Owns the ticket and the match connection, advances
// them and the battle's session each frame, and handles their events. One component for the whole run.
class MatchManager : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Match/ClientMatchManager.prefab";
    static MatchManager& Instance();
    static MatchNetwork& Network(); // creates the manager if there is none

    bool IsMatching() const { return m_matchService->IsMatching(); }
    const std::string& TicketId() const { return m_matchService->TicketId; }
    bool IsInMatch() const; // a battle room is running, or the connection is up
    bool IsRejoining = false;
    // A snapshot to rejoin with; never filled yet.
    std::vector<std::byte> FrameSnapshot() const;
    int32_t FrameSnapshotNumber() const;

    common::Task<> StartMatchAsync(MatchData data, MatchService::StartCallback callback);
    common::Task<std::optional<wire::RoomCheckResponse>> CheckRoomAsync(int64_t userId);
    common::Task<bool> CancelMatchAsync();
    common::Task<bool> CompleteMatchAsync();
    // Ends matchmaking at once. staysOnTicket: the player stays on the ticket, as a team's member.
    void ForgetMatch(bool staysOnTicket = false) { m_matchService->Dispose(staysOnTicket); }

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    bool IsSnapshotValid() const;

    std::shared_ptr<MatchService> m_matchService;
    std::unique_ptr<MatchNetwork> m_network;
    std::vector<std::byte> m_frameSnapshot;
    int32_t m_frameSnapshotNumber = 0;
    float m_frameSnapshotTimeout = 0; // until when the snapshot is valid, in s since the start
};

} // namespace client
