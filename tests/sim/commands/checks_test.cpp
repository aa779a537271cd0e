#include <gtest/gtest.h>

#include "sim/actors/npc_spawn_system.h"
#include "sim/actors/player_data.h"
#include "sim/combat/filter_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/poison_circle_system.h"
#include "sim/model/kda.h"
#include "sim/model/log_utils.h"
#include "sim/model/systems.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/birth_config.h"
#include "tests/sim/battle_fixture.h"

// When the simulation accepts a player's command, and what the commands do that it executes itself.
namespace sim {
namespace tests {
namespace {

// Runs code within a tick, when its commands can be read.
struct Probe : MainThreadSystem {
    Probe() : MainThreadSystem("Probe") {}
    void Update(Frame& frame) override {
        if (Do) Do(frame);
    }
    static std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<Probe>(); }
    static inline std::function<void(Frame&)> Do;
};

struct CommandChecks : testing::Test {
    Battle B{{&StateDevRemoveSystem::Create, &StateDevSystem::Create, &CreateAvatarSystem::Create, &Probe::Create,
              &UnitTestSystem::Create, &FilterSystem::Create, &KdaRecordSystem::Create, &StateDevMainSystem::Create}};
    EntityHandle Me = B.Character(0, 1);
    CombatFsm& Fsm = B.Frame.Get<CombatFsm>(Me);

    ~CommandChecks() override {
        Probe::Do = nullptr;
        ResetCachedCommands();
    }
    void Tick(std::function<void(Frame&)> what) {
        Probe::Do = std::move(what);
        B.Run();
        Probe::Do = nullptr;
    }
    void SetPhase(GameStatus status) {
        _globals_& g = *B.Frame.Global();
        g.MatchEndTick = status > GameStatus::Matching;
        g.GameBanInteractTick = status > GameStatus::Waiting;
        g.GameStartTick = status > GameStatus::BanInteracting;
        g.GameEndTick = status > GameStatus::Gaming;
    }
    template <class Command>
    bool Takes() {
        B.Send<Command>(0);
        bool taken = false;
        Tick([&](Frame& frame) { taken = Command::Check(frame, Me) != nullptr; });
        return taken;
    }
    // When the command is accepted: during Matching, BanInteracting, Gaming and End, then while gaming by a downed (f)
    // and a dead (d) character.
    template <class Command>
    std::string Gates() {
        std::string gates;
        for (auto [phase, name] : {std::pair(GameStatus::Matching, 'M'),
                                   {GameStatus::BanInteracting, 'B'},
                                   {GameStatus::Gaming, 'G'},
                                   {GameStatus::End, 'E'}}) {
            SetPhase(phase);
            gates += Takes<Command>() ? name : '-';
        }
        SetPhase(GameStatus::Gaming);
        for (auto [state, name] : {std::pair(CombatState::Fall, 'f'), {CombatState::Death, 'd'}}) {
            Fsm.State = state;
            gates += Takes<Command>() ? name : '-';
        }
        Fsm.State = CombatState::Idle;
        return gates;
    }
};

TEST_F(CommandChecks, PhaseAndState) {
    EXPECT_EQ(Gates<CommandAttack>(), "M-GEf-");
    EXPECT_EQ(Gates<CommandReplenishBlood>(), "M-GE--");
    EXPECT_EQ(Gates<CommandSwitch>(), "M-GEfd");
    EXPECT_EQ(Gates<CommandDiscardProp>(), "--G-f-");
    EXPECT_EQ(Gates<CommandSearchPath>(), "MBGEf-");
    EXPECT_EQ(Gates<CommandEnvEntity>(), "M-G-fd");
    EXPECT_EQ(Gates<CommandEnvProp>(), "--G-fd");
    EXPECT_EQ(Gates<CommandRaycast>(), "------"); // costs time on every peer: only for training
    B.Frame.Get<InputLink>(Me).BotType = BotType::Training;
    EXPECT_EQ(Gates<CommandRaycast>(), "--G-fd");
}

TEST_F(CommandChecks, OneCommandIsCached) {
    CommandAttack::SetEntity(Me);
    CommandSwitch::SetEntity(Me);
    auto keep = [&](Frame& frame) {
        CommandAttack::CheckCache(frame, Me);
        CommandSwitch::CheckCache(frame, Me);
    };
    B.Send<CommandAttack>(0).Direction = {1, 0};
    Tick(keep);
    const CommandAttack* kept = CommandAttack::HasCache(B.Frame, 3);
    ASSERT_NE(kept, nullptr);
    EXPECT_EQ(kept->Direction, (FixedVector2{1, 0}));
    B.Run(3);
    EXPECT_NE(CommandAttack::HasCache(B.Frame, 3), nullptr);
    B.Run();
    EXPECT_EQ(CommandAttack::HasCache(B.Frame, 3), nullptr);

    B.Send<CommandAttack>(0);
    Tick(keep);
    const EntityHandle other = B.Character(1, 2);
    B.Send<CommandAttack>(1);
    Tick([&](Frame& frame) { EXPECT_TRUE(CommandAttack::Check(frame, other)); });
    EXPECT_TRUE(CommandAttack::HasCache(B.Frame, 9)) << "the attack was another character's";
    B.Send<CommandSwitch>(0);
    Tick(keep);
    EXPECT_EQ(CommandAttack::HasCache(B.Frame, 9), nullptr); // the later weapon switch discards it
    EXPECT_NE(CommandSwitch::HasCache(B.Frame, 9), nullptr);
    EXPECT_TRUE(Takes<CommandSwitch>());
    EXPECT_EQ(CommandSwitch::HasCache(B.Frame, 9), nullptr);
}

TEST_F(CommandChecks, CuesCoolDownByType) {
    auto cue = [&](int32_t type) {
        B.Send<CommandCue>(0).Type = type;
        Tick([&](Frame& frame) { CommandCue::Check(frame, Me); });
    };
    const SquadFlag& squad = B.Frame.Get<SquadFlag>(Me);
    EXPECT_FALSE(CommandCue::CheckShowCue(B.Frame, Me, 0));
    cue(0);
    const int32_t first = B.Frame.Number();
    EXPECT_TRUE(CommandCue::CheckShowCue(B.Frame, Me, 0));
    B.Run(88);
    cue(0);
    EXPECT_EQ(squad.HelpNumber, first);
    EXPECT_EQ(CommandCue::GetTick(B.Frame, Me, 0), 89);
    cue(0);
    EXPECT_EQ(squad.HelpNumber, first + 90);
    cue(1);
    EXPECT_EQ(squad.WarnNumber, first + 91);
    cue(3); // 3 isn't a valid type
}

// All players see and hear messages, so a modified client must not send one in every tick.
TEST_F(CommandChecks, MessagesAreRateLimited) {
    const SquadFlag& squad = B.Frame.Get<SquadFlag>(Me);
    std::set<int32_t> heard;
    for (int i = 0; i < 40; ++i) {
        B.Send<CommandMsg>(0).Value = 3;
        Tick([&](Frame& frame) { CommandMsg::Check(frame, Me); });
        heard.insert(squad.MsgNumber);
    }
    EXPECT_EQ(heard.size(), 3u);
}

TEST_F(CommandChecks, SurrenderAndRebirth) {
    PoisonCircleSystem::InitPoisonCircle(B.Frame); // surrendering kills by poison
    B.Frame.Get<Avatar>(Me).ForbiddenSurrenderTick = B.Frame.Number() + 2;
    auto surrender = [&] {
        B.Send<CommandSurrender>(0);
        Tick([&](Frame& frame) { CommandSurrender::Check(frame, Me); });
        return bool(B.Frame.Get<InputLink>(Me).IsLeave);
    };
    EXPECT_FALSE(surrender());
    EXPECT_TRUE(surrender());
    EXPECT_EQ(B.Frame.Get<Damageable>(Me).Health, 0);

    bool reborn = false;
    auto rebirth = [&](RebirthType type) {
        BirthConfig::RebirthType1 = type;
        B.Send<CommandRebirth>(0);
        Tick([&](Frame& frame) { reborn = CommandRebirth::Check(frame, Me); });
        return reborn;
    };
    EXPECT_FALSE(rebirth(RebirthType::Fixed)); // the character is alive
    Fsm.State = CombatState::Death;
    EXPECT_FALSE(rebirth(RebirthType::None)); // the scene has no rebirth
    EXPECT_TRUE(rebirth(RebirthType::Fixed));
    EXPECT_EQ(Fsm.State, CombatState::Idle);
    EXPECT_EQ(B.Frame.Get<Damageable>(Me).Health, B.Frame.Get<Damageable>(Me).MaxHealth);
    EXPECT_FALSE(B.Frame.Get<InputLink>(Me).IsLeave);
}

TEST_F(CommandChecks, TheNewestValidPlayerListIsUsed) {
    SetPhase(GameStatus::Matching);
    B.Frame.Global()->TimeStamp = 3;
    B.Frame.Get<Avatar>(Me).UserId = 7;
    B.Character(1, 2);
    auto send = [&](int player, int64_t stamp, int32_t flag, int32_t avatarId) {
        PlayerData data;
        data.UserId = 7;
        data.AvatarId = avatarId;
        data.Flag = flag;
        auto& command = B.Send<CommandSyncPlayers>(player);
        command.TimeStamp = stamp;
        PlayerData::Encode(data, command.Data);
    };
    auto flagOfMe = [&] {
        Tick([](Frame& frame) { CommandSyncPlayers::Check(frame); });
        return B.Frame.Get<SquadFlag>(Me).Flag;
    };
    send(0, 3, 4, 1);
    EXPECT_EQ(flagOfMe(), 1); // outdated data
    send(0, 8, 4, 999);
    EXPECT_EQ(flagOfMe(), 1); // no such avatar
    EXPECT_EQ(B.Frame.Global()->TimeStamp, 3);
    send(0, 5, 5, 1);
    send(1, 7, 6, 1);
    EXPECT_EQ(flagOfMe(), 6);
    EXPECT_EQ(B.Frame.Global()->TimeStamp, 7);
}

TEST_F(CommandChecks, TestCommandsNeedTheSetting) {
    const FilterContainer& container = B.Frame.Get<FilterContainer>(Me);
    // An unknown command, damage filters 1 and 2, an unknown type of filter, the removal of filter 1, an incomplete
    // command.
    auto filters = [&] {
        B.Send<CommandTest>(0).Data = "9|4,1,0,1|4,1,0,2||4,7,0,1|4,1,5,1|4,1,0";
        B.Run();
        std::vector<int32_t> ids;
        for (auto [id, count] : B.Frame.Resolve(container.HarmFilterDict)) ids.push_back(id);
        return ids;
    };
    auto* settings = const_cast<SimulationSettings*>(B.Frame.Settings());
    settings->EnableTestCommands = false;
    EXPECT_EQ(filters(), std::vector<int32_t>());
    settings->EnableTestCommands = true;
    Fsm.State = CombatState::Death;
    EXPECT_EQ(filters(), std::vector<int32_t>());
    Fsm.State = CombatState::Idle;
    EXPECT_EQ(filters(), std::vector<int32_t>{2});
}

TEST_F(CommandChecks, TestCommandsGivePropsNpcsAndSums) {
    const_cast<SimulationSettings*>(B.Frame.Settings())->EnableTestCommands = true;
    PoisonCircleSystem::InitPoisonCircle(B.Frame); // NPCs need both
    NpcSpawnSystem::InitNpcFrameData(B.Frame);
    auto& command = B.Send<CommandTest>(0);
    command.Data = "0,3,3001,1|0,1,3001|8|8,2|8,1,4,2";
    const int health = int(AvatarPropertyType::Health);
    command.Data1 = common::Format("1,0|0,{0}|0,{0},200.5,1,1,2,1,1,1", health);
    std::string sums;
    LogUtils::Init({}, {},
                   [&](std::span<const common::FormatArg> values) {
                       for (const auto& value : values) sums += common::FormatList("{0} ", std::span(&value, 1));
                   },
                   {});
    B.Run();
    LogUtils::Init({}, {}, {}, {});
    EXPECT_EQ(B.Frame.Get<Knapsack>(Me).BulletBagVal, 3);
    std::string npcs;
    for (auto [entity, npc] : B.Frame.All<Npc>())
        npcs += common::Format("{0}:{1} ", npc->Id, B.Frame.Get<Obstacle>(entity).Val);
    EXPECT_EQ(npcs, "8:10000 4:10000 4:2 ");
    // Filter 1 with a count of 2 adds 2 * 100 per mille.
    EXPECT_EQ(sums, common::Format("TestAvatarFilterParams {0} 200.5 0 200 0 240.59999 240 ", health));
}

} // namespace
} // namespace tests
} // namespace sim
