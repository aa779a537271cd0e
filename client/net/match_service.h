#pragma once
#include <functional>
#include <memory>

#include "client/net/http_utils.h"

namespace client {

using namespace wire;

struct MatchData { // what is asked of matchmaking
    std::vector<MatchPlayer> Players;
    std::string QueueName;
    int32_t Version = 0;
    bool IsBot = false; // bots at once
};

// Whether the player still has a battle. Without an answer nobody knows.
struct RoomCheck {
    bool IsAnswered = false;
    bool IsSignedOut = false;              // and he is asked to sign in again
    std::optional<RoomCheckResponse> Room; // where it is; none: he has none
};

// Finds a match: makes a ticket and asks after it every half second. The outcome is a global event, "Match_Found" with
// address and port, or "Match_Timeout"; "Match_Forgotten" when the player was away for too long, and has to be put on a
// new ticket. "Match_Silence" tells that nobody answers for the moment (true), or somebody does again. Make it with
// make_shared: what waits for an answer keeps it alive.
class MatchService : public std::enable_shared_from_this<MatchService> {
  public:
    using StartCallback = std::function<void(bool ok, const std::string& text)>;
    static constexpr const char* Unreachable = "The server can't be reached. Please try again."; // as a player reads it

    bool IsMatching() const { return m_isMatching; }
    std::string TicketId; // being asked after; empty: none

    // Ends when the ticket is made or refused; the callback gets its id, or why not.
    common::Task<> StartMatchAsync(MatchData data, StartCallback callback);
    // matchType 1: a ticket that another member of the team room has made, and that is now this player's to look after.
    common::Task<> PollTicketStatus(std::string ticketId, int32_t matchType);
    common::Task<bool> CheckTicketStatus();  // true: still waiting
    common::Task<bool> CompleteMatchAsync(); // no more waiting for others; polling goes on
    // At once, however long the service takes. False: there was nothing to cancel. A match that the service has found
    // by then is raised all the same: the others count on him.
    common::Task<bool> CancelMatchAsync();
    static common::Task<RoomCheck> AskForRoom(int32_t timeout = HttpUtils::Timeout);
    static common::Task<std::optional<RoomCheckResponse>> CheckRoomAsync(); // a match room to come back to
    void Dispose(bool staysOnTicket = false); // else the player is taken off the one that is waiting

  private:
    void End(); // of matching
    common::Task<> Withdraw(std::string id, int search);
    int m_search = 0;                                 // the newest one
    std::shared_ptr<common::TaskSource<>> m_creation; // of a ticket, while the service hasn't answered
    bool OnStatus(const TicketGetResponse& ticket);
    void OnHeard();

    bool m_isMatching = false;
    int m_loop = 0;          // the newest one polls
    int64_t m_heard = 0;     // when the service last answered, as PassedTime
    bool m_isSilent = false; // and it is told
};

} // namespace client
