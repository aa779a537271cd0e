#include <gtest/gtest.h>

#include "common/log.h"
#include "sim/actors/knapsack_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/buff_main_system.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/ability.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/buff.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/events.h"
#include "sim/model/filter.h"
#include "sim/model/grassland.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/npc.h"
#include "sim/model/param_container.h"
#include "sim/model/personalize.h"
#include "sim/model/prop.h"
#include "sim/model/squad_flag.h"
#include "sim/model/turret.h"
#include "sim/model/versus.h"
#include "sim/model/weapon.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/setup/content_match.h"

// Behaviour of the content's state graphs during a match.
namespace sim::tests {
namespace {

// A running match with one hero of each kind, each in a team of its own. Heroes do nothing unless a test makes them.
struct Fight : ContentMatch {
    explicit Fight(const std::string& map, size_t maxPlayers = 100) : ContentMatch(map) {
        std::vector<PlayerData> players;
        for (int32_t id : AvatarConfig::AvatarIds()) {
            if (players.size() == maxPlayers) break;
            PlayerData player;
            player.UserId = player.Flag = int32_t(players.size()) + 1;
            player.AvatarId = id;
            players.push_back(player);
        }
        Begin(players); // Hedda, Corvin, Tansy, Ilmari, Marit, Osvald, Nerea, Soren, Pilar
        Run(10);
    }
    void OnEvent(SimEventBase& event) override {
        IsFinished |= event.Id == EventOnChallengeFinish::ID;
        Countdowns += event.Id == EventChallengeCountDown::ID;
        if (event.Id != EventEffectEvent::ID) return;
        const auto& effect = static_cast<EventEffectEvent&>(event);
        if (effect.EffectInst.EffectId == 5016) Crowns += effect.EventType == EffectEventType::Add ? 1 : -1;
        Signs += effect.EffectInst.EffectId == 6001;
    }
    void Put(int hero, FixedNum x, FixedNum z) { Of<Pose3D>(hero).Position = {x, 0, z}; }
    int32_t Health(int hero) { return Of<Damageable>(hero).Health + Of<Damageable>(hero).ReplyHealth; }
    void Cast(int hero, FixedVector2 direction) {
        AbilityContainer& ability = Of<AbilityContainer>(hero);
        ability.HasCommand = true;
        ability.CommandDirection = direction;
    }
    void Kill(int killer, int victim) {
        CombatUtils::ReceiveDamage(
            F, Heroes[size_t(victim)],
            CombatUtils::CreateHarm(F, Heroes[size_t(killer)], 9999, HarmSource::Weapon, false, WeaponHarmType::Rifle));
        Run(3);
    }
    int Fruits(int hero) {
        int count = 0;
        for (auto [id, number] : F.Resolve(Of<Knapsack>(hero).Fruits)) count += number;
        return count;
    }

    bool IsFinished = false; // the challenge is finished
    int Countdowns = 0;      // started by the challenge
    int Crowns = 0;          // bounty marks currently shown
    int Signs = 0;           // kill effects shown, for victims of players who chose one
};

TEST(ContentPlay, AbilitiesHitAndRecharge) {
    int64_t errors = common::SimLog::ErrorCount();
    Fight f("Yard");
    f.Put(0, -4, -8);
    f.Put(1, 0, -8);
    f.Put(2, 12, 4);
    f.Put(3, 20, 4);

    int32_t health = f.Health(1);
    f.Cast(0, {1, 0});
    f.Run(30);
    EXPECT_LT(f.Health(1), health) << "Barge harms enemies in its way";
    EXPECT_GT(f.Of<Pose3D>(1).Position.X, 1) << "Barge pushes enemies away";

    FixedNum speed = f.Of<Movable>(1).MaxMoveSpeed;
    f.Cast(1, {});
    f.Run(10);
    EXPECT_TRUE(f.Of<AvatarInvisible>(1).IsInvisible);
    EXPECT_GT(f.Of<Movable>(1).MaxMoveSpeed, speed);

    f.Of<Damageable>(2).Health = 400;
    f.Cast(2, {});
    f.Run(15);
    EXPECT_GT(f.Of<Damageable>(2).Health, 500);

    health = f.Health(2);
    f.Cast(3, {-1, 0});
    f.Run(60);
    EXPECT_LT(f.Health(2), health) << "the rocket homes in on its target";

    f.Run(540);
    EXPECT_FALSE(f.Of<AvatarInvisible>(1).IsInvisible);
    EXPECT_EQ(f.Of<Movable>(1).MaxMoveSpeed, speed);
    for (int hero = 0; hero < 4; ++hero) EXPECT_TRUE(f.Of<AbilityContainer>(hero).CanSpell) << hero;
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

TEST(ContentPlay, TrapsRopesAndTurretsAffectEnemies) {
    int64_t errors = common::SimLog::ErrorCount();
    Fight f("Yard");
    auto cast = [&](int hero, FixedNum distance, int ticks) { // casts at hero 0 (Hedda), with no other hero nearby
        for (int each = 1; each < 9; ++each) f.Put(each, 20, 2 * each);
        f.Put(hero, -4, -8);
        f.Put(0, distance - 4, -8);
        f.Cast(hero, {1, 0});
        f.Run(ticks);
    };
    FixedNum speed = f.Of<Movable>(0).MaxMoveSpeed;
    int32_t health = f.Health(0);
    cast(4, 4, 30);
    EXPECT_LT(f.Of<Movable>(0).MaxMoveSpeed, speed / 2) << "the trap slows the target down";
    EXPECT_LT(f.Health(0), health);
    f.Run(60);
    EXPECT_EQ(f.Of<Movable>(0).MaxMoveSpeed, speed);

    cast(5, 20, 15);
    EXPECT_EQ(f.F.Resolve(f.Of<FilterContainer>(5).HarmFilterDict).Count(), 1) << "the shield adds a harm modifier";

    cast(6, 7, 30);
    EXPECT_LT(f.Of<Pose3D>(0).Position.X, 0) << "the rope pulls the target";
    EXPECT_GT(f.Of<Pose3D>(0).Position.X, f.Of<Pose3D>(6).Position.X)
        << "the rope doesn't pull the target past the caster";

    cast(7, 20, 20);
    EXPECT_GT(f.Of<Pose3D>(7).Position.X, 0);
    EXPECT_TRUE(f.Of<AvatarInvisible>(7).IsInvisible) << "hidden by the smoke";
    f.Run(150); // until the smoke is gone

    health = f.Health(0);
    cast(8, 7, 90);
    EXPECT_LT(f.Health(0), health - 100) << "the turret shoots automatically";
    EXPECT_EQ(f.F.CountOf<Turret>(), 1);
    f.Run(300);
    EXPECT_EQ(f.F.CountOf<Turret>(), 0);
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

TEST(ContentPlay, PotLidsStopEnemyBullets) {
    Fight f("Yard");
    for (int each = 0; each < 9; ++each) f.Put(each, 20, 2 * each);
    f.Put(0, -4, -8);
    f.Put(5, 1, -8);
    const auto shoot = [&f] { // returns the harm of half a second
        const int32_t health = f.Health(5);
        for (int i = 0; i < 15; ++i) {
            f.Of<InputLink>(0).TargetAttackTick = 2;
            f.Of<InputLink>(0).TargetAttackDirection = {1, 0};
            f.Run(1);
        }
        return health - f.Health(5);
    };
    f.Cast(5, {});
    f.Run(10);
    EXPECT_EQ(shoot(), 0);
    f.Run(45);
    EXPECT_GT(shoot(), 0);
}

// Tapping an ability aims at monsters, too.
TEST(ContentPlay, AbilitiesHarmMonsters) {
    for (const int hero : {3, 4, 6}) {
        Fight f("Yard");
        for (int each = 0; each < 9; ++each) f.Put(each, 20, 2 * each);
        f.Put(hero, -4, -8);
        FixedVector3 place(0, 0, -8);
        const EntityHandle crab = NpcConfig::CreateNpc(f.F, 1, 4, 900, -1, &place, {}, -1, 0);
        const int32_t health = f.F.Get<Damageable>(crab).Health;
        f.Cast(hero, {1, 0});
        f.Run(30);
        EXPECT_LT(f.F.Get<Damageable>(crab).Health, health) << hero;
    }
}

TEST(ContentPlay, HeroesRunUntilVigorIsSpent) {
    Fight f("Harbour");
    const int32_t breath = f.Of<Avatar>(0).Vigor;
    auto run = [&](bool hasBreath) {
        f.Put(0, 0, 96);
        for (int i = 0; i < 20; ++i) {
            if (!hasBreath) f.Of<Avatar>(0).Vigor = 0;
            f.Of<InputLink>(0).TargetMoveTick = 2;
            f.Of<InputLink>(0).TargetMoveDirection = {1, 0};
            f.Run(1);
        }
        return f.Of<Pose3D>(0).Position.X;
    };
    run(true);
    const FixedNum running = run(true);
    EXPECT_LT(f.Of<Avatar>(0).Vigor, breath);
    run(false);
    EXPECT_GT(running, run(false) * 11 / 10);
    EXPECT_EQ(f.Of<ParamContainer>(0).AcState, 1) << "exhausted animation";
    f.Of<Avatar>(0).Vigor = breath;
    f.Run(20);
    EXPECT_EQ(f.Of<ParamContainer>(0).AcState, 0);
}

TEST(ContentPlay, ThrownPropsHaveTheirEffects) {
    Fight f("Yard");
    const struct {
        int32_t Prop;
        bool Hurts, Hides, Slows;
    } cases[] = {{21001, true, false, false}, {22001, false, true, false}, {23001, true, false, true}};
    for (const auto& c : cases) {
        f.Put(0, -10, -5);
        f.Put(1, -4, -5);
        f.Put(2, 20, 20);
        f.Put(3, -20, 20);
        KnapsackUtils::AddTac(f.F, f.Heroes[0], c.Prop, 0, false);
        f.Of<Knapsack>(0).TacVal = 3;
        f.Of<AvatarTacticalProp>(0).Direction = {FixedNum(6) / f.Of<Knapsack>(0).ThrowDistance, 0};
        int32_t health = f.Health(1);
        FixedNum speed = f.Of<Movable>(1).MaxMoveSpeed;
        KnapsackSystem::UseTacticalProp(f.F, f.Heroes[0]);
        f.Run(75);
        EXPECT_EQ(f.Health(1) < health, c.Hurts) << c.Prop;
        EXPECT_EQ(bool(f.Of<AvatarInvisible>(1).IsInvisible), c.Hides) << c.Prop;
        EXPECT_EQ(f.Of<Movable>(1).MaxMoveSpeed < speed, c.Slows) << c.Prop;
        f.Run(300);
    }
}

TEST(ContentPlay, GingerCanBeUsedWhileRunning) {
    Fight f("Yard");
    KnapsackUtils::AddTac(f.F, f.Heroes[0], 24001, 0, false);
    f.Of<Knapsack>(0).TacVal = 1;
    const FixedNum speed = f.Of<Movable>(0).MaxMoveSpeed;
    EXPECT_EQ(KnapsackSystem::UseTacticalProp(f.F, f.Heroes[0]), 0) << "other actions stay possible";
    f.Run(3);
    EXPECT_EQ(f.Of<Knapsack>(0).TacVal, 0);
    EXPECT_GT(f.Of<Movable>(0).MaxMoveSpeed, speed);
    f.Run(200);
    EXPECT_EQ(f.Of<Movable>(0).MaxMoveSpeed, speed);
}

TEST(ContentPlay, BuffsRemoveTheirEffects) {
    int64_t errors = common::SimLog::ErrorCount();
    Fight f("Yard");
    int32_t health = f.Health(1);
    FixedNum speed = f.Of<Movable>(1).MaxMoveSpeed;
    for (const BuffData& buff : f.Assets->Find<BuffConfig>("DB/Combat/Invariant/BuffConfig")->Buffs)
        EXPECT_NE(BuffMainSystem::AddBuff(f.F, f.Heroes[0], f.Heroes[1], buff.Id, -1), 0) << buff.Name;
    f.Run(60);
    EXPECT_EQ(f.Health(1), health) << "armour absorbs the burn harm";
    EXPECT_LT(f.Of<Damageable>(1).Armor, f.Of<Damageable>(1).MaxArmor);
    f.Run(1500);
    EXPECT_EQ(f.Of<Damageable>(1).MaxArmor, 0);
    EXPECT_EQ(f.F.Resolve(f.Of<BuffContainer>(1).BuffDict).Count(), 0);
    EXPECT_EQ(f.Of<Movable>(1).MaxMoveSpeed, speed);
    EXPECT_EQ(f.F.Resolve(f.Of<FilterContainer>(1).HarmFilterDict).Count(), 0);
    EXPECT_EQ(common::SimLog::ErrorCount(), errors);
}

TEST(ContentPlay, DestroyedBalesLeaveTemporaryGrassland) {
    Fight f("Harbour");
    f.Put(0, 10, 30);
    f.Put(1, 11, 35);
    f.Put(2, 60, 60);
    f.Put(3, -60, 60);
    f.Run(15);
    EXPECT_FALSE(f.Of<AvatarInvisible>(1).IsInvisible);
    EntityHandle bale;
    for (auto [entity, grass] : f.F.All<TempGrassland>())
        if (f.F.Get<Pose3D>(entity).Position.X == 10) bale = entity;
    ASSERT_TRUE(bale);
    CombatUtils::ReceiveDamage(
        f.F, bale, CombatUtils::CreateHarm(f.F, f.Heroes[0], 100, HarmSource::Weapon, false, WeaponHarmType::Rifle));
    f.Run(30);
    EXPECT_FALSE(f.F.Exists(bale));
    EXPECT_TRUE(f.Of<AvatarInvisible>(1).IsInvisible);
    CombatUtils::ReceiveDamage(
        f.F, f.Heroes[1],
        CombatUtils::CreateHarm(f.F, f.Heroes[0], 1, HarmSource::Weapon, false, WeaponHarmType::Rifle));
    f.Run(3);
    EXPECT_FALSE(f.Of<AvatarInvisible>(1).IsInvisible) << "a hit reveals the character for a moment";
    f.Run(40);
    EXPECT_TRUE(f.Of<AvatarInvisible>(1).IsInvisible);
    f.Run(920);
    EXPECT_FALSE(f.Of<AvatarInvisible>(1).IsInvisible);
}

TEST(ContentPlay, TheAnvilGivesArmourUntilItIsSpent) {
    Fight f("Harbour");
    f.Put(1, 39, 16);
    f.Run(70);
    const Damageable& body = f.Of<Damageable>(1);
    const int32_t armor = body.Armor, health = f.Health(1);
    ASSERT_GT(armor, 100);
    auto hit = [&](int32_t harm) {
        CombatUtils::ReceiveDamage(
            f.F, f.Heroes[1],
            CombatUtils::CreateHarm(f.F, f.Heroes[0], harm, HarmSource::Weapon, false, WeaponHarmType::Rifle));
        f.Run(3);
    };
    hit(armor - 50);
    EXPECT_EQ(body.Armor, 50);
    EXPECT_EQ(f.Health(1), health);
    hit(80);
    EXPECT_EQ(body.Armor, 0);
    EXPECT_EQ(f.Health(1), health - 30);
    EXPECT_EQ(f.F.Resolve(f.Of<BuffContainer>(1).BuffDict).Count(), 0);
}

// The target stands still, so real fights take longer.
TEST(ContentPlay, EveryWeaponKillsInReasonableTime) {
    Fight f("Yard");
    f.Put(2, 20, 20);
    f.Put(3, -20, 20);
    for (int32_t id : WeaponConfig::AllWeaponIds()) {
        const WeaponData& weapon = WeaponConfig::GetData(id);
        if (weapon.OptType == WeaponOptType::Single) continue; // fired by a command, not by held input
        for (int slot : {1, 2}) WeaponUtils::RemoveWeapon(f.F, f.Heroes[0], slot, false);
        // Makes the melee weapon the default weapon.
        if (weapon.AttackType != AttackType::Bullet) f.Of<WeaponContainer>(0).Default = {};
        KnapsackUtils::AddProp(f.F, f.Heroes[0], id, -1, 0, false);
        f.Of<Knapsack>(0).BulletBagVal = 100;
        f.Of<InputLink>(0).TargetAttackTick = 600;
        f.Of<InputLink>(0).TargetAttackDirection = {1, 0};
        Damageable& target = f.Of<Damageable>(1);
        target.Health = target.MaxHealth = 100'000;
        target.ReplyHealth = 0; // damage would reduce it first
        int ticks = 0;
        for (; ticks < 600 && target.Health > 99'000; ++ticks) {
            f.Put(0, -6, -8);
            f.Put(1, weapon.BulletRange / 2 - 6, -8);
            f.Run(1);
        }
        EXPECT_GT(ticks, 25) << weapon.Name << " " << id;
        EXPECT_LT(ticks, 300) << weapon.Name << " " << id;
        f.Of<InputLink>(0).TargetAttackTick = 0;
        f.Run(30);
    }
}

TEST(ContentPlay, DeadHeroesDropABox) {
    Fight f("Harbour");
    auto boxes = [&] { return f.F.Resolve(f.F.Global()->PropBoxDict).Count(); };
    int before = boxes();
    f.Of<Personalize>(0).KillEffectId = 6001;
    KnapsackUtils::AddProp(f.F, f.Heroes[1], 14001, -1, 0, false);
    f.Kill(0, 1);
    EXPECT_EQ(f.Signs, 1);
    EXPECT_EQ(f.Of<CombatFsm>(1).State, CombatState::Death);
    EXPECT_EQ(boxes(), before + 1);
    EXPECT_TRUE(f.F.Global()->IsPickCost);

    // A better weapon from the box replaces the default pistol immediately.
    EXPECT_EQ(WeaponUtils::Weapon(f.F, f.Heroes[0]).WeaponId, 12001);
    f.Of<Pose3D>(0).Position = f.Of<Pose3D>(1).Position;
    f.Run(90);
    EXPECT_EQ(WeaponUtils::Weapon(f.F, f.Heroes[0]).WeaponId, 14001);
}

TEST(ContentPlay, DroppedPropsDontCountAsFinds) {
    Fight f("Yard");
    f.Put(0, -4, -8);
    f.Put(1, 12, 4);
    auto found = [&](int hero) {
        return std::pair(f.Of<KdaRecord>(hero).CurrData.PickCount, f.Of<Knapsack>(hero).BulletBagVal);
    };
    const auto before = found(0), others = found(1);
    int32_t pile = FrameExtensions::AddPropNode(f.F, {-4, -8}, PropInst{0, 0, 14001, 0, 20});
    auto picks = [&](int hero) {
        const PropNode* node = FrameExtensions::GetPropNode(f.F, pile);
        f.Put(hero, node->Vector2.X, node->Vector2.Y);
        f.Run(40);
        return !FrameExtensions::GetPropNode(f.F, pile) && f.Of<WeaponContainer>(hero).First.WeaponId == 14001;
    };
    EXPECT_TRUE(picks(0));
    const auto once = found(0);
    EXPECT_EQ(once, std::pair(before.first + 1, before.second + 30)) << "a find includes bullets";
    KnapsackUtils::RemoveProp(f.F, f.Heroes[0], 14001, 1);
    pile = f.F.Global()->CurPropNodeId;
    EXPECT_FALSE(picks(0)) << "auto-pick ignores props that the character dropped";
    f.Put(0, -20, -8);
    EXPECT_TRUE(picks(1));
    EXPECT_EQ(found(1), others) << "dropped props must not give bullets again";

    const auto tansy = found(2);
    f.Put(2, 12, -8);
    FrameExtensions::AddPropNode(f.F, {15, -8}, PropInst{0, 0, 14001, 0, 20});
    f.Run(60);
    EXPECT_EQ(found(2), std::pair(tansy.first + 1, tansy.second + 30)) << "picking in steal mode counts as a find";
}

TEST(ContentPlay, TheLeaderIsABountyTargetUntilDeath) {
    Fight f("Quarry");
    f.Of<KdaRecord>(0).CurrData.RewardScore = 5;
    f.Kill(0, 1);
    EXPECT_TRUE(f.Of<KdaRecord>(0).CurrData.IsBountyTarget);
    EXPECT_TRUE(f.Of<ExtraAvatar>(0).BeFound);
    EXPECT_EQ(f.Crowns, 1);
    f.Kill(2, 0);
    EXPECT_FALSE(f.Of<ExtraAvatar>(0).BeFound);
    EXPECT_EQ(f.Crowns, 0);

    const int count = int(f.Heroes.size());
    for (int foe = 2; foe < count; ++foe) {
        const FixedVector2 place = BirthConfig::AllGroups()[size_t(foe)].Center;
        f.Put(foe, place.X, place.Y);
    }
    f.Run(BirthConfig::RebirthInterval1 + 2);
    // Birth groups within 30 units of an enemy are avoided. Heroes appear up to 1.5 units from the center of a group.
    for (int foe = 1; foe < count; ++foe)
        EXPECT_GT(Distance(f.Of<Pose3D>(0).Position, f.Of<Pose3D>(foe).Position), 28) << "the dead rise near " << foe;
}

TEST(ContentPlay, FruitIsPickedDroppedAndSettled) {
    Fight f("Orchard");
    f.Run(100); // until the ban on picking ends
    f.Put(0, 0, 1);
    f.Put(1, 0, -21);
    f.Put(2, 40, 40);
    f.Put(3, -40, 40);
    f.Run(150);
    EXPECT_GT(f.Fruits(0), 0);
    EXPECT_GT(f.Fruits(1), 0);
    for (auto [entity, area] : f.F.All<VersusSettle>()) // settlement area of the first hero's side
        if (area->AreaId == f.Of<SquadFlag>(0).Flag % 2) f.Of<Pose3D>(0).Position = f.F.Get<Pose3D>(entity).Position;
    f.Run(20);
    EXPECT_EQ(f.Fruits(0), 0);
    EXPECT_GT(f.Of<KdaRecord>(0).CurrData.VersusScore, 0);

    int lost = f.Fruits(1);
    f.Kill(0, 1);
    EXPECT_EQ(f.F.CountOf<Fruit>(), lost);
    for (auto [entity, fruit] : f.F.All<Fruit>()) f.Of<Pose3D>(0).Position = f.F.Get<Pose3D>(entity).Position;
    f.Run(10);
    EXPECT_GT(f.Fruits(0), 0);
}

TEST(ContentPlay, TheChallengeCanBeFinished) {
    Fight f("Yard");
    EXPECT_EQ(f.F.ChallengeState(), 1);
    for (int hero = 0; hero < int(f.Heroes.size()); ++hero) { // the required amount grows with the number of teams
        f.Of<InputLink>(hero).TargetMoveTick = 70;
        f.Of<InputLink>(hero).TargetMoveDirection = {0, 1};
    }
    f.Run(70);
    EXPECT_EQ(f.F.ChallengeState(), 2);
    std::vector<FixedVector2> piles;
    for (auto [id, node] : f.F.Resolve(f.F.Global()->PropNodeDict))
        if (node.PropBoxInstId == 0) piles.push_back(node.Vector2);
    for (size_t i = 0; i < piles.size() && f.F.ChallengeState() == 2; ++i) {
        f.Put(int(i % f.Heroes.size()), piles[i].X, piles[i].Y);
        f.Run(40);
    }
    EXPECT_EQ(f.F.ChallengeState(), 3);
    for (int i = 0; i < 3 * int(f.Heroes.size()); ++i) { // three kills per team
        EXPECT_FALSE(f.IsFinished);
        f.Kill(0, i % 3 + 1);
        f.Run(100); // until the victim is revived
    }
    EXPECT_TRUE(f.IsFinished);
}
TEST(ContentPlay, AGunTakenDuringTheFirstStepOfTheChallengeCompletesTwo) {
    Fight f("Yard", 1);
    f.Put(0, 14, 14); // the arrows lead here, at some starts within a second
    f.Run(40);
    EXPECT_EQ(f.F.ChallengeState(), 2);
    f.Run(40);
    EXPECT_EQ(f.F.ChallengeState(), 3);
}
TEST(ContentPlay, EachChestOfTheChallengeHasAGun) {
    Fight f("Yard", 1);
    int chests = 0;
    for (auto [id, node] : f.F.Resolve(f.F.Global()->PropNodeDict)) {
        if (node.PropBoxInstId == 0) continue;
        ++chests;
        bool hasGun = false;
        for (const PropInst& prop : f.F.Resolve(node.Props))
            hasGun |= WeaponConfig::HasWeaponData(prop.PropId) != nullptr;
        EXPECT_TRUE(hasGun) << chests;
    }
    EXPECT_EQ(chests, 4);
}
// The text about the next step replaces the first one, which then is never reported as read.
TEST(ContentPlay, TheChallengesCountdownStartsOnceWithoutReadingOrWithIt) {
    for (const bool reads : {false, true}) {
        Fight f("Yard", 1);
        f.Run(30);
        EXPECT_EQ(f.Countdowns, 0);
        if (reads) OnNewbieTipClickEvent::ExecuteEvent(f.F, f.Heroes[0], 1);
        f.Run(2);
        EXPECT_EQ(f.Countdowns, reads);
        f.Of<InputLink>(0).TargetMoveTick = 70;
        f.Of<InputLink>(0).TargetMoveDirection = {0, 1};
        f.Run(70);
        EXPECT_EQ(f.F.ChallengeState(), 2);
        EXPECT_EQ(f.Countdowns, 1);
    }
}
TEST(ContentPlay, TheChallengesCrabsComeToAPlayerWhoStands) {
    Fight f("Yard", 1);
    f.F.SetChallengeState(3);
    f.Put(0, 14, 29);
    f.Of<Pose3D>(0).Rotation = FixedQuaternion::LookRotation({0, 0, 1}); // faces a wall
    OnNewbieTipClickEvent::ExecuteEvent(f.F, f.Heroes[0], 3);
    f.Run(60);
    SdGameEvent::ExecuteEvent(f.F, f.Heroes[0], "Aim demo", true);
    f.Run(395);
    EXPECT_EQ(f.F.CountOf<Npc>(), 0) << "the player still gets hints";
    f.Run(45);
    int crabs = 0;
    for (auto [entity, npc] : f.F.All<Npc>()) {
        ++crabs;
        EXPECT_LT(f.F.Get<Pose3D>(entity).Position.Z, FixedNum(30));
    }
    EXPECT_EQ(crabs, 1);
    for (int fight = 1; fight <= 3; ++fight) {
        ASSERT_EQ(f.F.CountOf<Npc>(), 1) << fight;
        const auto [crab, npc] = *f.F.All<Npc>().begin();
        CombatUtils::ReceiveDamage(
            f.F, crab,
            CombatUtils::CreateHarm(f.F, f.Heroes[0], 9999, HarmSource::Weapon, false, WeaponHarmType::Rifle));
        f.Run(140);
        EXPECT_EQ(f.F.CountOf<Npc>(), 0) << "the player has time to heal";
        f.Run(75);
    }
    EXPECT_TRUE(f.IsFinished);
    EXPECT_EQ(f.F.CountOf<Npc>(), 0);
}

} // namespace
} // namespace sim::tests
