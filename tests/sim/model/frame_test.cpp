#include <gtest/gtest.h>

#include "common/log.h"
#include "sim/actors/player_data.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/events.h"
#include "sim/model/falling.h"
#include "sim/model/frame_events.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/birth_config.h"
#include "tests/sim/match/match_fixture.h"

// The game's frame: match phases, globals, join data, and the order of the systems.
namespace sim::tests {
namespace {

TEST(Frame, PhaseFollowsFromTheStartTicks) {
    Battle b{&NoSystem};
    _globals_& g = *b.Frame.Global();
    struct {
        int32_t Init, MatchEnd, Ban, Start, End;
        GameStatus Expected;
    } cases[] = {
        {0, 0, 0, 0, 0, GameStatus::UnInit},
        {0, 1, 1, 1, 1, GameStatus::UnInit},
        {5, 0, 0, 0, 0, GameStatus::Matching},
        {5, 6, 0, 0, 9, GameStatus::Waiting},
        {5, 6, 7, 0, 9, GameStatus::BanInteracting},
        {5, 6, 7, 8, 0, GameStatus::Gaming},
        {5, 6, 7, 8, 9, GameStatus::End},
    };
    for (const auto& c : cases) {
        g.GameInitTick = c.Init;
        g.MatchEndTick = c.MatchEnd;
        g.GameBanInteractTick = c.Ban;
        g.GameStartTick = c.Start;
        g.GameEndTick = c.End;
        EXPECT_EQ(b.Frame.GameStatus(), c.Expected);
    }
}

TEST(Frame, CopiesAndSnapshotsIncludeGlobals) {
    Battle b{&NoSystem};
    sim::Frame& frame = b.Frame;
    _globals_& g = *frame.Global();
    FrameExtensions::InitProp(frame);
    FrameExtensions::AddPropNode(frame, {1, 2}, PropInst{0, 0, 3001, 0, 5});
    frame.Allocate(g.FallDict);
    FallC fall{7, frame.AllocateList<FallData>()};
    frame.Resolve(fall.Falls).Add(FallData{7, {}, {1, 2, 3}, {4, 5, 6}});
    frame.Resolve(g.FallDict).Add(7, fall);
    frame.SetPlayerInput(21, {InputType::Prop, {1, 0}, {0, 1}});
    const int32_t node = frame.PropNodeId();
    const uint64_t checksum = frame.CalculateChecksum();
    EXPECT_EQ(g.HashCode, checksum);

    sim::Frame copy(b.Context), restored(b.Context);
    copy.CopyFrom(frame);
    restored.Deserialize(frame.Serialize());
    for (sim::Frame* other : {&copy, &restored}) {
        EXPECT_EQ(frame.FirstDifference(*other), "");
        EXPECT_EQ(other->Resolve(other->Resolve(other->Global()->FallDict)[7].Falls)[0].Position,
                  (FixedVector3{4, 5, 6}));
        EXPECT_EQ(other->GetPlayerInput(21)->Type, InputType::Prop);
        EXPECT_EQ(other->PropNodeId(), node + 1); // the id counters are copied, too
        EXPECT_EQ(other->RNGNext(0, 1000000), SessionRandom(frame.Core().Rng).Next(0, 1000000));
    }
    EXPECT_EQ(frame.PropNodeId(), node + 1);
    for (int player : {-1, 22}) EXPECT_THROW(frame.GetPlayerInput(player), common::ArgumentOutOfRangeError);
}

TEST(Frame, SnapshotsWithoutEntityRandomAreRejected) {
    Battle b{&NoSystem};
    sim::Frame other(b.Context);
    const EntityHandle entity = b.Frame.Create();
    EXPECT_NO_THROW(other.Deserialize(b.Frame.Serialize()));
    b.Frame.Remove<QRandom>(entity);
    EXPECT_THROW(other.Deserialize(b.Frame.Serialize()), common::DataError);
}

TEST(Frame, RandomNumbersRespectTheirBounds) {
    Battle b{&NoSystem};
    SessionRandom before = *b.Frame.RNG();
    EXPECT_EQ(b.Frame.RNGNext(5, 5), 5);
    EXPECT_EQ(b.Frame.RNG()->State, before.State);
    for (int i = 0; i < 100; ++i) {
        int32_t drawn = b.Frame.RNGNext(9, 3);
        EXPECT_TRUE(drawn >= 3 && drawn < 9);
    }
}

TEST(Frame, OnlyTheFirstMainUserCanBindAgain) {
    Battle b{&NoSystem};
    b.Frame.SetMainLinkData(3, 70);
    b.Frame.SetMainLinkData(4, 71);
    EXPECT_EQ(b.Frame.Global()->MainLink.Player, PlayerSlot(3));
    b.Frame.SetMainLinkData(5, 70); // the same user with another player number
    EXPECT_EQ(b.Frame.Global()->MainLink.Player, PlayerSlot(5));

    BirthConfig::GameModel1 = GameModel::Battle;
    b.Frame.SetChallengeState(2);
    EXPECT_EQ(b.Frame.ChallengeState(), 0);
    BirthConfig::GameModel1 = GameModel::Challenge;
    EXPECT_EQ(b.Frame.ChallengeState(), 0);
    b.Frame.SetChallengeState(2);
    EXPECT_EQ(b.Frame.ChallengeState(), 2);
}

TEST(Frame, RejectsInvalidJoinData) {
    common::SimLog::Init({}, {}, {}, {});
    Battle b{&NoSystem};
    auto join = [&](int32_t user, size_t length, TickInputFlags flags = TickInputFlags::None) {
        RuntimePlayer player;
        player.UserId = user;
        PlayerTickInput input{flags, {}, RuntimePlayer::ToByteArray(player)};
        input.Data.resize(length, std::byte(9)); // includes the sender's actor number
        TickInputs inputs;
        inputs.Tick = b.Frame.Number() + 1;
        inputs.Players.assign(2, {});
        inputs.Players[1] = input;
        b.Frame.Simulate(inputs, false);
        auto data = b.Frame.GetPlayerData(1);
        return data ? data->UserId : -1;
    };
    EXPECT_EQ(join(7, 19), -1); // too short: the actor number would overlap the player's own fields
    EXPECT_EQ(join(7, 20), 7);
    EXPECT_EQ(b.Frame.PlayerToActorId(1), 0x09090909);
    EXPECT_EQ(join(8, 3), 7);
    EXPECT_EQ(join(8, 20, TickInputFlags::Command), 7);
    EXPECT_EQ(join(8, 24), 8);
    common::SimLog::Reset();
}

TEST(Frame, EachPhaseBeginsOnce) {
    Match m(GameModel::Reward);
    const KdaRecord& first = m.Frame.Get<KdaRecord>(m.Character(0, 1));
    const KdaRecord& second = m.Frame.Get<KdaRecord>(m.Character(1, 2));
    const EntityHandle circle = m.Circle();
    const uint32_t live = m.Frame.Heap().Live();
    m.Frame.GameInit(); // is called in every tick
    EXPECT_EQ(m.Frame.Heap().Live(), live);
    EXPECT_EQ(m.Circle(), circle);
    m.Context.Events().TakeAll();

    using Phase = void (*)(sim::Frame&);
    for (Phase begin :
         std::initializer_list<Phase>{[](sim::Frame& f) { f.GameMatchEnd(); }, [](sim::Frame& f) { f.BanInteract(); },
                                      [](sim::Frame& f) { f.GameStart(); }, [](sim::Frame& f) { f.GameEnd(); }}) {
        begin(m.Frame);
        begin(m.Frame);
    }
    std::string told;
    for (const SimEventBase* e = m.Context.Events().TakeAll(); e; e = e->Next) {
        if (e->Id < EventMatchEnd::ID || e->Id > EventOnUpdateResult::ID) continue;
        told += std::string(FrameEvents::GetEventType(e->Id).Name.substr(5)) + " ";
        if (e->Id == EventOnUpdateResult::ID && static_cast<const EventOnUpdateResult*>(e)->IsEnd) told += "(end) ";
    }
    EXPECT_EQ(told, "MatchEnd BanInteract GameStart OnUpdateResult OnUpdateResult (end) GameEnd ");
    EXPECT_EQ(std::pair(first.ResultData.Rank, second.ResultData.PersonalRank), std::pair(1, 2));
}

// Systems that read results of others from the same tick depend on this order.
TEST(Systems, RunInAFixedOrder) {
    const char* expected[] = {
        "CullingSystem3D",
        "BulletRaycastQuerySystem",
        "AIControlSystem",
        "EnvQuerySystem",
        "PhysicsQuerySystem",
        "PhysicsSystem3D",
        "NavigationSystem",
        "EntityTemplateSystem",
        "PlayerConnectionSystem",
        "EnvInfoSystem",
        "SquadFlagSystem",
        "MainSystem",
        "StateDevRemoveSystem",
        "NpcSpawnSystem",
        "InteractionMainSystem",
        "InteractionSystem",
        "BulletThreadSystem",
        "BulletMainSystem",
        "MissileThreadSystem",
        "MissileMainSystem",
        "TurretThreadSystem",
        "TurretMainSystem",
        "TacThreadSystem",
        "TacMainSystem",
        "AbilityThreadSystem",
        "AbilityMainSystem",
        "BuffThreadSystem",
        "BuffMainSystem",
        "FilterSystem",
        "StateDevSystem",
        "PoisonCircleSystem",
        "KdaRecordSystem",
        "CreateAvatarSystem",
        "AvatarThreadSystem",
        "AvatarMainSystem",
        "NpcThreadUpdateSystem",
        "NpcMainUpdateSystem",
        "DamageableSystem",
        "InputSystem",
        "WeaponSystem",
        "CombatFsmSystem",
        "MovementThreadSystem",
        "MovementMainSystem",
        "TransferSystem",
        "KnapsackSystem",
        "PickSystemMutiThread",
        "PickSystemMainThread",
        "PathFindSystem",
        "AIPrepareSystem",
        "AICoreSystem",
        "AIMainSystem",
        "UnitTestSystem",
        "FallingSystem",
        "ParamSystem",
        "RewardSystem",
        "VersusSystem",
        "StateDevMainSystem",
        "EntityCommandBufferSystem",
        "RemoveSystem",
    };
    auto systems = SystemSetup::CreateSystems();
    ASSERT_EQ(systems.size(), std::size(expected));
    for (size_t i = 0; i < systems.size(); ++i) {
        EXPECT_EQ(systems[i]->Name, expected[i]);
        EXPECT_TRUE(systems[i]->StartEnabled);
    }
}

} // namespace
} // namespace sim::tests
