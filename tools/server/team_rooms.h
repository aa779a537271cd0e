#pragma once
#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "client/net/packets/service_records.h"
#include "tools/server/limits.h"
#include "tools/server/user_port.h"

namespace tools {

// Rooms of friends who queue for a match together, and the chat of the lobby.
class TeamRooms final : public UserPort {
  public:
    TeamRooms(Services& services, int port) : UserPort(services, "team", port, 400'000, 10) {}

    void Advance();
    const client::LobbyRoomPacket* Find(int32_t id) const;
    const client::LobbyRoomPacket* RoomOf(int32_t user) const; // null: he is in none
    std::vector<const client::LobbyRoomPacket*> All() const;
    size_t Teams() const { return m_rooms.size(); }
    // A room that isn't open to all is only for those who know its number. False: he has guessed too often.
    bool MayAskFor(int32_t id, int32_t user, const std::string& address);
    bool IsKicked(int32_t id, int32_t user) const;
    bool HasPlaceFor(int32_t id, int32_t user) const; // somebody may have to leave for him
    const std::deque<client::ChatMessage>& History() const { return m_history; }
    void Forget(int32_t user);                                                        // his account is gone
    bool SearchesFor(int32_t host, const client::TicketCreateRequest& request) const; // the mode and version of all
    void TakeBackReady(int32_t user); // he looks for a battle without his team
    void Begin(int64_t user);         // his team has found a battle: all of its games come, whatever the host's does

  private:
    // Somebody may have many guests, who may even have fought: an address has its turn first, and there each of its
    // people. Those who have hardly fought have none of their own.
    struct Speaker {
        std::string Address, Who;
        std::pair<int64_t, int64_t> LastIn(const std::unordered_map<std::string, int64_t>& all) const;
    };
    struct Room {
        client::LobbyRoomPacket Packet;
        std::string Queue; // as the data beside it say; reading these takes long
        int32_t Owner = 0; // whose team it is: another one is host only while he is away
        int32_t Version = 0;
        int64_t Created = 0, Searched = 0;   // for so long since its last battle
        std::map<int32_t, int64_t> Lost;     // since when members are away
        std::map<int32_t, std::string> From; // where members were when they came
        std::set<int32_t> Kicked;            // who come again only if the host invites them
        std::set<std::string> KickedFrom;    // nor does another stranger from there take the next place
        std::set<int32_t> Invited;           // by the host or his friends
        bool WasOpen = false;                // strangers may know its number
        bool IsFoundNow = false;             // their battle, of which the host hasn't said anything yet
        // What the others still have to be told.
        bool HasNews = false;
        std::set<int32_t> Changed; // members
        int64_t Turn = 0;          // microseconds: not before
        Speaker Whose;             // for whom its news count
    };
    struct Words { // to all, which wait for their turn
        int32_t User = 0;
        Speaker Whose; // for whom they count
        std::string Content;
        int64_t Since = 0, SpokeBefore = 0;
    };
    bool MayInvite(const Room& room, int32_t user) const;
    bool IsAwaited(const Room& room, int32_t user) const; // by its host
    int32_t WhoLeavesFor(const Room& room, int32_t user) const;
    bool HasItsStranger(const Room& room, int32_t user) const;
    void OnClosed(int32_t user) override;
    void OnPacket(int32_t user, uint8_t type, client::PacketReader& fields) override;
    int PerSecond(uint8_t type) const override;
    Bytes Refusal(uint8_t type, int32_t code) const override;
    bool IsRequest(uint8_t type) const override;

    client::RoomCreateRetCode Create(int32_t user, const client::CreateRoomReqPacket& request, int32_t* id);
    client::Lobby::JoinRoomRetCode Join(int32_t user, const client::Lobby::JoinRoomReqPacket& request);
    client::Lobby::LeaveRoomRetCode Leave(int32_t user);
    client::UpdateRoomRetCode Update(int32_t user, const client::UpdateRoomReqPacket& request);
    client::UpdatePlayerRetCode UpdatePlayer(int32_t user, const client::UpdatePlayerReqPacket& request);
    client::KickOutRetCode KickOut(int32_t user, int32_t target);
    bool TakesFromStrangers(int32_t user);
    bool MayAddress(int32_t user, const Account& other); // in private, who is no friend of his
    bool MayTellAll(size_t bytes);
    Speaker SpeakerOf(int32_t user) const;
    std::optional<client::ChatRetCode> Chat(int32_t user, const client::ChatReqPacket& request); // none: not yet
    void TellAll(int32_t user, const std::string& words);
    void HearAll(); // who speaks to all others

    bool IsInMatch(const client::LobbyRoomPacket& room) const;
    Room* Of(int32_t user);
    static client::LobbyPlayerPacket* Member(Room& room, int32_t user);
    void Remove(Room& room, int32_t user, int32_t asks = 0);
    void EndSearch(Room& room);
    // The owner, or who has been here longest. A search that nobody goes on with ends.
    void ChooseHost(Room& room);
    // Whoever has asked for it knows of his own change at once: his answer follows. All else may have to wait for a
    // moment, or one who changes his mind all the time would fill their wires.
    void TellRoom(Room& room, int32_t asks = 0);
    void TellPlayer(Room& room, int32_t changed, int32_t asks = 0);
    bool TellNews(Room& room, bool isUrgent = false); // false: later
    void TellAllNews();                               // of the teams that wait, in turn

    std::map<int32_t, Room> m_rooms;
    std::unordered_map<int32_t, int32_t> m_roomOf;    // by member
    std::unordered_map<int32_t, int32_t> m_unentered; // rooms that nobody has joined yet, by their hosts
    int64_t m_lastLook = 0;                           // by the server's clock
    int64_t m_looked = 0;                             // microseconds
    // Of an address, and of whoever has fought: his neighbours can't take them from him.
    Allowances m_guesses{10, 0.4}, m_ownGuesses{10, 1 / 60.};
    Allowances m_questions{10, 0.1}, m_ownQuestions{10, 0.1}; // to people who don't know them
    int64_t m_toldTeams = 0;                           // microseconds; until then the share of all teams is used up,
    bool m_isBehind = false;                           // and some wait for it: nobody is told before them
    std::unordered_map<std::string, int64_t> m_shares; // of it: until then each speaker has used up his
    Allowances m_found{20, 2};                         // battles, of which an address' teams are told at once
    Allowances m_echoes{20'000, 2'000};                // bytes, to each who has changed a room
    Allowances m_talk{4'000, 500};                     // bytes, of each to his team
    Allowances m_calls{12, 0.2};                       // messages to all, of each; a novice has half as many
    std::vector<Words> m_words;
    std::unordered_map<std::string, int64_t> m_heard; // speakers, when
    std::unordered_map<int32_t, int64_t> m_spoke;     // users, heard or not
    int64_t m_heardLast = 0;                          // microseconds: somebody
    int64_t m_toldAll = 0;                            // microseconds; until then its share of the wires is used up
    std::unordered_map<int32_t, int> m_fromStrangers; // private messages in this second, by receiver
    int64_t m_second = 0;
    std::deque<client::ChatMessage> m_history;
};

} // namespace tools
