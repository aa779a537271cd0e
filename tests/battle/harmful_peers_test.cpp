#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <random>

#include "common/log.h"
#include "lockstep/session/raised_events.h"
#include "sim/commands/all.h"
#include "sim/model/input.h"
#include "sim/model/input_link.h"
#include "tools/battle/local_battle.h"

// Fuzz tests of input from malicious peers: snapshots, commands, join data and player lists with random damage that
// checksums don't reveal. Each is rejected, or does no harm. tests/harmful_peers repeats this a million times in a
// build with sanitizers.
namespace tests {
namespace {

using namespace sim;
using Bytes = std::vector<std::byte>;

int64_t Setting(const char* name, int64_t otherwise) {
    const char* text = std::getenv(name);
    return text ? std::atoll(text) : otherwise;
}

// Runs a test body with one seed after the other in a child process, so that a seed that crashes or hangs is reported
// and the others still run.
class HarmfulPeers : public testing::Test {
  protected:
    struct Shared {
        uint64_t Seed, Refused;
    };
    void Run(int64_t tries, int triesPerSeed, const std::function<bool(uint64_t seed)>& body) {
        int64_t count = Setting("HARMFUL", tries) / triesPerSeed;
        uint64_t next = uint64_t(Setting("HARMFUL_SEED", 1)), end = next + uint64_t(count);
        auto* shared = static_cast<Shared*>(
            mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
        int failures = 0;
        while (next < end && failures < 20) {
            std::fflush(nullptr);
            pid_t child = fork();
            if (child == 0) {
                signal(SIGALRM, [](int) {
                    std::fputs("it hangs\n", stderr);
                    std::abort(); // the sanitizers print where
                });
                for (; next < end; ++next) {
                    shared->Seed = next;
                    alarm(20);
                    shared->Refused += !body(next);
                }
                _exit(0);
            }
            int status = 0;
            waitpid(child, &status, 0);
            next = end;
            if (status == 0) break;
            ++failures;
            next = shared->Seed + 1;
            ADD_FAILURE() << "seed " << shared->Seed << " ended with status " << status;
        }
        std::printf("%lld tries, %llu refused at once\n", static_cast<long long>(count * triesPerSeed),
                    static_cast<unsigned long long>(shared->Refused));
        munmap(shared, sizeof(Shared));
    }
    void SetUp() override { common::SimLog::Init({}, {}, {}, {}); }
    void TearDown() override { common::SimLog::Reset(); }
};

int64_t AnyNumber(std::mt19937_64& random) {
    static constexpr int64_t Numbers[] = {-1,        0,         1,           2,      -2,      64,      0xFFFF,
                                          INT32_MAX, INT32_MIN, 65536,       -65536, 1 << 20, 1 << 28, int64_t(1) << 40,
                                          INT64_MAX, INT64_MIN, 65536 * 1000};
    return Numbers[random() % std::size(Numbers)];
}

void Damage(std::mt19937_64& random, Bytes& bytes, size_t from) {
    if (bytes.size() <= from) return;
    for (uint64_t n = 1 + random() % 3; n > 0; --n) {
        size_t at = from + random() % (bytes.size() - from);
        size_t left = bytes.size() - at;
        int64_t number = AnyNumber(random);
        switch (random() % 8) {
        case 0:
        case 1:
            bytes[at] ^= std::byte(1 << random() % 8);
            break;
        case 2:
            bytes[at] = std::byte(random());
            break;
        case 3:
        case 4:
            std::memcpy(&bytes[at], &number, std::min<size_t>(4, left));
            break;
        case 5:
            std::memcpy(&bytes[at], &number, std::min<size_t>(8, left));
            break;
        case 6:
            std::memmove(&bytes[at], &bytes[from + random() % (at - from + 1)], std::min<size_t>(random() % 64, left));
            break;
        case 7:
            if (random() % 8 == 0) bytes.resize(at + 1);
            break;
        }
    }
}

class OpenFrame : public Frame {
  public:
    explicit OpenFrame(FrameContextUser& context) : Frame(context) {}
    using Frame::ReadState;
    using Frame::WriteState;
};

// A battle in progress, and a copy of its frame to which damaged data is applied.
struct Moment {
    std::unique_ptr<tools::LocalBattle> Battle;
    std::unique_ptr<OpenFrame> Target;
    TickInputs Inputs;
    Bytes Snapshot;

    void Tick() {
        Inputs.Tick = Target->Number() + 1;
        Inputs.Decode(Battle->Context().Commands());
        tools::SimulateVerified(*Target, Inputs);
        DropEvents(Battle->Context().Events());
    }
};
std::vector<Moment> Moments(int people, std::string_view status, int ticks) {
    std::vector<Moment> moments;
    for (const std::string& mode : tools::BattleModes) {
        tools::BattleOptions options;
        options.Mode = mode;
        options.Players = 8;
        options.Team = 2;
        options.Humans = people;
        auto battle = std::make_unique<tools::LocalBattle>(options);
        while (battle->Status() != status) battle->Tick();
        for (int i = 0; i < ticks && !battle->IsOver(); ++i) battle->Tick();
        auto target = std::make_unique<OpenFrame>(battle->Context());
        target->CopyFrom(battle->Frame());
        Bytes snapshot = target->WriteState();
        TickInputs inputs = battle->LastInputs();
        for (PlayerTickInput& player : inputs.Players) player.Data.clear();
        moments.push_back({std::move(battle), std::move(target), std::move(inputs), std::move(snapshot)});
    }
    return moments;
}

TEST_F(HarmfulPeers, DamagedSnapshots) {
    std::vector<Moment> moments = Moments(0, "Gaming", 400);
    Run(2000, 1, [&](uint64_t seed) {
        std::mt19937_64 random(seed);
        Moment& moment = moments[seed % moments.size()];
        Bytes snapshot = moment.Snapshot;
        Damage(random, snapshot, 8);
        try {
            moment.Target->ReadState(snapshot, false);
        } catch (const std::exception&) {
            return false;
        }
        moment.Target->OnResync();
        if (seed % 200 == 0) moment.Target->FirstDifference(moment.Battle->Frame());
        for (int ticks = seed % 100 ? 3 : 60; ticks > 0; --ticks) moment.Tick();
        if (seed % 50 == 0) moment.Target->WriteState();
        return true;
    });
}

// Damaged commands, join data and inputs: eight players send some in each of four ticks.
TEST_F(HarmfulPeers, DamagedCommands) {
    std::vector<Moment> moments = Moments(8, "Gaming", 100);
    const CommandFactories& factories = moments[0].Battle->Context().Commands();
    std::vector<Bytes> sound;
    auto add = [&](CommandBase& command) {
        CommandBase* list[] = {&command};
        sound.push_back(factories.Encode(list));
    };
    for (int i = 1; i <= factories.Count(); ++i)
        if (int type = factories[i].TypeId(); type != GroupedCommand::ClassId && type != CommandSurrender::ClassId)
            add(*factories[i].Create());
    CommandRaycast rays;
    rays.RaycastInputList.resize(2);
    rays.RaycastInputList[0].RayAngles.resize(3);
    add(rays);
    CommandAIControl control;
    control.ControlType = 1;
    control.Command = std::make_unique<CommandEnvEntity>();
    add(control);
    CommandMsg message;
    message.Type = 1;
    message.Value = 3;
    message.Msg = "hello";
    add(message);
    GroupedCommand group;
    group.Factories = &factories;
    for (int i = 0; i < 3; ++i) group.Commands.push_back(std::make_shared<CommandAttack>());
    add(group);

    Run(3200, 32, [&](uint64_t seed) {
        std::mt19937_64 random(seed);
        Moment& moment = moments[seed % moments.size()];
        moment.Target->CopyFrom(moment.Battle->Frame());
        for (int tick = 0; tick < 6; ++tick) {
            for (int i = 0; i < 8; ++i) {
                PlayerTickInput& player = moment.Inputs.Players[size_t(i)];
                player = {TickInputFlags::Repeatable, sim::Input().ToByteArray(), {}};
                if (tick >= 4) continue;
                if (random() % 3 == 0) Damage(random, player.Input, 0);
                if (random() % 8) {
                    player.Flags = player.Flags | TickInputFlags::Command;
                    player.Data = sound[random() % sound.size()];
                    Damage(random, player.Data, random() % 8 ? 4 : 0);
                } else {
                    player.Data = RuntimePlayer::ToByteArray(moment.Battle->JoinDataOf(i));
                    player.Data.resize(20);
                    Damage(random, player.Data, 0);
                }
            }
            moment.Tick();
        }
        return true;
    });
}

// Damaged player lists. The battle continues for a while with those that are accepted.
TEST_F(HarmfulPeers, DamagedPlayerLists) {
    std::vector<Moment> moments = Moments(4, "Matching", 1);
    Run(900, 9, [&](uint64_t seed) {
        static constexpr std::string_view Values[] = {"-1",
                                                      "0",
                                                      "1",
                                                      "3",
                                                      "7",
                                                      "2147483647",
                                                      "-2147483648",
                                                      "99999999999",
                                                      "",
                                                      "a",
                                                      "1,2",
                                                      "1,1",
                                                      "1,2,3,4",
                                                      "(1, 2, 3)",
                                                      "GOAP",
                                                      "1e9",
                                                      "(1,2,3)",
                                                      "Training",
                                                      "(1e30, 0, 0)",
                                                      "(1023, 0, -1023)",
                                                      "None",
                                                      "1001",
                                                      "5,9",
                                                      "1002",
                                                      "1009",
                                                      "(9000, 0, 9000.5)"};
        std::mt19937_64 random(seed);
        Moment& moment = moments[seed % moments.size()];
        moment.Target->CopyFrom(moment.Battle->Frame());
        for (int tick = 1; tick <= 12; ++tick) {
            std::string text = moment.Battle->PlayerList();
            for (uint64_t n = random() % 3 + 1; n > 0 && !text.empty(); --n) {
                size_t at = random() % text.size(), from = text.find_first_of("*|", at);
                if (random() % 12 == 0) text[at] = char(random());
                if (from != text.npos)
                    text.replace(from + 1, std::min(text.find_first_of("*|", from + 1), text.size()) - from - 1,
                                 Values[random() % std::size(Values)]);
                if (random() % 30 == 0) text += "|" + text;
                if (random() % 30 == 0) text.resize(random() % text.size());
            }
            if (text.size() > 7900) text.resize(7900);
            CommandSyncPlayers list;
            list.TimeStamp = tick + 1;
            list.Data = text;
            CommandMatchEnd end;
            CommandBase* command = tick < 10 ? static_cast<CommandBase*>(&list) : &end;
            PlayerTickInput& main = moment.Inputs.Players[0];
            main.Flags = main.Flags | TickInputFlags::Command;
            main.Data = moment.Battle->Context().Commands().Encode({&command, 1});
            moment.Tick();
        }
        for (int i = 0; i < 100; ++i) moment.Tick();
        return true;
    });
}

// A peer that claims to be another user only gets their character if no connected peer plays it.
TEST(Joining, PeersCannotTakeOverConnectedPlayers) {
    struct Case {
        const char* What;
        int32_t Actor; // actor number of the peer that claims to be the first player's user; 1 for all others
        bool IsGone;   // whether the first player has disconnected
        int Owner;
    };
    for (const Case& c : {Case{"another peer", 2, false, 0}, Case{"another peer, later", 2, true, 1},
                          Case{"the same peer with another number", 1, false, 1}}) {
        SCOPED_TRACE(c.What);
        tools::BattleOptions options;
        options.Players = 6;
        options.Humans = 2;
        tools::LocalBattle battle(options);
        while (battle.Status() != "Gaming") battle.Tick();
        bool isSent = false;
        battle.Steer = [&](TickInputs& inputs) {
            if (c.IsGone) inputs.Players[0] = {};
            if (std::exchange(isSent, true)) return;
            inputs.Players[1].Data = RuntimePlayer::ToByteArray(battle.JoinDataOf(0));
            auto actor = std::as_bytes(std::span(&c.Actor, 1));
            inputs.Players[1].Data.insert(inputs.Players[1].Data.end(), actor.begin(), actor.end());
        };
        battle.Tick();
        for (auto [entity, link] : battle.Frame().All<InputLink>())
            if (link->UserId == battle.JoinDataOf(0).UserId) {
                EXPECT_EQ(link->Player.Index(), c.Owner);
            }
        EXPECT_EQ(battle.Frame().Global()->MainLink.Player.Index(), c.Owner);
    }
}

} // namespace
} // namespace tests
