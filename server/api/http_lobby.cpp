#include <arpa/inet.h>

#include <algorithm>
#include <map>
#include <random>

#include "server/api/http_call.h"
#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "server/battles/team_rooms.h"

// Calls for server nodes, open teams, chat, online states and matchmaking.
namespace server {

using namespace wire;

namespace {

constexpr size_t MaxRooms = 20; // in a list, with all their players; no page shows more

bool IsOpen(const LobbyRoomPacket& room) {
    const std::vector<LobbyPlayerPacket>& members = room.Players; // empty: the host is still joining
    const bool isKept = members.empty() || std::ranges::any_of(members, &LobbyPlayerPacket::IsConnected);
    return isKept && room.Recruiting && room.State == LobbyRoomState::Waiting && int32_t(members.size()) < room.Size;
}
LobbyRoom Listed(const LobbyRoomPacket& room) {
    constexpr size_t MaxData = 512; // bytes as sent; the game's own data has some 250
    LobbyRoom listed{room.Id, room.Name, room.QueueName, room.State, room.Size, room.Recruiting, room.ReqStars, "",
                     "1",     {}};
    if (room.CustomData.size() <= MaxData && common::ToJson(room.CustomData).size() <= MaxData)
        listed.CustomData = room.CustomData;
    for (const LobbyPlayerPacket& player : room.Players) listed.Players.push_back(player.Id);
    return listed;
}
// Finds a team that is recruiting, or the user's own. Others can't be found by trying numbers.
const LobbyRoomPacket* FindListed(Services& services, const std::string& id, int32_t user) {
    const LobbyRoomPacket* room = services.Teams->Find(std::atoi(id.c_str()));
    return room && (room->Recruiting || room == services.Teams->RoomOf(user)) ? room : nullptr;
}
LobbyUserState StateOf(Services& services, int32_t user) {
    if (services.Matches->RoomOf(user)) return LobbyUserState::InGame;
    if (!services.Teams->IsConnected(user)) return LobbyUserState::Offline;
    return services.Teams->RoomOf(user) ? LobbyUserState::InRoom : LobbyUserState::Online;
}

} // namespace

// The open teams of a queue, or of all (""), in random order, up to MaxPerQueue. With many teams the list is cached
// for all clients.
const std::vector<int32_t>& HttpService::OpenTeams(const std::string& queue) {
    static const std::vector<int32_t> None;
    auto of = [&]() -> const std::vector<int32_t>& {
        const auto found = m_openTeams.find(queue);
        return found == m_openTeams.end() ? None : found->second;
    };
    constexpr size_t Many = 100, MaxPerQueue = 300;
    constexpr int64_t CacheTime = 500'000; // microseconds
    const int64_t now = ServerClock::Steady();
    if (m_services.Teams->Teams() > Many && now - m_openSince < CacheTime) return of();
    m_openSince = now;
    std::vector<const LobbyRoomPacket*> open;
    std::ranges::copy_if(m_services.Teams->All(), std::back_inserter(open),
                         [](const LobbyRoomPacket* room) { return IsOpen(*room); });
    std::ranges::shuffle(open, std::minstd_rand(m_services.Random()));
    m_openTeams.clear();
    for (const LobbyRoomPacket* room : open)
        for (const std::string& each : {std::string(), room->QueueName})
            if (std::vector<int32_t>& teams = m_openTeams[each]; teams.size() < MaxPerQueue) teams.push_back(room->Id);
    return of();
}

void HttpService::AddLobby() {
    On("GET", "/lobby/server/info/get", Access::Anybody, [&, since = ServerClock::Unix()](Call& call) {
        const std::string base = BaseUrl(call);
        return Ok(ServerInfo{base, base, call.Address() + ":" + std::to_string(m_services.Teams->Port()), since,
                             m_services.Options.HasVoice});
    });
    On("POST", "/room/check", Access::Player, [&](Call& call) {
        const LobbyRoomPacket* room = m_services.Teams->RoomOf(call.User());
        return room ? Ok(CheckRoomResponse{room->Id, call.Address(), m_services.Teams->Port()}) : Ok();
    });
    On("POST", "/room/get", Access::Player, [&](Call& call) {
        const int32_t id = call.Body<GetRoomRequest>().RoomId;
        if (!m_services.Teams->MayLookUp(id, call.User())) return Fail(429, TooFast, 429);
        const LobbyRoomPacket* room = m_services.Teams->Find(id);
        if (!room) return Fail(404, "The room has been disbanded");
        if (m_services.Teams->IsKicked(id, call.User())) return Fail(403, "Join room failed");
        // Refused here already, so that the player doesn't leave their own team first.
        if (room != m_services.Teams->RoomOf(call.User())) {
            if (room->State != LobbyRoomState::Waiting) return Fail(409, "The game has started");
            if (int32_t(room->Players.size()) >= room->Size) return Fail(409, "The room is full");
        }
        return Ok(GetRoomResponse{room->Id, call.Address(), m_services.Teams->Port()});
    });
    On("GET", "/recruit/data/get", Access::Player, [&](Call& call) {
        const LobbyRoomPacket* room = FindListed(m_services, call.Request.Query("roomId"), call.User());
        return room ? Ok(Listed(*room)) : Fail(404, "The room has been disbanded");
    });
    On("POST", "/recruit/list/filter", Access::Player, [&](Call& call) {
        auto filter = call.Body<RecruitFilterRequest>();
        const size_t limit = filter.Count > 0 ? std::min(size_t(filter.Count), MaxRooms) : MaxRooms;
        std::vector<LobbyRoom> shown;
        for (const int32_t id : OpenTeams(filter.QueueName)) {
            const LobbyRoomPacket* room = m_services.Teams->Find(id);
            if (room && IsOpen(*room) && room->ReqStars <= filter.Stars) shown.push_back(Listed(*room));
            if (shown.size() >= limit) break;
        }
        return Ok(shown);
    });
    On("POST", "/recruit/list/refresh", Access::Player, [&](Call& call) {
        std::vector<LobbyRoom> found;
        for (const std::string& id : call.Body<std::vector<std::string>>()) {
            const LobbyRoomPacket* room = FindListed(m_services, id, call.User());
            if (room && found.size() < MaxRooms) found.push_back(Listed(*room));
        }
        return Ok(found);
    });
    On("GET", "/lobby/chat/history", Access::Player, [&](Call&) {
        const auto& history = m_services.Teams->History();
        return Ok(std::vector<ChatMessage>(history.begin(), history.end()));
    });
    On("POST", "/lobby/chat/users", Access::Player, [&](Call& call) {
        std::vector<ChatUserData> users;
        for (int32_t id : call.Body<std::vector<int32_t>>())
            if (const Account* account = m_services.Accounts.Find(id))
                users.push_back({id, account->Data.UserName, account->Data.PictureItemId(), {}});
        return Ok(users);
    });
    On("POST", "/lobby/friend/state", Access::Player, [&](Call& call) {
        std::vector<FriendStateUpdate> states;
        for (int32_t id : call.Body<std::vector<int32_t>>()) states.push_back({id, StateOf(m_services, id)});
        return Ok(states);
    });
    On("POST", "/lobby/user/state", Access::Player, [&](Call& call) {
        std::vector<UserState> states;
        for (int32_t id : call.Body<std::vector<int32_t>>()) {
            const Account* account = m_services.Accounts.Find(id);
            if (account) states.push_back({id, StateOf(m_services, id), account->OfflineSince});
        }
        return Ok(states);
    });
    // Push notifications for phones: accepted, but not sent.
    On("POST", "/fcm/register", Access::Player, [](Call& call) {
        call.Body<common::JsonText>();
        return Ok(RandomToken());
    });
    On("POST", "/fcm/clear", Access::Player, [](Call&) { return Ok(int32_t(0)); });
}

void HttpService::AddMatchmaking() {
    On("POST", "/match/ticket/create", Access::Player, [&](Call& call) {
        if (!m_services.Matches->HasRoomFor(call.User(), inet_addr(call.Request.Address.c_str())))
            return Fail(409, ServerFull);
        std::string problem;
        auto id = m_services.Tickets->Create(call.User(), call.Body<TicketCreateRequest>(), &problem);
        return id ? Ok(TicketCreateResponse{*id}) : Fail(400, problem);
    });
    On("POST", "/match/ticket/([0-9a-f]+)/get", Access::Player, [&](Call& call) {
        const std::string id = call.Match(1);
        auto answer = m_services.Tickets->Get(call.User(), id);
        if (!answer) return Fail(404);
        if (answer->State == MatchTicketState::Matching && m_services.Faults.Rules.empty())
            m_services.TicketStates.Add(TokenOf(call.Request), m_services.Tickets->All().at(id).Status);
        if (answer->State == MatchTicketState::MatchFound) answer->ServerIp = call.Address();
        return Ok(*answer);
    });
    // The other players on the ticket keep searching.
    On("POST", "/match/ticket/([0-9a-f]+)/leave", Access::Player, [&](Call& call) {
        m_services.Tickets->Leave(call.User(), call.Match(1));
        return Ok(TicketDeleteResponse{call.Match(1)});
    });
    On("POST", "/match/ticket/([0-9a-f]+)/(delete|complete)", Access::Player, [&](Call& call) {
        std::string id = call.Match(1);
        bool isDone = call.Match(2) == "delete" ? m_services.Tickets->Delete(call.User(), id)
                                                : m_services.Tickets->Complete(call.User(), id);
        return isDone ? Ok(TicketDeleteResponse{id}) : Fail(404);
    });
    On("POST", "/match/room/check", Access::Player, [&](Call& call) {
        const int32_t version = std::atoi(call.Request.Header("battle-version").c_str());
        if (!m_services.Matches->RoomOf(call.User(), version)) return Ok();
        return Ok(RoomCheckResponse{call.Address(), m_services.Matches->Port()});
    });
}

} // namespace server
