#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>

#include "lockstep/session/relay.h"
#include "lockstep/session/relay_peer.h"

namespace tests {
namespace {

using namespace lockstep;

std::vector<std::byte> RandomBytes(std::mt19937& random, size_t count) {
    std::vector<std::byte> bytes(count);
    int kind = int(random() % 3); // kind 0: small positive 64-bit numbers, 1: small negative ones, 2: random bytes
    for (size_t i = 0; i < count; ++i) bytes[i] = std::byte(kind == 2 || i % 8 < 2 ? random() : kind ? 0xFF : 0);
    return bytes;
}

// Random inputs of a tick; about half of them equal those of the tick before.
std::vector<PlayerTickInput> RandomTick(std::mt19937& random, std::vector<PlayerTickInput> inputs) {
    for (PlayerTickInput& input : inputs) {
        input.Data.clear();
        input.Flags = TickInputFlags(uint8_t(input.Flags) & 3);
        if (random() % 2) continue;
        input = {TickInputFlags(random() % 3), RandomBytes(random, random() % 50), {}};
        if (random() % 10 == 0) {
            input.Data = RandomBytes(random, random() % 300 + 1);
            input.Flags = TickInputFlags::Command;
        }
    }
    return inputs;
}

TEST(SessionProtocol, TicksMessagesSurviveEncoding) {
    std::mt19937 random(3);
    for (int round = 0; round < 300; ++round) {
        TicksMessage sent{int8_t(random() % 20), 1000, int(random() % 900) + 1, {}};
        size_t players = random() % 22 + 1;
        for (size_t tick = random() % 8; tick > 0; --tick)
            sent.Ticks.push_back(
                RandomTick(random, sent.Ticks.empty() ? std::vector<PlayerTickInput>(players) : sent.Ticks.back()));
        std::vector<std::byte> bytes = EncodeMessage(sent);
        TicksMessage back = DecodeMessage<TicksMessage>(bytes);
        EXPECT_EQ(back.First, sent.First);
        ASSERT_EQ(back.Ticks, sent.Ticks) << round;
        // Corrupt messages with a valid hash must not crash the decoder.
        for (int i = 0; i < 20; ++i) {
            std::vector<std::byte> damaged(bytes.begin(), bytes.end() - 4);
            damaged[random() % damaged.size()] ^= std::byte(1 << random() % 8);
            if (random() % 2) damaged.resize(random() % damaged.size());
            try {
                DecodeMessage<TicksMessage>(SealMessage(damaged));
            } catch (const common::DataError&) {
            }
        }
    }
}

TEST(SessionProtocol, TickHistoryEncodesLikeTicksMessage) {
    std::mt19937 random(5);
    TickHistory history;
    std::vector<std::vector<PlayerTickInput>> all{{}, {}}; // by tick, from 2 on
    auto message = [&](int first, int last) {
        TicksMessage ticks{TicksMessage::NoLead, last, first, {all.begin() + first, all.begin() + last + 1}};
        return EncodeMessage(ticks);
    };
    for (int tick = 2; tick < 300; ++tick) {
        all.push_back(RandomTick(random, tick == 2 ? std::vector<PlayerTickInput>(9) : all.back()));
        history.Add(all.back());
        if (tick == 200) history.DeleteBefore(100);
    }
    ASSERT_EQ(history.First(), 100);
    ASSERT_EQ(history.Last(), 299);
    for (int first = 100; first < 300; ++first) {
        const int last = history.LastThatFits(first, 299);
        ASSERT_EQ(history.Message(first, last), message(first, last));
        EXPECT_TRUE(message(first, last).size() <= MaxDatagram || last == first);
        EXPECT_TRUE(last == 299 || message(first, last + 1).size() > MaxDatagram) << "one more tick would fit";
        const int begin = history.FirstThatFits(100, first);
        EXPECT_TRUE(message(begin, first).size() <= MaxDatagram || begin == first);
        EXPECT_TRUE(begin == 100 || message(begin - 1, first).size() > MaxDatagram) << "one more tick would fit";
    }
}

// The usual message of a full battle, with 22 moving players, fits into a datagram.
TEST(SessionProtocol, AFullBattleFitsIntoADatagram) {
    std::mt19937 random(3);
    TicksMessage message{1, 1000, 999, {2, std::vector<PlayerTickInput>(22)}};
    for (auto& tick : message.Ticks)
        for (PlayerTickInput& input : tick) {
            int64_t record[5] = {1}; // type, then two directions
            for (int i = 1; i < 5; ++i) record[i] = int64_t(random() % 131072) - 65536;
            auto bytes = std::as_bytes(std::span(record));
            input = {TickInputFlags::Repeatable, {bytes.begin(), bytes.end()}, {}};
        }
    EXPECT_LT(EncodeMessage(message).size(), MaxDatagram);
}

class RelayTrust : public testing::Test {
  protected:
    RelayTrust()
        : Relay(Options(), [this](int connection, SessionMessage code, std::span<const std::byte> message, bool) {
              if (code == SessionMessage::Ticks && connection == 0) {
                  Bytes += message.size();
                  Long += message.size() > MaxDatagram;
              }
              if (code == SessionMessage::Ticks) Confirmed = DecodeMessage<TicksMessage>(message);
              if (code == SessionMessage::Start) Started.push_back({connection, DecodeMessage<StartMessage>(message)});
              if (code == SessionMessage::Mismatch) Wrong.insert(connection);
              if (code == SessionMessage::Snapshot) Pieces.push_back(DecodeMessage<SnapshotMessage>(message));
              Messages += code == SessionMessage::Ticks;
              if (code == SessionMessage::Ticks && Confirmed.First <= Whole + 1)
                  Whole = std::max(Whole, Confirmed.First + int(Confirmed.Ticks.size()) - 1);
          }) {}
    template <class M>
    void Send(int connection, M message) {
        Relay.Receive(connection, uint8_t(M::Code), EncodeMessage(message));
    }
    int Join(std::string user) {
        int connection = Relay.Connect(std::move(user));
        Send(connection, JoinMessage{SessionProtocolVersion, 1, 0, 1, {SlotCount, 30, 30, {}}});
        return connection;
    }
    RelayOptions Options() {
        RelayOptions options;
        options.Accept = [this](const std::string& user, const PlayerTickInput& input) {
            Asked.push_back(user);
            return input.Data[0] != std::byte(66);
        };
        options.MaxSentInput = 22;
        options.LimitsTickData = [this] { return IsLimited; };
        return options;
    }
    static PlayerTickInput Data(TickInputFlags flags) { return {flags, {}, std::vector<std::byte>(5, std::byte(9))}; }

    std::vector<std::string> Asked;
    int64_t Now = 0; // microseconds
    uint8_t SlotCount = 6;
    bool IsLimited = false; // whether the relay keeps ticks short
    SessionRelay Relay;
    TicksMessage Confirmed;
    std::vector<std::pair<int, StartMessage>> Started;
    std::set<int> Wrong; // connections that were sent a Mismatch
    std::vector<SnapshotMessage> Pieces;
    int Messages = 0;           // number of Ticks messages
    size_t Bytes = 0, Long = 0; // of Ticks messages to the first connection; number of those larger than a datagram
    int Whole = 1;              // all ticks up to here were received (with a single peer)
};

TEST_F(RelayTrust, PeersCanOnlySendTheirOwnInputs) {
    int ann = Join("ann"), bob = Join("bob");
    ASSERT_EQ(Started.size(), 2u);
    EXPECT_EQ(Started[1].second.Slots, std::vector<uint8_t>{1});
    Relay.Advance(0);
    int tick = Relay.Tick() + 1;
    struct Case {
        const char* What;
        InputMessage Message;
    };
    PlayerTickInput good = Data(TickInputFlags::Command);
    const PlayerTickInput full{TickInputFlags::None, {}, std::vector<std::byte>(MaxTickData + 1)};
    for (const Case& c : {Case{"another peer's slot", {0, 1, 1, tick, {{1, {good}}, {0, {good}}}}},
                          Case{"an unknown slot", {0, 1, 1, tick, {{200, {good}}}}},
                          Case{"more data than a tick carries", {0, 1, 1, tick, {{1, {full}}}}},
                          Case{"unconfirmed ticks acknowledged", {0, 500, 500, tick, {{1, {good}}}}}}) {
        int dropped = Relay.Counts.Dropped;
        Send(bob, c.Message);
        EXPECT_EQ(Relay.Counts.Dropped, dropped + 1) << c.What;
    }
    Relay.Receive(Relay.Connect("eve"), uint8_t(SessionMessage::Input),
                  EncodeMessage(*std::make_unique<InputMessage>())); // never joined
    EXPECT_EQ(Relay.Counts.Dropped, 5);
    InputMessage twice{0, 1, 1, tick, {{1, {good}}, {1, {good}}}};
    EXPECT_THROW(EncodeMessage(twice), common::DataError) << "the encoder has the same rules";

    // Nothing of the invalid messages was applied, and join data have the sender's real actor number.
    Send(ann, InputMessage{0, 1, 1, tick, {{0, {Data(TickInputFlags::None)}}}});
    Relay.Advance(34'000);
    const auto& players = Confirmed.Ticks[size_t(tick - Confirmed.First)];
    EXPECT_TRUE(players[1].Data.empty());
    ASSERT_EQ(players[0].Data.size(), 9u);
    EXPECT_EQ(players[0].Data[5], std::byte(Started[0].second.Actor));

    // A new connection of the same user replaces the old one.
    int again = Join("ann");
    EXPECT_EQ(Started.back().second.Slots, std::vector<uint8_t>{0});
    int dropped = Relay.Counts.Dropped;
    Send(ann, InputMessage{0, 1, 1, Relay.Tick() + 1, {{0, {good}}}});
    EXPECT_EQ(Relay.Counts.Dropped, dropped + 1);
    Send(again, InputMessage{0, 1, 1, Relay.Tick() + 1, {{0, {good}}}});
    EXPECT_EQ(Relay.Counts.Dropped, dropped + 1);
}

TEST_F(RelayTrust, TheHostCanRejectData) {
    int ann = Join("ann"), bob = Join("bob");
    Relay.Advance(0);
    int tick = Relay.Tick() + 1;
    PlayerTickInput good = Data(TickInputFlags::Command), bad = good;
    bad.Data[0] = std::byte(66);
    Send(ann, InputMessage{0, 1, 1, tick, {{0, {good}}}});
    Send(ann, InputMessage{0, 1, 1, tick, {{0, {good}}}}); // data of a pending tick aren't validated again
    Send(bob, InputMessage{0, 1, 1, tick, {{1, {good, bad}}}});
    EXPECT_EQ(Asked, (std::vector<std::string>{"ann", "bob", "bob"}));
    EXPECT_EQ(Relay.Counts.Dropped, 1);
    Relay.Advance(34'000);
    ASSERT_EQ(Relay.Tick(), tick);
    EXPECT_FALSE(Confirmed.Ticks.back()[0].Data.empty());
    EXPECT_TRUE(Confirmed.Ticks.back()[1].Data.empty()); // the whole message was dropped
}

// A tick that is pending already is skipped, but a new epoch replaces pending inputs: then the data must be validated.
TEST_F(RelayTrust, NewEpochsDontBypassTheDataCheck) {
    const int ann = Join("ann");
    Relay.Advance(0);
    const int tick = Relay.Tick() + 1;
    PlayerTickInput bad = Data(TickInputFlags::Command);
    bad.Data[0] = std::byte(66);
    Send(ann, InputMessage{0, 1, 1, tick, {{0, {PlayerTickInput{TickInputFlags::None, {}, {}}}}}});
    Send(ann, InputMessage{1, 1, 1, tick, {{0, {bad}}}});
    EXPECT_EQ(Relay.Counts.Dropped, 1);
    Relay.Advance(34'000);
    EXPECT_TRUE(Confirmed.Ticks.back()[0].Data.empty());
}

// Data beyond a peer's allowance count as not arrived. Every peer can send much once, but not all the time.
TEST_F(RelayTrust, DataPerPeerAreLimited) {
    std::vector<int> peers;
    for (auto name : {"a", "b", "c", "d", "e", "f"}) peers.push_back(Join(name));
    Relay.Advance(0);
    auto play = [&](size_t flooders, size_t size, int ticks) {
        std::vector<size_t> arrived(6); // bytes
        for (int i = 0; i < ticks; ++i) {
            const int tick = Relay.Tick() + 1;
            for (size_t p = 0; p < 6; ++p) {
                PlayerTickInput input{TickInputFlags::Command, {}, std::vector<std::byte>(size, std::byte(9))};
                if (p >= flooders) input = {TickInputFlags::None, {}, {}};
                Send(peers[p], InputMessage{0, 1, 1, tick, {{uint8_t(p), {input}}}});
            }
            Relay.Advance(Now += 33'334);
            EXPECT_EQ(Relay.Tick(), tick);
            EXPECT_LT(EncodeMessage(Confirmed).size(), 60'000u);
            for (size_t p = 0; p < 6; ++p) arrived[p] += Confirmed.Ticks.back()[p].Data.size();
        }
        return arrived;
    };
    EXPECT_EQ(play(6, MaxTickData, 6), std::vector<size_t>(6, MaxTickData));
    for (size_t size : {MaxTickData, size_t(300)}) {
        const std::vector<size_t> arrived = play(1, size, 900);
        EXPECT_GT(arrived[0], 900 * DataPerTick - MaxTickData);
        EXPECT_LE(arrived[0], 900 * DataPerTick + MaxTickData);
    }
}

// While LimitsTickData, no peer's data make ticks longer than a datagram or starve other peers.
TEST_F(RelayTrust, DataFloodsDontDelayCommands) {
    SlotCount = 22;
    IsLimited = true;
    std::vector<int> peers;
    for (int i = 0; i < SlotCount; ++i) peers.push_back(Join(std::to_string(i)));
    Relay.Advance(0);
    std::mt19937 random(3);
    // Inputs with both sticks at random positions; not isSound: longer than any valid input.
    auto turns = [&](bool isSound) {
        std::vector<int32_t> words(9);
        for (int32_t& word : words) word = int32_t(random() | 0x40000000);
        if (isSound) words = {1, words[1], 0, words[2], -1, words[3], 0, words[4], -1};
        auto bytes = std::as_bytes(std::span(words));
        return std::vector<std::byte>(bytes.begin(), bytes.end());
    };
    auto data = [](size_t bytes) { return std::vector<std::byte>(bytes, std::byte(9)); };
    for (int i = 0; i < 900; ++i) {
        const int tick = Relay.Tick() + 1;
        for (size_t p = 1; p < peers.size(); ++p) {
            const size_t much = p == 1 && i % 10 == 0 ? 1000 : 100;
            Send(peers[p],
                 InputMessage{0, 1, 1, tick, {{uint8_t(p), {{TickInputFlags::Command, turns(true), data(much)}}}}});
        }
        const std::vector<std::byte> command = data(i % 10 ? 0 : 24), turn = turns(true);
        const TickInputFlags flags = command.empty() ? TickInputFlags::None : TickInputFlags::Command;
        Send(peers[0], InputMessage{0, tick - 1, tick - 1, tick, {{0, {{flags, turn, command}}}}});
        Relay.Advance(Now += 33'334);
        ASSERT_EQ(Relay.Tick(), tick);
        ASSERT_EQ(Confirmed.Ticks.back()[0].Data, command) << "the command was delayed by other peers' data";
        for (const PlayerTickInput& input : Confirmed.Ticks.back()) ASSERT_EQ(input.Input.size(), turn.size());
    }
    EXPECT_GT(Long, 0u) << "a few long ticks are allowed";
    EXPECT_LT(Long, 10u);
    EXPECT_EQ(Relay.Counts.Dropped, 0);
    Send(peers[1], InputMessage{0, 1, 1, Relay.Tick() + 1, {{1, {{TickInputFlags::None, turns(false), {}}}}}});
    EXPECT_EQ(Relay.Counts.Dropped, 1) << "the input is longer than any valid one";
}

// Ticks too long to be joined are sent twice, so that a lost datagram needs no retransmission.
TEST_F(RelayTrust, LongTicksAreSentTwice) {
    const int ann = Join("ann");
    for (int i = 0; i < 10; ++i) {
        const PlayerTickInput input{TickInputFlags::Command, {}, std::vector<std::byte>(700, std::byte(9))};
        const int has = std::max(1, Relay.Tick() - 2), next = Relay.Tick() + 1;
        Send(ann, InputMessage{0, has, has, next, {{0, {input}}}});
        Relay.Advance(Now += 33'334);
    }
    EXPECT_GE(Messages, 2 * 10 - 2);
}

TEST(RelayPeer, PendingDataAreLimited) {
    RelayPeer peer("a", 1, {0});
    std::vector<PlayerTickInput> much(100, {TickInputFlags::Command, {}, std::vector<std::byte>(MaxTickData)});
    much.back().Data.clear();
    peer.AddInputs({0, 1, 1, 2, {{0, much}}}, 1);
    EXPECT_TRUE(peer.HasInputs(2));
    EXPECT_FALSE(peer.HasInputs(50));
    EXPECT_TRUE(peer.HasInputs(101));
}

// Only the host's checksum counts: otherwise two cheaters could replace an honest peer's state.
TEST_F(RelayTrust, OnlyPeersThatDifferFromTheHostGetItsState) {
    const int ann = Join("ann"), eve = Join("eve"), mal = Join("mal");
    auto play = [&](int seconds, bool isKnown) {
        for (const int64_t end = Now + seconds * 1'000'000; Now < end; Relay.Advance(Now += 33'334)) {
            const int tick = Relay.Tick();
            for (int each : {ann, eve, mal}) {
                Send(each, InputMessage{0, tick, tick, tick + 1, {}});
                if (tick % 30 == 0) Send(each, ChecksumMessage{tick, each == ann ? 1u : 666u});
            }
            if (isKnown && tick % 30 == 0) Relay.SetChecksum(tick, 1);
            if (isKnown && tick % 300 == 0) Relay.SetState({tick, std::vector<std::byte>(9)});
        }
    };
    play(12, false);
    EXPECT_TRUE(Wrong.empty());
    play(60, true);
    EXPECT_EQ(Wrong, (std::set{eve, mal}));
    EXPECT_EQ(Relay.Counts.Snapshots, 2) << "none of them has loaded it";
}

// Amplification attack: a peer that acknowledges only the newest tick could otherwise receive a hundred times what it
// sends.
TEST_F(RelayTrust, RetransmissionsWithoutAcknowledgementSlowDown) {
    const int eve = Join("eve");
    bool takes = false;
    auto play = [&](int seconds) {
        Messages = 0;
        for (const int64_t end = Now + seconds * 1'000'000; Now < end; Relay.Advance(Now += 33'334))
            Send(eve, InputMessage{0, takes ? Whole : 1, Relay.Tick(), Relay.Tick() + 1, {}});
        return Messages - 30 * seconds;
    };
    play(60);
    EXPECT_LT(play(10), 40) << "retransmissions";
    takes = true; // from now on the peer acknowledges what it receives
    play(2);
    EXPECT_EQ(Whole, Relay.Tick()) << "the peer gets all missing ticks";
}

// A peer that restarts gets the whole history, but rate limited; likewise one that claims a restart by a new epoch.
TEST_F(RelayTrust, HistoryForRestartingPeersIsLimited) {
    int eve = Join("eve"), has = 1;
    uint8_t epoch = 0;
    auto play = [&](int seconds, const std::function<void()>& each) {
        for (const int64_t end = Now + seconds * 1'000'000; Now < end; Relay.Advance(Now += 33'334)) {
            each();
            Send(eve, InputMessage{epoch, has, Relay.Tick(), Relay.Tick() + 1, {}});
        }
    };
    play(60, [&] { has = Relay.Tick(); });
    for (const bool joins : {true, false}) {
        Messages = 0;
        play(60, [&] {
            if ((has += 30) < Relay.Tick() - 1000) return;
            has = 1;
            joins ? void(eve = Join("eve")) : void(++epoch);
        });
        EXPECT_LT(Messages, 60 * 30 + 600);
    }
}

// A peer may claim again and again that it lacks the ticks of the last seconds. In a battle with long ticks these are
// many bytes, so retransmissions to one peer are limited.
TEST_F(RelayTrust, RepeatedTicksForOnePeerAreLimited) {
    const int eve = Join("eve"), mal = Join("mal");
    int has = 1;
    uint8_t epoch = 0;
    auto play = [&](int seconds, int back) {
        Bytes = 0;
        for (const int64_t end = Now + seconds * 1'000'000; Now < end; Relay.Advance(Now += 33'334)) {
            const int tick = Relay.Tick();
            if (tick % 300 == 0) Relay.SetState({tick, std::vector<std::byte>(9)});
            const PlayerTickInput talk{TickInputFlags::Command, {}, std::vector<std::byte>(100, std::byte(9))};
            Send(mal, InputMessage{0, tick, tick, tick + 1, {{1, {talk}}}});
            has += 5;
            if (back > 0 && has > tick - 6) {
                ++epoch;
                has = tick - back;
            }
            if (back == 0) has = std::max(1, tick - 6);
            Send(eve, InputMessage{epoch, has, tick, tick + 1, {}});
        }
        return Bytes;
    };
    const size_t usual = play(60, 0);
    play(60, 290);
    EXPECT_LT(play(60, 290), usual + 60 * 8000);
}

TEST_F(RelayTrust, SlowPeersGetTheHistoryInTime) {
    int ann = Join("ann"), seen = 1, maxWaited = 0;
    for (; Now < 300'000'000; Relay.Advance(Now += 33'334))
        Send(ann, InputMessage{0, Relay.Tick(), Relay.Tick(), Relay.Tick() + 1, {}});
    ann = Join("ann");
    Whole = 1;
    for (int waited = 0; seen < Relay.Tick() - 10; Relay.Advance(Now += 33'334)) {
        Whole = std::min(Whole, seen + 1023); // the peer's receive window
        waited = Whole > seen ? 0 : waited + 1;
        maxWaited = std::max(maxWaited, waited);
        ASSERT_LT(waited, 100) << seen;
        seen = std::min(seen + 10, Whole);
        Send(ann, InputMessage{0, Whole, Relay.Tick(), Relay.Tick() + 1, {}});
    }
    EXPECT_LE(maxWaited, 5) << "ticks without new data for the peer";
}

TEST_F(RelayTrust, SnapshotsForRejoiningPeersAreLimited) {
    int eve = Join("eve");
    auto play = [&](int seconds, bool joins) {
        Pieces.clear();
        for (const int64_t end = Now + seconds * 1'000'000; Now < end; Relay.Advance(Now += 33'334)) {
            if (joins) eve = Join("eve");
            Send(eve, InputMessage{0, 1, Relay.Tick(), Relay.Tick() + 1, {}});
        }
        return std::ranges::count(Pieces, 0, &SnapshotMessage::Offset);
    };
    play(20, false);
    Relay.SetState({Relay.Tick(), std::vector<std::byte>(100'000)});
    EXPECT_LE(play(12, true), 5);
    EXPECT_EQ(Pieces.back().Offset + int(Pieces.back().Data.size()), 100'000) << "the last snapshot is complete";
}

// A due tick waits a moment for peers that were in time before. A peer that sends only every second input must not make
// the battle stutter.
TEST_F(RelayTrust, UnreliablePeersArentWaitedFor) {
    const int ann = Join("ann"), eve = Join("eve");
    Relay.Advance(0);
    const PlayerTickInput nothing{TickInputFlags::None, {}, {}};
    int late = 0; // ticks that were delayed
    for (int64_t last = 0; Now < 9'000'000; Now += 5000) {
        const int next = Relay.Tick() + 1;
        Send(ann, InputMessage{0, 1, 1, next, {{0, {nothing}}}});
        if (next % 2 == 0) Send(eve, InputMessage{0, 1, 1, next, {{1, {nothing}}}});
        Relay.Advance(Now);
        if (Relay.Tick() < next) continue;
        late += Now - last > 50'000;
        last = Now;
    }
    EXPECT_GT(late, 0);
    EXPECT_LE(late, 3) << "one in three seconds";
}

// Several peers that are late in turn must not hold up a battle.
TEST_F(RelayTrust, WaitingForLatePeersIsLimitedInTotal) {
    std::vector<int> peers;
    for (auto name : {"ann", "a", "b", "c", "d", "e"}) peers.push_back(Join(name));
    Relay.Advance(0);
    const PlayerTickInput nothing{TickInputFlags::None, {}, {}};
    int64_t waited = 0;
    for (int64_t last = 0; Now < 30'000'000; Now += 5000) {
        const int next = Relay.Tick() + 1;
        for (size_t i = 0; i < peers.size(); ++i) { // each misses one tick in three seconds
            if (i > 0 && next % 96 == int(i) * 16) continue;
            Send(peers[i], InputMessage{0, 1, 1, next, {{uint8_t(i), {nothing}}}});
        }
        Relay.Advance(Now);
        if (Relay.Tick() < next) continue;
        waited += std::max<int64_t>(0, Now - last - 40'000);
        last = Now;
    }
    EXPECT_LT(waited, 1'700'000);
    EXPECT_GT(waited, 100'000) << "the relay does wait a little";
}

} // namespace
} // namespace tests
