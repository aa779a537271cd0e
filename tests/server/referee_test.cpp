#include <gtest/gtest.h>
#include <signal.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <functional>
#include <thread>

#include "common/content.h"
#include "common/content_overrides.h"
#include "lockstep/assets/asset.h"
#include "server/battles/match_rooms.h"
#include "server/battles/matchmaking.h"
#include "server/battles/team_rooms.h"
#include "sim/commands/match_end.h"
#include "sim/commands/sync_players.h"
#include "sim/model/command_setup.h"
#include "sim/model/frame.h"
#include "sim/model/runtime_config.h"
#include "sim/model/runtime_player.h"
#include "sim/setup/map_path.h"
#include "tests/content_folder.h"
#include "wire/room_players.h"

using namespace server;

namespace tests {
namespace {

std::vector<std::byte> SetupOf(const std::string& map, int32_t seed) {
    sim::RuntimeConfig config;
    config.Seed = seed;
    config.Map = lockstep::AssetRef<lockstep::SimMap>(lockstep::AssetIdOf(sim::MapAssetPath(map)));
    return sim::RuntimeConfig::ToByteArray(config);
}

// A player's local server uses the client's content, which may include files downloaded from another server.
TEST(TheReferee, ReadsDownloadedRules) {
    common::SetContentFolder(SourceContentFolder);
    const auto follows = [] {
        lockstep::JoinMessage join;
        join.Setup = {sim::Frame::MaxPlayers, 30, 30, SetupOf("Harbour", 0)};
        lockstep::SessionRelay battle({}, [](auto&&...) {});
        battle.Receive(battle.Connect("ann"), uint8_t(join.Code), lockstep::EncodeMessage(join));
        for (int64_t now = 0; battle.Tick() < 30; now += 10'000) battle.Advance(now);
        RefereeProgram program({.RefereeRetryInterval = 1}, {"Harbour"});
        Referee referee(program, battle, "Harbour", join.Setup.Game);
        while (referee.Result().Tick < battle.Tick() && !referee.HasFailed()) referee.Advance(false);
        return !referee.HasFailed();
    };
    EXPECT_TRUE(follows());
    common::SetContentOverrides(std::make_shared<common::ContentOverrides>(
        common::ContentOverrides{{"DB/Combat/Invariant/AvatarConfig.json", "/dev/null"}}));
    EXPECT_FALSE(follows());
    common::SetContentOverrides(nullptr);
}

// A battle of two idle players, without network. Its clock runs as fast as the test wants.
class Duel {
  public:
    Duel() {
        UseProgram("referee");
        All.Teams = std::make_shared<TeamRooms>(All, 0);
        All.Matches = std::make_shared<MatchRooms>(All, 0);
        All.Tickets = std::make_shared<Matchmaking>(All);
        All.Referees->Battles = 7; // others have begun before
        All.Matches->Open(Mode, {{Users[0], 0, {}}, {Users[1], 1, {}}});
        Room = All.Matches->All().front().get();
        lockstep::JoinMessage join;
        join.Setup = {sim::Frame::MaxPlayers, 30, 30, SetupOf(Mode.MapName, Room->Packet().Seed)};
        for (const int32_t user : Users) {
            Room->Join(user);
            SendSession(user, join);
        }
        Room->Begin();
        m_factories.Add(std::make_unique<lockstep::SimDebugCommand>());
        m_factories.Add(std::make_unique<lockstep::GroupedCommand>(&m_factories));
        sim::CommandFactorySetup::AddCommandFactoriesUser(m_factories);
    }
    ~Duel() { std::filesystem::remove(m_program); }

    void UseProgram(const std::string& name) { // the server starts it from now on
        std::filesystem::remove(m_program);
        const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path();
        std::filesystem::create_symlink(folder / name, m_program);
    }
    static void Signal(int signal) { // to the referee's program, and to its processes of battles
        const std::function<void(const std::filesystem::path&)> pass = [&](const std::filesystem::path& process) {
            for (const auto& thread : std::filesystem::directory_iterator(process / "task")) {
                std::ifstream children(thread.path() / "children");
                for (int child = 0; children >> child; kill(child, signal)) pass("/proc/" + std::to_string(child));
            }
        };
        pass("/proc/self");
    }

    void Fight(int ticks) {
        for (const int end = Tick() + ticks; Tick() < end; m_now += MatchRoom::TickTime) {
            for (uint8_t slot = 0; slot < 2; ++slot) {
                lockstep::InputMessage input;
                input.Acknowledged = input.Newest = Tick();
                input.First = Tick() + 1;
                input.Players.push_back({slot, {InputOf(slot)}});
                SendSession(Users[slot], input);
            }
            Room->Advance(m_now);
        }
    }
    bool Until(const std::function<bool()>& test, int seconds = 300) { // the battle's clock stands still
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(seconds);
        while (!test() && std::chrono::steady_clock::now() < end) {
            Room->Advance(m_now);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return test();
    }
    int Tick() const { return Room->Relay().Tick(); }
    int StateTick() const { return Room->Relay().State().Tick; }
    int BattlesPaid(int32_t user) { // by the daily task to play some
        const auto& tasks = All.Accounts.Find(user)->Data.Result.TaskList;
        return tasks.empty() ? 0 : tasks[0].Progress;
    }

  private:
    static ServerTables Load() {
        common::SetContentFolder(SourceContentFolder);
        return ServerTables::Load();
    }
    void SendSession(int32_t user, auto& message) {
        Room->OnSession(user, {uint8_t(message.Code), lockstep::EncodeMessage(message), {}});
    }
    // With what the session needs to begin the fight: each player's join data, the player list, the end of matching.
    lockstep::PlayerTickInput InputOf(uint8_t slot) {
        lockstep::PlayerTickInput input{lockstep::TickInputFlags::Repeatable, sim::Input().ToByteArray(), {}};
        const wire::MatchRoomPacket& room = Room->Packet();
        const auto command = [&](lockstep::CommandBase& each) {
            lockstep::CommandBase* const commands[] = {&each};
            input.Flags = input.Flags | lockstep::TickInputFlags::Command;
            input.Data = m_factories.Encode(commands);
        };
        if (Tick() == 10) {
            input.Data = sim::RuntimePlayer::ToByteArray({Users[slot], 0, Mode.TeamSize, Mode.PlayerCount});
        } else if (Tick() == 20 && slot == 0) {
            sim::CommandSyncPlayers list;
            list.TimeStamp = room.Time;
            sim::PlayerData::Encode(wire::RoomPlayers(room, Mode.TeamSize), list.Data);
            command(list);
        } else if (Tick() == 30 && slot == 0) {
            sim::CommandMatchEnd end;
            end.TimeStamp = room.Time;
            command(end);
        }
        return input;
    }

    const std::string m_program = testing::TempDir() + "referee" + std::to_string(getpid());

  public:
    Services All{{.Referee = m_program, .RefereeTimeout = 2000, .RefereeRetryInterval = 10}, Load()};
    const GameMode& Mode = *All.Tables.ModeOf("battle_royale_single");
    const std::vector<int32_t> Users{All.Accounts.ResumeSession("").Account->Data.UserId,
                                     All.Accounts.ResumeSession("").Account->Data.UserId};
    MatchRoom* Room = nullptr;

  private:
    lockstep::CommandFactories m_factories;
    int64_t m_now = ServerClock::Steady(); // microseconds
};

// Ann leaves while the referee may be away, Bob stays until the end.
TEST(TheReferee, FailuresNeitherLoseNorRepeatRewards) {
    struct Case {
        const char* Name;
        int Signal;          // to its processes
        const char* Program; // that the server finds until Ann is paid
    };
    for (const auto& [name, signal, program] : {
             Case{"killed", SIGKILL, "referee"},
             Case{"stopped", SIGSTOP, "referee"},
             Case{"missing", SIGKILL, "nothing"},
             Case{"failing", SIGKILL, "/bin/false"},
         }) {
        SCOPED_TRACE(name);
        Duel duel;
        const int32_t ann = duel.Users[0], bob = duel.Users[1];
        duel.Fight(700);
        ASSERT_TRUE(duel.Until([&] { return duel.StateTick() == 600; }));
        duel.UseProgram(program);
        duel.Signal(signal);
        duel.Fight(600);
        duel.Room->GiveUp(ann);
        EXPECT_TRUE(duel.Until([&] { return duel.BattlesPaid(ann) == 1; }));
        duel.UseProgram("referee");
        duel.Fight(30);
        EXPECT_TRUE(duel.Until([&] { return duel.StateTick() == 1200; })) << "it follows the battle again";
        duel.Room->Finish();
        duel.Room->OnClosed(bob);
        EXPECT_TRUE(duel.Until([&] { return !duel.Room->HasPendingRewards(); }));
        duel.All.Matches->Clear();
        for (const int32_t user : duel.Users) EXPECT_EQ(duel.BattlesPaid(user), 1);
    }
}

// The battle's clock stops while no player is connected. A referee that then seemed to hang would be replaced, and with
// it those of all other battles.
TEST(TheReferee, WaitsForBattlesWithoutPlayers) {
    Duel duel;
    duel.Fight(700);
    ASSERT_TRUE(duel.Until([&] { return duel.StateTick() == 600; }));
    duel.Signal(SIGSTOP); // so that another tick follows the question for the result
    duel.Room->GiveUp(duel.Users[0]);
    duel.Fight(2);
    duel.Signal(SIGCONT);
    duel.UseProgram("nothing"); // can't be replaced
    const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(2 * duel.All.Options.RefereeTimeout);
    duel.Until([&] { return std::chrono::steady_clock::now() > end; });
    duel.Fight(300);
    EXPECT_TRUE(duel.Until([&] { return duel.StateTick() == 900; }, 10));
}

// After errors in the server's own part of the battle.
TEST(TheReferee, PlayersOfBrokenBattlesArePaid) {
    Duel duel;
    duel.Fight(700);
    ASSERT_TRUE(duel.Until([&] { return duel.StateTick() == 600; }));
    duel.Room->Errors = 1000;
    duel.All.Matches->Advance();
    EXPECT_TRUE(duel.All.Matches->All().empty());
    for (const int32_t user : duel.Users) EXPECT_EQ(duel.BattlesPaid(user), 1);
}

} // namespace
} // namespace tests
