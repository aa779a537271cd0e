#include "server/battles/match_room.h"

#include <algorithm>

#include "common/json_record.h"
#include "common/log.h"
#include "lockstep/assets/asset.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"
#include "server/prizes/prizes.h"
#include "server/prizes/settlement.h"
#include "sim/model/frame.h"
#include "sim/model/input.h"
#include "sim/model/runtime_config.h"
#include "sim/setup/map_path.h"
#include "wire/room_players.h"

namespace server {

using namespace wire;
using lockstep::SessionMessage;

namespace {

// Microseconds between two broadcasts of the player list, which may change all the time.
constexpr int64_t BroadcastInterval = 500'000;

// Bytes of the longest encoded input that a client sends: no direction is longer than Far.
size_t MaxInputBytes() {
    constexpr lockstep::FixedNum Far = 30'000;
    sim::Input input;
    input.Type = sim::InputType::Ability;
    input.ADirection = input.MDirection = {Far, Far};
    return lockstep::SentSize(input.ToByteArray());
}

} // namespace

// Clients derive the same setup from the room packet: the relay refuses peers with another one.
std::vector<std::byte> MatchRoom::SetupOf(const GameMode& mode, int32_t seed) {
    sim::RuntimeConfig config;
    config.Seed = seed;
    config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(sim::MapAssetPath(mode.MapName)));
    return sim::RuntimeConfig::ToByteArray(config);
}

MatchRoom::MatchRoom(Services& services, MatchRooms& port, const GameMode& mode, const std::vector<Seat>& seats)
    : m_services(services),
      m_port(port),
      m_mode(mode),
      m_packet{RandomToken(),
               mode.QueueName,
               MatchRoomState::Matching,
               ServerClock::Unix(),
               services.RandomInt(1, INT32_MAX),
               mode.TotalPlayers(),
               {},
               {}},
      m_check(mode),
      m_relay({.MaxInput = sim::Input().ToByteArray().size(),
               .MaxSentInput = MaxInputBytes(),
               .Setup = lockstep::SessionSetup{sim::Frame::MaxPlayers, TickRate, ChecksumInterval,
                                               SetupOf(mode, m_packet.Seed)},
               .Accept =
                   [this](const std::string& user, const lockstep::PlayerTickInput& input) {
                       return m_check.IsHonest(std::stoi(user), input);
                   },
               .LimitsTickData = [this] { return m_check.IsPlaying; }},
              [this](int number, SessionMessage code, std::span<const std::byte> message, bool isReliable) {
                  int32_t user = m_users[size_t(number)];
                  auto member = m_members.find(user);
                  // Drops messages for a connection that a newer one has replaced.
                  if (member == m_members.end() || member->second.Connection != number) return;
                  GameEventPacket packet{uint8_t(code), {message.begin(), message.end()}, {}};
                  m_port.Send(user, MatchPacketType::GameEvent, packet,
                              isReliable ? UdpDelivery::ReliableOrdered : UdpDelivery::Unreliable);
              }),
      m_referee(*services.Referees, m_relay, mode.MapName, SetupOf(mode, m_packet.Seed)),
      m_begun(ServerClock::Steady() / TickTime * TickTime + services.RandomInt(0, TurnsPerTick - 1) * TurnTime),
      m_opened(services.Clock.Now()),
      m_empty(m_opened) {
    const std::array<int32_t, 2> suits = SetBotStrength(seats);
    for (const Seat& seat : seats) {
        MatchPlayerPacket& player = m_packet.Players.emplace_back();
        player.TeamId = seat.Team;
        const Account* account = m_services.Accounts.Find(seat.User);
        if (!account) {
            MakeBot(player);
            continue;
        }
        const Profile& profile = account->Data;
        player.Id = seat.User;
        player.NickName = profile.UserName;
        player.HeroId = profile.AvatarId;
        player.HeroLevel = profile.HeroLevel;
        player.HeroSkinId = profile.SkinId;
        player.Equipments = WornEquipment(profile);
        player.DeathBoxSkinId = profile.BoxSkinId;
        player.KillEffectId = profile.KillEffectId;
        player.PropSkinIds = WeaponSkins(m_services.Tables, profile);
        player.CustomData = seat.CustomData;
        m_members[seat.User].SuitableBots = suits[size_t(seat.Team % 2)];
        m_invited.push_back(seat.User);
    }
}

MatchRoom::~MatchRoom() {
    for (auto& [user, member] : m_members) try {
            if (member.HasReward && !member.Settlement) Settle(user, member);
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
        }
}

MatchPlayerPacket* MatchRoom::Player(int32_t user) {
    auto found = std::ranges::find(m_packet.Players, user, &MatchPlayerPacket::Id);
    return found == m_packet.Players.end() ? nullptr : &*found;
}
bool MatchRoom::HasPlace(int32_t user) const {
    auto found = m_members.find(user);
    return IsRunning() && found != m_members.end() && !found->second.Left;
}
bool MatchRoom::MayReturn(int32_t user) const { return HasPlace(user) && m_members.at(user).HasJoined; }
std::string MatchRoom::VoiceChannel(int32_t user) const {
    const auto player = std::ranges::find(m_packet.Players, user, &MatchPlayerPacket::Id);
    if (player == m_packet.Players.end()) return {};
    return common::Format("Game_{0}_{1}", m_packet.RoomId, SquadOf(*player, m_mode.TeamSize));
}
int MatchRoom::Present() const {
    return int(std::ranges::count_if(m_members, [](const auto& entry) { return entry.second.Connection >= 0; }));
}
bool MatchRoom::HasPendingRewards() const {
    return std::ranges::any_of(m_members,
                               [](const auto& entry) { return entry.second.HasReward && !entry.second.Settlement; });
}
bool MatchRoom::HasEnded() const {
    if (Present() > 0) return false;
    return !IsRunning() || std::ranges::all_of(m_members, [](const auto& entry) { return entry.second.Left; }) ||
           m_services.Clock.Now() - m_empty > m_services.Options.EmptyRoomTimeout;
}

void MatchRoom::Broadcast() {
    m_needsBroadcast = false;
    m_check.Sent(m_packet);
    std::vector<int32_t> present;
    for (const auto& [user, member] : m_members)
        if (member.Connection >= 0) present.push_back(user);
    m_port.SendEach(present, MatchPacketType::SyncRoom, m_packet);
    m_nextBroadcast = ServerClock::Steady() + BroadcastInterval;
}
void MatchRoom::SendTo(int32_t user) {
    m_check.Sent(m_packet);
    m_port.Send(user, MatchPacketType::SyncRoom, m_packet);
    m_needsBroadcast = true;
}
void MatchRoom::Change() {
    m_packet.Time = std::max(m_packet.Time + 1, ServerClock::Unix());
    m_needsBroadcast = true;
}

bool MatchRoom::Join(int32_t user) {
    if (!HasPlace(user)) return false;
    Member& member = m_members[user];
    if (member.Connection < 0) {
        member.Connection = m_relay.Connect(std::to_string(user));
        m_users.resize(std::max(m_users.size(), size_t(member.Connection) + 1));
        m_users[size_t(member.Connection)] = user;
    }
    member.HasJoined = true;
    Player(user)->IsConnected = true;
    return true;
}

void MatchRoom::OnClosed(int32_t user) {
    Member& member = m_members[user];
    member.Connection = -1;
    if (m_packet.State == MatchRoomState::Finished) GrantReward(user, member, m_relay.Tick());
    member.LeaveRequested = 0;
    if (Present() == 0) m_empty = m_services.Clock.Now();
    if (MatchPlayerPacket* player = Player(user)) player->IsConnected = false;
    m_needsBroadcast = true;
}

void MatchRoom::OnSession(int32_t user, const GameEventPacket& packet) {
    Member& member = m_members[user];
    if (member.Connection < 0 || member.Left) return; // the packet has overtaken the join request, or came too late
    member.Plays |= SessionMessage(packet.EventCode) == SessionMessage::Join;
    m_relay.Receive(member.Connection, packet.EventCode, packet.Data);
}

bool MatchRoom::HasTeammates(int32_t user) const {
    const LobbyRoomPacket* team = m_services.Teams->RoomOf(user);
    return team && std::ranges::any_of(team->Players, [&](const LobbyPlayerPacket& each) {
               return each.Id != user && m_members.contains(each.Id);
           });
}
// Players who haven't joined when the battle begins are replaced by bots, but not if teammates of theirs are in it.
void MatchRoom::Begin() {
    if (m_packet.State != MatchRoomState::Matching) return;
    m_packet.State = MatchRoomState::Playing;
    m_check.IsPlaying = true;
    bool isMissing = false;
    for (MatchPlayerPacket& player : m_packet.Players) {
        auto member = m_members.find(player.Id);
        if (member == m_members.end() || member->second.HasJoined || HasTeammates(player.Id)) continue;
        m_members.erase(member);
        MakeBot(player);
        isMissing = true;
    }
    if (isMissing) Change();
    Broadcast();
}

void MatchRoom::Finish() {
    if (!IsRunning()) return;
    m_packet.State = MatchRoomState::Finished;
    for (auto& [user, member] : m_members)
        if (member.Connection < 0) GrantReward(user, member, m_relay.Tick()); // disconnected players are paid, too
    Broadcast();
}

void MatchRoom::OnLeave(int32_t user) {
    Member& member = m_members[user];
    if (m_packet.State == MatchRoomState::Matching) {
        m_port.Answer(user, MatchPacketType::LeaveRoom, Match::LeaveRoomRetPacket{});
        GiveUp(user);
        return m_port.OnClosed(user);
    }
    member.LeaveRequested = std::max<int64_t>(1, m_services.Clock.Now());
    member.AwaitedTick = m_relay.Tick();
}

void MatchRoom::GiveUp(int32_t user) {
    Member& member = m_members[user];
    if (std::exchange(member.Left, true)) return;
    if (m_packet.State == MatchRoomState::Matching) {
        member.Connection = -1;
        MakeBot(*Player(user));
        return Change();
    }
    GrantReward(user, member, m_relay.Tick());
    Player(user)->IsLeft = true;
    m_needsBroadcast = true; // not sent at once, as all players may leave at the same time
}

void MatchRoom::TryLeave(int32_t user, Member& member) {
    const BattleResult& result = m_referee.Result();
    const bool isKnown = HasResultFor(member);
    const auto own = std::ranges::find(result.Players, user, &BattlePlayerResult::Id);
    // Without a referee the server can't know whether the battle is over.
    const bool isOut = m_referee.HasFailed() || (own == result.Players.end() ? isKnown : own->SelfRank != 0);
    const bool isLate = m_services.Clock.Now() - member.LeaveRequested > m_services.Options.LeaveWait;
    const bool mayGo = isOut || result.IsEnd || !IsRunning() || member.HasReward || (isLate && !isKnown);
    if (!mayGo && !isLate) return;
    member.LeaveRequested = 0;
    using Code = Match::LeaveRoomRetCode;
    m_port.Answer(user, MatchPacketType::LeaveRoom,
                  Match::LeaveRoomRetPacket{mayGo ? Code::Success : Code::PlayerNotDead});
    if (!mayGo) return;
    if (MatchPlayerPacket* player = Player(user)) player->IsLeft = true;
    member.Left = true;
    if (member.Settlement)
        // A repeated request: the answer may have got lost.
        return m_port.SendReward(user, MatchPacketType::Settlement, *member.Settlement);
    GrantReward(user, member, member.AwaitedTick); // whose result is mostly known already
}

void MatchRoom::GrantReward(int32_t user, Member& member, int tick) {
    Account* account = m_services.Accounts.Find(user);
    if (member.HasReward || !member.HasJoined || !account || !Player(user)) return; // no Player: a bot took the place
    member.HasReward = true;
    member.HasLeftEarly = member.Left && IsRunning() && !m_referee.HasFailed(); // else the battle may be over
    member.AwaitedTick = tick;
    for (const auto& [id, other] : m_members)
        if (id != user) Accounts::RecordEncounter(*account, id);
}

void MatchRoom::GrantRewards() {
    for (auto& [user, member] : m_members) GrantReward(user, member, m_relay.Tick());
}

void MatchRoom::Settle(int32_t user, Member& member) {
    const BattleResult& result = m_referee.Result();
    Results results;
    for (const BattlePlayerResult& player : result.Players) results[player.Id] = player;
    SetRank(m_mode, results, user, member.HasLeftEarly && !result.IsEnd);
    member.Settlement.emplace();
    if (Account* account = m_services.Accounts.Find(user))
        *member.Settlement = server::Settle(m_services, {&m_mode, std::move(results), member.SuitableBots}, *account);
    if (auto wanted = m_services.NextSettlement.extract(user))
        common::ReadJson(common::JsonDocument::Parse(wanted.mapped(), "settlement").Root(), *member.Settlement);
    if (member.Left && member.Connection >= 0) m_port.SendReward(user, MatchPacketType::Settlement, *member.Settlement);
}

void MatchRoom::Advance(int64_t steady) {
    if (IsRunning() || Present() > 0) m_relay.Advance(steady - m_begun);
    const int64_t now = m_services.Clock.At(steady);
    const ServerOptions& options = m_services.Options;
    if (m_packet.State == MatchRoomState::Matching) {
        // Once a player is in the battle, the others have less time to join. Players who are still loading keep their
        // places.
        auto plays = [](const auto& entry) { return entry.second.Plays; };
        auto isAwaited = [](const auto& entry) { return !entry.second.Plays && !entry.second.Left; };
        const int64_t patience =
            std::ranges::any_of(m_members, plays) ? options.StartTimeout / 3 : options.StartTimeout;
        if (now - m_opened > patience || std::ranges::none_of(m_members, isAwaited)) Begin();
    }
    if (m_needsBroadcast && steady >= m_nextBroadcast) Broadcast();
    if (now - m_opened > options.MaxBattleTime) Finish();
    const BattleResult& result = m_referee.Result();
    m_referee.Advance(std::ranges::any_of(
        m_members, [&result](const auto& entry) { return entry.second.AwaitedTick > result.Tick; }));
    if (result.IsEnd || HasEnded()) Finish();
    for (auto& [user, member] : m_members) {
        if (member.LeaveRequested != 0) TryLeave(user, member);
        if (member.HasReward && !member.Settlement && HasResultFor(member)) Settle(user, member);
    }
}

} // namespace server
