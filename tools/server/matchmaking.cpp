#include "tools/server/matchmaking.h"

#include <algorithm>
#include <set>

#include "tools/server/match_rooms.h"
#include "tools/server/team_rooms.h"

namespace tools {

using client::MatchPlayer;
using client::MatchTicketState;

static constexpr int64_t AnswersFor = 60'000; // ms after its end
static constexpr int64_t Gone = 60'000'000;   // microseconds of silence
static constexpr int64_t FormPause = 50'000;
// Whoever wants to begin at once asks for his battle again only after half a second: others who want so may come.
static constexpr int64_t AtOnce = 400; // ms
// Battles wait meanwhile: the rest comes at the next turns.
static constexpr int BattlesAtOnce = 3; // of a queue
static constexpr int TicketsAtOnce = 200;
static constexpr int64_t AtMost = 2000;       // microseconds, of a turn
static constexpr size_t MostCustomData = 256; // a player's: everybody in his battle is told
static constexpr size_t MostTurns = 1000;     // looked at for one,
static constexpr int MostOfAddress = 100;     // and people of each address: its others wait behind everybody

std::optional<std::string> Matchmaking::Create(int32_t user, const client::TicketCreateRequest& request,
                                               std::string* problem, const std::string& address) {
    const GameMode* mode = m_services.Tables.ModeOf(request.QueueName);
    if (!mode) return *problem = "There is no such queue.", std::nullopt;
    std::vector<MatchPlayer> people = request.Players;
    std::set<int64_t> players, allowed{user};
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    if (room && room->HostId == user && (people.size() != 1 || people[0].Id != user)) {
        if (room->State != client::LobbyRoomState::Matching || !m_services.Teams->SearchesFor(user, request))
            return *problem = "NotAllPlayerReady", std::nullopt; // nobody is taken along who hasn't said that he is
        // Whoever leaves at this moment, or has begun something else, doesn't keep the others from playing.
        for (const client::LobbyPlayerPacket& player : room->Players)
            if (player.State == client::LobbyPlayerState::Ready && !m_services.Matches->RoomOf(player.Id))
                allowed.insert(player.Id);
        std::erase_if(people, [&allowed](const MatchPlayer& player) { return !allowed.contains(player.Id); });
    }
    for (const MatchPlayer& player : people) players.insert(player.Id);
    if (players != allowed || players.size() != people.size())
        return *problem = "A ticket is for its owner or for the members of the room that he hosts.", std::nullopt;
    if (int(players.size()) > std::min(mode->People(), std::max(1, mode->RoomSize)))
        return *problem = "This mode has no place for so many.", std::nullopt;
    for (MatchPlayer& player : people) // somebody else may have written them
        if (player.CustomData.value_or("").size() > MostCustomData) player.CustomData.reset();
    for (const MatchPlayer& player : people) Leave(int32_t(player.Id)); // nobody waits twice
    m_services.Matches->GiveUp(user); // whoever wants a new battle doesn't come back to the old one
    if (players.size() == 1) m_services.Teams->TakeBackReady(user);
    std::string id = RandomToken();
    Ticket& ticket = m_tickets[id];
    ticket.Owner = user;
    ticket.Players = std::move(people);
    ticket.Queue = request.QueueName;
    ticket.Version = request.Param.Version;
    ticket.IsComplete = request.Param.Bot;
    ticket.Created = m_services.Clock.Now();
    ticket.Told = std::make_shared<WaitingTicket>(id, int32_t(players.size()));
    ticket.Number = ++m_last;
    // One of his members doesn't keep a team from meeting others.
    const auto absent = std::ranges::count_if(players, [this](int64_t id) { return m_absent.contains(int32_t(id)); });
    ticket.IsDoubtful = !m_services.Options.NoBots && // else he might never find anybody
                        (m_absent.contains(user) || absent * 2 > std::ssize(players));
    ticket.IsNew =
        std::ranges::any_of(players, [this](int64_t id) { return m_services.Accounts.IsNovice(int32_t(id)); });
    if (address != "127.0.0.1") ticket.Address = address;
    m_queues[KeyOf(ticket)][ticket.Number] = &ticket;
    for (int64_t player : players) m_waitsOn[player] = id;
    return id;
}
void Matchmaking::TakeOut(const Ticket& ticket) {
    ticket.Told->Waits = false;
    auto queue = m_queues.find(KeyOf(ticket));
    if (queue != m_queues.end() && queue->second.erase(ticket.Number) > 0 && queue->second.empty())
        m_queues.erase(queue);
    for (const MatchPlayer& player : ticket.Players)
        if (auto waits = m_waitsOn.find(player.Id); waits != m_waitsOn.end() && waits->second == ticket.Told->Id)
            m_waitsOn.erase(waits);
}
void Matchmaking::ComeBack(Ticket& ticket) {
    if (ticket.Told->Silence.exchange(0) >= TicketSilence()) ticket.Created = m_services.Clock.Now();
    ticket.IsAside = false;
    ticket.Number = ++m_last;
    m_queues[KeyOf(ticket)][ticket.Number] = &ticket;
}
void Matchmaking::End(Ticket& ticket, MatchTicketState state) {
    TakeOut(ticket);
    ticket.State = state;
    ticket.Ended = m_services.Clock.Now();
}

Ticket* Matchmaking::Find(int32_t user, const std::string& id) {
    auto found = m_tickets.find(id);
    return found == m_tickets.end() || !found->second.Has(user) ? nullptr : &found->second;
}
std::optional<client::TicketGetResponse> Matchmaking::Get(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    if (!ticket) return {};
    ticket->Told->Ask();
    client::TicketGetResponse answer{id, ticket->State, {}, 0, ticket->Told->Count, {}};
    if (ticket->State == MatchTicketState::MatchFound) answer.ServerPort = ticket->Port;
    return answer;
}
Ticket* Matchmaking::FindOwn(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    return !ticket || ticket->Players.size() == 1 || (room && room->HostId == user) ? ticket : nullptr;
}
bool Matchmaking::Delete(int32_t user, const std::string& id) {
    const Ticket* ticket = FindOwn(user, id);
    if (!ticket) return false;
    TakeOut(*ticket);
    return m_tickets.erase(id) > 0;
}
bool Matchmaking::Complete(int32_t user, const std::string& id) {
    Ticket* ticket = FindOwn(user, id);
    if (ticket) ticket->IsComplete = true;
    return ticket != nullptr;
}
void Matchmaking::Leave(int32_t user) {
    auto waits = m_waitsOn.extract(user);
    if (!waits) return;
    auto found = m_tickets.find(waits.mapped());
    std::vector<MatchPlayer>& players = found->second.Players;
    std::erase_if(players, [user](const MatchPlayer& player) { return player.Id == user; });
    if (players.empty()) {
        TakeOut(found->second);
        m_tickets.erase(found);
        return;
    }
    const auto before = std::exchange(found->second.Told, nullptr); // he is told no more
    found->second.Told = std::make_shared<WaitingTicket>(before->Id, before->Count);
    found->second.Told->Asked = before->Asked.load(), found->second.Told->Silence = before->Silence.load();
    before->Waits = false;
}
void Matchmaking::FillNow() {
    for (auto& [id, ticket] : m_tickets) ticket.IsComplete = true;
}

void Matchmaking::ForgetOld() {
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    auto next = m_tickets.upper_bound(m_looked);
    for (int i = 0; i < TicketsAtOnce && next != m_tickets.end(); ++i) {
        Ticket& ticket = next->second;
        m_looked = next->first;
        const bool isWaiting = ticket.State == MatchTicketState::Matching;
        if (isWaiting && ticket.IsAside && steady - ticket.Told->Asked < TicketSilence()) ComeBack(ticket);
        if (isWaiting ? steady - ticket.Told->Asked <= Gone : now - ticket.Ended <= AnswersFor) {
            ++next;
            continue;
        }
        TakeOut(ticket);
        next = m_tickets.erase(next);
    }
    if (next == m_tickets.end()) m_looked.clear();
}

void Matchmaking::Advance() {
    ForgetOld();
    const int64_t steady = ServerClock::Steady();
    const bool isFirst = std::get<0>(m_next).empty();
    if (isFirst && steady - m_formed < FormPause) return;
    if (isFirst) {
        m_formed = steady;
        const int64_t old = m_services.Clock.Now() - m_services.Options.FillAfter;
        std::erase_if(m_filled, [old](const auto& entry) { return entry.second < old; });
    }
    auto next = m_queues.lower_bound(m_next);
    // Each version of the game has queues of its own, and a stranger may name any: most are done in no time.
    for (bool isFirstOne = true; next != m_queues.end() && (isFirstOne || ServerClock::Steady() - steady < AtMost);
         isFirstOne = false) {
        const auto key = next->first; // a queue ends with its last ticket
        for (int i = 0; i < BattlesAtOnce && next != m_queues.end() && next->first == key; ++i) {
            if (!Form(*m_services.Tables.ModeOf(std::get<0>(key)), next->second)) break;
            next = m_queues.lower_bound(key);
        }
        if (auto queue = m_queues.find(key); queue != m_queues.end() && queue->second.empty()) m_queues.erase(queue);
        next = m_queues.upper_bound(key);
    }
    m_next = next == m_queues.end() ? QueueKey() : next->first;
}

// One person may have any number of accounts. So each address has its turn before any has another one.
struct Matchmaking::Turn {
    int Number = 0; // of its address' people: a team's is that of its last one
    Ticket* Of = nullptr;
};
std::vector<Matchmaking::Turn> Matchmaking::TurnsIn(Queue& queue, int wanted) {
    const int64_t silence = TicketSilence(), steady = ServerClock::Steady();
    std::vector<Turn> turns;
    std::map<std::string, int> taken; // by address
    int first = 0;                    // people whose address has its first one
    for (auto next = queue.begin(); next != queue.end() && first < wanted && turns.size() < MostTurns;) {
        Ticket* ticket = next->second;
        const auto place = next++;
        // Clients ask twice a second. Nobody would come for a silent one, but he or the team's next host may return.
        if (steady - ticket->Told->Asked >= silence) {
            ticket->IsAside = true;
            queue.erase(place);
            continue;
        }
        if (ticket->Told->Silence >= silence) {
            queue.erase(place);
            ComeBack(*ticket);
            continue;
        }
        if (ticket->Address == Nowhere) // he may have come meanwhile
            if (std::string lobby = m_services.Teams->AddressOf(ticket->Owner); !lobby.empty())
                ticket->Address = std::move(lobby);
        const int size = int(ticket->Players.size());
        int& before = taken[ticket->Address];
        if (before >= MostOfAddress && !ticket->Address.empty()) {
            ticket->IsAside = true;
            queue.erase(place);
            continue;
        }
        before += size;
        const bool isFree = turns.empty() || ticket->Address.empty(); // who waits longest is never passed over
        turns.push_back({isFree ? 0 : before - 1, ticket});
        if (turns.back().Number == 0) first += size;
    }
    const int64_t longAgo = m_services.Clock.Now() - m_services.Options.FillAfter;
    std::ranges::stable_sort(turns, {}, [longAgo](const Turn& each) {
        return std::pair(each.Of->Created > longAgo, each.Number); // friends need many places at once
    });
    return turns;
}

bool Matchmaking::Form(const GameMode& mode, Queue& queue) {
    const ServerOptions& options = m_services.Options;
    const std::vector<Turn> turns = TurnsIn(queue, mode.People());
    if (turns.empty()) return false;
    const int64_t now = m_services.Clock.Now(), longAgo = now - options.FillAfter;
    auto isNeighbour = [&turns](const Turn& each) { return each.Of->Address == turns.front().Of->Address; };
    const bool isForNeighbours = options.NoBots || std::ranges::all_of(turns, isNeighbour); // else they'd find nobody
    BattleGroup all(mode, isForNeighbours), ripe = all, impatient = all;
    std::map<std::string, BattleGroup> behind; // by address: the others of its people have taken their places
    bool isCrammed = false;
    for (const Turn& turn : turns) {
        using enum BattleGroup::Answer;
        if (all.Add(*turn.Of) == TooManyNeighbours)
            behind.try_emplace(turn.Of->Address, mode, true).first->second.Add(*turn.Of);
        if (turn.Of->Created <= longAgo) isCrammed |= ripe.Add(*turn.Of) == NoRoom;
        if (turn.Of->IsComplete) impatient.Add(*turn.Of);
    }
    // Where one address has all its battles, the others' go on.
    auto open = [&](const BattleGroup& group) { return Open(mode, group.Tickets()); };
    if (all.IsFull() && (options.NoBots || all.IsMixed()) && open(all)) return true;
    int64_t age = 0;
    if (!options.NoBots) {
        for (const auto& [address, group] : behind)
            if (group.Oldest() <= longAgo && open(group)) return true;
        // Those who have waited for long themselves need nobody else when they are enough: a queue never grows.
        if ((isCrammed || ripe.IsFull()) && open(ripe)) return true;
        // Whoever has many accounts could else begin a battle each moment, and take along the one or two who have just
        // come.
        int64_t& filled = m_filled.try_emplace(KeyOf(*turns.front().Of), longAgo).first->second;
        age = now - std::max(all.Oldest(), filled);
        if (age >= options.FillAfter) {
            filled = now;
            if (open(all)) return true;
            age = 0;
        }
    }
    // Who doesn't want to wait takes nobody along who does.
    if (now - impatient.Oldest() >= AtOnce && open(impatient)) return true;
    int bots = 0;
    if (age > options.BotsFrom)
        bots = int((mode.People() - all.People()) * (age - options.BotsFrom) / (options.FillAfter - options.BotsFrom));
    for (Ticket* ticket : all.Tickets()) {
        ticket->Told->Count = all.People() + bots;
        if (now - ticket->Created >= options.TicketTimeout) End(*ticket, MatchTicketState::Timeout);
    }
    return false;
}

bool Matchmaking::Open(const GameMode& mode, const std::vector<Ticket*>& together) {
    const std::string& first = together.front()->Address;
    const bool isOnes =
        std::ranges::all_of(together, [&](const Ticket* ticket) { return ticket->IsNew && ticket->Address == first; });
    const std::string address = isOnes ? first : "";
    if (!m_services.Matches->HasPlaceFrom(address)) return false;
    std::vector<std::vector<MatchPlayer>> groups;
    for (const Ticket* ticket : together) groups.push_back(ticket->Players);
    m_services.Matches->Open(mode, DealSeats(mode, groups), together.front()->Version, address);
    for (Ticket* ticket : together) {
        End(*ticket, MatchTicketState::MatchFound);
        ticket->Told->Count = mode.People();
        ticket->Port = m_services.Matches->Port();
        m_services.Teams->Begin(ticket->Players.front().Id);
    }
    return true;
}

} // namespace tools
