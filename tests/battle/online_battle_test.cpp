#include <gtest/gtest.h>

#include <cstdlib>
#include <set>

#include "common/log.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/session.h"
#include "lockstep/session/sim_game.h"
#include "sim/commands/all.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "tests/relay/room.h"
#include "tools/battle/local_battle.h"

// Four people and eight bots fight over a bad network. The frames of all peers must be equal in every tick.
namespace tests {
namespace {

using namespace sim;

constexpr int People = 4;

// Compares the checksums of the peers' verified frames by tick.
struct Ledger {
    std::map<int, uint64_t> Checksums;
    int Equal = 0, Different = 0, FirstDifferent = 0;

    void Note(int tick, uint64_t checksum) {
        auto [first, isNew] = Checksums.try_emplace(tick, checksum);
        if (isNew) return;
        if (first->second == checksum)
            ++Equal;
        else if (Different++ == 0)
            FirstDifferent = tick;
    }
};

class PeerFrame : public Frame {
  public:
    PeerFrame(FrameSharedContext& context, Ledger& ledger)
        : Frame(static_cast<FrameContextUser&>(context)), m_ledger(ledger) {}

  protected:
    void OnTickStart() override {
        Frame::OnTickStart();
        if (IsVerified()) m_ledger.Note(Number(), Checksum());
    }

  private:
    Ledger& m_ledger;
};

// A peer whose player moves and shoots at random.
struct Peer {
    Peer(int player, tools::LocalBattle& battle, Ledger& ledger, std::unique_ptr<SessionCommunicator> communicator)
        : Player(player), Random(uint32_t(player) + 1) {
        LockstepSessionConfig config = battle.Context().Config().Session;
        std::unique_ptr<FrameContextUser> context = battle.MakeContext(player == 1 ? 4 : 1);
        context->IsLocal = false;
        Game = std::make_unique<SimGame>(
            std::move(context), [&ledger](FrameSharedContext& c) { return std::make_unique<PeerFrame>(c, ledger); });
        Game->SetSession(CreateOnlineSession(*Game, config, 1, {}, 0, std::move(communicator)));
    }

    sim::Frame& Frame() { return static_cast<sim::Frame&>(*Game->VerifiedFrame()); }

    void Poll(InputPollCallback& poll) {
        if (Random() % 20 == 0) Held.MDirection = Direction();
        if (Random() % 30 == 0) Held.ADirection = Random() % 3 ? Direction() : FixedVector2();
        Held.Type = Held.ADirection == FixedVector2() ? InputType::Invalid : InputType::Attack;
        poll.SetInput(Held.ToByteArray(), TickInputFlags::Repeatable);
    }
    void Act(tools::LocalBattle& battle) {
        if (Game->Session()->IsPaused() || Game->LocalPlayers().empty()) return;
        const PlayerSlot self = Game->LocalPlayers()[0];
        if (!Frame().PlayerData().contains(self.Index())) {
            if (Frame().Number() < AskedAt + 30) return;
            AskedAt = Frame().Number();
            Game->SendPlayerData(self, RuntimePlayer::ToByteArray(battle.JoinDataOf(Player)));
        } else if (Frame().GameStatus() == GameStatus::Matching) {
            if (Player != 0) return; // the main user's peer leads the match
            CommandSyncPlayers list;
            list.TimeStamp = 1;
            list.Data = battle.PlayerList();
            CommandMatchEnd end;
            Game->SendCommand(Frame().Global()->TimeStamp < 1 ? static_cast<CommandBase&>(list) : end);
        } else if (Frame().GameStatus() == GameStatus::Gaming) {
            CommandAttack attack;
            attack.Direction = Direction();
            CommandSpell spell;
            spell.Direction = Direction();
            CommandTac tac;
            tac.Direction = Direction();
            CommandReload reload;
            CommandSwitch change;
            change.Index = int32_t(Random() % 2);
            CommandBase* commands[] = {&attack, &attack, &attack, &attack, &spell, &tac, &reload, &change};
            if (Random() % 5 == 0) Game->SendCommand(*commands[Random() % std::size(commands)]);
        }
    }

    int Player; // index in the battle's player list
    std::mt19937 Random;
    std::unique_ptr<SimGame> Game;
    Input Held;
    int AskedAt = -30;

  private:
    FixedVector2 Direction() {
        return {FixedNum(int(Random() % 201) - 100) / 100, FixedNum(int(Random() % 201) - 100) / 100};
    }
};

const char* const LongForm = std::getenv("BATTLES"); // plays to the end, with several seeds

// Parameters: mode and seed.
class OnlineBattle : public testing::TestWithParam<std::tuple<std::string, int>> {
  protected:
    static tools::BattleOptions Options() {
        tools::BattleOptions options;
        options.Mode = std::get<0>(GetParam());
        options.Players = 12;
        options.Team = 2;
        options.Humans = People;
        options.Seed = std::get<1>(GetParam());
        return options;
    }
    void SetUp() override {
        SimEventDispatcher::Subscribe<InputPollCallback>(this, [this](InputPollCallback& poll) {
            for (auto& peer : Peers)
                if (peer && peer->Game.get() == &poll.Game) peer->Poll(poll);
        });
        SimEventDispatcher::Subscribe<GameResyncCallback>(this, [this](GameResyncCallback&) { ++Resyncs; });
        SimEventDispatcher::Subscribe<EventBulletEvent>(this, [this](EventBulletEvent& bullet) {
            const InputLink* shooter = Peers[0]->Frame().TryGet<InputLink>(bullet.Initiator);
            if (bullet.Driver == Peers[0]->Game.get() && bullet.IsAdd && shooter && shooter->BotType == BotType::None)
                Shooters.insert(shooter->UserId);
        });
        SimEventDispatcher::Subscribe<EventOnChallengeFinish>(this, [this](auto&) { IsOver = true; });
        SimEventDispatcher::Subscribe<EventGameEnd>(this, [this](auto&) { IsOver = true; });
    }
    void TearDown() override { SimEventDispatcher::UnsubscribeAll(this); }

    void Join(int player) {
        Peers[player] =
            std::make_unique<Peer>(player, Battle, Heard, Room.Connect("user" + std::to_string(player), {120, 40, 5}));
    }
    void Run(int seconds) {
        for (int end = Time + seconds * 1000; Time < end; Time += 5) {
            Room.Advance(5000);
            for (int i = 0; i < People; ++i) {
                const int period = 25 + i * 5;
                if (!Peers[i] || Time % period) continue;
                Peers[i]->Game->Update(period * 1000);
                Peers[i]->Act(Battle);
            }
        }
    }
    int Verified(int player) { return Peers[player]->Game->Session()->VerifiedTick(); }

    tools::LocalBattle Battle{Options()};
    Ledger Heard;
    RelayRoom Room{RelayOptions(), RelayRoom::Wire::Udp};
    std::unique_ptr<Peer> Peers[People];
    std::set<int32_t> Shooters; // user ids of people who have fired
    bool IsOver = false;
    int Resyncs = 0;
    int Time = 0; // ms
};

TEST_P(OnlineBattle, PeersAgreeOnEveryTick) {
    const int64_t errors = common::SimLog::ErrorCount();
    auto context = Battle.MakeContext(1);
    context->IsLocal = false;
    auto frame = std::make_unique<PeerFrame>(*context, Heard);
    Room.Follow(std::move(context), std::move(frame));
    for (int player : {0, 1, 2}) Join(player);
    Run(22); // until the fight is in progress
    EXPECT_EQ(Peers[0]->Frame().GameStatus(), GameStatus::Gaming);
    Join(3); // joins late
    Run(5);
    Room.SetCut("user1", true); // the connection is lost
    Run(4);
    Room.SetCut("user1", false);
    Peers[2] = nullptr; // the client is closed
    Run(4);
    Join(2);
    Run(12);
    while (LongForm && !IsOver && Time < 1800'000) Run(10);

    for (int i = 0; i < People; ++i) {
        EXPECT_GT(Verified(i), Room.Relay.Tick() - 20) << i;
        EXPECT_FALSE(Peers[i]->Game->Session()->IsStalling()) << i;
    }
    EXPECT_GT(Heard.Equal, 2500);
    EXPECT_EQ(Heard.Different, 0) << "first at tick " << Heard.FirstDifferent;
    EXPECT_EQ(Room.Relay.Counts.Mismatches, 0);
    EXPECT_EQ(Room.Relay.Counts.Dropped, 0);
    EXPECT_EQ(Resyncs, 2);
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);

    EXPECT_GE(Shooters.size(), size_t(People) - 1); // one may die before they fire
    EXPECT_GT(Peers[0]->Game->Session()->Statistics().Rollbacks, 100);
}

INSTANTIATE_TEST_SUITE_P(Modes, OnlineBattle,
                         testing::Combine(testing::ValuesIn(tools::BattleModes),
                                          testing::Range(1, LongForm ? 2 + std::atoi(LongForm) / 50 : 2)),
                         [](const auto& info) {
                             return std::get<0>(info.param) + std::to_string(std::get<1>(info.param));
                         });

} // namespace
} // namespace tests
