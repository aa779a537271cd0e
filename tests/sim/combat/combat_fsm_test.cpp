#include <gtest/gtest.h>

#include <set>

#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/damageable_system.h"
#include "sim/combat/input_system.h"
#include "sim/combat/weapon_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/events.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/battle_tables.h"

namespace sim::tests {
namespace {

constexpr int32_t SingleShot = 1011, Continuous = 1021; // weapon ids

// A battle with only the systems for combat.
struct Fight : Battle {
    Fight()
        : Battle({SquadFlagSystem::Create, StateDevRemoveSystem::Create, StateDevSystem::Create, FilterSystem::Create,
                  KdaRecordSystem::Create, DamageableSystem::Create, InputSystem::Create, WeaponSystem::Create,
                  CombatFsmSystem::Create, KnapsackSystem::Create, StateDevMainSystem::Create}) {}

    EntityHandle Fighter(int player, int32_t squad, FixedVector3 position, int32_t weaponId) {
        EntityHandle e = Character(player, squad, position);
        WeaponUtils::AddWeapon(Frame, e, weaponId, 0, -1, false);
        WeaponInst& weapon = Frame.Get<WeaponContainer>(e).Default;
        weapon.PreheatTime = 0;
        weapon.SwitchInTime = weapon.SwitchOutTime = 1;
        return e;
    }
    CombatState StateOf(EntityHandle e) { return Frame.Get<CombatFsm>(e).State; }
    WeaponContainer& WeaponsOf(EntityHandle e) { return Frame.Get<WeaponContainer>(e); }
    void Kill(EntityHandle e) { Frame.Get<Damageable>(e).Health = Frame.Get<Damageable>(e).ReplyHealth = 0; }
    // The state changes of a character in the next ticks, each with its tick counted from now.
    std::vector<std::pair<int, CombatState>> Watch(EntityHandle e, int ticks) {
        std::vector<std::pair<int, CombatState>> seen;
        Raised<EventCombatFsmChange>();
        int start = Frame.Number();
        for (int i = 0; i < ticks; ++i) {
            CombatState before = StateOf(e);
            Run();
            if (StateOf(e) != before) seen.emplace_back(Frame.Number() - start, StateOf(e));
        }
        return seen;
    }
};
using States = std::vector<std::pair<int, CombatState>>;

TEST(CombatFsm, FractionalAttackIntervalsAreRightOnAverage) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    f.Inputs[0] = {InputType::Attack, {0, 1}, {}};
    std::vector<int> starts;
    for (int i = 0; i < 18; ++i) {
        f.Run();
        if (!f.Raised<EventTriggerAttack>().empty()) starts.push_back(f.Frame.Number());
    }
    ASSERT_GE(starts.size(), 5u);
    for (size_t i = 1; i < 5; ++i) EXPECT_EQ(starts[i] - starts[i - 1], i % 2 ? 3 : 4);
    EXPECT_EQ(f.WeaponsOf(e).Default.BulletNum, 30 - int(starts.size()));
    EXPECT_EQ(f.Frame.CountOf<Bullet>(), int(starts.size()));
    f.Inputs[0] = {};
    f.Run(5);
    EXPECT_EQ(f.StateOf(e), CombatState::Idle);
}

TEST(CombatFsm, ASingleShotWeaponAimsWithTheStickAndFiresByCommand) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    f.Inputs[0] = {InputType::Attack, {1, 0}, {}};
    f.Run(20);
    EXPECT_EQ(f.StateOf(e), CombatState::Aim);
    EXPECT_EQ(f.WeaponsOf(e).Default.BulletNum, 12);
    EXPECT_GT(f.WeaponsOf(e).AimTime, 10);
    f.Send<CommandAttack>(0).Direction = {0, 1};
    f.Run(2);
    EXPECT_EQ(f.WeaponsOf(e).Default.BulletNum, 11);
    EXPECT_EQ(f.WeaponsOf(e).LastAttackDirection, (FixedVector2{0, 1}));
    EXPECT_EQ(f.Frame.CountOf<Bullet>(), 1);
}

TEST(CombatFsm, ReloadsInTheBackground) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    WeaponInst& weapon = f.WeaponsOf(e).Default;
    f.Frame.Get<Knapsack>(e).BulletBagVal = 2;
    weapon.ReloadTime = 3; // a reload takes at least 5
    weapon.BulletNum = 10;
    f.Send<CommandReload>(0);
    EXPECT_EQ(f.Watch(e, 10), (States{{1, CombatState::Reload}, {5, CombatState::Idle}}));
    EXPECT_EQ(weapon.BulletNum, 30);
    EXPECT_EQ(f.Frame.Get<Knapsack>(e).BulletBagVal, 1);

    weapon.BulletNum = 10; // attacking interrupts a reload
    weapon.ReloadTime = 60;
    f.Send<CommandReload>(0);
    f.Run(2);
    f.Inputs[0] = {InputType::Attack, {0, 1}, {}};
    f.Run(8);
    EXPECT_LT(weapon.BulletNum, 10);
    EXPECT_EQ(f.Frame.Get<Knapsack>(e).BulletBagVal, 1);
}

TEST(CombatFsm, SwitchesInTwoPhasesToExistingWeapons) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    WeaponContainer& weapons = f.WeaponsOf(e);
    WeaponUtils::AddWeapon(f.Frame, e, Continuous, 0, -1, false);
    weapons.First.SwitchInTime = weapons.First.SwitchOutTime = 1;
    f.Send<CommandSwitch>(0).Index = 1; // the slot in hand: back to the default weapon
    EXPECT_EQ(f.Watch(e, 8), (States{{1, CombatState::Switch}, {5, CombatState::Idle}}));
    EXPECT_EQ(weapons.CurIndex, 0);
    for (int32_t index : {2, 3, -2, INT32_MAX}) {
        f.Send<CommandSwitch>(0).Index = index;
        EXPECT_EQ(f.Watch(e, 3), States()) << index;
    }
    weapons.LastIndex = 2; // the weapon in slot 2 has been discarded
    f.Send<CommandSwitch>(0).Index = -1;
    f.Run(6);
    EXPECT_EQ(weapons.CurIndex, 1);
}

TEST(CombatFsm, KeepsTheSwitchTargetIfTheHeldWeaponIsRemoved) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    WeaponUtils::AddWeapon(f.Frame, e, SingleShot, 0, -1, false);
    WeaponInst second = WeaponUtils::CreateWeaponInst(f.Frame, e, Continuous, 0, -1);
    second.Index = 2;
    WeaponUtils::UpdateWeapon(f.Frame, e, second);
    f.WeaponsOf(e).First.SwitchOutTime = 6;
    f.Send<CommandSwitch>(0).Index = 2;
    f.Run(2);
    WeaponUtils::RemoveWeapon(f.Frame, e, 1, false);
    f.Run(20);
    EXPECT_EQ(f.WeaponsOf(e).CurIndex, 2);
}

TEST(CombatFsm, AThrowInterruptsOnlyARunningCast) {
    Fight f;
    EditTable<TacticalPropConfig>(f, "Prop/TacticalPropConfig", [](TacticalPropConfig& table) {
        for (TacticalPropData& prop : table.TacticalProps) prop.NeedInThrow = true;
    });
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    f.Frame.Get<Avatar>(e).GhostHealth = 1;
    AbilityContainer& ability = f.Frame.Get<AbilityContainer>(e);
    struct {
        CombatState From;
        bool IsCasting;
        CombatState To;
        bool IsInterrupted;
    } cases[] = {{CombatState::Spell, true, CombatState::Throwing, true},
                 {CombatState::Spell, false, CombatState::Throwing, false}, // the cast ended in this tick
                 {CombatState::Ghost, false, CombatState::Ghost, false}};   // ghosts can't throw
    for (const auto& c : cases) {
        Knapsack& knapsack = f.Frame.Get<Knapsack>(e);
        knapsack.TacId = 2001;
        knapsack.TacVal = 100'000;
        f.Frame.Get<AvatarTacticalProp>(e).InCoolDown = true;
        f.Frame.Get<CombatFsm>(e).State = c.From;
        ability.Spelling = c.IsCasting;
        ability.Interrupt = false;
        f.Send<CommandTac>(0).Direction = {0, 2};
        f.Run();
        EXPECT_EQ(std::pair(f.StateOf(e), bool(ability.Interrupt)), std::pair(c.To, c.IsInterrupted)) << &c - cases;
    }
}

TEST(CombatFsm, GhostsCannotUseAbilities) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    f.Frame.Get<Avatar>(e).GhostHealth = 1;
    AbilityContainer& ability = f.Frame.Get<AbilityContainer>(e);
    for (const CombatState used : {CombatState::PreSpell, CombatState::Spell}) {
        ability.InPreSpell = used == CombatState::PreSpell;
        ability.Spelling = used == CombatState::Spell;
        for (auto [from, to] : {std::pair(CombatState::Idle, used), {CombatState::Ghost, CombatState::Ghost}}) {
            f.Frame.Get<CombatFsm>(e).State = from;
            f.Run();
            EXPECT_EQ(f.StateOf(e), to);
        }
    }
}

TEST(CombatFsm, HealsFromTheBottle) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    Damageable& d = f.Frame.Get<Damageable>(e);
    ReplenishBlood& bottle = f.Frame.Get<ReplenishBlood>(e);
    d.MaxHealth = d.MaxReplyHealth = 5000; // a step gives 1 % of both: 100
    d.Health = 4950;
    d.ReplyHealth = 0;
    bottle.BloodVolume = 200;
    f.Send<CommandReplenishBlood>(0);
    f.Run(30);
    EXPECT_EQ(bottle.BloodVolume, 200);
    f.Run();
    EXPECT_EQ(std::tuple(d.Health, d.ReplyHealth, bottle.BloodVolume), std::tuple(5000, 50, 100));
    f.Send<CommandReplenishBlood>(0); // a second command stops healing
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::Idle);
    f.Send<CommandReplenishBlood>(0);
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::ReplenishBlood);
    f.Inputs[0] = {InputType::Attack, {0, 1}, {}}; // so does aiming
    f.Run(2);
    EXPECT_EQ(f.StateOf(e), CombatState::Aim);

    d.Health = 4990; // reply health has its own maximum
    d.ReplyHealth = 5970;
    d.MaxReplyHealth = 6000;
    ComBatFsmReplenishBlood::ReplenishBlood(f.Frame, e);
    EXPECT_EQ(std::tuple(d.Health, d.ReplyHealth, bottle.BloodVolume), std::tuple(5000, 6000, 60));
    EXPECT_EQ(f.Frame.Get<KdaRecord>(e).CurrData.TreatVal, 140) << "both kinds of health count as healing";
}

TEST(CombatFsm, CharactersWithoutTeammatesDieAtOnce) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    f.Fighter(1, 2, {9, 0, 9}, SingleShot);
    f.Fighter(2, 3, {9, 0, 9}, SingleShot);
    f.Kill(e);
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::Death);
    std::vector<std::pair<CombatState, CombatState>> changes;
    for (auto* change : f.Raised<EventCombatFsmChange>()) changes.emplace_back(change->PreviousState, change->State);
    EXPECT_EQ(changes, (std::vector{std::pair(CombatState::Idle, CombatState::Fall),
                                    std::pair(CombatState::Fall, CombatState::Death)}));
    EXPECT_EQ(f.Raised<EventAvatarKill>().size(), 1u);
}

TEST(CombatFsm, PelletsFanOutInsideTheSpread) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    WeaponData data = WeaponConfig::GetData(Continuous);
    data.BallisticNum = 5;
    data.Scatters = {1, 0}; // the right half of the spread, then the left one
    WeaponInst weapon = f.WeaponsOf(e).Default;
    weapon.OffsetAngle = 8;
    f.WeaponsOf(e).WeaponDirection = {0, 1};
    for (int shot = 0; shot < 4; ++shot) {
        CombatFsmAttack::CreateBullet(f.Frame, e, data, 10, 20, weapon);
        std::vector<FixedNum> angles;
        std::set<int32_t> keys;
        for (auto [entity, bullet] : f.Frame.All<Bullet>()) {
            angles.push_back(-FixedMath::SignedAngle({0, 1}, bullet->MoveDirection));
            keys.insert(bullet->HarmKey);
        }
        ASSERT_EQ(angles.size(), 5u);
        EXPECT_EQ(keys.size(), 5u);
        FixedNum offset = angles[2], close = FixedNum::Half() / 4;
        for (int i = 0; i < 5; ++i) EXPECT_LT(Abs(angles[size_t(i)] - offset - (i - 2) * 5), close);
        EXPECT_TRUE(shot % 2 ? offset > -8 - close && offset < close : offset > -close && offset < 8 + close);
        for (auto [entity, bullet] : f.Frame.All<Bullet>()) f.Frame.Destroy(entity);
    }
    f.WeaponsOf(e).Default.AttackOffsetAngle = 2;
    f.WeaponsOf(e).Default.MaxAttackOffsetAngle = 3;
    for (int spread : {2, 3, 3}) {
        CombatFsmAttack::CreateBullet(f.Frame, e, data, 10, 20, weapon);
        EXPECT_EQ(f.WeaponsOf(e).AttackOffsetAngle, spread) << "each shot adds to the spread";
    }
}

TEST(CombatFsm, ShotsTurnToAnEnemyNearTheirLine) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    f.Fighter(1, 2, {1, 0, 5}, Continuous);
    f.WeaponsOf(e).Default.AssistWidth = 3;
    f.Inputs[0] = {InputType::Attack, {0, 1}, {}};
    f.Run(4);
    ASSERT_GT(f.Frame.CountOf<Bullet>(), 0);
    for (auto [entity, bullet] : f.Frame.All<Bullet>()) EXPECT_GT(bullet->MoveDirection.X, 0);
}

TEST(CombatFsm, PlayersWhoLeaveDie) {
    for (CombatState state : {CombatState::Idle, CombatState::Ghost}) {
        Fight f;
        EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
        f.Fighter(1, 1, {1, 0, 0}, SingleShot);
        f.Fighter(2, 2, {9, 0, 9}, SingleShot);
        Avatar& avatar = f.Frame.Get<Avatar>(e);
        avatar.FallHealth = avatar.GhostHealth = 100;
        avatar.ReviveTime = -1; // one revival is left
        f.Frame.Get<CombatFsm>(e).State = state;
        f.Frame.Get<InputLink>(e).IsLeave = true;
        f.Run(2);
        EXPECT_EQ(f.StateOf(e), CombatState::Death) << int(state);
        EXPECT_EQ(f.Watch(e, BirthConfig::RebirthInterval1 + 2), States()) << "no rebirth";
    }
}

TEST(CombatFsm, GhostsReviveWhenAGraphRequestsIt) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    f.Fighter(1, 2, {9, 0, 9}, SingleShot);
    f.Fighter(2, 3, {9, 0, 9}, SingleShot);
    Avatar& avatar = f.Frame.Get<Avatar>(e);
    avatar.GhostHealth = 1;
    avatar.ReviveTime = -1; // one revival is left
    f.Kill(e);
    f.Run(2);
    EXPECT_EQ(f.StateOf(e), CombatState::Ghost);
    f.Frame.Get<CombatFsm>(e).GhostToIdle = true;
    f.Frame.Get<Damageable>(e).Health = 10;
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::Idle);
    avatar.GhostHealth = 1;
    f.Kill(e);
    f.Run(2);
    EXPECT_EQ(f.StateOf(e), CombatState::Death); // no revival is left
}

TEST(CombatFsm, TeammatesRescueDownedCharacters) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot), mate = f.Fighter(1, 1, {9, 0, 9}, SingleShot);
    f.Fighter(2, 2, {-9, 0, 9}, SingleShot);
    Avatar& avatar = f.Frame.Get<Avatar>(e);
    const AvatarData& data = AvatarConfig::GetAvatarData(avatar.AvatarId);
    avatar.FallHealth = 100;
    f.Kill(e);
    f.Run(30);
    EXPECT_EQ(std::pair(f.StateOf(e), avatar.FallHealth), std::pair(CombatState::Fall, 100));
    f.Run();
    EXPECT_NE(avatar.FallHealth, 100);

    int32_t left = avatar.FallHealth;
    f.Frame.Get<Pose3D>(mate).Position = {1, 0, 1};
    f.Run(data.TotalRescuedTime - 1);
    EXPECT_EQ(std::pair(f.StateOf(e), avatar.FallHealth), std::pair(CombatState::Fall, left));
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::Idle);
    EXPECT_EQ(f.Frame.Get<Damageable>(e).Health, data.RescuedHealth);
    EXPECT_EQ(avatar.RescuedTime, 1);

    // Health from another source ends a rescue, too.
    f.Kill(e);
    f.Run(5);
    EXPECT_GT(f.Frame.Get<AvatarBeTreated>(e).CurrTreatedTick, 0);
    f.Frame.Get<Damageable>(e).Health = 10;
    f.Run();
    EXPECT_EQ(std::pair(f.StateOf(e), f.Frame.Get<AvatarBeTreated>(e).CurrTreatedTick),
              std::pair(CombatState::Idle, 0));
}

TEST(CombatFsm, TheDeadAreRebornIfTheSceneAllowsIt) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    f.Fighter(1, 2, {9, 0, 9}, SingleShot);
    f.Fighter(2, 3, {9, 0, 9}, SingleShot);
    f.Kill(e);
    f.Run();
    f.Run(BirthConfig::RebirthInterval1 - 1);
    EXPECT_EQ(f.StateOf(e), CombatState::Death);
    f.Run();
    EXPECT_EQ(f.StateOf(e), CombatState::Idle);
    EXPECT_GT(f.Frame.Get<Damageable>(e).Health, 0);

    BirthConfig::RebirthType1 = RebirthType::None;
    f.Kill(e);
    f.Run();
    f.Send<CommandRebirth>(0);
    f.Run(300);
    EXPECT_FALSE(CombatFsmUtils::IsDeath(f.Frame, e));
    f.Run();
    EXPECT_TRUE(CombatFsmUtils::IsDeath(f.Frame, e));
}

// A state graph destroys a character during the character's own update.
TEST(CombatFsm, DestroyingACharacterDoesNotSkipOthers) {
    Fight f;
    EntityHandle gone = f.Fighter(0, 1, {}, Continuous), next = f.Fighter(1, 2, {9, 0, 9}, Continuous);
    int32_t graph = AddGraph(f, R"("out": {"Class": "SdOutBattleEvent", "Next": "vanish"},
                                   "vanish": {"Class": "TestStep", "Text": "vanish"})");
    TestStep::Does["vanish"] = [](const SdContext& context) { context.F.Destroy(context.Entity); };
    StateDevSystem::AddStateDev(f.Frame, gone, graph, 0);
    f.Frame.Get<CombatFsm>(gone).InBattle = true;
    f.Frame.Get<CombatFsm>(gone).BattleTick = 1;
    f.Kill(gone);
    f.Kill(next);
    f.Run(2);
    EXPECT_FALSE(f.Frame.Exists(gone));
    EXPECT_EQ(f.StateOf(next), CombatState::Death);
}

TEST(CombatFsm, CharactersStayInBattleForAWhile) {
    Fight f;
    EntityHandle a = f.Fighter(0, 1, {}, SingleShot), near = f.Fighter(1, 2, {5, 0, 0}, SingleShot),
                 far = f.Fighter(2, 3, {0, 0, 21}, SingleShot);
    for (EntityHandle e : {a, near, far}) f.Frame.Get<Avatar>(e).BattleTick = 3;
    CombatFsmUtils::CheckInBattle(f.Frame, a, far, true, true);
    EXPECT_FALSE(f.Frame.Get<CombatFsm>(a).InBattle);
    CombatFsmUtils::CheckInBattle(f.Frame, a, near, false, true);
    EXPECT_FALSE(f.Frame.Get<CombatFsm>(a).InBattle);
    f.Run(2);
    EXPECT_TRUE(f.Frame.Get<CombatFsm>(near).InBattle);
    f.Run();
    EXPECT_FALSE(f.Frame.Get<CombatFsm>(near).InBattle);
}

TEST(Input, ConvertsSticksToDirections) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, Continuous);
    const Avatar& avatar = f.Frame.Get<Avatar>(e);
    const Movable& movable = f.Frame.Get<Movable>(e);
    f.Inputs[0] = {InputType::Invalid, {1, 0}, {0, 3}};
    f.Run(1, true); // predicted ticks change nothing
    EXPECT_EQ(movable.Move, FixedVector2());
    f.Run();
    EXPECT_EQ(std::pair(movable.Move, avatar.Act), std::pair(FixedVector2{0, 1}, FixedVector2()));
    EXPECT_EQ(movable.Forward, (FixedVector2{0, 1}));
    f.Inputs[0] = {InputType::Attack, {}, {-2, 0}}; // attacks in the direction of movement
    f.Run();
    EXPECT_EQ(avatar.Act, (FixedVector2{-1, 0}));
    f.Frame.Get<InputLink>(e).TargetMoveTick = 1; // a script takes over for a tick
    f.Frame.Get<InputLink>(e).TargetMoveDirection = {0, -1};
    f.Run();
    EXPECT_EQ(movable.Move, (FixedVector2{0, -1}));
    f.Run();
    EXPECT_EQ(movable.Move, (FixedVector2{-1, 0}));
}

TEST(Health, RegeneratesAWhileAfterHarm) {
    Fight f;
    EntityHandle e = f.Fighter(0, 1, {}, SingleShot);
    Damageable& d = f.Frame.Get<Damageable>(e);
    d.MaxReplyHealth = 30;
    d.ReplyHealth = 27;
    d.ReplyHealthSingleVal = 50; // 1.5 per step
    DamageableSystem::UpdateNextReplyHealthTick(f.Frame, e);
    f.Run(59);
    EXPECT_EQ(d.ReplyHealth, 27);
    f.Run();
    EXPECT_EQ(d.ReplyHealth, 28);
    f.Run(6);
    EXPECT_EQ(d.ReplyHealth, 30);
    f.Run(3);
    d.ReplyHealth = 0; // it was full when the last step was due, so no other one follows
    f.Run(60);
    EXPECT_EQ(d.ReplyHealth, 0);
}

} // namespace
} // namespace sim::tests
