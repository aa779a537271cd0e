#include "sim/actors/forbidden_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/interactions.h"
#include "sim/model/casting.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/filter.h"
#include "sim/model/poison_circle.h"
#include "tests/sim/graphs/graphs_frame.h"
#include "tests/sim/nodes/nodes_battle.h"

// Graph nodes for bans, modifiers, graphs, timers and parameters.
using namespace sim;
using namespace sim::tests;
using Texts = std::vector<std::string>;

namespace {

TEST(BanNodes, BansAreCounted) {
    NodeBattle b;
    auto bans = [&] {
        const Forbidden& f = b.Get<Forbidden>(b.Me);
        return Join(f.Move, f.Aim, f.Pick);
    };
    b.Node(R"("Class": "SdAddForbiddenAction", "Type": "Aim")");
    b.Node(R"("Class": "SdAddForbiddenAction", "Type": "Aim")");
    b.Node(R"("Class": "SdAddForbiddenAction", "Type": "Aim", "Target": "test.Other")");
    b.Node(R"("Class": "SdRemoveForbiddenAction", "Type": "Aim")");
    EXPECT_EQ(bans(), "0 1 0");
    b.Node(R"("Class": "SdAddGatherForbiddenAction", "Aim": true, "Pick": true)");
    EXPECT_EQ(bans(), "0 2 1");
    b.Node(R"("Class": "SdRemoveGatherForbiddenAction", "Aim": true, "Pick": true, "Move": true)");
    EXPECT_EQ(bans(), "0 1 0");
    b.Node(R"("Class": "SdResetForbiddenAction")");
    EXPECT_EQ(bans(), "0 0 0");

    auto isBanned = [&] { return ForbiddenSystem::CheckForbiddenBuff(b.Frame, b.Me, 5); };
    b.Node(R"("Class": "SdAddForbiddenBuff", "BuffId": 5)");
    b.Node(R"("Class": "SdAddForbiddenBuff", "BuffId": 5)");
    b.Node(R"("Class": "SdRemoveForbiddenBuff", "BuffId": 5)");
    EXPECT_TRUE(isBanned());
    b.Node(R"("Class": "SdResetForbiddenBuff", "BuffId": 5)");
    EXPECT_FALSE(isBanned());
}

TEST(BanNodes, GraphsAndTimers) {
    GraphFrame f({R"(
            "event": {"Class": "SdGameEvent", "KeyName": "go", "Next": "all"},
            "all": {"Class": "SdSequence", "Children": ["add", "open", "open later"]},
            "add": {"Class": "SdAddGraph", "Id": 9, "GraphID": 2, "Duration": 3},
            "open": {"Class": "SdOpenOnceTimerAction", "KeyName": "Timer"},
            "open later": {"Class": "SdOpenOnceTimerAction", "KeyName": "Timer", "Time": 9, "InputTime": 5},
            "timer": {"Class": "OnSdOnceTimerEvent", "KeyName": "Timer", "Next": "ring"},
            "ring": {"Class": "TestStep", "Text": "ring"},
            "stop": {"Class": "SdGameEvent", "KeyName": "stop", "Next": "close"},
            "close": {"Class": "SdCloseOnceTimerAction", "KeyName": "Timer", "Next": "remove"},
            "remove": {"Class": "SdRemoveGraph", "Id": 2})",
                  R"("added": {"Class": "SdAddStateDevEvent", "Next": "start"},
            "start": {"Class": "TestStep", "Text": "start"},
            "removed": {"Class": "SdRemoveStateDevEvent", "Next": "end"}, "end": {"Class": "TestStep", "Text": "end"})"});
    EntityHandle entity = f.Entity();
    f.To(100);
    f.Add(entity, 1);
    SdGameEvent::ExecuteEvent(f.Frame, entity, "go", false);
    EXPECT_EQ(f.Seen(), Texts{"start"});
    f.To(101);
    EXPECT_EQ(f.Seen(), Texts{"ring"});
    SdGameEvent::ExecuteEvent(f.Frame, entity, "stop", false);
    EXPECT_EQ(f.Seen(), Texts{"end"});
    f.To(110);
    EXPECT_EQ(f.Seen(), Texts{});
}

TEST(ParamNodes, SetSingleValues) {
    auto weapon = [](NodeBattle& b) {
        const WeaponContainer& w = b.Get<WeaponContainer>(b.Me);
        return Join(w.ExtraLevel, w.WeaponNodeIsHide);
    };
    auto tactical = [](NodeBattle& b) {
        const AvatarTacticalProp& prop = b.Get<AvatarTacticalProp>(b.Me);
        return Join(prop.InCoolDown, prop.LastUseTick);
    };
    auto five = [](NodeBattle& b) {
        ParamContainer& p = b.Get<ParamContainer>(b.Me);
        p.ShapeState = p.PlayerPenetrateBullet = p.WallPenetrateBullet = 5;
    };
    auto countdown = [](NodeBattle& b) {
        ParamContainer& p = b.Get<ParamContainer>(b.Me);
        p.TimeTotal = 300;
        p.TimeEnd = 350;
    };
    auto time = [](NodeBattle& b) {
        const ParamContainer& p = b.Get<ParamContainer>(b.Me);
        return Join(p.TimeTotal, p.TimeEnd, p.TimeGrow);
    };
    auto exclude = [](NodeBattle& b) { b.Frame.Add<FactorExcludeCollision>(b.Other); };
    auto excluded = [](NodeBattle& b) {
        const auto& e = b.Get<FactorExcludeCollision>(b.Other);
        return Join(e.Enabled, e.Flag);
    };
    auto obstacle = [](NodeBattle& b) { return Join(b.Get<Obstacle>(b.Me).Val, b.Get<Obstacle>(b.Other).Val); };
    auto movable = [](NodeBattle& b) {
        const Movable& m = b.Get<Movable>(b.Me);
        return Join(m.CanInRunning, m.CanInRunning2, m.IsOnlyMoveFace);
    };
    auto picks = [](NodeBattle& b) { b.Get<CombatFsm>(b.Me).State = CombatState::Pick; };
    auto steal = [](NodeBattle& b) { return Join(b.Get<PropNodePicker>(b.Me).IsOpenSteal); };
    CheckSeen({
        {R"("Class": "SdChangeWeaponExtraLevel", "Level": 1, "InputLevel": 2)", "2 0", weapon},
        {R"("Class": "SdChangeWeaponNodeType")", "0 1", weapon},
        {R"("Class": "SdSignTacticalCoolDown")", "1 100", tactical},
        {R"("Class": "SdChangeAcState", "Val": 3)", "3"},
        {R"("Class": "SdChangeShapeState", "Val": -20, "IsAdd": true)", "-9", nullptr, five},
        {R"("Class": "SdChangePlayerPenetrateBullet", "Val": 2, "IsAdd": true)", "7", nullptr, five},
        {R"("Class": "SdChangeWallPenetrateBullet", "Val": -2)", "0", nullptr, five},
        {R"("Class": "SdSetTime", "TotalVal": 30, "isTimeGrow": true)", "30 130 1", time},
        {R"("Class": "SdAddTime", "Val": 100)", "50 300 400 0", time, countdown},
        {R"("Class": "SdAddTime", "Val": 100)", "0"},
        {R"("Class": "SdChangeParams", "InputVal": 10)", "10"},
        {R"("Class": "SdChangeParams", "InputVal": -10)", "-10"},
        {R"("Class": "SdChangeParams", "InputVal": 10, "InputRatio": 500)", "15"},
        {R"("Class": "SdChangeParams", "InputVal": 10, "InputFixedValue": -11, "InputCorrectedValue": 0.5)", "0"},
        {R"("Class": "SdChangeFactorExcludeCollision", "Enabled": true, "Target": "test.Other")", "other 1 1", excluded,
         exclude},
        {R"("Class": "SdChangeFactorExcludeCollision", "Enabled": true, "Flag": 7, "Target": "test.Other")",
         "other 1 7", excluded, exclude},
        {R"("Class": "SdChangeFactorExcludeCollision", "Flag": 7, "Target": "test.Other")", "other 0 0", excluded,
         exclude},
        {R"("Class": "SdChangeAvatarExcludeCollision", "Enabled": true)", "me"},
        {R"("Class": "SdChangeObstacle", "Val": 4, "Target": "test.Other")", "0 4", obstacle},
        {R"("Class": "SdChangeCanRunning")", "1 0 0", movable},
        {R"("Class": "SdChangeCanRunning2")", "0 1 0", movable},
        {R"("Class": "SdChangeOnlyMoveFace", "isOnly": true)", "0 0 1", movable},
        {R"("Class": "SdChangeSteal")", "1", steal},
        {R"("Class": "SdChangeSteal")", "0", steal, picks},
        {R"("Class": "SdRectCollision")", ""},
        {R"("Class": "SdThreadSafeTestAction")", ""},
    });
}

TEST(ParamNodes, OtherSystemsUseTheValues) {
    NodeBattle b;
    b.Node(R"("Class": "SdAddFilter", "id": 9, "InputId": 1, "Type": "Harm")");
    const FilterContainer& filters = b.Get<FilterContainer>(b.Me);
    EXPECT_EQ(b.Frame.Resolve(filters.HarmFilterDict)[1], 1);
    b.Node(R"("Class": "SdRemoveFilter", "id": 1, "Type": "Harm")");
    EXPECT_EQ(b.Frame.Resolve(filters.HarmFilterDict).Count(), 0);

    b.Node(R"("Class": "SdChangeBattleTick", "Tick": 40)");
    EXPECT_EQ(Join(b.Get<CombatFsm>(b.Me).InBattle, b.Get<CombatFsm>(b.Me).BattleTick), "1 40");
    b.Node(R"("Class": "SdChangeInvisible", "Time": 40)");
    EXPECT_EQ(b.Get<AvatarInvisible>(b.Me).InvisibleDuration, 140);
    b.Node(R"("Class": "SdChangeManifest", "IsOpen": true)");
    EXPECT_TRUE(b.Get<AvatarInvisible>(b.Me).IsManifest);

    EntityHandle circle = b.Frame.Create();
    b.Frame.Add<PoisonCircle>(circle);
    b.Frame.Global()->PoisonCircleEntity = circle;
    b.Node(R"("Class": "SdSetPoisonCircleCD", "CD": 60)");
    EXPECT_EQ(b.Get<PoisonCircle>(circle).StartShrinkTime, 160);

    b.Frame.Allocate(b.Frame.Global()->CastingDict);
    EXPECT_EQ(b.ResultOf(R"("Class": "SdStartCasting", "poison": [1, 0, 2], "radius": 3, "duration": 90,
        "includeEnemy": false)"),
              "1");
    const Casting& casting = b.Frame.Resolve(b.Frame.Global()->CastingDict)[1];
    EXPECT_EQ(Join(casting.Creator, casting.CreateTick, casting.Duration, casting.Pos, casting.Radius),
              "me 100 90 (1, 0, 2) 3");
    EXPECT_EQ(Join(casting.IncludeSelf, casting.IncludeTeam, casting.IncludeEnemy, casting.IncludeFall), "1 1 0 0");
}

TEST(ParamNodes, TemporaryWeapon) {
    NodeBattle b;
    WeaponContainer& weapons = b.Get<WeaponContainer>(b.Me);
    weapons.Default.WeaponId = 1011;
    b.Node(R"("Class": "SdInExclusiveWeapon", "WeaponId": 1021, "BulletVal": 7)");
    const WeaponInst& weapon = WeaponUtils::Weapon(b.Frame, b.Me);
    EXPECT_EQ(Join(weapon.WeaponId, weapon.BulletNum), "1021 7");
    b.Node(R"("Class": "SdOutExclusiveWeapon")");
    EXPECT_EQ(WeaponUtils::Weapon(b.Frame, b.Me).WeaponId, 1011);
}

} // namespace
