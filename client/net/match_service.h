#pragma once
#include <functional>
#include <memory>

#include "client/net/http_utils.h"

namespace client {

struct MatchData { // a matchmaking request
    std::vector<wire::MatchPlayer> Players;
    std::string QueueName;
    int32_t Version = 0;
    bool IsBot = false; // starts without waiting for more players
};

// Whether the player still belongs to a running battle; unknown unless IsAnswered.
struct RoomCheck {
    bool IsAnswered = false;
    bool IsSignedOut = false;                    // the token was refused; the player is asked to sign in again
    std::optional<wire::RoomCheckResponse> Room; // the battle's address; none: the player is in no battle
};

// Finds a match: creates a ticket and polls it every half second. The result is a global event: "Match_Found" with
// address and port, or "Match_Timeout"; "Match_Forgotten" when the ticket expired while the device was away, and a new
// one is needed. "Match_Silence" reports that the service doesn't answer (true), or answers again (false). Create it
// with make_shared: pending calls keep it alive.
class MatchService : public std::enable_shared_from_this<MatchService> {
  public:
    using StartCallback = std::function<void(bool ok, const std::string& text)>;
    static constexpr const char* Unreachable = "The server can't be reached. Please try again."; // shown to players

    bool IsMatching() const { return m_isMatching; }
    std::string TicketId; // the ticket that is polled; empty: none

    // Completes when the ticket is created or refused; the callback gets its id, or the reason.
    common::Task<> StartMatchAsync(MatchData data, StartCallback callback);
    // matchType 1: takes over a ticket that another member of the team room has created.
    common::Task<> PollTicketStatus(std::string ticketId, int32_t matchType);
    common::Task<bool> CheckTicketStatus();  // true: still waiting
    common::Task<bool> CompleteMatchAsync(); // starts without waiting for more players; polling continues
    // Returns at once; the ticket is deleted in the background. False: there was nothing to cancel. If the service has
    // already found a match, "Match_Found" is raised all the same, as the other players count on this one.
    common::Task<bool> CancelMatchAsync();
    static common::Task<RoomCheck> AskForRoom(int32_t timeout = HttpUtils::Timeout);
    static common::Task<std::optional<wire::RoomCheckResponse>> CheckRoomAsync(); // the match room to rejoin, if any
    void Dispose(bool staysOnTicket = false); // false: removes the player from the waiting ticket

  private:
    void End(); // ends matchmaking
    common::Task<> DeleteTicket(std::string id, int search);
    int m_search = 0;                                 // number of the newest search; tasks of earlier ones end
    std::shared_ptr<common::TaskSource<>> m_creation; // a pending request to create a ticket
    bool OnStatus(const wire::TicketGetResponse& ticket);
    void OnAnswered();

    bool m_isMatching = false;
    int m_loop = 0;           // number of the newest polling loop; earlier ones end
    int64_t m_lastAnswer = 0; // when the service last answered, as PassedTime
    bool m_isSilent = false;  // "Match_Silence" was raised
};

} // namespace client
