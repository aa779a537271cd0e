/*
 * Holds the teams that gather before a battle, carries out what their members ask, passes on chat
 * and rations what all this sends. OnPacket hands each request to its method, which changes the
 * room and then calls TellRoom or TellPlayer; TellNews sends the change at once or leaves it
 * marked for a later Advance. Advance also gives queued words to the whole world their turn, ends
 * long searches and removes those who stay away. Players, From and m_roomOf change together. A
 * Room reference ends when Remove takes the last member.
 */
#include "tools/server/team_rooms.h"

#include <algorithm>
#include <utility>

#include "client/net/team_shared_data.h"
#include "tools/server/deserted.h"
#include "tools/server/match_rooms.h"
#include "tools/server/matchmaking.h"

namespace tools {

using namespace client;

namespace {
constexpr int64_t FirstJoin = 10'000; // ms until a room that nobody joined goes
constexpr size_t MaxChat = 1024, MaxHistory = 50;
constexpr size_t MostToAll = 600;          // bytes: 120 of the longest letters
constexpr size_t MostOfHistory = 5000;     // bytes: anybody may ask for it again and again
constexpr int FromStrangers = 5;           // messages a second to one player from all who are no friends of his
constexpr int64_t WorldPause = 250'000;    // between two messages for everybody: nobody reads more
constexpr int64_t WordsWait = 2'000'000;   // for their turn among these, and
constexpr int64_t Remembered = 60'000'000; // who has spoken, for that
constexpr int64_t WorldBytes = 1'000'000;  // a second, to all together
// Advance does its work no more often than this. It is also how far m_toldTeams may lie behind or
// ahead of now.
constexpr int64_t LookPause = 100'000;
constexpr int64_t TeamsBytes = 1'000'000;                 // a second, of news to all teams
constexpr int64_t Speakers = 20, ToldLately = 10'000'000; // who share that, as long as others want it
constexpr int64_t TellPause = 250'000, ToldAtOnce = 1'000'000;
constexpr size_t MostOfMember = 512;   // bytes that one shares: all others are told of them again and again
constexpr int SearchesLonger = 15'000; // ms, a team than a ticket, in all since its last battle

std::string QueueOf(const std::string& data) { return TeamSharedData::Read<SharedMode>(data).matchQueueKey; }

// Others' games read it.
bool IsGoodData(const std::string& data, size_t most = TeamSharedData::MostBytes) {
    // No game puts its lines apart; each of these would be six signs for everybody who reads the list of teams.
    const bool hasLines = std::ranges::any_of(data, [](char each) { return uint8_t(each) < 32; });
    // The size is looked at before parsing, so that nothing huge is parsed. Empty data pass;
    // anything else must be a JSON object, so a list or a bare number is refused.
    if (data.size() > most || hasLines) return false;
    try {
        return data.empty() || common::JsonDocument::Parse(data, "custom data").Root().IsObject();
    } catch (const common::DataError&) {
        return false;
    }
}
// What a game writes is read alike by all. DataError: anything else, as a number for a text or a member twice.
ChatContentType TypeOf(const std::string& message) {
    const auto content = common::FromJson<ChatContent>(message);
    // Parsing alone would let through forms that another reader might take differently, so the
    // text must equal, byte for byte, what ToJson makes of it.
    if (common::ToJson(content) != message) throw common::DataError("no game writes a message so");
    return content.ContentType;
}
// Whoever doesn't want to be asked isn't.
bool Wants(const Account& receiver, ChatContentType type) {
    return type == ChatContentType::Invite        ? receiver.AllowTeamInvitations
           : type == ChatContentType::FriendApply ? receiver.AllowFriendRequests
                                                  : true;
}
} // namespace

int TeamRooms::PerSecond(uint8_t type) const { return LobbyPacketType(type) == LobbyPacketType::OpChat ? 2 : 20; }

Bytes TeamRooms::Refusal(uint8_t type, int32_t code) const {
    Bytes answer = UserPort::Refusal(type, code);
    if (LobbyPacketType(type) == LobbyPacketType::OpCreateRoom) answer.resize(answer.size() + 4); // and the room's id
    return answer;
}

// Relies on the requests lying together in the enum. A type between these two that has no case of
// its own ends in the DataError of OnPacket.
bool TeamRooms::IsRequest(uint8_t type) const {
    return LobbyPacketType(type) >= LobbyPacketType::OpCreateRoom && LobbyPacketType(type) <= LobbyPacketType::OpChat;
}

// Each request is done first, then told to all who are concerned, and only then answered: a callback finds the news.
void TeamRooms::OnPacket(int32_t user, uint8_t type, PacketReader& fields) {
    auto read = [&](auto packet) {
        packet.Deserialize(fields);
        Limit(packet);
        return packet;
    };
    auto kind = LobbyPacketType(type);
    switch (kind) {
    case LobbyPacketType::OpCreateRoom: {
        // Stays 0 in the answer if Create refuses.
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
        // No code means that the words wait in m_words; HearAll answers when they are told or have
        // waited too long.
        if (auto code = Chat(user, read(ChatReqPacket()))) Answer(user, kind, ChatRetPacket{*code});
        return;
    default:
        throw common::DataError("no request has this type");
    }
}

// Makes a room without members: its maker must still come in through Join, within FirstJoin, or
// Advance removes it. The queue in the custom data decides the team's size; the one named in the
// request stands in when the first is unknown.
RoomCreateRetCode TeamRooms::Create(int32_t user, const CreateRoomReqPacket& request, int32_t* id) {
    if (Of(user)) return RoomCreateRetCode::PlayerAlreadyInRoom;
    if (!IsGoodName(request.Name) || !IsGoodData(request.CustomData)) return RoomCreateRetCode::CacheError;
    const GameMode* named = m_services.Tables.ModeOf(request.QueueName);
    const std::string queue = QueueOf(request.CustomData);
    const GameMode* mode = m_services.Tables.ModeOf(queue);
    if (!mode) mode = named;
    if (!mode) return RoomCreateRetCode::CacheError;
    // Nobody has two rooms that he hasn't entered: making another one drops the first.
    if (auto before = m_unentered.extract(user)) m_rooms.erase(before.mapped());
    do *id = m_services.Draw(100000, 999999);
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
    room.WasOpen = request.Recruit;
    room.Whose = SpeakerOf(user);
    room.Version = request.BattleVersion;
    room.Created = m_services.Clock.Now();
    room.Turn = ServerClock::Steady() - ToldAtOnce; // behind those that wait already
    m_unentered[user] = *id;
    return RoomCreateRetCode::Success;
}

bool TeamRooms::MayInvite(const Room& room, int32_t user) const {
    const Account* host = m_services.Accounts.Find(room.Owner);
    return room.Owner == user || (host && std::ranges::count(host->Data.Friends, user) > 0);
}
// Whoever was invited, owns the room or is on its owner's list of friends. The limits on strangers
// don't apply to him.
bool TeamRooms::IsAwaited(const Room& room, int32_t user) const {
    return room.Invited.contains(user) || MayInvite(room, user);
}
// Somebody may have any number of guests, who would fill each open team: one of an address comes in that nobody there
// awaits, and whoever is awaited gets his place.
bool TeamRooms::HasItsStranger(const Room& room, int32_t user) const {
    const std::string address = AddressOf(user);
    if (m_services.Options.IsFree(address) || !m_services.Accounts.IsNovice(user) || IsAwaited(room, user))
        return false;
    // Once a newcomer that nobody awaited was sent away, others like him from the same address are
    // kept out too, also when the room was never open.
    if (room.KickedFrom.contains(address)) return true;
    return room.WasOpen && // else who comes has its code
           std::ranges::any_of(room.Packet.Players, [&](const LobbyPlayerPacket& each) {
               return room.From.at(each.Id) == address && m_services.Accounts.IsNovice(each.Id) &&
                      !IsAwaited(room, each.Id);
           });
}
// Picks the newcomer whom nobody awaits and who came last, or 0. With the owner, then strangers 7
// and 8 in an open team, an invited player gets the place of 8.
int32_t TeamRooms::WhoLeavesFor(const Room& room, int32_t user) const {
    if (!room.WasOpen || !IsAwaited(room, user)) return 0; // else the others have come by its code
    int32_t last = 0;
    for (const LobbyPlayerPacket& each : room.Packet.Players)
        if (m_services.Accounts.IsNovice(each.Id) && !IsAwaited(room, each.Id)) last = each.Id;
    return last;
}

bool TeamRooms::HasPlaceFor(int32_t id, int32_t user) const {
    const Room& room = m_rooms.at(id);
    const bool isFull = int32_t(room.Packet.Players.size()) >= room.Packet.Size;
    return !HasItsStranger(room, user) && (!isFull || WhoLeavesFor(room, user) != 0);
}

Lobby::JoinRoomRetCode TeamRooms::Join(int32_t user, const Lobby::JoinRoomReqPacket& request) {
    using Code = Lobby::JoinRoomRetCode;
    auto found = m_rooms.find(request.RoomId);
    // MayAskFor comes first, as a wrong number must cost a guess also when there is no such room.
    // All three reasons give the same code, so that whoever was sent away can't tell it from a
    // room that is gone.
    if (!MayAskFor(request.RoomId, user, AddressOf(user)) || found == m_rooms.end() || IsKicked(request.RoomId, user))
        return Code::RoomNotFound;
    Room& room = found->second;
    if (room.Packet.Players.empty() && room.Owner != user) return Code::RoomNotFound; // he isn't there yet
    if (!IsGoodData(request.CustomData, MostOfMember)) return Code::CacheError;
    if (Room* other = Of(user); other && other != &room) return Code::AlreadyInRoom;
    if (LobbyPlayerPacket* member = Member(room, user)) { // he is back, and may have taken an update meanwhile
        // An owner who is alone, or whose members are all away, brings the room to his new
        // version. With somebody else connected, the room's version stands and whoever differs has
        // to go.
        auto isOther = [user](const LobbyPlayerPacket& each) { return each.Id != user && each.IsConnected; };
        if (room.Owner == user && std::ranges::none_of(room.Packet.Players, isOther))
            room.Version = request.BattleVersion;
        if (request.BattleVersion != room.Version) {
            // The room may have gone with him, so nothing may touch it after this.
            Remove(room, user);
            return Code::VersionNotMatch;
        }
        member->IsConnected = true;
        member->CustomData = request.CustomData;
        // Else Advance would still remove him when TeamKeep is over.
        room.Lost.erase(user);
        ChooseHost(room); // nobody else may be here yet
        TellRoom(room, user);
        return Code::Success;
    }
    if (request.BattleVersion != room.Version) return Code::VersionNotMatch;
    if (room.Packet.State != LobbyRoomState::Waiting) return Code::RoomIsNotWaiting;
    if (!HasPlaceFor(request.RoomId, user)) return Code::RoomIsFull;
    // HasPlaceFor has made sure that somebody can leave. It isn't the owner, who counts as
    // awaited, so the room can't become empty here and the reference stays good.
    if (int32_t(room.Packet.Players.size()) >= room.Packet.Size) {
        const int32_t other = WhoLeavesFor(room, user);
        Kick(other, uint8_t(Lobby::KickOutReason::RemovedByHost));
        room.Kicked.insert(other); // else he takes the next place
        Remove(room, other);
    }
    m_services.Tickets->Leave(user); // a battle that he looked for alone would take him from his friends
    const Account* account = m_services.Accounts.Find(user);
    if (!account) return Code::CacheError; // it has just been removed
    const Profile& profile = account->Data;
    room.Packet.Players.push_back({user, profile.UserName, LobbyPlayerState::Waiting, true, profile.AvatarId,
                                   profile.SkinId, request.CustomData});
    // Of finds the room by this, and HasItsStranger reads From for each member with at(), which
    // throws if one is missing.
    m_roomOf[user] = request.RoomId;
    room.From[user] = AddressOf(user);
    // The first to come in is the owner. If his mark stayed, Advance would remove the room after
    // FirstJoin with people in it.
    if (auto made = m_unentered.find(room.Owner); made != m_unentered.end() && made->second == request.RoomId)
        m_unentered.erase(made);
    ChooseHost(room);
    TellRoom(room, user);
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
        throw common::DataError("a room can't be so");
    auto isMissing = [user](const LobbyPlayerPacket& p) { return p.Id != user && p.State != LobbyPlayerState::Ready; };
    LobbyRoomState state = request.State;
    // A search needs the word of all but the host. Right after Begin the members are Playing and
    // not Ready, so a host who still says Matching would be refused; as IsFoundNow is set, the
    // room keeps its state instead and takes the rest of his update.
    if (packet.State != LobbyRoomState::Matching && state == LobbyRoomState::Matching &&
        std::ranges::any_of(packet.Players, isMissing)) {
        if (!room->IsFoundNow) return UpdateRoomRetCode::NotAllPlayerReady;
        state = packet.State; // he hasn't heard yet that his search is over
    }
    room->IsFoundNow &= request.State == LobbyRoomState::Matching;
    if (packet.State != LobbyRoomState::Playing && state == LobbyRoomState::Playing && !IsInMatch(packet))
        return UpdateRoomRetCode::NotEnoughPermission;
    // Another mode has other teams; nobody is left out of them.
    const std::string queue = QueueOf(request.CustomData);
    // Null also for a queue that isn't known: then the size stays as it was.
    const GameMode* mode = queue == room->Queue ? nullptr : m_services.Tables.ModeOf(queue);
    if (mode && int32_t(packet.Players.size()) > mode->RoomSize) return UpdateRoomRetCode::NotEnoughPermission;
    // Nothing is refused from here on. A search that the host calls off must end for each member,
    // or a ticket would go on looking.
    if (packet.State == LobbyRoomState::Matching && state == LobbyRoomState::Waiting)
        for (const LobbyPlayerPacket& player : packet.Players) m_services.Tickets->Leave(player.Id);
    if (mode) packet.Size = mode->RoomSize;
    packet.State = state;
    packet.Recruiting = request.Recruit;
    // Stays set when the team closes again, as strangers may have come in while it was open.
    room->WasOpen |= request.Recruit;
    packet.ReqStars = request.ReqStars;
    packet.CustomData = request.CustomData;
    room->Queue = queue;
    ChooseHost(*room); // whose team it is may be back
    TellRoom(*room, user);
    return UpdateRoomRetCode::Success;
}

// The host has a place in a battle, and so has one of his members, if there are any.
bool TeamRooms::IsInMatch(const LobbyRoomPacket& room) const {
    const MatchRoom* match = m_services.Matches->RoomOf(room.HostId);
    return match && (room.Players.size() == 1 || std::ranges::any_of(room.Players, [&](const LobbyPlayerPacket& each) {
                         return each.Id != room.HostId && match->HasPlace(each.Id);
                     }));
}

UpdatePlayerRetCode TeamRooms::UpdatePlayer(int32_t user, const UpdatePlayerReqPacket& request) {
    Room* room = Of(user);
    if (!room) return UpdatePlayerRetCode::RoomNotFound;
    if (request.State > LobbyPlayerState::Playing || !IsGoodData(request.CustomData, MostOfMember))
        throw common::DataError("a player can't be so");
    // Of has found his room by m_roomOf, so he is among its players.
    LobbyPlayerPacket& player = *Member(*room, user);
    bool isReady = request.State == LobbyPlayerState::Ready;
    // While they search nobody changes his state, and in a battle nobody gets ready for the next
    // one. An update that repeats the state passes, so custom data and hero can still change.
    if (request.State != player.State &&
        (room->Packet.State == LobbyRoomState::Matching || (room->Packet.State == LobbyRoomState::Playing && isReady)))
        return UpdatePlayerRetCode::RoomIsNotWaiting;
    player.State = request.State;
    if (isReady) { // whoever wants a battle with them doesn't come back to another, nor looks for one
        m_services.Matches->GiveUp(user);
        // Once the room is Matching, his ticket is the one of the team and must stay.
        if (room->Packet.State == LobbyRoomState::Waiting) m_services.Tickets->Leave(user);
    }
    // An unknown skin is passed over without refusing the rest.
    if (m_services.Tables.HasSkin(request.HeroId, request.SkinId)) {
        player.HeroId = request.HeroId;
        player.HeroSkinId = request.SkinId;
    }
    player.CustomData = request.CustomData;
    // He may be the last to come back; ChooseHost then ends the battle for the room.
    if (player.State == LobbyPlayerState::Waiting && room->Packet.State == LobbyRoomState::Playing) ChooseHost(*room);
    // The host has come back to their battle after all.
    if (player.State == LobbyPlayerState::Playing && room->Packet.State == LobbyRoomState::Waiting &&
        room->Packet.HostId == user && IsInMatch(room->Packet))
        room->Packet.State = LobbyRoomState::Playing, room->HasNews = true;
    TellPlayer(*room, user, user);
    return UpdatePlayerRetCode::Success;
}

bool TeamRooms::SearchesFor(int32_t host, const TicketCreateRequest& request) const {
    // Of isn't const, but nothing is changed here. A room whose custom data named no queue goes by
    // the one from its making.
    const Room* room = const_cast<TeamRooms*>(this)->Of(host);
    return room && (room->Queue.empty() ? room->Packet.QueueName : room->Queue) == request.QueueName &&
           room->Version == request.Param.Version;
}

void TeamRooms::TakeBackReady(int32_t user) {
    Room* room = Of(user);
    // The host is left out, as his own state isn't asked for when a search begins.
    LobbyPlayerPacket* player = room && room->Packet.HostId != user ? Member(*room, user) : nullptr;
    if (!player || player->State != LobbyPlayerState::Ready) return;
    player->State = LobbyPlayerState::Waiting;
    TellPlayer(*room, user);
}

void TeamRooms::Begin(int64_t user) {
    Room* room = Of(int32_t(user));
    if (!room || room->Packet.State != LobbyRoomState::Matching || !IsInMatch(room->Packet)) return;
    // Not null, as IsInMatch has just found it.
    const MatchRoom* match = m_services.Matches->RoomOf(room->Packet.HostId);
    room->Packet.State = LobbyRoomState::Playing;
    room->IsFoundNow = true;
    for (LobbyPlayerPacket& player : room->Packet.Players)
        if (match->HasPlace(player.Id)) player.State = LobbyPlayerState::Playing;
    room->HasNews = true;
    // Urgent news needn't wait for the room's turn, as long as m_found has something left for the
    // owner.
    TellNews(*room, true); // the battle waits for them
}

KickOutRetCode TeamRooms::KickOut(int32_t user, int32_t target) {
    Room* room = Of(user);
    if (!room) return KickOutRetCode::RoomNotFound;
    // Who only stands in for the one whose team it is sends nobody away.
    if (room->Packet.HostId != user || room->Owner != user || target == user)
        return KickOutRetCode::NotEnoughPermission;
    if (!Member(*room, target)) return KickOutRetCode::PlayerNotFound;
    Kick(target, uint8_t(Lobby::KickOutReason::RemovedByHost));
    room->Kicked.insert(target);
    room->Invited.erase(target);
    // The order counts. The invitation must be gone, or he would still be awaited; and his address
    // must be read before Remove erases it from From. A friend of the owner is awaited all the
    // same, so his address isn't barred.
    if (m_services.Accounts.IsNovice(target) && !IsAwaited(*room, target)) room->KickedFrom.insert(room->From[target]);
    Remove(*room, target, user);
    return KickOutRetCode::Success;
}

// Somebody may have many accounts, each of which says little.
bool TeamRooms::TakesFromStrangers(int32_t user) {
    const int64_t second = ServerClock::Steady() / 1'000'000;
    // Counts start anew with each full second of the steady clock, for all receivers together. The
    // sixth message to one player within it is refused.
    if (second != m_second) m_second = second, m_fromStrangers.clear();
    return ++m_fromStrangers[user] <= FromStrangers;
}

// Nobody honest asks one stranger after the other. Whoever has hardly fought has that from his address.
bool TeamRooms::MayAddress(int32_t user, const Account& other) {
    const Profile& his = other.Data;
    const Room* room = Of(user);
    // The room is tested for null first, as two players without one would otherwise count as being
    // in the same.
    if (std::ranges::count(his.Met, user) > 0 || (room && room == Of(his.UserId)) ||
        m_services.Options.IsFree(AddressOf(user)))
        return true;
    const int64_t now = ServerClock::Steady();
    // Newcomers share one allowance for each address; the others have their own.
    return m_services.Accounts.IsNovice(user) ? m_questions.Take(AddressOf(user), 1, now)
                                              : m_ownQuestions.Take(std::to_string(user), 1, now);
}

// The more are here, the fewer and shorter messages to all of them get through.
bool TeamRooms::MayTellAll(size_t bytes) {
    constexpr int64_t Second = 1'000'000;
    constexpr size_t Wrapping = 50; // bytes
    // How long the line is busy with it, in microseconds. With a Count() of 1000 and 150 bytes
    // that is 1000 * 200 bytes, or 200,000: a fifth of a second.
    const int64_t now = ServerClock::Steady(), takes = int64_t(Count() * (bytes + Wrapping)) * Second / WorldBytes;
    // An idle line takes a message of any length, else a long one could never pass with many here.
    // A busy one refuses what would fill it beyond a second from now.
    if (m_toldAll > now && m_toldAll + takes > now + Second) return false;
    m_toldAll = std::max(m_toldAll, now) + takes;
    return true;
}

TeamRooms::Speaker TeamRooms::SpeakerOf(int32_t user) const {
    const std::string address = AddressOf(user);
    // Newcomers of one address are one speaker, so more accounts bring no more turns.
    return {address, m_services.Accounts.IsNovice(user) ? address : std::to_string(user)};
}
std::pair<int64_t, int64_t> TeamRooms::Speaker::LastIn(const std::unordered_map<std::string, int64_t>& all) const {
    auto last = [&all](const std::string& who) {
        const auto found = all.find(who);
        return found == all.end() ? 0 : found->second;
    };
    // Compared in this order: the address that was heard longest ago comes first, and among equals
    // the speaker. Whoever isn't remembered counts as 0 and goes ahead.
    return {last(Address), last(Who)};
}

void TeamRooms::TellAll(int32_t user, const std::string& words) {
    SendAll(LobbyPacketType::ChatMsg, ChatMsgPacket{ChatMsgChannel::PublicWorld, user, 0, words});
    m_history.push_back({ChatMsgChannel::PublicWorld, user, 0, words, ServerClock::Unix()});
    size_t bytes = 0;
    for (const ChatMessage& each : m_history) bytes += each.Content.size();
    // The oldest go first until both limits hold. What was just said stays, as Chat lets no more
    // than MostToAll through, far below MostOfHistory.
    for (; m_history.size() > MaxHistory || bytes > MostOfHistory; m_history.pop_front())
        bytes -= m_history.front().Content.size();
}

// Whoever hasn't been heard for longest is next.
void TeamRooms::HearAll() {
    const int64_t now = ServerClock::Steady();
    auto isForgotten = [now](const auto& each) { return now - each.second > Remembered; };
    std::erase_if(m_heard, isForgotten);
    std::erase_if(m_spoke, isForgotten);
    auto turn = [this](const Words& each) { return std::pair(each.Whose.LastIn(m_heard), each.SpokeBefore); };
    const auto next = std::ranges::min_element(m_words, {}, turn);
    // At most one message each time. MayTellAll stands last because it books the time on the line
    // as soon as it agrees.
    if (next != m_words.end() && now - m_heardLast >= WorldPause && MayTellAll(next->Content.size())) {
        m_heardLast = now;
        TellAll(next->User, next->Content);
        Answer(next->User, LobbyPacketType::OpChat, ChatRetPacket{ChatRetCode::Success});
        m_heard[next->Whose.Address] = m_heard[next->Whose.Who] = now;
        // Done after the last use of `next`, which ends here.
        m_words.erase(next);
    }
    // Chat gave these no answer, so each must get one here.
    std::erase_if(m_words, [&](const Words& each) {
        const bool isOld = now - each.Since > WordsWait;
        if (isOld) Answer(each.User, LobbyPacketType::OpChat, ChatRetPacket{ChatRetCode(TooFast)});
        return isOld;
    });
}

std::optional<ChatRetCode> TeamRooms::Chat(int32_t user, const ChatReqPacket& request) {
    if (request.Content.empty() || request.Content.size() > MaxChat) throw common::DataError("no message is so long");
    if (std::ranges::any_of(request.Content, [](unsigned char letter) { return letter < ' '; }))
        throw common::DataError("a message has only letters");
    ChatMsgPacket message{request.Channel, user, request.ReceiverId, request.Content};
    if (request.Channel == ChatMsgChannel::Private) {
        Account* receiver = m_services.Accounts.Find(request.ReceiverId);
        const ChatContentType type = TypeOf(request.Content);
        // One code for whoever doesn't exist, isn't here or doesn't want it, so that the sender
        // doesn't learn which.
        if (!receiver || !IsHere(request.ReceiverId) || !Wants(*receiver, type)) return ChatRetCode::PlayerNotFound;
        const bool isFriend = std::ranges::count(receiver->Data.Friends, user) > 0;
        if (type == ChatContentType::FriendApplyResult && !isFriend) return ChatRetCode::PlayerNotFound; // he isn't
        // MayAddress is asked first, as TakesFromStrangers counts each call: a sender who is over
        // his own limit mustn't use up what the receiver takes from others.
        if (!isFriend && !m_services.Options.NoLimits &&
            (!MayAddress(user, *receiver) || !TakesFromStrangers(request.ReceiverId)))
            return ChatRetCode(TooFast);
        if (type == ChatContentType::FriendApply) m_services.Accounts.AskToBeFriends(user, *receiver);
        // From now on the receiver is awaited: he isn't held to the limits on strangers and may
        // take the place of one. Only the host's invitation also lifts an earlier kick; a friend
        // of the owner can't undo it.
        if (Room* room = Of(user); room && type == ChatContentType::Invite && MayInvite(*room, user)) {
            if (room->Packet.HostId == user) room->Kicked.erase(request.ReceiverId);
            room->Invited.insert(request.ReceiverId);
        }
        Send(request.ReceiverId, LobbyPacketType::ChatMsg, message);
        return ChatRetCode::Success;
    }
    // For rooms and the world the receiver means nothing, so what the sender wrote there isn't
    // passed on.
    message.ReceiverId = 0;
    if (request.Channel == ChatMsgChannel::PublicRoom) {
        Room* room = Of(user);
        if (!room) return ChatRetCode::RoomNotFound;
        if (!m_services.Options.NoLimits &&
            !m_talk.Take(std::to_string(user), double(request.Content.size()), ServerClock::Steady()))
            return ChatRetCode(TooFast);
        for (const LobbyPlayerPacket& player : room->Packet.Players) Send(player.Id, LobbyPacketType::ChatMsg, message);
        return ChatRetCode::Success;
    }
    if (request.Channel != ChatMsgChannel::PublicWorld) throw common::DataError("no such channel");
    if (request.Content.size() > MostToAll) throw common::DataError("nobody says so much to all");
    if (m_services.Options.NoLimits) {
        TellAll(user, request.Content);
        return ChatRetCode::Success;
    }
    // However silent the others are, nobody fills the page on which they look for company.
    const int64_t now = ServerClock::Steady();
    const Speaker speaker = SpeakerOf(user);
    // A newcomer's message costs twice as much, and from an allowance that his whole address
    // shares.
    if (!m_calls.Take(speaker.Who, m_services.Accounts.IsNovice(user) ? 2 : 1, now)) return ChatRetCode(TooFast);
    // Keeps when he spoke before this, 0 if that isn't remembered, and notes the present time.
    // HearAll uses it to choose among speakers who were heard equally long ago.
    m_words.push_back({user, speaker, request.Content, now, std::exchange(m_spoke[user], now)});
    return std::nullopt;
}

void TeamRooms::OnClosed(int32_t user) {
    if (Account* account = m_services.Accounts.Find(user)) account->OfflineSince = ServerClock::Unix();
    Room* room = Of(user);
    if (!room) return;
    LobbyPlayerPacket& player = *Member(*room, user);
    player.IsConnected = false;
    // Nobody is taken along who isn't here: the others would wait for him.
    if (room->Packet.State == LobbyRoomState::Waiting && player.State == LobbyPlayerState::Ready)
        player.State = LobbyPlayerState::Waiting;
    // He keeps his place; Join takes this back if he returns, and Advance removes him once
    // TeamKeep has passed.
    room->Lost[user] = m_services.Clock.Now();
    TellPlayer(*room, user);
    if (room->Packet.HostId != user) return;
    ChooseHost(*room);
    // The others were told of the player above; the whole room is needed only if another host was
    // found.
    if (room->Packet.HostId != user) TellRoom(*room);
}

void TeamRooms::Forget(int32_t user) {
    Drop(user);
    if (Room* room = Of(user)) Remove(*room, user);
}

void TeamRooms::Advance() {
    if (ServerClock::Steady() - m_looked < LookPause) return;
    m_looked = ServerClock::Steady();
    const auto together = Gather(); // many teams may have news
    HearAll();
    const int64_t now = m_services.Clock.Now();
    // The room is erased within the condition, after its age was checked, so that mark and room go
    // together. A mark without its room would make at() throw.
    std::erase_if(m_unentered, [&](const auto& made) {
        return now - m_rooms.at(made.second).Created > FirstJoin && m_rooms.erase(made.second) > 0;
    });
    // Collected first, because Remove may erase a room while the loop goes through them.
    std::vector<int32_t> lost;
    for (auto& [id, room] : m_rooms) {
        for (auto& [user, since] : room.Lost)
            if (now - since > m_services.Options.TeamKeep) lost.push_back(user);
        // The time adds up over several searches and isn't cleared by calling one off: after 10
        // seconds and another 8, 18 count. A battle or EndSearch sets it back.
        if (room.Packet.State == LobbyRoomState::Playing) room.Searched = 0;
        if (room.Packet.State == LobbyRoomState::Matching) room.Searched += now - m_lastLook;
        if (room.Searched > m_services.Options.TicketTimeout + SearchesLonger) EndSearch(room);
    }
    // After the loop, so that the news of searches ended there goes out now.
    TellAllNews();
    m_lastLook = now;
    Deserted<int32_t> deserted(m_services.Options.People); // teams
    size_t all = 0;
    for (const auto& [id, room] : m_rooms) {
        // Goes on only with teams in which everybody is away; Deserted says which of these are too
        // many.
        if (room.Lost.empty() || room.Lost.size() < room.Packet.Players.size()) continue;
        ++all;
        std::set<std::string> places;
        for (const auto& [user, place] : room.From) places.insert(place);
        deserted.Add(places, room.Lost.begin()->second, id);
    }
    for (const int32_t team : deserted.TooMany(all))
        for (const auto& [user, since] : m_rooms.at(team).Lost) lost.push_back(user);
    // Somebody may be listed twice, by his time and with his team. The second time he has no room
    // any more.
    for (int32_t user : lost)
        if (Room* room = Of(user)) Remove(*room, user);
}

// Only its host could cancel it. He needs everybody's word again for another one.
void TeamRooms::EndSearch(Room& room) {
    for (LobbyPlayerPacket& player : room.Packet.Players) {
        m_services.Tickets->Leave(player.Id);
        if (player.State == LobbyPlayerState::Ready) player.State = LobbyPlayerState::Waiting;
    }
    // Set before ChooseHost, which gives the owner his place as host back only while the room is
    // Waiting.
    room.Packet.State = LobbyRoomState::Waiting;
    room.Searched = 0;
    room.HasNews = true;
    ChooseHost(room);
}

// Takes him out of everything that knows him as a member, then finds a host and tells the rest.
// With the last member the room itself is erased, so a caller may use his reference afterwards
// only if he knows that somebody is left.
void TeamRooms::Remove(Room& room, int32_t user, int32_t asks) {
    std::erase_if(room.Packet.Players, [user](const LobbyPlayerPacket& player) { return player.Id == user; });
    room.Lost.erase(user);
    room.From.erase(user);
    m_roomOf.erase(user);
    m_services.Tickets->Leave(user);
    if (room.Packet.Players.empty()) {
        m_rooms.erase(room.Packet.Id);
        return;
    }
    ChooseHost(room);
    TellRoom(room, asks);
}
// Brings state, host and owner in line after each change of members, in an order that counts: a
// finished battle makes the room Waiting, which lets the owner be host again; then an absent host
// is replaced; last the ownership passes on. It mostly leaves telling to the caller.
void TeamRooms::ChooseHost(Room& room) {
    LobbyRoomPacket& packet = room.Packet;
    auto isHere = [&room](int32_t user) {
        const LobbyPlayerPacket* player = Member(room, user);
        return player && player->IsConnected;
    };
    // Their battle is over as soon as nobody plays: the host, who says so, may be away just then.
    auto isFree = [](const LobbyPlayerPacket& player) { return player.State == LobbyPlayerState::Waiting; };
    if (packet.State == LobbyRoomState::Playing && std::ranges::all_of(packet.Players, isFree)) {
        packet.State = LobbyRoomState::Waiting;
        room.HasNews = true;
    }
    // While they search, the host looks after their ticket.
    if (packet.State == LobbyRoomState::Waiting && isHere(room.Owner)) packet.HostId = room.Owner;
    if (!isHere(packet.HostId)) {
        auto next =
            std::ranges::find_if(packet.Players, [&](const LobbyPlayerPacket& each) { // no stranger, if possible
                return each.IsConnected && (!room.WasOpen || IsAwaited(room, each.Id));
            });
        // With nobody awaited here, anybody who is connected will do. If all are away the old host
        // stays, unless he has left; then the first member takes his place.
        if (next == packet.Players.end()) next = std::ranges::find_if(packet.Players, &LobbyPlayerPacket::IsConnected);
        if (next != packet.Players.end())
            packet.HostId = next->Id;
        else if (!Member(room, packet.HostId) && !packet.Players.empty())
            packet.HostId = packet.Players.front().Id;
        // The old one may have gone before he had a ticket: nobody would look for a match.
        auto isWaiting = [this](const LobbyPlayerPacket& player) { return m_services.Tickets->IsWaiting(player.Id); };
        // Looked at only when the host was missing.
        if (packet.State == LobbyRoomState::Matching && std::ranges::none_of(packet.Players, isWaiting))
            packet.State = LobbyRoomState::Waiting;
    }
    // Comes last, as IsAwaited above still goes by the friends of the owner who has left.
    // Afterwards the owner is a member again, and the room's share of the line is booked on him.
    if (!Member(room, room.Owner)) {
        room.Owner = packet.HostId;
        room.Whose = SpeakerOf(room.Owner);
    }
}

void TeamRooms::TellRoom(Room& room, int32_t asks) {
    room.HasNews = true;
    // If the news went out, the asker has it with the others. If it must wait, he alone gets the
    // room now, before his answer, as far as m_echoes allows for its size.
    if (TellNews(room) || !Member(room, asks)) return;
    const Bytes echo = Encode(LobbyPacketType::UpdateRoom, room.Packet);
    if (m_echoes.Take(std::to_string(asks), double(echo.size()), ServerClock::Steady()))
        Send(asks, LobbyPacketType::UpdateRoom, room.Packet);
}
// Here `changed` must be a member. If the news must wait, the asker gets just this player, which
// is short and needs no allowance.
void TeamRooms::TellPlayer(Room& room, int32_t changed, int32_t asks) {
    room.Changed.insert(changed);
    if (!TellNews(room) && Member(room, asks)) Send(asks, LobbyPacketType::UpdatePlayer, *Member(room, changed));
}
// A word of one member makes a message to each, which may be a hundred times as long: all teams share what the server's
// line has for them.
bool TeamRooms::TellNews(Room& room, bool isUrgent) {
    if (!room.HasNews && room.Changed.empty()) return true;
    const int64_t now = ServerClock::Steady();
    // A battle waits for them, but some may find one all the time.
    const bool isFree = m_services.Options.NoLimits || (isUrgent && m_found.Take(room.Whose.Address, 1, now));
    // m_isBehind holds this back while other teams still wait, so that a fresh request can't
    // overtake them.
    if (!isFree && (m_isBehind || room.Turn > now || m_toldTeams > now)) return false;
    std::vector<int32_t> members;
    for (const LobbyPlayerPacket& player : room.Packet.Players) members.push_back(player.Id);
    size_t bytes = 0;
    if (room.HasNews) bytes += SendEach(members, LobbyPacketType::UpdateRoom, room.Packet);
    for (const LobbyPlayerPacket& player : room.Packet.Players)
        if (room.Changed.contains(player.Id)) bytes += SendEach(members, LobbyPacketType::UpdatePlayer, player);
    room.HasNews = false, room.Changed.clear();
    // After a second of silence the turn lies 1000 ms back and moves on by 250 with each telling:
    // five go out at once (-1000, -750, -500, -250, 0), then one each 250 ms.
    room.Turn = std::max(room.Turn, now - ToldAtOnce) + TellPause;
    const int64_t takes = int64_t(bytes) * 1'000'000 / TeamsBytes;
    // The set makes one entry of two equal names, so a newcomer isn't charged twice. 5000 bytes
    // take 5000 microseconds of the line; times 20 speakers that puts his share 0.1 seconds
    // further on. The cap keeps one long message from counting for more than ten seconds.
    for (const std::string& each : std::set{room.Whose.Address, room.Whose.Who}) {
        int64_t& share = m_shares[each];
        share = std::min(std::max(share, now) + takes * Speakers, now + ToldLately);
    }
    // What is told at once has limits of its own: the others never wait for it.
    if (!isFree) m_toldTeams = std::min(std::max(m_toldTeams, now - LookPause) + takes, now + LookPause);
    return true;
}
// Whoever has had least of the line lately comes first.
void TeamRooms::TellAllNews() {
    const int64_t now = ServerClock::Steady();
    // A share that lies in the past weighs as much as none.
    std::erase_if(m_shares, [now](const auto& each) { return each.second <= now; });
    std::vector<std::pair<std::pair<int64_t, int64_t>, Room*>> waiting;
    for (auto& [id, room] : m_rooms) {
        if (room.Turn > now || (!room.HasNews && room.Changed.empty())) continue;
        waiting.emplace_back(room.Whose.LastIn(m_shares), &room);
    }
    std::ranges::sort(waiting, {}, [](const auto& each) { return std::pair(each.first, each.second->Turn); });
    // Cleared first, or TellNews would refuse them all. The first refusal sets it again, which
    // holds back those behind in the order too, and requests between now and the next Advance.
    m_isBehind = false;
    for (const auto& [share, room] : waiting) m_isBehind |= !TellNews(*room);
}

TeamRooms::Room* TeamRooms::Of(int32_t user) {
    auto found = m_roomOf.find(user);
    // Throws if m_roomOf names a room that is gone; Remove therefore erases the member from it
    // before the room.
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
// True doesn't mean that the room exists, only that the question may be answered. Open rooms,
// one's own and those where one is awaited cost nothing.
bool TeamRooms::MayAskFor(int32_t id, int32_t user, const std::string& address) {
    const auto found = m_rooms.find(id);
    const Room* room = found == m_rooms.end() ? nullptr : &found->second;
    const bool isOpen = room && (room->Packet.Recruiting || IsAwaited(*room, user) || &room->Packet == RoomOf(user));
    if (isOpen || m_services.Options.NoLimits || m_services.Options.IsFree(address)) return true;
    const bool isNovice = m_services.Accounts.IsNovice(user);
    Allowances& guesses = isNovice ? m_guesses : m_ownGuesses;
    const std::string who = isNovice ? address : std::to_string(user);
    const int64_t now = ServerClock::Steady();
    if (!guesses.Take(who, 1, now)) return false;
    // Gives the guess back, so that only wrong numbers use them up. One must still be left to try
    // even a right number.
    if (room) guesses.Take(who, -1, now); // he knew it
    return true;
}
bool TeamRooms::IsKicked(int32_t id, int32_t user) const {
    auto room = m_rooms.find(id);
    return room != m_rooms.end() && room->second.Kicked.contains(user);
}
std::vector<const LobbyRoomPacket*> TeamRooms::All() const {
    std::vector<const LobbyRoomPacket*> all;
    // These point into m_rooms and end with their room, so they are for use at once and not for
    // keeping.
    for (const auto& [id, room] : m_rooms) all.push_back(&room.Packet);
    return all;
}

} // namespace tools
