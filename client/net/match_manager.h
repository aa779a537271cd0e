#pragma once
#include "client/net/match_network.h"
#include "client/net/match_service.h"
#include "engine/scene/component.h"

namespace client {

// Carries the player from a matchmaking request into a running online battle and back: it owns the ticket and the match
// connection, advances both and the battle once a frame, and answers their events. One component for the whole run.
class MatchManager : public engine::Component {
  public:
    static constexpr const char* Path = "Assets/Packages/Prefabs/Match/ClientMatchManager.prefab";
    static MatchManager& Instance();
    static MatchNetwork& Network(); // of the one manager, which is made where there is none

    bool IsMatching() const { return m_matchService->IsMatching(); }
    const std::string& TicketId() const { return m_matchService->TicketId; }
    bool IsInMatch() const; // a battle room is running, or the connection is up
    bool IsRejoining = false;
    // To come back with; nothing fills it yet.
    std::vector<std::byte> FrameSnapshot() const;
    int32_t FrameSnapshotNumber() const;

    common::Task<> StartMatchAsync(MatchData data, MatchService::StartCallback callback);
    common::Task<std::optional<RoomCheckResponse>> CheckRoomAsync(int64_t userId);
    common::Task<bool> CancelMatchAsync();
    common::Task<bool> CompleteMatchAsync();
    // Nobody is here any more for whom it was looked for.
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
    float m_frameSnapshotTimeout = 0; // s since the start
};

} // namespace client
