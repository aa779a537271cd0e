#include "tools/server/match_rooms.h"

#include <algorithm>

#include "client/tables/map_path.h"
#include "common/log.h"
#include "lockstep/assets/asset.h"
#include "sim/model/frame.h"
#include "sim/model/input.h"
#include "sim/model/runtime_config.h"
#include "tools/server/bot_strength.h"
#include "tools/server/prizes.h"

namespace tools {

using namespace client;
using lockstep::SessionMessage;

namespace {

constexpr const char* BotNames[] = {"Ada",  "Bruno",  "Cleo",  "Dario", "Elsa", "Finn",  "Greta", "Hugo",
                                    "Iris", "Jonas",  "Kira",  "Leo",   "Mina", "Nils",  "Olga",  "Pavel",
                                    "Rosa", "Stefan", "Tilda", "Udo",   "Vera", "Willa", "Yuri",  "Zoe"};
constexpr int32_t FirstBot = 900000001;
constexpr int64_t OthersTell = 1500;     // ms that a reward waits for what others say,
constexpr int64_t RefereeTells = 10'000; // and what the referee does: games show the lobby after 15 s
constexpr int64_t DoubtsAgain = 10'000;
constexpr int64_t TellPause = 500'000; // microseconds between two lists of who is here: some come and go all the time
constexpr int32_t PrizeValue = 100;    // in coins, of anything
constexpr int MaxErrors = 100;         // end a room
constexpr int TickRate = 30;
constexpr int ChecksumInterval = 30;     // ticks
constexpr int KeptTicks = 10 * TickRate; // that players may still need, or disagree about
constexpr int ShortenPause = 60 * TickRate;
// The ticks of all rooms fall together, and what comes between them waits for one of the few turns: each costs more
// than the messages in it.
constexpr int64_t TickTime = 1'000'000 / TickRate, TurnTime = TickTime / 3 + 1;

int32_t LastChecked(int32_t tick) { return tick - tick % ChecksumInterval; }

// As every client makes it of the room: who differs is refused by the relay.
std::vector<std::byte> SetupOf(const GameMode& mode, int32_t seed) {
    sim::RuntimeConfig config;
    config.Seed = seed;
    config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(client::MapAssetPath(mode.MapName)));
    return sim::RuntimeConfig::ToByteArray(config);
}

} // namespace

MatchRoom::MatchRoom(Services& services, MatchRooms& port, const GameMode& mode, const std::vector<Seat>& seats)
    : m_services(services),
      m_port(port),
      m_mode(mode),
      m_packet{RandomToken(),
               mode.QueueName,
               MatchRoomState::Matching,
               ServerClock::Unix(),
               services.Draw(1, INT32_MAX),
               mode.People(),
               {},
               {}},
      m_check(mode),
      m_relay({.MaxInput = sim::Input().ToByteArray().size(),
               .Setup = lockstep::SessionSetup{sim::Frame::MaxPlayers, TickRate, ChecksumInterval,
                                               SetupOf(mode, m_packet.Seed)},
               .Accept =
                   [this](const std::string& user, const lockstep::PlayerTickInput& input) {
                       return m_check.IsHonest(std::stoi(user), input);
                   },
               .Judge =
                   [this](int tick) {
                       return AskReferee(tick, [this](const Referee::Verdict* verdict) {
                           if (!verdict) return m_relay.Judged(nullptr);
                           const lockstep::JudgedState state{verdict->Checksum, verdict->Snapshot};
                           m_relay.Judged(&state);
                       });
                   }},
              [this](int number, SessionMessage code, std::span<const std::byte> message, bool isReliable) {
                  int32_t user = m_users[size_t(number)];
                  auto member = m_members.find(user);
                  if (member == m_members.end() || member->second.Number != number) return; // an old connection
                  GameEventPacket packet{uint8_t(code), {message.begin(), message.end()}, {}};
                  m_port.Send(user, MatchPacketType::GameEvent, packet,
                              isReliable ? UdpDelivery::ReliableOrdered : UdpDelivery::Unreliable);
              }),
      m_begun(ServerClock::Steady() / TickTime * TickTime),
      m_opened(services.Clock.Now()),
      m_empty(m_opened) {
    std::vector<const Account*> people;
    for (const Seat& seat : seats)
        if (const Account* account = m_services.Accounts.Find(seat.User)) people.push_back(account);
    m_botStrength = BotStrength::Between(people);
    m_packet.BotWeights = BotStrength::Weights(m_botStrength);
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
        m_members[seat.User];
        m_invited.push_back(seat.User);
    }
}

MatchRoom::~MatchRoom() { m_services.Referee.Forget(this); }

void MatchRoom::MakeBot(MatchPlayerPacket& player) {
    const auto weights = common::FromJson<std::vector<int32_t>>("[" + m_packet.BotWeights + "]");
    int32_t total = 0, strength = 0;
    for (size_t i = 0; i < weights.size(); i += 2) total += weights[i + 1];
    int32_t drawn = m_services.Draw(1, total);
    for (size_t i = 0; i < weights.size() && drawn > 0; i += 2) strength = weights[i], drawn -= weights[i + 1];
    auto heroes = m_services.Tables.Avatars;
    int32_t team = player.TeamId;
    player = {};
    player.TeamId = team;
    player.Id = FirstBot + m_bots++;
    std::erase_if(heroes, [&](const auto& hero) { // a team has somebody of each, as long as there are enough
        return std::ranges::any_of(m_packet.Players, [&](const MatchPlayerPacket& other) {
            return other.TeamId == team && other.HeroId == hero.Id;
        });
    });
    if (heroes.empty()) heroes = m_services.Tables.Avatars;
    std::vector<std::string> names(std::begin(BotNames), std::end(BotNames)); // more than a battle has players
    std::erase_if(names, [this](const std::string& name) {
        return std::ranges::count(m_packet.Players, name, &MatchPlayerPacket::NickName) > 0;
    });
    player.NickName = names.at(size_t(m_services.Draw(0, int32_t(names.size()) - 1)));
    player.Art = true;
    player.Strength = m_services.Tables.HasStrength(strength) ? strength : 1;
    player.HeroId = heroes[size_t(m_services.Draw(0, int32_t(heroes.size()) - 1))].Id;
    player.HeroSkinId = player.HeroId * 100 + 1;
    player.HeroLevel = 1;
}

MatchPlayerPacket* MatchRoom::Player(int32_t user) {
    auto found = std::ranges::find(m_packet.Players, user, &MatchPlayerPacket::Id);
    return found == m_packet.Players.end() ? nullptr : &*found;
}
bool MatchRoom::HasPlace(int32_t user) const {
    auto found = m_members.find(user);
    return IsRunning() && found != m_members.end() && !found->second.Left;
}
int MatchRoom::Present() const {
    return int(std::ranges::count_if(m_members, [](const auto& entry) { return entry.second.Number >= 0; }));
}
bool MatchRoom::IsOver() const {
    if (Present() > 0 || std::ranges::any_of(m_members, [](const auto& entry) { return entry.second.OwedSince != 0; }))
        return false;
    return std::ranges::all_of(m_members, [](const auto& entry) { return entry.second.Left; }) ||
           m_services.Clock.Now() - m_empty > m_services.Options.RoomKeep;
}

void MatchRoom::Tell() {
    m_isUntold = false, m_told = ServerClock::Steady();
    m_check.Sent(m_packet);
    for (auto& [user, member] : m_members)
        if (member.Number >= 0) m_port.Send(user, MatchPacketType::SyncRoom, m_packet);
}
void MatchRoom::Welcome(int32_t user) {
    m_check.Sent(m_packet);
    m_port.Send(user, MatchPacketType::SyncRoom, m_packet);
    m_isUntold = true;
}
void MatchRoom::Change() {
    m_packet.Time = std::max(m_packet.Time + 1, ServerClock::Unix());
    Tell();
}

bool MatchRoom::Join(int32_t user) {
    if (!HasPlace(user)) return false;
    Member& member = m_members[user];
    if (member.Number < 0) {
        member.Number = m_relay.Connect(std::to_string(user));
        m_users.resize(std::max(m_users.size(), size_t(member.Number) + 1));
        m_users[size_t(member.Number)] = user;
    }
    member.Came = true;
    Player(user)->IsConnected = true;
    return true;
}

void MatchRoom::OnClosed(int32_t user) {
    Member& member = m_members[user];
    member.Number = -1;
    if (m_packet.State == MatchRoomState::Finished) Owe(user, member);
    member.AsksSince = 0;
    if (Present() == 0) m_empty = m_services.Clock.Now();
    if (MatchPlayerPacket* player = Player(user)) player->IsConnected = false;
    m_isUntold = true;
}

void MatchRoom::OnSession(int32_t user, const GameEventPacket& packet) {
    Member& member = m_members[user];
    if (member.Number < 0) return; // overtakes the room's own packets
    if (packet.EventCode == uint8_t(SessionMessage::Join)) member.Plays = true;
    m_relay.Receive(member.Number, packet.EventCode, packet.Data);
}

void MatchRoom::Begin() {
    if (m_packet.State != MatchRoomState::Matching) return;
    m_packet.State = MatchRoomState::Playing;
    m_check.IsPlaying = true;
    bool isMissing = false;
    for (MatchPlayerPacket& player : m_packet.Players) {
        auto member = m_members.find(player.Id);
        if (member == m_members.end() || member->second.Came) continue;
        m_members.erase(member);
        MakeBot(player);
        isMissing = true;
    }
    isMissing ? Change() : Tell();
}

void MatchRoom::Finish() {
    if (!IsRunning()) return;
    m_packet.State = MatchRoomState::Finished;
    for (auto& [user, member] : m_members)
        if (member.Number < 0) Owe(user, member); // who is gone gets his reward all the same
    Tell();
}

void MatchRoom::OnResult(int32_t user, BattleResult result) {
    if (result.RoomId != m_packet.RoomId || result.Tick > m_relay.Tick() || result.Tick < 0)
        throw common::DataError("a result of another battle");
    Member& member = m_members[user];
    if (!CanBe(result)) result.Players.clear(); // he says nothing of anybody, himself included
    m_claims.Add(user, result);
    if (!member.Result || member.Result->Tick != result.Tick) // the relay forgets it soon
        member.Checksum = m_relay.ChecksumOf(member.Number, LastChecked(result.Tick));
    member.Result = std::move(result);
    CheckEnd();
    if (member.AsksSince != 0) TryLeave(user, member, false);
}

// All say so, or some do and it is true.
void MatchRoom::CheckEnd() {
    if (m_packet.State != MatchRoomState::Playing) return;
    int ended = 0, others = 0;
    for (const auto& [user, member] : m_members) {
        if (member.Left) continue;
        ++(member.Result && member.Result->IsEnd ? ended : others);
    }
    if (ended == 0) return;
    const bool isTrue = m_verdict && m_verdict->Result.IsEnd, isKnowable = m_services.Referee.IsThere();
    if (others == 0 || isTrue || (!isKnowable && ended > others)) return Finish();
    const int64_t now = m_services.Clock.Now();
    if (m_doubted != 0 && now - m_doubted < DoubtsAgain) return;
    m_doubted = std::max<int64_t>(1, now);
    AskForResult();
}

void MatchRoom::OnLeave(int32_t user) {
    Member& member = m_members[user];
    if (m_packet.State == MatchRoomState::Matching) {
        m_port.Answer(user, MatchPacketType::LeaveRoom, Match::LeaveRoomRetPacket{});
        return GiveUp(user);
    }
    member.AsksSince = std::max<int64_t>(1, m_services.Clock.Now());
    TryLeave(user, member, false);
}

void MatchRoom::GiveUp(int32_t user) {
    Member& member = m_members[user];
    member.Left = true;
    if (m_packet.State == MatchRoomState::Matching) {
        member.Number = -1;
        MakeBot(*Player(user));
        return Change();
    }
    Owe(user, member);
    Player(user)->IsLeft = true;
    Tell();
}

void MatchRoom::TryLeave(int32_t user, Member& member, bool isLastTry) {
    bool mayGo = member.Settlement || m_packet.State == MatchRoomState::Finished;
    if (member.Result) {
        auto own = std::ranges::find(member.Result->Players, user, &BattlePlayerResult::Id);
        mayGo |= member.Result->IsEnd || (own != member.Result->Players.end() && own->SelfRank != 0);
    }
    if (!mayGo && !isLastTry) return;
    member.AsksSince = 0;
    using Code = Match::LeaveRoomRetCode;
    Code code = mayGo ? Code::Success : member.Result ? Code::PlayerNotDead : Code::SyncDataNotFound;
    m_port.Answer(user, MatchPacketType::LeaveRoom, Match::LeaveRoomRetPacket{code});
    if (!mayGo) return;
    if (MatchPlayerPacket* player = Player(user)) player->IsLeft = true;
    member.Left = true;
    if (member.Settlement) return m_port.Send(user, MatchPacketType::Settlement, *member.Settlement); // he asks again
    Owe(user, member);
}

void MatchRoom::Owe(int32_t user, Member& member) {
    if (member.Settlement || member.OwedSince != 0) return;
    member.OwedSince = std::max<int64_t>(1, m_services.Clock.Now());
    member.OwedTick = m_relay.Tick();
    TryPay(user, member);
}

bool MatchRoom::IsAlone(int32_t user) const {
    return std::ranges::none_of(m_members,
                                [user](const auto& entry) { return entry.first != user && entry.second.Result; });
}

// The ticks up to there are kept, and one among them that was checked.
bool MatchRoom::IsProvable(int32_t tick) const {
    const auto& begins = m_relay.Begins();
    return tick > begins.Tick && (begins.Snapshot.empty() || LastChecked(tick) > begins.Tick);
}

bool MatchRoom::IsWaitedFor(int32_t user, int32_t tick) const {
    return std::ranges::any_of(m_members, [&](const auto& entry) {
        const Member& other = entry.second;
        return entry.first != user && other.Number >= 0 && !other.Left && other.Plays &&
               !m_claims.HasTold(entry.first, tick);
    });
}

// His own last word counts when nobody else says something else of him. Who was cut off in the middle has none.
bool MatchRoom::IsBelieved(int32_t user, const Member& member) const {
    if (!member.Result || m_claims.IsDisputed(user, member.Result->Tick)) return false;
    if (m_services.Referee.IsThere() && !IsProvable(member.Result->Tick)) return false;
    const Results told = ByPlayer(*member.Result);
    auto own = told.find(user);
    const bool isLast =
        member.Left || member.Result->IsEnd || (own != told.end() && own->second.TeamRank + own->second.SelfRank != 0);
    return isLast || IsAlone(user);
}

void MatchRoom::TryPay(int32_t user, Member& member) {
    const int64_t waited = m_services.Clock.Now() - member.OwedSince;
    if (m_services.Referee.IsThere() && m_relay.Tick() < 2) return Pay(user, member, {}, false); // nobody has fought
    if (IsBelieved(user, member)) {
        const BattleResult& told = *member.Result;
        if (!IsWaitedFor(user, told.Tick)) return Pay(user, member, ByPlayer(told), told.IsEnd, told.Tick);
        if (waited < OthersTell) return;
    }
    if (m_verdict && m_verdict->Tick >= member.OwedTick) {
        const bool isOver = m_verdict->Result.IsEnd && (!member.Result || member.Result->IsEnd);
        return Pay(user, member, ByPlayer(m_verdict->Result), isOver);
    }
    const bool isKnowable = m_services.Referee.IsThere() && m_relay.Tick() > 1 && !m_isUnknown;
    if (isKnowable && waited < RefereeTells) return AskForResult();
    std::vector<std::pair<int32_t, BattleResult>> reports;
    for (const auto& [id, other] : m_members)
        if (other.Result) reports.emplace_back(id, *other.Result);
    Pay(user, member, AgreeOnResults(reports), !member.Result || member.Result->IsEnd);
}

// What his own game said of a tick, and at most some others', is looked into later.
void MatchRoom::Pay(int32_t user, Member& member, Results results, bool isOver, int32_t toldAt) {
    member.OwedSince = 0;
    Account* account = m_services.Accounts.Find(user);
    if (!account) return;
    const Ending end{member.Number < 0 || m_packet.State != MatchRoomState::Finished, member.Left, isOver};
    Place(m_mode, results, user, end);
    for (const auto& [id, other] : m_members)
        if (id != user) Accounts::Meet(*account, id);
    const bool isLookedInto = toldAt > 0 && m_services.Referee.IsThere() &&
                              m_services.Draw(1, std::max(1, m_claims.Tellers(toldAt))) == 1; // once for all of them
    std::optional<Account> before;
    if (isLookedInto) before = *account;
    member.Settlement = Settle(m_services, m_mode, *account, results);
    BotStrength::Follow(*account, m_botStrength, m_mode.HasSides(), member.Settlement->Stars);
    if (before) {
        const int32_t value = member.Settlement->Gold + PrizeValue * int32_t(account->Data.Won.size());
        m_services.Audits.Add({user, &m_mode, end, std::move(results), value, std::move(*before), toldAt,
                               HistoryTo(toldAt), member.Checksum});
    }
    if (auto wanted = m_services.NextSettlement.extract(user))
        common::ReadJson(common::JsonDocument::Parse(wanted.mapped(), "settlement").Root(), *member.Settlement);
    if (member.Left && member.Number >= 0) m_port.Send(user, MatchPacketType::Settlement, *member.Settlement);
}

bool MatchRoom::AskReferee(int32_t tick, std::function<void(const Referee::Verdict*)> tell) {
    if (tick < 2) return false; // nothing has happened
    auto keep = [this, tell = std::move(tell)](const Referee::Verdict* verdict) {
        if (verdict && (!m_verdict || m_verdict->Tick < verdict->Tick)) m_verdict = *verdict;
        tell(verdict);
    };
    return m_services.Referee.Ask({this, tick, [this, tick] { return HistoryTo(tick); }, std::move(keep)});
}

void MatchRoom::AskForResult() {
    if (m_isAsking) return;
    m_isAsking = AskReferee(m_relay.Tick(), [this](const Referee::Verdict* verdict) {
        m_isAsking = false;
        m_isUnknown = !verdict;
        CheckEnd();
    });
}

// All ticks of a battle are many megabytes. When he has nothing else to do, the referee finds the state in which the
// older ones end; another player's word for it wouldn't do.
void MatchRoom::ShortenHistory() {
    if (m_relay.HistorySize() < size_t(m_services.Options.History) ||
        m_relay.Tick() < std::max(m_shortenAt, KeptTicks + TickRate) || !m_services.Referee.IsIdle())
        return;
    m_shortenAt = m_relay.Tick() + ShortenPause;
    AskReferee(m_relay.Tick() - KeptTicks, [this](const Referee::Verdict* verdict) {
        if (verdict) m_relay.BeginAt({verdict->Tick, verdict->Snapshot});
    });
}

Block MatchRoom::HistoryTo(int32_t tick) const {
    const auto& begins = m_relay.Begins();
    if (tick <= begins.Tick) return {};                                   // nobody can tell any more
    const bool goesOn = m_verdict && m_verdict->Tick < LastChecked(tick); // from what he has found before
    const int32_t from = goesOn ? m_verdict->Tick : begins.Tick;
    Block battle;
    AddBlock(battle, BytesOf(m_mode.MapName));
    AddBlock(battle, SetupOf(m_mode, m_packet.Seed));
    AddBlock(battle, goesOn ? m_verdict->Snapshot : begins.Snapshot);
    for (int32_t each = from + 1; each <= tick; ++each)
        AddBlock(battle, m_relay.History()[size_t(each - begins.Tick - 1)]);
    return battle;
}

void MatchRoom::Advance(int64_t steady) {
    m_relay.Advance(steady - m_begun);
    const int64_t now = m_services.Clock.At(steady);
    const ServerOptions& options = m_services.Options;
    if (m_packet.State == MatchRoomState::Matching) {
        // Who hasn't even connected by then won't come.
        const bool isLate = Present() > 0 && now - m_opened > options.StartAfter / 3;
        bool allPlay = std::ranges::all_of(m_members, [isLate](const auto& entry) {
            const Member& member = entry.second;
            return member.Left || member.Plays || (isLate && !member.Came);
        });
        if (allPlay || now - m_opened > options.StartAfter) Begin();
    }
    if (m_isUntold && steady - m_told >= TellPause) Tell();
    if (now - m_opened > options.Longest) Finish();
    if (IsRunning()) ShortenHistory();
    for (auto& [user, member] : m_members) {
        if (member.AsksSince != 0 && now - member.AsksSince > options.LeaveWait) TryLeave(user, member, true);
        if (member.OwedSince != 0) TryPay(user, member);
    }
    if (IsRunning() && IsOver()) Finish();
}

void MatchRooms::Open(const GameMode& mode, const std::vector<Seat>& seats) {
    m_rooms.push_back(std::make_unique<MatchRoom>(m_services, *this, mode, seats));
    for (int32_t user : m_rooms.back()->Invited()) m_invited[user].push_back(m_rooms.back().get());
}
MatchRoom* MatchRooms::RoomOf(int32_t user) {
    auto invited = m_invited.find(user);
    if (invited == m_invited.end()) return nullptr;
    const std::vector<MatchRoom*>& his = invited->second;
    auto room = std::find_if(his.rbegin(), his.rend(), [user](const MatchRoom* each) { return each->HasPlace(user); });
    return room == his.rend() ? nullptr : *room;
}
void MatchRooms::Close(const MatchRoom& room) {
    for (int32_t user : room.Invited()) {
        auto invited = m_invited.find(user);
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
    for (auto& room : m_rooms) {
        try {
            room->Advance(steady);
        } catch (const std::exception& error) { // it has been dropped, and the others go on
            if (++room->Errors <= 3) common::SimLog::Exception(error);
        }
    }
    std::erase_if(m_rooms, [this](const auto& room) {
        const bool isBroken = room->Errors >= MaxErrors;
        if (!isBroken && !room->IsOver()) return false;
        std::vector<int32_t> users;
        for (const auto& [user, entered] : m_entered)
            if (entered == room.get()) users.push_back(user);
        for (int32_t user : users) {
            m_entered.erase(user);
            if (isBroken) Drop(user); // he may look for another
        }
        Close(*room);
        return true;
    });
}

int64_t MatchRooms::Pause() const {
    const int64_t sinceTick = ServerClock::Steady() % TickTime;
    return std::min(TurnTime - sinceTick % TurnTime, TickTime - sinceTick);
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

int MatchRooms::PerSecond(uint8_t type) const {
    if (MatchPacketType(type) == MatchPacketType::GameEvent) return 3000; // a snapshot comes in many pieces
    return 5;
}

void MatchRooms::OnPacket(int32_t user, uint8_t type, PacketReader& fields) {
    MatchRoom* room = Entered(user);
    auto read = [&](auto packet) {
        packet.Deserialize(fields);
        return packet;
    };
    switch (MatchPacketType(type)) {
    case MatchPacketType::JoinRoom: {
        room = RoomOf(user);
        auto code = Match::JoinRoomRetCode::Success;
        if (!room || !room->Join(user)) { // he has left it, or there is none any more
            auto knows = [user](const auto& each) {
                return std::ranges::find(each->Packet().Players, user, &MatchPlayerPacket::Id) !=
                       each->Packet().Players.end();
            };
            code = std::ranges::any_of(m_rooms, knows) ? Match::JoinRoomRetCode::PlayerNotFound
                                                       : Match::JoinRoomRetCode::RoomNotFound;
            Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
            return DropAfter(user, 2000);
        }
        m_entered[user] = room;
        Answer(user, MatchPacketType::JoinRoom, Match::JoinRoomRetPacket{code});
        return room->Welcome(user);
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
