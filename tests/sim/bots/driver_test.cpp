#include "lockstep/nav/navigation.h"
#include "sim/bots/ai_agent_signal_system.h"
#include "sim/bots/ai_check.h"
#include "sim/bots/ai_core_system.h"
#include "sim/bots/ai_preload.h"
#include "sim/bots/behaviour_tree.h"
#include "sim/bots/goap.h"
#include "sim/bots/path_find_system.h"
#include "sim/model/common_container.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/harm.h"
#include "sim/model/patrol.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/npc_config.h"
#include "tests/sim/bots/bots_assets.h"

namespace sim {

namespace tests {
namespace {

struct BotDriver : BotAssetsTest {
    BotDriver()
        : BotAssetsTest({&PathFindSystem::Create, &AIPrepareSystem::Create, &AICoreSystem::Create,
                         &AIMainSystem::Create, &EntityCommandBufferSystem::Create}) {}
    PursuitInfo& Pursuit() { return Agent().AIEnvInfo.PursuitInfo; }
    // Runs the next tick in which the bot is updated, or the one before it (own is false).
    void Turn(int32_t notBefore = 100, bool own = true, bool predicted = false) {
        while (notBefore % 3 != (Bot.Index + (own ? 0 : 2)) % 3) ++notBefore;
        F.Core().Number = notBefore - 1;
        B.Run(1, predicted);
    }
};

// Each tick clears the bot's last command; every third tick also updates its planner.
TEST_F(BotDriver, UpdatesEveryThirdTick) {
    _globals_& g = *F.Global();
    auto hold = [&](int32_t banTick) {
        g.GameStartTick = 0;
        g.GameBanInteractTick = banTick;
    };
    enum Does { Nothing, Forgets, Thinks };
    struct {
        const char* Name;
        Does Expected;
        std::function<void()> Prepare;
        int32_t Tick = 400;
        bool Own = true, Predicted = false;
    } cases[] = {
        {"its turn", Thinks, [] {}},
        {"another's turn", Forgets, [] {}, 400, false},
        {"predicted", Nothing, [] {}, 400, true, true},
        {"before the start", Nothing, [] {}, 27},
        {"from the start on", Thinks, [] {}, 30},
        {"a person's", Nothing, [&] { Agent().AIType = AvatarAIType::Unmanaged; }},
        {"in training", Nothing, [&] { Agent().AIType = AvatarAIType::Training; }},
        {"managed", Thinks, [&] { Agent().AIType = AvatarAIType::Managed; }},
        {"dead", Forgets, [&] { F.Get<CombatFsm>(Bot).State = CombatState::Death; }},
        {"waiting", Thinks, [&] { g.GameBanInteractTick = 0; }},
        {"waiting for a versus match", Forgets,
         [&] {
             g.GameBanInteractTick = 0;
             BirthConfig::GameModel1 = GameModel::Versus;
         }},
        {"held still", Forgets, [&] { hold(390); }},
        {"held still for long", Thinks, [&] { hold(1); }},
        {"after the end", Forgets, [&] { g.GameEndTick = 1; }},
    };
    const GameModel model = BirthConfig::GameModel1;
    BirthConfig::BanWaitTime1 = 300;
    for (const auto& c : cases) {
        Agent().AIType = AvatarAIType::GOAP;
        F.Get<CombatFsm>(Bot).State = CombatState::Idle;
        g.GameBanInteractTick = g.GameStartTick = 1;
        g.GameEndTick = 0;
        BirthConfig::GameModel1 = model;
        c.Prepare();
        AIAgent::SendAICommandReload(F, Bot);
        Pursuit().MoveFrame = 5;
        Turn(c.Tick, c.Own, c.Predicted);
        EXPECT_EQ(Agent().AICommand.Type == AICommandType::None, c.Expected != Nothing) << c.Name;
        EXPECT_EQ(Pursuit().MoveFrame, c.Expected == Thinks ? 2 : 5) << c.Name;
    }
    BirthConfig::GameModel1 = model;
}

TEST_F(BotDriver, CountsDownAndStopsIgnoring) {
    Pursuit().MoveFrame = 2;
    Pursuit().Durability = 10;
    IgnoreInfo& ignore = Agent().AIEnvInfo.IgnoreInfo;
    ignore.Entity = Enemy;
    ignore.Valid = 500;
    Turn(400);
    EXPECT_EQ(Pursuit().MoveFrame, -1);
    Turn(403);
    EXPECT_EQ(Pursuit().MoveFrame, -1);
    EXPECT_EQ(Pursuit().Durability, 10);
    EXPECT_EQ(ignore.Entity, Enemy);
    Turn(500);
    EXPECT_EQ(ignore.Entity, EntityHandle());
}

TEST_F(BotDriver, RemembersItsAttacker) {
    AICoreSystem::OnEntityDamaged(F, Bot, {}, {});
    EXPECT_EQ(Pursuit().Attker, EntityHandle());
    AICoreSystem::OnEntityDamaged(F, Bot, Enemy, {});
    EXPECT_EQ(Pursuit().Attker, Enemy);
    AICoreSystem::SetPursuitTarget(F, Bot, {});
    EXPECT_EQ(Pursuit().Target, Enemy);

    EntityHandle npc = F.Create();
    F.Add<Damageable>(npc);
    F.Add<AIAgent>(npc);
    F.Add<CommonContainer>(npc);
    F.Add<FactorExcludeCollision>(npc);
    F.Add<Npc>(npc)->IsElite = true;
    AICoreSystem::OnEntityDamaged(F, npc, Enemy, {}); // no health left
    EXPECT_EQ(F.Get<CommonContainer>(npc).Killer, Enemy);
    EXPECT_TRUE(F.Get<FactorExcludeCollision>(npc).Enabled);
    EXPECT_EQ(F.Get<KdaRecord>(Enemy).CurrData.EliteNpcKillCount, 1);
    EXPECT_EQ(AICoreSystem::GetPursuitAttacker(F, npc), EntityHandle());
}

TEST_F(BotDriver, UnknownBlackboardEntriesAreReported) {
    std::string board = Load(R"("Class": "AIBlackboard", "Entries": [{"Key": "Known", "Type": "Integer"}])").Path;
    AssetId start = Load(R"("Class": "AIBlackboardInitializer", "AIBlackboard": ")" + board + "\"").Id;
    std::string place = Load(R"("Class": "GetEntityPosition", "Value": {"Blackboard": "Unknown"})").Path;
    const std::pair<std::string, bool> actions[] = {
        {R"("Class": "SetBlackboardInt", "Key": "Known", "Value": 1)", true},
        {R"("Class": "SetBlackboardInt", "Key": "Unknown", "Value": 1)", false},
        {R"("Class": "SetBlackboardInt", "Key": "Known", "Value": {"Blackboard": "Unknown"})", false},
        {R"("Class": "MoveToPosition", "Position": {"Function": ")" + place + "\"}", false}};
    for (const auto& [fields, fits] : actions) {
        std::string action = Load(fields).Path;
        std::string plan = Load(R"("Class": "GOAPDefaultAction", "OnUpdateLinks": [")" + action + "\"]").Path;
        AIData data{{Load(R"("Class": "GOAPRoot", "ActionRefs": [")" + plan + "\"]").Id}, {start}};
        std::string error;
        try {
            AICoreSystem::CheckBlackboardKeys(B.Context.Assets(), data);
        } catch (const common::DataError& e) {
            error = e.what();
        }
        EXPECT_EQ(error.empty(), fits) << fields;
        EXPECT_EQ(error.ends_with(": " + board + " has no entry Unknown"), !fits) << error;
    }
}

TEST_F(BotDriver, SeveralRootsShareOneBlackboard) {
    AssetRegistry& assets = B.Context.Assets();
    auto start = [&](const std::string& entries, const std::string& values) {
        std::string board = Load(R"("Class": "AIBlackboard", "Entries": [)" + entries + "]").Path;
        return Load(R"("Class": "AIBlackboardInitializer", "AIBlackboard": ")" + board + R"(", "InitialValues": [)" +
                    values + "]")
            .Id;
    };
    const std::string a = R"({"Key": "A", "Type": "Integer"})", b = R"({"Key": "B", "Type": "Boolean"})",
                      a1 = R"({"Key": "A", "Value": {"AsInteger": 1}})",
                      a2 = R"({"Key": "A", "Value": {"AsInteger": 2}})",
                      b1 = R"({"Key": "B", "Value": {"AsBoolean": true, "AsInteger": 7}})";
    AIData data{{Load(R"("Class": "GOAPRoot")").Id, {}, Load(R"("Class": "GOAPRoot")").Id},
                {start(a, a1 + ", " + a2), {}, start(b + ", " + a, a1 + ", " + b1)}};
    AICoreSystem::MergeBlackboards(assets, data);

    EntityHandle e = B.Character(2, 3);
    // There are no roots for this mode, so the first group is used.
    const GameModel model = std::exchange(*BirthConfig::GameModel1, GameModel::Versus);
    AICoreSystem::EnableAIManage(F, e, data);
    BirthConfig::GameModel1 = model;
    const AIBlackboardComponent& board = F.Get<AIBlackboardComponent>(e);
    EXPECT_EQ(F.Resolve(board.Entries).Count(), 2);
    EXPECT_EQ(board.GetInteger(F, "A"), 2); // the second initializer's 1 repeats an earlier value, and isn't set again
    EXPECT_TRUE(board.GetBoolean(F, "B"));
    const GOAPAgent& planner = F.Get<GOAPAgent>(e);
    EXPECT_EQ(planner.Roots[1].Id, data.Roots[2]);
    EXPECT_EQ(planner.ContextGuid,
              int32_t(uint32_t(HashValue(data.Roots[0])) * 31 + uint32_t(HashValue(data.Roots[2]))));
    EXPECT_TRUE(F.Has<PathfinderComponent>(e) && F.Has<Patrol>(e));
    EXPECT_EQ(F.Get<AIAgent>(e).CalcAttackPosNodeData.EnemyPos, FixedVector3::MaxValue());
    AICoreSystem::DisableAIManage(F, e);
    EXPECT_FALSE(F.Has<PathfinderComponent>(e) || F.Has<GOAPAgent>(e) || F.Has<AIBlackboardComponent>(e));

    EntityHandle none = B.Character(3, 4);
    AICoreSystem::EnableAIManage(F, none, AIData());
    EXPECT_FALSE(F.Has<GOAPAgent>(none));
    EXPECT_THROW(AICoreSystem::EnableAIManage(F, none, AIData{{{}, data.Roots[0]}, data.Bbis}), common::Error);

    // Data sent with the session doesn't change the shared blackboard.
    AIData own{data.Roots, {start(a, a1), {}, start(b, b1)}};
    AICoreSystem::EnableAIManage(F, none, own);
    EXPECT_TRUE(F.Get<AIBlackboardComponent>(none).GetBoolean(F, "B"));
    EXPECT_EQ(F.Get<AIBlackboardComponent>(none).GetInteger(F, "A"), 1);
    EXPECT_FALSE(assets.Find<AIBlackboard>(F.Get<AIBlackboardComponent>(none).Board)->HasEntry("B"));
}

struct TestDecorator : BTDecorator {
    std::string_view ClassName() const override { return "TestDecorator"; }
    void Read(const common::JsonValue&) override {}
};

TEST_F(BotDriver, EntriesTriggerTheirDecorators) {
    struct Tree : BTParams {
        using BTParams::BTParams;
        bool React(const BTDecorator&, int32_t abortType, AIContext&) override {
            Heard += std::to_string(abortType);
            return abortType == 2;
        }
        std::string Heard;
    };
    const BTDecorator* all[3];
    for (int32_t type = 1; type <= 3; ++type) {
        auto decorator = std::make_unique<TestDecorator>();
        decorator->AbortType = type;
        all[type - 1] = decorator.get();
        B.Context.Assets().Add(std::move(decorator), "Test/Decorator" + std::to_string(type));
        Notes().RegisterReactiveDecorator(F, "Count", *all[type - 1]);
    }
    auto heard = [&] {
        Tree tree(F);
        Notes().GetBlackboardEntry(F, "Count")->TriggerDecorators(tree);
        return tree.Heard;
    };
    EXPECT_EQ(heard(), "12"); // the second decorator aborts, so the third isn't notified
    Notes().UnregisterReactiveDecorator(F, "Count", *all[1]);
    EXPECT_EQ(heard(), "13");
}

TEST_F(BotDriver, PrototypesCanPresetPlannerAndBlackboard) {
    Battle battle({&AIAgentSignalSystem::Create});
    sim::Frame& f = battle.Frame;
    auto add = [&](std::unique_ptr<SimAsset> asset, const char* path) {
        battle.Context.Assets().Add(std::move(asset), path);
        return AssetIdOf(path);
    };
    auto board = std::make_unique<AIBlackboard>();
    board->Entries = {{AIBlackboardValueType::Integer, "A"}};
    board->InitializerRef.Id = AssetIdOf("Test/Start");
    auto start = std::make_unique<AIBlackboardInitializer>();
    start->AIBlackboard.Id = AssetIdOf("Test/Board");
    start->InitialValues.resize(1);
    start->InitialValues[0].Key = "A";
    start->InitialValues[0].Value.AsInteger = 3;
    add(std::move(start), "Test/Start");

    EntityHandle e = f.Create();
    AIBlackboardComponent notes;
    notes.Board.Id = add(std::move(board), "Test/Board");
    f.Set(e, notes);
    EXPECT_EQ(AIAgentSignalSystem::GetBlackboardComponent(f, e, Context)->GetInteger(f, "A"), 3);
    GOAPAgent planner;
    planner.Roots[0].Id = add(std::make_unique<GOAPRoot>(), "Test/Root");
    f.Set(e, planner);
    EXPECT_EQ(f.Get<GOAPAgent>(e).CurrentActionIndex, -1);
    f.Destroy(e);
}

TEST_F(BotDriver, KeepsValuesOfTheTypeLastSet) {
    AIBlackboardComponent& notes = Notes();
    EXPECT_EQ(notes.GetVector3(F, "Place"), FixedVector3());
    notes.Set(F, "Count", 5);
    EXPECT_EQ(notes.GetFP(F, "Count"), FixedNum()); // reading as another type changes nothing
    EXPECT_EQ(notes.GetInteger(F, "Count"), 5);
    notes.Set(F, "Count", FixedNum(3));
    EXPECT_EQ(notes.GetInteger(F, "Count"), 0);
    EXPECT_EQ(notes.GetFP(F, "Count"), FixedNum(3));
    const int64_t errors = common::SimLog::ErrorCount();
    EXPECT_EQ(notes.Set(F, "Unknown", 1), nullptr);
    EXPECT_EQ(common::SimLog::ErrorCount(), errors + 1);
}

TEST_F(BotDriver, FollowsThePathThatIsFound) {
    auto move = [&](EntityHandle e) { F.Raise(&SignalHandlers::MoveAgent, e, FixedVector2{1, 0}); };
    bool reset = false;
    Agent().EnableMove = false;
    move(Bot);
    EXPECT_EQ(Agent().AIInput.MDirection, FixedVector2());
    Agent().EnableMove = true;
    move(Bot);
    EXPECT_EQ(Agent().AIInput.MDirection.X.Raw, 21845); // a third of the difference each time
    move(Bot);
    EXPECT_NEAR(double(Agent().AIInput.MDirection.X.Raw), 65536 * 5 / 9.0, 2);
    F.Raise(&SignalHandlers::WaypointReached, Bot, FixedVector3(), 0, reset);
    EXPECT_EQ(Agent().AIInput.MDirection, FixedVector2());

    F.Add<Npc>(Bot)->Id = 4;
    const FixedQuaternion ahead = F.Get<Pose3D>(Bot).Rotation;
    Pursuit().LockAtkDir = 4;
    move(Bot);
    EXPECT_EQ(F.Get<Movable>(Bot).Move, (FixedVector2{1, 0}));
    EXPECT_EQ(F.Get<Pose3D>(Bot).Rotation, ahead);
    Pursuit().LockAtkDir = 0;
    move(Bot);
    EXPECT_NE(F.Get<Pose3D>(Bot).Rotation, ahead);

    F.Get<GOAPAgent>(Bot).CurrentPlanSize = 1;
    F.Raise(&SignalHandlers::SearchFailed, Bot, reset);
    EXPECT_TRUE(reset);
    EXPECT_EQ(F.Get<GOAPAgent>(Bot).CurrentPlanSize, 0); // its goal has ended
}

// Only people's characters follow path requests of their client.
TEST_F(BotDriver, OnlyHumansCanRequestPaths) {
    PathFindSystem::InitPathFindComponent(F, Enemy, 2);
    auto targetAfter = [&](FixedVector3 position) {
        B.Send<CommandSearchPath>(1).Position = position;
        B.Run();
        return PathFindSystem::GetMoveTarget(F, Enemy);
    };
    EXPECT_EQ(targetAfter({5, 0, 5}), (FixedVector3{5, 0, 5}));
    F.Get<AIAgent>(Enemy).AIType = AvatarAIType::Managed;
    EXPECT_EQ(targetAfter({6, 0, 5}), (FixedVector3{5, 0, 5}));
    F.Get<AIAgent>(Enemy).AIType = AvatarAIType::Unmanaged;
    F.Get<CombatFsm>(Enemy).State = CombatState::Death;
    EXPECT_EQ(targetAfter({6, 0, 5}), (FixedVector3{5, 0, 5}));
}

TEST_F(BotDriver, RunsAnEventOnce) {
    F.Add<CommonContainer>(Enemy);
    Agent().AIEventInfo.Event = AIEvent::RemoveEntity;
    Agent().AIEventInfo.Target = Enemy;
    B.Run(1, true);
    EXPECT_FALSE(F.Get<CommonContainer>(Enemy).IsRemove);
    B.Run();
    EXPECT_TRUE(F.Get<CommonContainer>(Enemy).IsRemove);
    EXPECT_EQ(Agent().AIEventInfo.Event, AIEvent::None);
}

TEST_F(BotDriver, SendsThePlayersCommands) {
    const PlayerSlot player(0);
    auto sent = [&] { return Agent().AICommand.GetAICommand(player); };
    EXPECT_EQ(sent(), nullptr);
    AIAgent::SendAICommandSwitch(F, Bot, 2);
    const auto* command = CommandCast<CommandSwitch>(sent());
    ASSERT_TRUE(command);
    EXPECT_EQ(command->Index, 2);
    EXPECT_EQ(sent(), command);
    EXPECT_EQ(Agent().AICommand.ToString(), "AICommand Switch Weapon->2");
    EXPECT_EQ(Agent().AICommand.GetAICommand(PlayerSlot(22)), nullptr);
    EXPECT_EQ(Agent().AICommand.GetAICommand(PlayerSlot()), nullptr);
    const AICommand rolledBack = Agent().AICommand;
    AIAgent::SendAICommandSwitch(F, Bot, 1);
    EXPECT_EQ(CommandCast<CommandSwitch>(sent())->Index, 1);
    Agent().AICommand = rolledBack;
    EXPECT_EQ(CommandCast<CommandSwitch>(sent())->Index, 2);

    AIAgent::SendAICommandSwitch(F, Bot, 0);
    EXPECT_EQ(sent(), nullptr);
    AIAgent::SendAICommandPickProp(F, Bot, 0, 5);
    EXPECT_EQ(sent(), nullptr);
    AIAgent::SendAICommandAttack(F, Bot, {});
    EXPECT_EQ(sent(), nullptr);
    AIAgent::SendAICommandGameEvent(F, Bot, GameEventType::CancelPeculiarState);
    EXPECT_EQ(CommandCast<CommandGameEvent>(sent())->KeyName, "OutPeculiarState");
    AIAgent::SendAICommandGameEvent(F, Bot, GameEventType(2));
    for (int i = 0; i < 2; ++i) EXPECT_THROW(sent(), common::ArgumentOutOfRangeError) << i; // in every call
    F.Remove<InputLink>(Bot);
    EXPECT_FALSE(AIAgent::SendAICommandAttack(F, Bot, {1, 0}));
}

TEST_F(BotDriver, AssetsArePreloaded) {
    const std::string inner = Load(R"("Class": "ConvertToInt", "Value": 3)").Path,
                      outer = Load(R"("Class": "CompareInt", "ValueA": {"Function": ")" + inner + "\"}").Path,
                      action = Load(R"("Class": "TestAction")").Path,
                      goal = Load(R"("Class": "GOAPDefaultGoal", "Validation": {"Function": ")" + outer +
                                  R"("}, "OnActivateLinks": [")" + action + "\"]")
                                 .Path;
    AvatarConfig avatars;
    NpcConfig npcs;
    avatars.Avatars.resize(2);
    npcs.NpcDatas.resize(1);
    avatars.Avatars[1].GOAPRootGUID = {Load(R"("Class": "GOAPRoot", "GoalRefs": [")" + goal + "\"]").Id, {}};
    npcs.NpcDatas[0].GOAPRootGUID = avatars.Avatars[1].GOAPRootGUID;

    using namespace AICoreSystem;
    int32_t count = 0;
    AssetObjectCache.clear();
    PreloadAIAssetsSync(B.Context.Assets(), avatars, npcs, count);
    EXPECT_EQ(count, 8); // the root, both functions and the action, twice
    EXPECT_EQ(AssetObjectCache.size(), 5u);

    AssetObjectCache.clear();
    EXPECT_EQ(CacheGOAPAsset(F, *F.Assets().Find<GOAPRoot>(AssetLink{npcs.NpcDatas[0].GOAPRootGUID[0]})), 5);
    EXPECT_TRUE(AssetObjectCache.empty());
    PreloadAIAssetsCoroutine steps(B.Context.Assets(), avatars, npcs);
    EXPECT_TRUE(steps.MoveNext());
    EXPECT_TRUE(AssetObjectCache.empty());
    EXPECT_TRUE(steps.MoveNext() && steps.MoveNext());
    EXPECT_FALSE(steps.MoveNext());
    EXPECT_EQ(AssetObjectCache.size(), 5u);
    AssetObjectCache.clear();
}

} // namespace
} // namespace tests
} // namespace sim
