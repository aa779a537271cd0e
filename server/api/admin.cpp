#include "server/api/admin.h"

#include <openssl/crypto.h>

#include "server/api/http_call.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"
#include "server/prizes/prizes.h"
#include "server/prizes/settlement.h"

namespace server {

namespace {

struct Order {
    std::string Act;
    int32_t User = 0;
    std::string Where = "match";
    int32_t Delay = 0, Jitter = 0, Loss = 0; // simulated network: ms, ms, percent
    int32_t Ms = 0, Stars = 0, Rank = 0, Kills = 0;
    std::string Room, Dir;
    std::vector<int32_t> Items;     // item id, count, ...
    wire::BattlePlayerResult Deeds; // of a battle: its other numbers
    RECORD(Order, 0, Act, User, Where, Delay, Jitter, Loss, Ms, Stars, Rank, Kills, Room, Dir, Items, Deeds)
};

// Pays the player as if they had fought against 20 others, for order.Ms, in the mode of the queue order.Room or alone.
void PayBattle(Services& services, Account& account, const Order& order) {
    const GameMode* wanted = services.Tables.ModeOf(order.Room);
    const GameMode& mode = wanted ? *wanted : services.Tables.Modes.front();
    Results results;
    for (int32_t other = 1; other <= 20; ++other) results[other].TeamId = 1 + other / mode.TeamSize;
    wire::BattlePlayerResult& own = results[account.Data.UserId] = order.Deeds;
    own.TeamId = 99;
    own.AvatarId = account.Data.AvatarId;
    own.SelfRank = order.Rank;
    own.KillNum = order.Kills;
    own.SurviveTime = order.Ms * 30 / 1000;
    Settle(services, {&mode, results}, account);
}

} // namespace

std::string Admin::State(bool listsStored) const {
    common::JsonWriter out;
    const auto& accounts = m_services.Accounts.All();
    out.Object().Name("UserCount").Value(accounts.size());
    if (listsStored) {
        out.Name("Users").List();
        for (const auto& [id, account] : accounts) common::WriteJson(out, account->Data);
        out.End();
        for (const auto& [kind, list] : m_services.Accounts.Reports()) {
            out.Name(kind).List();
            for (const auto& [time, text] : list) out.Literal(text);
            out.End();
        }
    }
    out.Name("Tickets").List();
    for (const auto& [id, ticket] : m_services.Tickets->All()) {
        out.Object(true).Name("Id").Value(id).Name("Queue").Value(ticket.Mode->QueueName);
        out.Name("Players").Value(ticket.Players.size()).Name("State").Value(int(ticket.State)).End();
    }
    out.End().Name("TeamRooms").List();
    for (const wire::LobbyRoomPacket* room : m_services.Teams->All()) common::WriteJson(out, *room);
    out.End().Name("MatchRooms").List();
    for (const auto& room : m_services.Matches->All()) {
        out.Object().Name("Room");
        common::WriteJson(out, room->Packet());
        const auto& counts = room->Relay().Counts;
        out.Name("Tick").Value(room->Relay().Tick()).Name("Dropped").Value(counts.Dropped);
        out.Name("Mismatches").Value(counts.Mismatches).Name("Snapshots").Value(counts.Snapshots);
        out.Name("ReplacedInputs")
            .Value(counts.ReplacedInputs)
            .Name("StateTick")
            .Value(room->Relay().State().Tick)
            .End();
    }
    out.End().Name("Rules");
    common::WriteJson(out, m_services.Faults.Rules);
    return out.End().Text();
}

void Admin::Apply(const std::string& text) {
    common::JsonDocument document = common::JsonDocument::Parse(text, "order");
    if (!document.Root().IsList()) return ApplyOne(document.Root());
    for (const common::JsonValue& order : document.Root()) ApplyOne(order);
}

void Admin::ApplyOne(const common::JsonValue& order) {
    if (order.Find("On")) {
        FaultRule rule;
        common::ReadJson(order, rule);
        m_services.Faults.Rules.push_back(std::move(rule));
        m_services.TicketStates.Clear(); // the rule may be for ticket requests, which the cache would answer
        return;
    }
    Order act;
    common::ReadJson(order, act);
    if (act.User != 0) m_services.Accounts.Touch(act.User);
    UserPort& port = act.Where == "team" ? static_cast<UserPort&>(*m_services.Teams) : *m_services.Matches;
    auto rooms = [&](void (MatchRoom::*change)()) {
        for (const auto& room : m_services.Matches->All())
            if (act.Room.empty() || act.Room == room->Packet().RoomId) (room.get()->*change)();
    };
    if (act.Act == "kick") {
        port.Kick(act.User, 1);
        port.Drop(act.User);
    } else if (act.Act == "cut") {
        port.Cut(act.User);
    } else if (act.Act == "drop") {
        port.Drop(act.User);
    } else if (act.Act == "link") {
        m_services.Matches->SimulateLink(act.User, {act.Delay, act.Jitter, act.Loss});
    } else if (act.Act == "skip") {
        m_services.Clock.Skipped += act.Ms;
    } else if (act.Act == "fill") {
        m_services.Tickets->FillNow();
    } else if (act.Act == "start") {
        rooms(&MatchRoom::Begin);
    } else if (act.Act == "end") {
        rooms(&MatchRoom::Finish);
    } else if (act.Act == "settlement") {
        m_services.NextSettlement[act.User] = common::ToCompactText(order);
    } else if (act.Act == "chest") {
        if (Account* account = m_services.Accounts.Find(act.User))
            account->Data.Chests.push_back(m_services.Tables.BattleChestId);
    } else if (act.Act == "give") {
        if (Account* account = m_services.Accounts.Find(act.User)) GiveAll(m_services.Tables, account->Data, act.Items);
    } else if (act.Act == "stars") {
        if (Account* account = m_services.Accounts.Find(act.User))
            AddStars(m_services.Tables, account->Data, act.Stars);
    } else if (act.Act == "battle") {
        if (Account* account = m_services.Accounts.Find(act.User)) PayBattle(m_services, *account, act);
    } else if (act.Act == "release") {
        m_services.Options.Cdn = act.Dir;
    } else if (act.Act == "clear") {
        m_services.Faults.Rules.clear();
    } else if (act.Act == "reset") {
        m_services.Reset();
    } else {
        order.Fail("no such act");
    }
}

void HttpService::AddAdmin(Admin& admin) {
    if (m_services.Options.AdminKey.empty()) return;
    auto guarded = [this](auto run) {
        return [this, run](Call& call) {
            std::string key = call.Request.Header("admin-key"), wanted = m_services.Options.AdminKey;
            if (key.size() != wanted.size() || CRYPTO_memcmp(key.data(), wanted.data(), key.size()) != 0)
                return NoAnswer(403);
            return run(call);
        };
    };
    On("GET", "/admin", Access::Anybody, guarded([&admin](Call&) { return Answer{200, admin.State(false)}; }));
    On("POST", "/admin", Access::Anybody, guarded([&admin](Call& call) {
           admin.Apply(call.Request.Body);
           return Ok();
       }));
}

} // namespace server
