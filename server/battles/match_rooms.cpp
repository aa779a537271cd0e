#include "server/battles/match_rooms.h"

#include <algorithm>
#include <utility>

#include "common/log.h"
#include "server/base/limits.h"

namespace server {

using namespace wire;

namespace {

constexpr int MaxErrors = 100; // exceptions after which a room is closed
// Bytes of a battle's ticks, above which it ends. With a referee they stay below a megabyte; without one, no usual
// battle gets there.
constexpr size_t MaxTickHistory = 35'000'000;

} // namespace

void MatchRooms::Open(const GameMode& mode, const std::vector<Seat>& seats, int32_t version) {
    m_rooms.push_back(std::make_unique<MatchRoom>(m_services, *this, mode, seats));
    m_rooms.back()->Version = version;
    for (int32_t user : m_rooms.back()->Invited()) m_invited[user] = m_rooms.back().get();
}
MatchRoom* MatchRooms::RoomOf(int32_t user) {
    const auto invited = m_invited.find(user);
    return invited != m_invited.end() && invited->second->HasPlace(user) ? invited->second : nullptr;
}
MatchRoom* MatchRooms::RoomOf(int32_t user, int32_t version) {
    MatchRoom* room = RoomOf(user);
    if (!room || room->Version == 0 || version == 0 || room->Version == version) return room;
    if (version > room->Version) GiveUp(user); // an outdated client may run on the user's other device
    return nullptr;
}
// Ends all connections to the room; no player can join it any more.
void MatchRooms::Close(MatchRoom& room, bool isBroken) {
    std::vector<int32_t> users;
    for (const auto& [user, entered] : m_entered)
        if (entered == &room) users.push_back(user);
    for (int32_t user : users) {
        m_entered.erase(user);
        if (isBroken) Drop(user); // the client can search for another battle
    }
    for (int32_t user : room.Invited())
        if (const auto invited = m_invited.find(user); invited != m_invited.end() && invited->second == &room)
            m_invited.erase(invited);
}
void MatchRooms::GiveUp(int32_t user) {
    MatchRoom* room = RoomOf(user);
    if (!room) return;
    Drop(user);
    room->GiveUp(user);
}
MatchRoom* MatchRooms::Entered(int32_t user) {
    auto found = m_entered.find(user);
    return found == m_entered.end() ? nullptr : found->second;
}

void MatchRooms::Advance() {
    const auto batch = Gather();                  // fewer system calls
    const int64_t steady = ServerClock::Steady(); // read once, as it is slow
    for (const auto& room : m_rooms) {
        try {
            room->Advance(steady);
        } catch (const std::exception& error) { // an error in one room must not end the others
            if (++room->Errors <= 3) common::SimLog::Exception(error);
        }
    }
    for (size_t i = 0; i < m_rooms.size();) {
        MatchRoom& room = *m_rooms[i];
        const bool isBroken = room.Errors >= MaxErrors || room.Relay().HistorySize() > MaxTickHistory;
        if (isBroken || (!room.IsRunning() && room.HasEnded() && !room.HasPendingRewards())) {
            if (isBroken) room.GrantRewards();
            Close(room, isBroken);
            m_rooms.erase(m_rooms.begin() + ptrdiff_t(i));
        } else {
            ++i;
        }
    }
}

int64_t MatchRooms::Pause() const {
    const int64_t sinceTick = ServerClock::Steady() % MatchRoom::TickTime;
    return std::min(MatchRoom::TurnTime - sinceTick % MatchRoom::TurnTime, MatchRoom::TickTime - sinceTick);
}

void MatchRooms::Clear() {
    m_entered.clear();
    m_invited.clear();
    m_rooms.clear();
}

void MatchRooms::OnClosed(int32_t user) {
    auto entered = m_entered.extract(user);
    if (entered) entered.mapped()->OnClosed(user);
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
        if (!room || !room->Join(user)) { // the user has left the room, or it is closed
            code = m_invited.contains(user) ? Match::JoinRoomRetCode::PlayerNotFound
                                            : Match::JoinRoomRetCode::RoomNotFound;
            Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
            return DropAfter(user, 2000);
        }
        if (before && before != room) OnClosed(user);
        m_entered[user] = room;
        Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
        return room == before ? void() : room->SendTo(user); // clients may repeat the request
    }
    case MatchPacketType::GameEvent: {
        auto packet = read(GameEventPacket());
        if (room) room->OnSession(user, packet);
        return;
    }
    case MatchPacketType::SyncResult: // only the referee's result counts
        return;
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
        throw common::DataError("clients don't send this type");
    }
}

} // namespace server
