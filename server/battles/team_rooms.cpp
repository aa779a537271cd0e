#include "server/battles/team_rooms.h"

#include <algorithm>
#include <utility>

#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "wire/team_shared_data.h"

namespace server {

using namespace wire;

namespace {
constexpr int64_t OwnerJoinTimeout = 10'000; // ms until a room is deleted that its owner hasn't joined
constexpr int64_t AdvanceInterval = 100'000; // microseconds between two runs of Advance
constexpr size_t MaxMemberData = 512;   // bytes of a member's custom data, which is sent to all others with each change
constexpr int TeamSearchGrace = 15'000; // ms that a team's search may last longer than a single player's

std::string QueueOf(const std::string& data) { return TeamSharedData::Read<SharedMode>(data).matchQueueKey; }

// Whether custom data, which other clients parse, is a JSON object of an allowed size.
bool IsGoodData(const std::string& data, size_t maxBytes = TeamSharedData::MaxBytes) {
    // The game writes no line breaks. Each control character would take six bytes in the list of open teams.
    const bool hasLines = std::ranges::any_of(data, [](char each) { return uint8_t(each) < 32; });
    if (data.size() > maxBytes || hasLines) return false;
    try {
        return data.empty() || common::JsonDocument::Parse(data, "custom data").Root().IsObject();
    } catch (const common::DataError&) {
        return false;
    }
}
} // namespace

Bytes TeamRooms::Refusal(uint8_t type, int32_t code) const {
    Bytes answer = UserPort::Refusal(type, code);
    if (LobbyPacketType(type) == LobbyPacketType::OpCreateRoom) answer.resize(answer.size() + 4); // the room's id
    return answer;
}

static decltype(wire::UdpEndpoint::Options::Intercept) RelayBy(const std::shared_ptr<SpeechRelay>& speech) {
    if (!speech) return {};
    return [speech](auto& endpoint, int peer, auto& message) { return speech->TryRelay(endpoint, peer, message); };
}
TeamRooms::TeamRooms(Services& services, int port, std::shared_ptr<SpeechRelay> speech)
    : UserPort(services, "team", port, 400'000, 10, RelayBy(speech)), m_speech(speech) {}

// A request is applied first, then sent to all members, and answered last: the client's callback finds the new state.
void TeamRooms::OnPacket(int32_t user, uint8_t type, PacketReader& fields) {
    auto read = [&](auto packet) {
        packet.Deserialize(fields);
        Limit(packet);
        return packet;
    };
    auto kind = LobbyPacketType(type);
    switch (kind) {
    case LobbyPacketType::OpCreateRoom: {
        int32_t id = 0;
        RoomCreateRetCode code = Create(user, read(CreateRoomReqPacket()), &id);
        return Answer(user, kind, CreateRoomRetPacket{code, id});
    }
    case LobbyPacketType::OpJoinRoom:
        return Answer(user, kind, Lobby::JoinRoomRetPacket{Join(user, read(Lobby::JoinRoomReqPacket()))});
    case LobbyPacketType::OpLeaveRoom:
        return Answer(user, kind, Lobby::LeaveRoomRetPacket{Leave(user)});
    case LobbyPacketType::OpUpdateRoom:
        return Answer(user, kind, UpdateRoomRetPacket{Update(user, read(UpdateRoomReqPacket()))});
    case LobbyPacketType::OpUpdatePlayer:
        return Answer(user, kind, UpdatePlayerRetPacket{UpdatePlayer(user, read(UpdatePlayerReqPacket()))});
    case LobbyPacketType::OpKickOut:
        return Answer(user, kind, KickOutRetPacket{KickOut(user, read(KickOutReqPacket()).TargetId)});
    case LobbyPacketType::OpChat:
        return Answer(user, kind, ChatRetPacket{Chat(user, read(ChatReqPacket()))});
    case LobbyPacketType::JoinVoice:
        return m_voice.Join(user, read(JoinVoicePacket()));
    case LobbyPacketType::Speech: // m_speech takes it; without voice chat nobody listens
        return;
    default:
        throw common::DataError("unknown packet type");
    }
}

RoomCreateRetCode TeamRooms::Create(int32_t user, const CreateRoomReqPacket& request, int32_t* id) {
    if (Of(user)) return RoomCreateRetCode::PlayerAlreadyInRoom;
    if (!IsValidName(request.Name) || !IsGoodData(request.CustomData)) return RoomCreateRetCode::CacheError;
    const GameMode* named = m_services.Tables.ModeOf(request.QueueName);
    const std::string queue = QueueOf(request.CustomData);
    const GameMode* mode = m_services.Tables.ModeOf(queue);
    if (!mode) mode = named;
    if (!mode) return RoomCreateRetCode::CacheError;
    std::erase_if(m_rooms, [user](const auto& each) { // earlier rooms that this user never joined
        return each.second.Owner == user && each.second.Packet.Players.empty();
    });
    do *id = m_services.RandomInt(100000, 999999);
    while (m_rooms.contains(*id));
    Room& room = m_rooms[*id];
    room.Packet = {*id,
                   request.Name,
                   (named ? named : mode)->QueueName,
                   mode->RoomSize,
                   LobbyRoomState::Waiting,
                   user,
                   request.Recruit,
                   request.ReqStars,
                   request.CustomData,
                   {}};
    room.Queue = queue;
    room.Owner = user;
    room.Version = m_services.Options.Version != 0 ? m_services.Options.Version : request.BattleVersion;
    room.Since = m_services.Clock.Now();
    return RoomCreateRetCode::Success;
}

Lobby::JoinRoomRetCode TeamRooms::Join(int32_t user, const Lobby::JoinRoomReqPacket& request) {
    using Code = Lobby::JoinRoomRetCode;
    auto found = m_rooms.find(request.RoomId);
    if (!MayLookUp(request.RoomId, user) || found == m_rooms.end() || IsKicked(request.RoomId, user))
        return Code::RoomNotFound;
    Room& room = found->second;
    if (room.Packet.Players.empty() && room.Owner != user) return Code::RoomNotFound; // the owner hasn't joined yet
    if (!IsGoodData(request.CustomData, MaxMemberData)) return Code::CacheError;
    if (Room* other = Of(user); other && other != &room) return Code::AlreadyInRoom;
    if (LobbyPlayerPacket* member = Member(room, user)) { // reconnected, perhaps with an updated game
        if (request.BattleVersion != room.Version) {
            Remove(room, user);
            return Code::VersionNotMatch;
        }
        member->IsConnected = true;
        member->CustomData = request.CustomData;
        room.Lost.erase(user);
        ChooseHost(room); // there may have been no connected member
        BroadcastRoom(room, user);
        return Code::Success;
    }
    if (request.BattleVersion != room.Version) return Code::VersionNotMatch;
    if (room.Packet.State != LobbyRoomState::Waiting) return Code::RoomIsNotWaiting;
    if (int32_t(room.Packet.Players.size()) >= room.Packet.Size) return Code::RoomIsFull;
    m_services.Tickets->Leave(user); // ends the player's own search: its battle would separate them from the team
    const Account* account = m_services.Accounts.Find(user);
    if (!account) return Code::CacheError; // the account was just deleted
    const Profile& profile = account->Data;
    room.Packet.Players.push_back({user, profile.UserName, LobbyPlayerState::Waiting, true, profile.AvatarId,
                                   profile.SkinId, request.CustomData});
    m_roomOf[user] = request.RoomId;
    ChooseHost(room);
    BroadcastRoom(room, user);
    return Code::Success;
}

Lobby::LeaveRoomRetCode TeamRooms::Leave(int32_t user) {
    Room* room = Of(user);
    if (!room) return Lobby::LeaveRoomRetCode::RoomNotFound;
    Remove(*room, user);
    return Lobby::LeaveRoomRetCode::Success;
}

UpdateRoomRetCode TeamRooms::Update(int32_t user, const UpdateRoomReqPacket& request) {
    Room* room = Of(user);
    if (!room) return UpdateRoomRetCode::RoomNotFound;
    LobbyRoomPacket& packet = room->Packet;
    if (packet.HostId != user) return UpdateRoomRetCode::NotEnoughPermission;
    if (request.State > LobbyRoomState::Playing || !IsGoodData(request.CustomData))
        throw common::DataError("invalid state or custom data of a room");
    auto isMissing = [user](const LobbyPlayerPacket& p) { return p.Id != user && p.State != LobbyPlayerState::Ready; };
    LobbyRoomState state = request.State;
    if (packet.State != LobbyRoomState::Matching && state == LobbyRoomState::Matching &&
        std::ranges::any_of(packet.Players, isMissing)) {
        if (!room->IsMatchNew) return UpdateRoomRetCode::NotAllPlayerReady;
        state = packet.State; // the host's client doesn't know yet that the search has ended
    }
    room->IsMatchNew &= request.State == LobbyRoomState::Matching;
    if (packet.State != state) room->Since = m_services.Clock.Now();
    if (packet.State != LobbyRoomState::Playing && state == LobbyRoomState::Playing && !IsInMatch(packet))
        return UpdateRoomRetCode::NotEnoughPermission;
    // A mode with smaller teams is refused while the team is too large for it.
    const std::string queue = QueueOf(request.CustomData);
    const GameMode* mode = queue == room->Queue ? nullptr : m_services.Tables.ModeOf(queue);
    if (mode && int32_t(packet.Players.size()) > mode->RoomSize) return UpdateRoomRetCode::NotEnoughPermission;
    if (packet.State == LobbyRoomState::Matching && state == LobbyRoomState::Waiting)
        for (const LobbyPlayerPacket& player : packet.Players) m_services.Tickets->Leave(player.Id);
    if (mode) packet.Size = mode->RoomSize;
    packet.State = state;
    packet.Recruiting = request.Recruit;
    packet.ReqStars = request.ReqStars;
    packet.CustomData = request.CustomData;
    room->Queue = queue;
    ChooseHost(*room); // the owner may have reconnected
    BroadcastRoom(*room, user);
    return UpdateRoomRetCode::Success;
}

// Whether the host has a place in a battle. If other members are ready, another member must have a place there, too.
bool TeamRooms::IsInMatch(const LobbyRoomPacket& room) const {
    const MatchRoom* match = m_services.Matches->RoomOf(room.HostId);
    if (!match) return false;
    auto isReady = [&](const auto& each) { return each.Id != room.HostId && each.State == LobbyPlayerState::Ready; };
    auto isIn = [&](const auto& each) { return each.Id != room.HostId && match->HasPlace(each.Id); };
    return std::ranges::none_of(room.Players, isReady) || std::ranges::any_of(room.Players, isIn);
}

UpdatePlayerRetCode TeamRooms::UpdatePlayer(int32_t user, const UpdatePlayerReqPacket& request) {
    Room* room = Of(user);
    if (!room) return UpdatePlayerRetCode::RoomNotFound;
    if (request.State > LobbyPlayerState::Playing || !IsGoodData(request.CustomData, MaxMemberData))
        throw common::DataError("invalid state or custom data of a player");
    LobbyPlayerPacket& player = *Member(*room, user);
    bool isReady = request.State == LobbyPlayerState::Ready;
    if (request.State != player.State &&
        (room->Packet.State == LobbyRoomState::Matching || (room->Packet.State == LobbyRoomState::Playing && isReady)))
        return UpdatePlayerRetCode::RoomIsNotWaiting;
    player.State = request.State;
    if (isReady) { // a ready player gives up other battles and searches
        m_services.Matches->GiveUp(user);
        if (room->Packet.State == LobbyRoomState::Waiting) m_services.Tickets->Leave(user);
    }
    if (m_services.Tables.HasSkin(request.HeroId, request.SkinId)) {
        player.HeroId = request.HeroId;
        player.HeroSkinId = request.SkinId;
    }
    player.CustomData = request.CustomData;
    if (player.State == LobbyPlayerState::Waiting && room->Packet.State == LobbyRoomState::Playing) ChooseHost(*room);
    // The host has returned to the team's battle.
    if (player.State == LobbyPlayerState::Playing && room->Packet.State == LobbyRoomState::Waiting &&
        room->Packet.HostId == user && IsInMatch(room->Packet)) {
        room->Packet.State = LobbyRoomState::Playing;
        room->IsChanged = true;
    }
    BroadcastPlayer(*room, user, user);
    return UpdatePlayerRetCode::Success;
}

bool TeamRooms::SearchesFor(int32_t host, const TicketCreateRequest& request) const {
    const Room* room = const_cast<TeamRooms*>(this)->Of(host);
    return room && room->Packet.HostId == host && room->Packet.State == LobbyRoomState::Matching &&
           room->SearchedQueue() == request.QueueName && room->Version == request.Param.Version;
}

void TeamRooms::ClearReady(int32_t user) {
    Room* room = Of(user);
    LobbyPlayerPacket* player = room && room->Packet.HostId != user ? Member(*room, user) : nullptr;
    if (!player || player->State != LobbyPlayerState::Ready) return;
    player->State = LobbyPlayerState::Waiting;
    BroadcastPlayer(*room, user);
}

void TeamRooms::Begin(int64_t user) {
    Room* room = Of(int32_t(user));
    if (!room || room->Packet.State != LobbyRoomState::Matching || !IsInMatch(room->Packet)) return;
    const MatchRoom* match = m_services.Matches->RoomOf(room->Packet.HostId);
    room->Packet.State = LobbyRoomState::Playing;
    for (LobbyPlayerPacket& player : room->Packet.Players)
        if (match->HasPlace(player.Id)) player.State = LobbyPlayerState::Playing;
    room->IsMatchNew = room->IsChanged = true;
    Broadcast(*room, true); // not rate limited, as the battle waits for them
}

KickOutRetCode TeamRooms::KickOut(int32_t user, int32_t target) {
    Room* room = Of(user);
    if (!room) return KickOutRetCode::RoomNotFound;
    // Only the owner may kick, not a member who replaces them as host.
    if (room->Packet.HostId != user || room->Owner != user || target == user)
        return KickOutRetCode::NotEnoughPermission;
    if (!Member(*room, target)) return KickOutRetCode::PlayerNotFound;
    Kick(target, uint8_t(Lobby::KickOutReason::RemovedByHost));
    room->Kicked.insert(target);
    Remove(*room, target, user);
    return KickOutRetCode::Success;
}

void TeamRooms::OnClosed(int32_t user) {
    m_voice.Leave(user);
    if (Account* account = m_services.Accounts.Find(user)) account->OfflineSince = ServerClock::Unix();
    m_services.Accounts.Touch(user);
    Room* room = Of(user);
    if (!room) return;
    LobbyPlayerPacket& player = *Member(*room, user);
    player.IsConnected = false;
    // A disconnected member isn't ready: the others would wait for them in the battle.
    if (room->Packet.State == LobbyRoomState::Waiting && player.State == LobbyPlayerState::Ready)
        player.State = LobbyPlayerState::Waiting;
    room->Lost[user] = m_services.Clock.Now();
    BroadcastPlayer(*room, user);
    if (room->Packet.HostId != user) return;
    ChooseHost(*room);
    if (room->Packet.HostId != user) BroadcastRoom(*room);
}

void TeamRooms::OnAccountDeleted(int32_t user) {
    Drop(user);
    if (Room* room = Of(user)) Remove(*room, user);
}

void TeamRooms::Advance() {
    if (ServerClock::Steady() - m_advanced < AdvanceInterval) return;
    m_advanced = ServerClock::Steady();
    const auto together = Gather(); // sends the packets of many rooms together
    const int64_t now = m_services.Clock.Now();
    std::erase_if(m_rooms, [now](const auto& each) {
        return each.second.Packet.Players.empty() && now - each.second.Since > OwnerJoinTimeout;
    });
    std::vector<int32_t> lost;
    for (auto& [id, room] : m_rooms) {
        for (auto& [user, since] : room.Lost)
            if (now - since > m_services.Options.TeamPlaceTimeout) lost.push_back(user);
        if (room.Packet.State == LobbyRoomState::Matching &&
            now - room.Since > m_services.Options.TicketTimeout + TeamSearchGrace)
            EndSearch(room);
        Broadcast(room);
    }
    for (int32_t user : lost)
        if (Room* room = Of(user)) Remove(*room, user);
    m_voice.Advance();
}

// Ends a search that the host hasn't ended in time. For another one all members have to get ready again.
void TeamRooms::EndSearch(Room& room) {
    for (LobbyPlayerPacket& player : room.Packet.Players) {
        m_services.Tickets->Leave(player.Id);
        if (player.State == LobbyPlayerState::Ready) player.State = LobbyPlayerState::Waiting;
    }
    room.Packet.State = LobbyRoomState::Waiting;
    room.IsChanged = true;
    ChooseHost(room);
}

void TeamRooms::Remove(Room& room, int32_t user, int32_t asks) {
    std::erase_if(room.Packet.Players, [user](const LobbyPlayerPacket& player) { return player.Id == user; });
    room.Lost.erase(user);
    m_roomOf.erase(user);
    m_services.Tickets->Leave(user);
    if (room.Packet.Players.empty()) {
        m_rooms.erase(room.Packet.Id);
        return;
    }
    ChooseHost(room);
    BroadcastRoom(room, asks);
}
void TeamRooms::ChooseHost(Room& room) {
    LobbyRoomPacket& packet = room.Packet;
    auto isHere = [&room](int32_t user) {
        const LobbyPlayerPacket* player = Member(room, user);
        return player && player->IsConnected;
    };
    // A battle is over for the team as soon as no member plays. The host, whose client reports it, may be disconnected.
    auto isFree = [](const LobbyPlayerPacket& player) { return player.State == LobbyPlayerState::Waiting; };
    if (packet.State == LobbyRoomState::Playing && std::ranges::all_of(packet.Players, isFree)) {
        packet.State = LobbyRoomState::Waiting;
        room.IsChanged = true;
    }
    // During a search the host doesn't change, as the host manages the ticket.
    if (packet.State != LobbyRoomState::Matching && isHere(room.Owner)) packet.HostId = room.Owner;
    if (!isHere(packet.HostId)) {
        const auto next = std::ranges::find_if(packet.Players, &LobbyPlayerPacket::IsConnected);
        if (next != packet.Players.end())
            packet.HostId = next->Id;
        else if (!Member(room, packet.HostId) && !packet.Players.empty())
            packet.HostId = packet.Players.front().Id;
        // The old host may have left before creating a ticket: then there is no search.
        auto isWaiting = [this](const LobbyPlayerPacket& player) { return m_services.Tickets->IsWaiting(player.Id); };
        if (packet.State == LobbyRoomState::Matching && std::ranges::none_of(packet.Players, isWaiting))
            packet.State = LobbyRoomState::Waiting;
    }
    if (!Member(room, room.Owner)) room.Owner = packet.HostId;
}

void TeamRooms::BroadcastRoom(Room& room, int32_t asks) {
    room.IsChanged = true;
    if (!Broadcast(room) && Member(room, asks)) Send(asks, LobbyPacketType::UpdateRoom, room.Packet);
}
void TeamRooms::BroadcastPlayer(Room& room, int32_t changed, int32_t asks) {
    room.Changed.insert(changed);
    if (!Broadcast(room) && Member(room, asks)) Send(asks, LobbyPacketType::UpdatePlayer, *Member(room, changed));
}
// One member's change causes a message to each member, which may be a hundred times as long, so this is rate limited.
bool TeamRooms::Broadcast(Room& room, bool isUrgent) {
    if (!room.IsChanged && room.Changed.empty()) return true;
    if (!isUrgent && !m_services.Options.NoLimits &&
        !m_broadcasts.TryConsume(std::to_string(room.Packet.Id), 1, ServerClock::Steady()))
        return false;
    std::vector<int32_t> members;
    for (const LobbyPlayerPacket& player : room.Packet.Players) members.push_back(player.Id);
    if (room.IsChanged) SendEach(members, LobbyPacketType::UpdateRoom, room.Packet);
    for (const LobbyPlayerPacket& player : room.Packet.Players)
        if (room.Changed.contains(player.Id)) SendEach(members, LobbyPacketType::UpdatePlayer, player);
    room.IsChanged = false;
    room.Changed.clear();
    return true;
}

TeamRooms::Room* TeamRooms::Of(int32_t user) {
    auto found = m_roomOf.find(user);
    return found == m_roomOf.end() ? nullptr : &m_rooms.at(found->second);
}
LobbyPlayerPacket* TeamRooms::Member(Room& room, int32_t user) {
    auto found = std::ranges::find(room.Packet.Players, user, &LobbyPlayerPacket::Id);
    return found == room.Packet.Players.end() ? nullptr : &*found;
}
const LobbyRoomPacket* TeamRooms::Find(int32_t id) const {
    auto found = m_rooms.find(id);
    return found == m_rooms.end() ? nullptr : &found->second.Packet;
}
const LobbyRoomPacket* TeamRooms::RoomOf(int32_t user) const {
    Room* room = const_cast<TeamRooms*>(this)->Of(user);
    return room ? &room->Packet : nullptr;
}
std::string TeamRooms::VoiceChannel(int32_t user) const {
    const Room* room = const_cast<TeamRooms*>(this)->Of(user);
    const GameMode* mode = room ? m_services.Tables.ModeOf(room->SearchedQueue()) : nullptr;
    if (!mode || mode->TeamSize < 2) return {}; // the members would be opponents
    return common::Format("Lobby_{0}__{1}", room->Packet.Id, room->Version);
}
bool TeamRooms::MayLookUp(int32_t id, int32_t user) {
    const LobbyRoomPacket* room = Find(id);
    return (room && (room->Recruiting || room == RoomOf(user))) || m_services.Options.NoLimits ||
           m_guesses.TryConsume(std::to_string(user), 1, ServerClock::Steady());
}
bool TeamRooms::IsKicked(int32_t id, int32_t user) const {
    auto room = m_rooms.find(id);
    return room != m_rooms.end() && room->second.Kicked.contains(user);
}
std::vector<const LobbyRoomPacket*> TeamRooms::All() const {
    std::vector<const LobbyRoomPacket*> all;
    for (const auto& [id, room] : m_rooms) all.push_back(&room.Packet);
    return all;
}

} // namespace server
