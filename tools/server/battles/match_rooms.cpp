#include "tools/server/battles/match_rooms.h"

#include <algorithm>
#include <utility>

#include "common/log.h"
#include "tools/server/base/limits.h"

namespace tools {

using namespace client;

namespace {

constexpr int MaxErrors = 100; // end a room
constexpr int OldTicks = 4000; // that all rooms may put together in a turn: a few ms

} // namespace

void MatchRooms::Open(const GameMode& mode, const std::vector<Seat>& seats, int32_t version) {
    m_rooms.push_back(std::make_unique<MatchRoom>(m_services, *this, mode, seats));
    m_rooms.back()->Version = version;
    for (int32_t user : m_rooms.back()->Invited()) m_invited[user].push_back(m_rooms.back().get());
}
MatchRoom* MatchRooms::RoomOf(int32_t user) {
    auto invited = m_invited.find(user);
    if (invited == m_invited.end()) return nullptr;
    std::vector<MatchRoom*>& his = invited->second; // nobody gets a place back that he has lost
    while (!his.empty() && !his.back()->HasPlace(user)) his.pop_back();
    return his.empty() ? nullptr : his.back();
}
MatchRoom* MatchRooms::RoomOf(int32_t user, int32_t version) {
    MatchRoom* room = RoomOf(user);
    if (!room || room->Version == 0 || version == 0 || room->Version == version) return room;
    GiveUp(user);
    return nullptr;
}
// Nobody comes to it any more.
void MatchRooms::Close(const MatchRoom& room, bool isBroken) {
    std::vector<int32_t> users;
    for (const auto& [user, entered] : m_entered)
        if (entered == &room) users.push_back(user);
    for (int32_t user : users) {
        m_entered.erase(user);
        if (isBroken) Drop(user); // he may look for another
    }
    for (int32_t user : room.Invited()) {
        auto invited = m_invited.find(user);
        if (invited == m_invited.end()) continue;
        std::erase(invited->second, &room);
        if (invited->second.empty()) m_invited.erase(invited);
    }
}
void MatchRooms::GiveUp(int32_t user) {
    while (MatchRoom* room = RoomOf(user)) {
        Drop(user);
        room->GiveUp(user);
    }
}
MatchRoom* MatchRooms::Entered(int32_t user) {
    auto found = m_entered.find(user);
    return found == m_entered.end() ? nullptr : found->second;
}

void MatchRooms::Advance() {
    const auto together = Gather();               // a tick goes out to many
    const int64_t steady = ServerClock::Steady(); // reading it for each room would cost as much as much else
    m_oldTicks = 0;
    const size_t first = m_services.Random(); // another one each time, so that the time for old ticks is everybody's
    for (size_t i = 0; i < m_rooms.size(); ++i) {
        const auto& room = m_rooms[(first + i) % m_rooms.size()];
        try {
            room->Advance(steady);
        } catch (const std::exception& error) { // it has been dropped, and the others go on
            if (++room->Errors <= 3) common::SimLog::Exception(error);
        }
    }
    EndGreediest();
    for (size_t i = 0; i < m_rooms.size();) {
        MatchRoom& room = *m_rooms[i];
        const bool isBroken = room.Errors >= MaxErrors;
        if (!isBroken && (room.IsRunning() || !room.HasEnded())) {
            ++i;
            continue;
        }
        Close(room, isBroken);
        room.Close();
        m_ended.push_back({std::move(m_rooms[i]), room.Relay().HistorySize()});
        m_endedBytes += m_ended.back().Bytes;
        m_rooms.erase(m_rooms.begin() + ptrdiff_t(i));
    }
    // There may be thousands, and each may have thousands of ticks.
    constexpr size_t LooksAt = 50, Forgets = 5000, Least = 50; // rooms; ticks
    size_t forgotten = 0;
    for (size_t looked = 0; looked < LooksAt && forgotten < Forgets && !m_ended.empty(); ++looked) {
        m_looked = (m_looked + 1) % m_ended.size();
        const MatchRoom& room = *m_ended[m_looked].Room;
        if (room.IsLookedInto()) continue;
        forgotten += std::max(Least, room.Relay().History().size());
        Forget(m_looked);
    }
}
void MatchRooms::Forget(size_t ended) {
    m_endedBytes -= m_ended[ended].Bytes;
    std::swap(m_ended[ended], m_ended.back());
    m_ended.pop_back();
}

// Some hundred battles of people who play need a quarter of that. Altered games could fill it with what they say: the
// battle ends whose people have said most, each.
void MatchRooms::EndGreediest() {
    size_t all = m_endedBytes;
    for (const auto& room : m_rooms) all += room->Relay().HistorySize();
    m_isShortOfMemory = all > m_services.Options.AllHistories / 2;
    if (all < m_services.Options.AllHistories) return;
    auto ofEach = [](const MatchRoom& room) { return room.Relay().HistorySize() / size_t(std::max(1, room.Came())); };
    const auto running = std::ranges::max_element(m_rooms, {}, [&](const auto& room) { return ofEach(*room); });
    const auto ended = std::ranges::max_element(m_ended, {}, [&](const Ended& each) { return ofEach(*each.Room); });
    common::SimLog::Warn("The battles' ticks need {0} bytes: one battle ends.", all);
    if (running != m_rooms.end() && (ended == m_ended.end() || ofEach(**running) >= ofEach(*ended->Room))) {
        (*running)->Errors = MaxErrors;
    } else if (ended != m_ended.end()) {
        Forget(size_t(ended - m_ended.begin()));
    }
}

bool MatchRooms::HasTimeFor(int oldTicks) {
    if (m_oldTicks >= OldTicks) return false;
    m_oldTicks += oldTicks;
    return true;
}

int64_t MatchRooms::Pause() const {
    const int64_t sinceTick = ServerClock::Steady() % MatchRoom::TickTime;
    return std::min(MatchRoom::TurnTime - sinceTick % MatchRoom::TurnTime, MatchRoom::TickTime - sinceTick);
}

void MatchRooms::Clear() {
    m_entered.clear();
    m_invited.clear();
    m_rooms.clear();
    m_ended.clear();
    m_endedBytes = 0;
}

void MatchRooms::OnClosed(int32_t user) {
    auto entered = m_entered.extract(user);
    if (entered) entered.mapped()->OnClosed(user);
}

int MatchRooms::PerSecond(uint8_t type) const {
    if (MatchPacketType(type) == MatchPacketType::GameEvent) return 3000; // a snapshot comes in many pieces
    return 5;
}

void MatchRooms::OnPacket(int32_t user, uint8_t type, PacketReader& fields) {
    MatchRoom* room = Entered(user);
    auto read = [&](auto packet) {
        packet.Deserialize(fields);
        Limit(packet);
        return packet;
    };
    switch (MatchPacketType(type)) {
    case MatchPacketType::JoinRoom: {
        const MatchRoom* before = std::exchange(room, RoomOf(user));
        auto code = Match::JoinRoomRetCode::Success;
        if (!room || !room->Join(user)) { // he has left it, or there is none any more
            code = m_invited.contains(user) ? Match::JoinRoomRetCode::PlayerNotFound
                                            : Match::JoinRoomRetCode::RoomNotFound;
            Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
            return DropAfter(user, 2000);
        }
        if (before && before != room) OnClosed(user);
        m_entered[user] = room;
        Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
        return room == before ? void() : room->Welcome(user); // he may say it as often as he likes
    }
    case MatchPacketType::GameEvent: {
        auto packet = read(GameEventPacket());
        if (room) room->OnSession(user, packet);
        return;
    }
    case MatchPacketType::SyncResult: {
        auto packet = read(BattleResult());
        if (room) room->OnResult(user, std::move(packet));
        return;
    }
    case MatchPacketType::LeaveRoom:
        if (room) return room->OnLeave(user);
        return Answer(user, MatchPacketType::LeaveRoom,
                      Match::LeaveRoomRetPacket{Match::LeaveRoomRetCode::RoomNotFound});
    case MatchPacketType::StartGame:
        if (room && m_services.Options.Tests) room->Begin();
        return;
    case MatchPacketType::RttTest:
        return;
    default:
        throw common::DataError("no player sends this type");
    }
}

} // namespace tools
