#include <gtest/gtest.h>

#include <climits>
#include <cstdlib>

#include "common/log.h"
#include "tests/lockstep/session_game.h"
#include "tests/relay/room.h"

// Tests of whole online sessions over a simulated bad network, with a simulated clock.
namespace lockstep::tests {

using ::tests::Bytes, ::tests::Faults, ::tests::RelayRoom;

namespace {

struct Peer {
    std::string User;
    int Period; // ms between two updates
    std::unique_ptr<SimGame> Game;
    std::mt19937 Random;
    int X = 0, Y = 0, JumpsSent = 0, Stalls = 0, Resyncs = 0, MaxPredicted = 0;
    bool Plays = true;              // sends random inputs and commands
    int StandsUntil = 0, Stood = 0; // ms; time at which a hang ends, and how long it has lasted
    int LongestStep = INT_MAX;      // ms; longer updates are cut to this, as the game does after a long frame

    GameFrame& Frame() { return static_cast<GameFrame&>(*Game->VerifiedFrame()); }
    std::map<int, uint64_t>& States() { return GameFrame::Done.States[&Game->Context()]; }
};

class SessionOnline : public testing::Test {
  protected:
    // A new session, whose relay is told the right state as by a server.
    void Open(RelayRoom::Wire wire = RelayRoom::Wire::Memory) {
        Peers.clear();
        GameFrame::Done = {};
        Time = 0;
        Room = std::make_unique<RelayRoom>(RelayOptions(), wire);
        auto context = MakeGameContext();
        auto frame = MakeGameFrame(*context);
        Room->Follow(std::move(context), std::move(frame));
    }
    void SetUp() override {
        Open();
        common::SimLog::Init(
            {}, [this](std::string_view line) { Warnings.emplace_back(line); },
            [this](std::string_view line) { Errors.emplace_back(line); },
            [this](std::string_view line) { Errors.emplace_back(line); });
        SimEventDispatcher::Subscribe<InputPollCallback>(this, [this](InputPollCallback& poll) {
            Peer& peer =
                *std::find_if(Peers.begin(), Peers.end(), [&](auto& p) { return p->Game.get() == &poll.Game; })->get();
            if (peer.Plays && peer.Random() % 10 == 0) {
                peer.X = int(peer.Random() % 7) - 3;
                peer.Y = int(peer.Random() % 7) - 3;
            }
            poll.SetInput(InputBytes(peer.X, peer.Y), TickInputFlags::Repeatable);
        });
        SimEventDispatcher::Subscribe<GameResyncCallback>(this, [this](GameResyncCallback& resync) {
            for (auto& peer : Peers) peer->Resyncs += peer->Game.get() == &resync.Game;
        });
    }
    void TearDown() override {
        SimEventDispatcher::UnsubscribeAll(this);
        common::SimLog::Reset();
    }

    Peer& Join(std::string user, Faults faults = {}, LockstepSessionConfig config = GameConfig()) {
        auto peer = std::make_unique<Peer>();
        peer->User = user;
        peer->Period = 15 + int(Peers.size()) % 3 * 10;
        peer->Random.seed(uint32_t(Peers.size()) + 1);
        peer->Game = std::make_unique<SimGame>(MakeGameContext(config), MakeGameFrame);
        peer->Game->SetSession(
            CreateOnlineSession(*peer->Game, config, 1, {std::byte(1)}, 0, Room->Connect(user, faults)));
        peer->States().clear(); // removes states of an earlier context at the same address
        Peers.push_back(std::move(peer));
        return *Peers.back();
    }
    void Leave(Peer& peer) {
        Left.push_back(peer.States());
        std::erase_if(Peers, [&](auto& p) { return p.get() == &peer; });
    }

    void Run(int milliseconds) {
        for (int end = Time + milliseconds; Time < end; Time += 5) {
            Room->Advance(5000);
            for (auto& peer : Peers) {
                if (Time % peer->Period) continue;
                if (Time < peer->StandsUntil) {
                    peer->Stood += peer->Period;
                    continue;
                }
                peer->Game->Update(std::min(peer->Period + std::exchange(peer->Stood, 0), peer->LongestStep) * 1000);
                Act(*peer);
            }
        }
    }
    void Act(Peer& peer) {
        LockstepSession& session = *peer.Game->Session();
        peer.Stalls += session.IsStalling();
        peer.MaxPredicted = std::max(peer.MaxPredicted, session.Statistics().Predicted);
        if (session.IsPaused() || peer.Game->LocalPlayers().empty()) return;
        PlayerSlot self = peer.Game->LocalPlayers()[0];
        if (!peer.Frame().PlayerData().contains(self.Index())) {
            if (Time % 1000 < peer.Period) peer.Game->SendPlayerData(self, std::as_bytes(std::span("join data", 9)));
            return;
        }
        if (peer.Plays && peer.Random() % 40 == 0) {
            CommandJump jump;
            jump.Height = int(peer.Random() % 9) + 1;
            peer.Game->SendCommand(jump);
            ++peer.JumpsSent;
        }
    }

    // Expects that all peers have the same state in every tick that they have verified.
    void ExpectAgreement(int fromTick, int minTick) {
        auto& first = Peers[0]->States();
        for (auto& peer : Peers) {
            EXPECT_GE(peer->Game->Session()->VerifiedTick(), minTick) << peer->User;
            int different = 0, same = 0;

            for (auto [tick, state] : peer->States())
                if (auto other = first.find(tick); other != first.end() && tick >= fromTick)
                    ++(other->second == state ? same : different);
            EXPECT_EQ(different, 0) << peer->User;
            EXPECT_GT(same, 50) << peer->User;
        }
    }

    std::unique_ptr<RelayRoom> Room;
    std::vector<std::unique_ptr<Peer>> Peers;
    std::vector<std::map<int, uint64_t>> Left;
    std::vector<std::string> Warnings, Errors;
    int Time = 0; // ms
};

struct NetworkCase {
    const char* Name;
    RelayRoom::Wire Wire;
    Faults All;
    Faults Worst; // of the last peer
    int MinTicks; // verified in 22 seconds
    int MaxPredicted;
};
class SessionNetwork : public SessionOnline, public testing::WithParamInterface<NetworkCase> {};

TEST_P(SessionNetwork, PeersAgreeAndNoCommandIsLost) {
    const NetworkCase& c = GetParam();
    Open(c.Wire);
    for (auto name : {"ann", "bob", "cem", "dia"}) Join(name, std::string_view(name) == "dia" ? c.Worst : c.All);
    Run(20000);
    for (auto& peer : Peers) peer->Plays = false;
    Run(2000);
    ExpectAgreement(0, c.MinTicks);
    int sent = 0;
    for (auto& peer : Peers) {
        sent += peer->JumpsSent;
        EXPECT_EQ(peer->Frame().Globals().Scores.Players, 4);
        if (c.All.Delay) {
            EXPECT_GT(peer->MaxPredicted, 2) << peer->User;
            EXPECT_GT(peer->Game->Session()->Statistics().Rollbacks, 10) << peer->User;
        }
        EXPECT_LT(peer->MaxPredicted, c.MaxPredicted) << peer->User;
    }
    EXPECT_GT(sent, 50);
    EXPECT_EQ(Peers[0]->Frame().Globals().Scores.Jumps, sent);
    EXPECT_EQ(Room->Relay.Counts.Mismatches, 0);
    EXPECT_EQ(Room->Relay.Counts.Dropped, 0);
    EXPECT_TRUE(Errors.empty()) << Errors[0];
}

INSTANTIATE_TEST_SUITE_P(
    Wires, SessionNetwork,
    testing::Values(NetworkCase{"Clean", RelayRoom::Wire::Memory, {}, {}, 640, 4},
                    NetworkCase{"Phones", RelayRoom::Wire::Memory, {40, 20, 3}, {90, 60, 10}, 630, 20},
                    NetworkCase{"Terrible", RelayRoom::Wire::Memory, {100, 80, 20}, {250, 150, 30}, 600, 61},
                    NetworkCase{"Udp", RelayRoom::Wire::Udp, {40, 20, 3}, {90, 60, 10}, 630, 20}),
    [](const auto& info) { return info.param.Name; });

// Each update of a slow peer covers many ticks, and it is too late for most of them.
TEST_F(SessionOnline, SlowPeersCommandsAreConfirmed) {
    for (int period : {100, 300, 350, 1000}) {
        SCOPED_TRACE(period);
        Open();
        Peer& slow = Join("ann", {40, 20, 3});
        slow.Period = period;
        slow.LongestStep = 250;
        slow.Plays = false;
        Run(20000);
        ASSERT_EQ(slow.Frame().PlayerData().size(), 1u);
        int longest = 0;
        for (int i = 1; i <= 20; ++i) {
            CommandJump jump;
            jump.Height = 1;
            slow.Game->SendCommand(jump);
            const int sent = Time;
            while (slow.Frame().Globals().Scores.Jumps < i && Time < sent + 20000) Run(50);
            longest = std::max(longest, Time - sent);
        }
        EXPECT_LE(longest, 10 * period);
    }
}

// The effect of a command stays in the player's prediction, even while the command is sent a second time.
TEST_F(SessionOnline, LateCommandsStayPredictedUntilConfirmed) {
    for (int gap : {0, 300, 2000}) {
        SCOPED_TRACE(gap);
        Open();
        Peer& peer = Join("ann", {60, 30, 5});
        Join("bob");
        Peers[1]->Plays = peer.Plays = false;
        Run(5000);
        int jumps = 0, back = 0, late = 0;
        for (int sent = 0; sent < 40; ++sent) {
            CommandJump jump;
            jump.Height = 1;
            if (gap && sent % 4 == 0) Room->SetCut("ann", true);
            const int cut = Time;
            Run(50 + sent * 37 % 200);
            peer.Game->SendCommand(jump);
            for (const int begin = Time; Time < begin + gap + 600; Run(5)) {
                if (Time >= cut + gap) Room->SetCut("ann", false);
                auto* ahead = static_cast<GameFrame*>(peer.Game->PredictedFrame());
                if (!ahead) continue;
                const int now = ahead->Globals().Scores.Jumps;
                back += now < jumps;
                late += Time > begin + 120 && now <= sent;
                jumps = now;
            }
        }
        EXPECT_EQ(jumps, 40);
        EXPECT_EQ(back, 0);
        EXPECT_EQ(late, 0);
    }
}

// The stick is released while the device slows down: the input is too late for its tick, but still ends the movement.
TEST_F(SessionOnline, LateInputsStillReleaseTheStick) {
    for (int seed = 0; seed < 4; ++seed) {
        SCOPED_TRACE(seed);
        Open();
        Peer &slow = Join("ann", {40, 20, 3}), &other = Join("bob");
        slow.Plays = other.Plays = false;
        slow.LongestStep = 250;
        Run(10000 + seed * 370);
        const size_t slot = size_t(slow.Game->LocalPlayers()[0].Index());
        const auto isHeld = [&] { return other.Frame().Globals().Inputs[slot].X != 0; };
        slow.X = 3;
        Run(1000);
        ASSERT_TRUE(isHeld());
        slow.Period = 2000;
        Run(1000);
        slow.X = 0;
        Run(2 * slow.Period);
        EXPECT_FALSE(isHeld());
    }
}

// After a hang (a phone call, another app, slow loading) the player's inputs work as before.
TEST_F(SessionOnline, InputsWorkRightAfterAHang) {
    for (int hang : {0, 700, 1200, 2000, 5000, 10000}) {
        SCOPED_TRACE(hang);
        Open();
        Peer &peer = Join("ann", {60, 20, 2}), &other = Join("bob");
        peer.Plays = other.Plays = false;
        peer.LongestStep = 250;
        Run(8000);
        peer.StandsUntil = Time + hang;
        Run(hang);

        const size_t slot = size_t(peer.Game->LocalPlayers()[0].Index());
        for (int push = 1; push <= 8; ++push) { // eight movements in four seconds
            peer.X = push % 4;
            const int begin = Time;
            while (peer.Frame().Globals().Inputs[slot].X != peer.X && Time < begin + 3000) Run(5);
            EXPECT_LT(Time - begin, 500) << push;
            Run(std::max(begin + 500 - Time, 0));
        }
    }
}

TEST_F(SessionOnline, LateJoinersLoadASnapshot) {
    for (int delay : {0, 70, 200}) {
        SCOPED_TRACE(delay);
        Open();
        Room->HostDelay = delay;
        Join("ann", {40, 20, 3});
        Join("bob", {40, 20, 3});
        Run(30000);
        Peer& late = Join("cem", {60, 30, 5});
        Run(10000);
        EXPECT_EQ(late.Resyncs, 1);
        EXPECT_EQ(GameFrame::Done.Resyncs, 1);
        EXPECT_EQ(Room->Relay.Counts.Snapshots, 1);
        EXPECT_GT(late.States().begin()->first, 400);
        EXPECT_EQ(late.Frame().PlayerData().size(), 3u);
        ExpectAgreement(0, 850);
    }
}

// Without a server that simulates, too, the relay sends all ticks.
TEST_F(SessionOnline, ALonePeerCanRejoinItsBattle) {
    Room = std::make_unique<RelayRoom>();
    Peer& first = Join("ann", {40, 20, 3});
    Run(20000);
    int tick = Room->Relay.Tick();
    Leave(first); // the process ended: no peer has the state any more
    Run(10000);
    EXPECT_LT(Room->Relay.Tick(), tick + 100); // the battle waits for it
    Peer& again = Join("ann", {40, 20, 3});
    Run(5000);
    EXPECT_EQ(again.Game->LocalPlayers(), std::vector{PlayerSlot(0)});
    EXPECT_GE(again.Game->Session()->VerifiedTick(), tick);
    EXPECT_FALSE(again.Game->Session()->IsStalling());
    for (auto [t, state] : Left[0]) ASSERT_EQ(again.States().at(t), state) << t;
}

TEST_F(SessionOnline, OthersContinueWhenAPeerDisconnects) {
    struct Case {
        int Away; // ms
        int Snapshots;
    };
    for (Case c : {Case{1000, 0}, Case{5000, 0}, Case{30000, 1}}) {
        SCOPED_TRACE(c.Away);
        Open();
        Join("ann", {40, 20, 3});
        Join("bob", {40, 20, 3});
        Peer& lost = Join("cem", {40, 20, 3});
        lost.Plays = false;
        lost.X = 3;
        Run(5000);
        const MoveInput& lostInput = Peers[0]->Frame().Globals().Inputs[2];
        EXPECT_EQ(lostInput.X, 3);
        int tick = Room->Relay.Tick(), others = Peers[0]->Stalls;
        Room->SetCut("cem", true);
        Run(c.Away);
        EXPECT_EQ(lostInput.X, 0) << "a disconnected player must stand still";
        EXPECT_NEAR(Room->Relay.Tick() - tick, c.Away * 30 / 1000, 4);
        EXPECT_EQ(Peers[0]->Stalls, others);
        EXPECT_NEAR(lost.Game->Session()->VerifiedTick(), tick, 5);
        EXPECT_EQ(lost.Game->Session()->IsStalling(), c.Away > 2500); // the rollback window is used up
        EXPECT_EQ(Peers[0]->Frame().Core().PlayerLastConnectionState.IsSet(2), c.Away < 2000);
        Room->SetCut("cem", false);
        Run(5000);
        EXPECT_TRUE(Peers[0]->Frame().Core().PlayerLastConnectionState.IsSet(2));
        EXPECT_FALSE(lost.Game->Session()->IsStalling());
        EXPECT_GT(lost.Game->Session()->VerifiedTick(), Room->Relay.Tick() - 10);
        EXPECT_EQ(Room->Relay.Counts.Snapshots, c.Snapshots);
        EXPECT_EQ(lost.Resyncs, c.Snapshots);
        ExpectAgreement(0, 150);
    }
}

// All peers lose the network for longer than the relay's timeout, but not the connection's: the session continues
// afterwards.
TEST_F(SessionOnline, SessionsSurviveALossOfAllPeers) {
    for (int away : {3000, 30000}) {
        SCOPED_TRACE(away);
        Open();
        for (auto name : {"ann", "bob"}) Join(name, {60, 20, 5});
        Run(5000);
        for (auto name : {"ann", "bob"}) Room->SetCut(name, true);
        Run(away);
        for (auto name : {"ann", "bob"}) Room->SetCut(name, false);
        int tick = Room->Relay.Tick();
        Run(5000);
        ExpectAgreement(0, tick + 100);
    }
}

// A session continues over a new connection.
TEST_F(SessionOnline, SessionsContinueOverANewConnection) {
    for (auto name : {"ann", "bob"}) Join(name, {60, 20, 5});
    Run(3000);
    for (int away : {0, 500, 4000, 20000}) {
        SCOPED_TRACE(away);
        Room->SetCut("bob", true);
        Run(away);
        Room->Reconnect("bob", {60, 20, 5});
        Run(5000);
        ExpectAgreement(0, Room->Relay.Tick() - 20);
    }
}

// The connection is lost while a snapshot is on its way.
TEST_F(SessionOnline, LostSnapshotsAreSentAgain) {
    for (const bool isWrong : {false, true}) { // the peer joins late, or has desynced
        SCOPED_TRACE(isWrong);
        Open();
        Join("ann", {40, 20, 3});
        Join("bob", {40, 20, 3});
        Run(25000);
        int lost = 0;
        Room->Intercept = [&](const std::string&, bool, uint8_t code, Bytes&) {
            return code != uint8_t(SessionMessage::Snapshot) || ++lost > 1;
        };
        if (isWrong) Peers[1]->Frame().Globals().Scores.Jumps ^= 4096;
        Peer& peer = isWrong ? *Peers[1] : Join("cem", {40, 20, 3});
        while (lost == 0 && Time < 40000) Run(5);
        Room->Reconnect(peer.User, {40, 20, 3});
        const int begin = Time;
        while (peer.Resyncs == 0 && Time < begin + 9000) Run(5);
        EXPECT_LT(Time - begin, 5000);
        const int tick = Room->Relay.Tick();
        Run(3000);
        ExpectAgreement(tick, tick + 60);
    }
}

TEST_F(SessionOnline, AnEmptyBattleIsContinuedFromASnapshot) {
    for (auto name : {"ann", "bob"}) Join(name, {40, 20, 3});
    Run(60'000);
    EXPECT_LT(Room->Relay.HistorySize(), 100'000u);
    while (!Peers.empty()) Leave(*Peers.front());
    for (auto name : {"cem", "dia"}) Join(name, {40, 20, 3});
    const int tick = Room->Relay.Tick();
    Run(5000);
    ExpectAgreement(tick, tick + 100);
    EXPECT_EQ(Room->Relay.Counts.Mismatches, 0);
    EXPECT_TRUE(Errors.empty()) << Errors[0];
}

// Random short sessions in which connections break, recover and are replaced, and processes end, restart and hang, at
// any moment. Afterwards all peers play. tests/many_battles runs thousands of them.
TEST_F(SessionOnline, EveryPeerRecoversFromDisconnects) {
    const char* count = std::getenv("SESSIONS");
    for (int seed = 1; seed <= (count ? std::atoi(count) : 25) && !HasFailure(); ++seed) {
        SCOPED_TRACE("session " + std::to_string(seed));
        std::mt19937 random{uint32_t(seed)};
        auto faults = [&] { return Faults{int(random() % 120), int(random() % 80), int(random() % 25)}; };
        auto between = [&](int limit) { return int(random() % uint32_t(limit / 5)) * 5; };
        Open();
        LockstepSessionConfig config = GameConfig();
        config.InputDelay = seed % 3;
        for (auto name : {"a", "b", "c", "d"}) Join(name, faults(), config);
        Run(2000);
        for (int i = 0; i < 14; ++i) {
            Peer& peer = *Peers[random() % Peers.size()];
            std::string user = peer.User;
            switch (random() % 6) {
            case 0:
            case 1:
                Room->SetCut(user, true);
                break;
            case 2:
                Room->SetCut(user, false);
                break;
            case 3:
                Room->Reconnect(user, faults());
                break;
            case 4:
                Leave(peer);
                if (random() % 2) Run(between(4000));
                Join(user, faults(), config);
                break;
            case 5: // its process hangs
                peer.StandsUntil = Time + between(9000);
                break;
            }
            Run(between(3500));
        }
        for (auto& peer : Peers) Room->SetCut(peer->User, false);
        Run(15000);
        ExpectAgreement(0, Room->Relay.Tick() - 40);
        for (auto& peer : Peers) EXPECT_FALSE(peer->Game->Session()->IsPaused()) << peer->User;
        EXPECT_EQ(Room->Relay.Counts.Mismatches, 0);
        EXPECT_TRUE(Errors.empty()) << Errors[0];
    }
}

// A snapshot or message with an impossible tick is rejected; a new snapshot is requested.
TEST_F(SessionOnline, RejectsTicksFarFromTheConfirmedOne) {
    for (auto name : {"ann", "bob"}) Join(name, {40, 20, 0});
    Run(25000);
    auto context = MakeGameContext();
    bool hasLied = false;
    int number = 0;
    Room->Intercept = [&](const std::string&, bool toRelay, uint8_t code, Bytes& bytes) {
        if (code == uint8_t(SessionMessage::Snapshot) && !std::exchange(hasLied, true)) {
            auto message = DecodeMessage<SnapshotMessage>(bytes);
            EXPECT_EQ(message.Total, int32_t(message.Data.size()));
            GameFrame frame(*context);
            frame.Deserialize(message.Data);
            TickInputs inputs;
            inputs.Tick = frame.Number() + 5000;
            inputs.Players.resize(6);
            frame.Simulate(inputs, false);
            message.Data = frame.Serialize();
            message.Total = int32_t(message.Data.size());
            bytes = EncodeMessage(message);
        } else if (!toRelay && code == uint8_t(SessionMessage::Ticks) && ++number % 10 == 0) {
            auto message = DecodeMessage<TicksMessage>(bytes);
            message.Newest += number % 20 ? 5000 : MaxTick - message.Newest;
            bytes = EncodeMessage(message);
        }
        return true;
    };
    Peer& late = Join("cem", {40, 20, 0});
    Run(7000);
    EXPECT_TRUE(hasLied);
    EXPECT_EQ(late.Resyncs, 1);
    ExpectAgreement(0, Room->Relay.Tick() - 20);
}

// A wrong bit in a frame is detected, logged and corrected.
TEST_F(SessionOnline, FramesWithWrongChecksumsAreReplaced) {
    for (int delay : {0, 40, 100, 200}) {
        SCOPED_TRACE(delay);
        Open();
        Errors.clear();
        Room->HostDelay = delay;
        for (auto name : {"ann", "bob"}) Join(name, {40, 20, 3});
        Run(25000);
        Peer& wrong = *Peers[0];
        wrong.Frame().Globals().Scores.Jumps ^= 4096;
        Run(5000 + 70 * delay);
        EXPECT_EQ(wrong.Resyncs, 1);
        EXPECT_EQ(Room->Relay.Counts.Mismatches, 1);
        ASSERT_EQ(Errors.size(), 2u);
        EXPECT_NE(Errors[1].find("Jumps"), std::string::npos) << Errors[1];
        int tick = Room->Relay.Tick();
        Run(3000);
        ExpectAgreement(tick, tick + 60);
    }
}

// A device that often computes wrongly still sees the real battle.
TEST_F(SessionOnline, FramesAreReplacedAsOftenAsTheyAreWrong) {
    for (auto name : {"ann", "bob"}) Join(name, {40, 20, 3});
    Run(25000);
    for (int times = 1; times <= 15; ++times) {
        Peers[0]->Frame().Globals().Scores.Jumps ^= 4096;
        Run(10000);
        EXPECT_EQ(Peers[0]->Resyncs, times);
    }
}

// Corrupt messages count as lost.
TEST_F(SessionOnline, CorruptMessagesAreDropped) {
    std::mt19937 random(7);
    Room->Intercept = [&](const std::string&, bool, uint8_t code, Bytes& message) {
        // Only unreliable messages: reliable ones aren't sent again.
        if ((code != uint8_t(SessionMessage::Input) && code != uint8_t(SessionMessage::Ticks)) || random() % 5)
            return true;
        message[random() % message.size()] ^= std::byte(1 << random() % 8);
        if (random() % 4 == 0) message.resize(random() % message.size());
        return true;
    };
    for (auto name : {"ann", "bob", "cem"}) Join(name, {40, 20, 3});
    Run(10000);
    Join("dia", {40, 20, 3});
    Run(20000);
    EXPECT_GT(Room->Relay.Counts.Dropped, 100);
    EXPECT_GT(Warnings.size(), 100u);
    EXPECT_EQ(Room->Relay.Counts.Mismatches, 0);
    ExpectAgreement(0, 850);
}

TEST_F(SessionOnline, RefusesPeersWithAnotherSetupOrWithoutASlot) {
    Join("ann");
    Run(1000);
    LockstepSessionConfig other = GameConfig();
    other.ChecksumInterval = 7;
    EXPECT_FALSE(Join("bob", {}, other).Game->Session()->HasStarted());
    for (auto name : {"c", "d", "e", "f", "g", "h"}) Join(name);
    Run(2000);
    EXPECT_EQ(std::count_if(Peers.begin(), Peers.end(), [](auto& peer) { return peer->Game->Session()->HasStarted(); }),
              6);
    EXPECT_EQ(Errors, (std::vector<std::string>{"The session refused this peer: the session was set up differently",
                                                "The session refused this peer: no place is free"}));
}

// A phone that moves between networks: its inputs still arrive in time, so none is replaced.
TEST_F(SessionOnline, NoInputIsLostOnABadNetwork) {
    for (auto name : {"ann", "bob"}) Join(name, {20, 5, 0});
    Join("cem", {40, 60, 5});
    Run(5000); // until its clock is synchronized
    const int before = Room->Relay.Counts.ReplacedInputs;
    Run(40'000);
    EXPECT_LE(Room->Relay.Counts.ReplacedInputs - before, 1);
}

} // namespace
} // namespace lockstep::tests
