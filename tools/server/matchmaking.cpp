#include "tools/server/matchmaking.h"

#include <algorithm>
#include <functional>
#include <numeric>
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
static constexpr int QueuesAtOnce = 50, TicketsAtOnce = 200;
static constexpr size_t MostTurns = 1000; // looked at for one
// One person may have any number of accounts: of an address only a third of a battle's people come into one with
// others, and until they have fought some no more than three.
static constexpr int NewAtOnce = 3;

bool Matchmaking::Ticket::Has(int64_t user) const {
    return std::ranges::any_of(Players, [user](const MatchPlayer& player) { return player.Id == user; });
}

std::vector<Seat> DealSeats(const GameMode& mode, const std::vector<std::vector<MatchPlayer>>& tickets) {
    const int size = std::max(1, mode.TeamSize), teams = std::max(1, mode.People() / size);
    std::vector<int> used(size_t(teams), 0);
    std::vector<Seat> seats;
    std::vector<std::vector<MatchPlayer>> groups = tickets;
    std::ranges::stable_sort(groups, std::greater(), [](const auto& group) { return group.size(); });
    for (const std::vector<MatchPlayer>& group : groups) {
        // One team for all. Whoever plays alone fills up a team of people; but two sides get as many people each.
        int best = -1;
        for (int team = 0; team < teams; ++team) {
            if (used[size_t(team)] + int(group.size()) > size) continue;
            const int more = best < 0 ? 1 : used[size_t(team)] - used[size_t(best)];
            if (best < 0 || (mode.HasSides() ? more < 0 : more > 0)) best = team;
        }
        int team = std::max(best, 0);
        for (const MatchPlayer& player : group) { // no team has room for all: wherever there is a place
            while (team < teams && used[size_t(team)] == size) ++team;
            if (team == teams) break;
            ++used[size_t(team)];
            seats.push_back({int32_t(player.Id), team, player.CustomData.value_or("")});
        }
    }
    for (int team = 0; team < teams; ++team)
        for (int place = used[size_t(team)]; place < size; ++place) seats.push_back({0, team, {}});
    return seats;
}

std::optional<std::string> Matchmaking::Create(int32_t user, const client::TicketCreateRequest& request,
                                               std::string* problem, const std::string& address) {
    const GameMode* mode = m_services.Tables.ModeOf(request.QueueName);
    if (!mode) return *problem = "There is no such queue.", std::nullopt;
    std::set<int64_t> players;
    for (const MatchPlayer& player : request.Players) players.insert(player.Id);
    std::set<int64_t> allowed{user};
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    if (room && room->HostId == user && players != allowed) {
        allowed.clear();
        for (const client::LobbyPlayerPacket& player : room->Players) allowed.insert(player.Id);
    }
    if (players != allowed || players.size() != request.Players.size())
        return *problem = "A ticket is for its owner or for the members of the room that he hosts.", std::nullopt;
    if (players.size() > 1 && room->State != client::LobbyRoomState::Matching)
        return *problem = "NotAllPlayerReady", std::nullopt; // nobody is taken along who hasn't said that he is
    if (int(players.size()) > std::max(1, mode->RoomSize))
        return *problem = "This mode has no place for so many.", std::nullopt;
    for (const MatchPlayer& player : request.Players) {
        if (player.CustomData.value_or("").size() > 2048)
            return *problem = "The players' data are too long.", std::nullopt;
        if (player.Id != user && m_services.Matches->RoomOf(int32_t(player.Id)))
            return *problem = "Somebody is still in a battle.", std::nullopt;
    }
    for (const MatchPlayer& player : request.Players) Leave(int32_t(player.Id)); // nobody waits twice
    m_services.Matches->GiveUp(user); // whoever wants a new battle doesn't come back to the old one
    if (players.size() == 1) m_services.Teams->TakeBackReady(user);
    std::string id = RandomToken();
    Ticket& ticket = m_tickets[id];
    ticket.Owner = user;
    ticket.Players = request.Players;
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
    if (queue == m_queues.end() || queue->second.erase(ticket.Number) == 0) return;
    if (queue->second.empty()) m_queues.erase(queue);
    for (const MatchPlayer& player : ticket.Players) m_waitsOn.erase(player.Id);
}
void Matchmaking::End(Ticket& ticket, MatchTicketState state) {
    TakeOut(ticket);
    ticket.State = state;
    ticket.Ended = m_services.Clock.Now();
}

Matchmaking::Ticket* Matchmaking::Find(int32_t user, const std::string& id) {
    auto found = m_tickets.find(id);
    return found == m_tickets.end() || !found->second.Has(user) ? nullptr : &found->second;
}
std::optional<client::TicketGetResponse> Matchmaking::Get(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    if (!ticket) return {};
    ticket->Told->Asked = ServerClock::Steady();
    client::TicketGetResponse answer{id, ticket->State, {}, 0, ticket->Told->Count, {}};
    if (ticket->State == MatchTicketState::MatchFound) answer.ServerPort = ticket->Port;
    return answer;
}
Matchmaking::Ticket* Matchmaking::FindOwn(int32_t user, const std::string& id) {
    Ticket* ticket = Find(user, id);
    const client::LobbyRoomPacket* room = m_services.Teams->RoomOf(user);
    return !ticket || ticket->Players.size() == 1 || !room || room->HostId == user ? ticket : nullptr;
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
    before->Waits = false;
}
void Matchmaking::FillNow() {
    for (auto& [id, ticket] : m_tickets) ticket.IsComplete = true;
}

void Matchmaking::ForgetOld() {
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    auto next = m_tickets.upper_bound(m_looked);
    for (int i = 0; i < TicketsAtOnce && next != m_tickets.end(); ++i) {
        const Ticket& ticket = next->second;
        m_looked = next->first;
        const bool isWaiting = ticket.State == MatchTicketState::Matching;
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
    for (int looked = 0; looked < QueuesAtOnce && next != m_queues.end(); ++looked) {
        const auto key = next->first; // a queue ends with its last ticket
        for (int i = 0; i < BattlesAtOnce && next != m_queues.end() && next->first == key; ++i) {
            if (!Form(*m_services.Tables.ModeOf(std::get<0>(key)), next->second)) break;
            next = m_queues.lower_bound(key);
        }
        next = m_queues.upper_bound(key);
    }
    m_next = next == m_queues.end() ? QueueKey() : next->first;
}

// One person may have any number of accounts. So each address has its turn before any has another one.
struct Turn {
    int Number = 0; // of its address' people: a team's is that of its last one
    Matchmaking::Ticket* Of = nullptr;
};
static std::vector<Turn> TurnsIn(const std::map<int64_t, Matchmaking::Ticket*>& queue, int wanted, int64_t heardSince) {
    std::vector<Turn> turns;
    std::map<std::string, int> taken; // by address
    int first = 0;                    // people whose address has its first one
    for (auto next = queue.begin(); next != queue.end() && first < wanted; ++next) {
        Matchmaking::Ticket* ticket = next->second;
        // Clients ask twice a second. Nobody would come for a silent one, but he or the team's next host may return.
        if (ticket->Told->Asked <= heardSince) continue;
        const int size = int(ticket->Players.size());
        int& before = taken[ticket->Address];
        before += size;
        const bool isFree = turns.empty() || ticket->Address.empty(); // who waits longest is never passed over
        turns.push_back({isFree ? 0 : before - 1, ticket});
        if (turns.back().Number == 0) first += size;
        if (turns.size() == MostTurns) break;
    }
    std::ranges::stable_sort(turns, {}, &Turn::Number);
    return turns;
}
// Of the people in a full battle, by address: a few addresses alone haven't filled it.
static bool AreMixed(std::vector<int> crowds, int people) {
    constexpr size_t AFew = 4;
    std::ranges::sort(crowds, std::greater());
    crowds.resize(std::min(crowds.size(), AFew));
    const int ofAFew = std::accumulate(crowds.begin(), crowds.end(), 0);
    return crowds.empty() || crowds[0] == 1 || (people - ofAFew) * 3 >= people;
}

// Friends stay on one side.
static bool HasRoomFor(const GameMode& mode, const std::vector<Matchmaking::Ticket*>& tickets, int size) {
    if (!mode.HasSides() || size > mode.TeamSize) return true;
    std::vector<int> sizes{size};
    for (const Matchmaking::Ticket* ticket : tickets) sizes.push_back(int(ticket->Players.size()));
    std::ranges::sort(sizes, std::greater()); // as they are dealt
    int sides[2] = {};
    for (const int each : sizes) {
        int& side = *std::ranges::min_element(sides);
        if (side + each > mode.TeamSize) return false;
        side += each;
    }
    return true;
}

bool Matchmaking::Form(const GameMode& mode, const Queue& queue) {
    const ServerOptions& options = m_services.Options;
    const int64_t now = m_services.Clock.Now(), steady = ServerClock::Steady();
    const int wanted = mode.People();
    const std::vector<Turn> turns = TurnsIn(queue, wanted, steady - int64_t(options.TicketSilence) * 1000);
    struct Group { // the others wait for the next battle
        int People = 0;
        std::vector<Ticket*> Tickets = {};
        struct Crowd {
            int People = 0, New = 0;
        };
        std::map<std::string, Crowd> Crowds = {}; // by address
    } all, impatient;
    std::map<std::string, Group> behind; // by address: the others of its people have taken their places
    const bool areAmongThemselves = std::ranges::all_of(
        turns, [&turns](const Turn& each) { return each.Of->Address == turns.front().Of->Address; });
    const int ofAddress = options.NoBots ? wanted : std::max(NewAtOnce, wanted / 3); // else they might find nobody
    auto add = [&mode, wanted, ofAddress, areAmongThemselves](Group& to,
                                                              const Turn& turn) { // false: too many of his address
        Ticket* ticket = turn.Of;
        const int size = int(ticket->Players.size());
        if (to.People + size > wanted || !HasRoomFor(mode, to.Tickets, size)) return true;
        if (!ticket->Address.empty() && !areAmongThemselves) { // friends stay together, however many they are
            auto& [people, fresh] = to.Crowds[ticket->Address];
            const int added = ticket->IsNew ? size : 0;
            if (people > 0 && people + size > ofAddress) return false;
            if (fresh > 0 && added > 0 && fresh + added > NewAtOnce) return false;
            people += size, fresh += added;
        }
        to.People += size;
        to.Tickets.push_back(ticket);
        return true;
    };
    for (const Turn& turn : turns) {
        if (!add(all, turn)) {
            Group& among = behind[turn.Of->Address];
            among.People += int(turn.Of->Players.size());
            if (among.People <= wanted) among.Tickets.push_back(turn.Of);
        }
        if (turn.Of->IsComplete) add(impatient, turn);
    }
    if (all.Tickets.empty()) return false;
    // A few addresses could else fill each battle but for one place, and begin it with whoever comes next.
    std::vector<int> crowds;
    for (const auto& [address, crowd] : all.Crowds) crowds.push_back(crowd.People);
    if (all.People == wanted && (options.NoBots || AreMixed(std::move(crowds), wanted)))
        return Open(mode, all.Tickets), true;
    auto ageOf = [now](const Group& group) {
        return now - (*std::ranges::min_element(group.Tickets, {}, &Ticket::Created))->Created;
    };
    if (!options.NoBots)
        for (const auto& [address, group] : behind)
            if (ageOf(group) >= options.FillAfter) return Open(mode, group.Tickets), true;
    // Whoever has many accounts could else begin a battle each moment, and take along the one or two who have just
    // come.
    int64_t& filled = m_filled.try_emplace(KeyOf(*all.Tickets.front()), now - options.FillAfter).first->second;
    const int64_t age = std::min(ageOf(all), now - filled);
    if (!options.NoBots && age >= options.FillAfter) {
        filled = now;
        return Open(mode, all.Tickets), true;
    }
    // Those who have waited for long themselves need nobody else when they are enough: a queue never grows.
    Group ripe;
    bool isCrammed = false;
    for (const Turn& turn : turns) {
        if (options.NoBots || now - turn.Of->Created < options.FillAfter) continue;
        const size_t before = ripe.Tickets.size();
        isCrammed |= add(ripe, turn) && ripe.Tickets.size() == before;
    }
    if (!ripe.Tickets.empty() && (isCrammed || ripe.People == wanted)) return Open(mode, ripe.Tickets), true;
    // Who doesn't want to wait takes nobody along who does.
    if (!impatient.Tickets.empty() && ageOf(impatient) >= AtOnce) return Open(mode, impatient.Tickets), true;
    int bots = 0;
    if (!options.NoBots && age > options.BotsFrom)
        bots = int((wanted - all.People) * (age - options.BotsFrom) / (options.FillAfter - options.BotsFrom));
    for (Ticket* ticket : all.Tickets) {
        ticket->Told->Count = all.People + bots;
        if (now - ticket->Created >= options.TicketTimeout) End(*ticket, MatchTicketState::Timeout);
    }
    return false;
}

void Matchmaking::Open(const GameMode& mode, const std::vector<Ticket*>& together) {
    std::vector<std::vector<MatchPlayer>> groups;
    for (const Ticket* ticket : together) groups.push_back(ticket->Players);
    m_services.Matches->Open(mode, DealSeats(mode, groups), together.front()->Version);
    for (Ticket* ticket : together) {
        End(*ticket, MatchTicketState::MatchFound);
        ticket->Told->Count = mode.People();
        ticket->Port = m_services.Matches->Port();
    }
}

} // namespace tools
