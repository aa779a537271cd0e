#include <gtest/gtest.h>

#include "tests/training/fighter.h"

namespace training::tests {

using namespace sim;

namespace {

TEST(BattleActuator, ConvertsActionsToInputs) {
    Fighter f;
    struct Case {
        std::vector<int32_t> Discrete; // state, aim, sector of movement, sector of attack
        // Position within the sectors of movement and attack; direction of ability and throw.
        std::vector<float> Continuous;
        Vec2 Move, Attack;
        InputType Type;
    };
    const Case cases[] = {
        {{kd_FsmState_Aim, kd_AimState_Weapon, 0, 0}, {0, -1, 0, 0}, {0, 0}, {0, -1}, InputType::Attack},
        {{kd_FsmState_Idle, kd_AimState_Weapon, 4, 0}, {-1, 0, 0, 0}, {1, 0}, {0, 0}, InputType::Invalid},
        {{kd_FsmState_Attack, kd_AimState_Invalid, 7, 3}, {-1, 0, 0, 0}, {0, 1}, {0, 0}, InputType::Invalid},
        {{kd_FsmState_Spell, kd_AimState_Spell, 0, 0}, {0, 0, 0.5f, 0}, {0, 0}, {-1, 0}, InputType::Ability},
        {{kd_FsmState_Throw, kd_AimState_Throw, 0, 0}, {0, 0, 0, -0.5f}, {0, 0}, {1, 0}, InputType::Prop},
    };
    for (const Case& c : cases) {
        f.Orders->Discrete = c.Discrete;
        f.Orders->Continuous = c.Continuous;
        f.Decide();
        const Sticks& held = f.Body.Held;
        const float off[] = {held.Move.X - c.Move.X, held.Move.Y - c.Move.Y, held.Attack.X - c.Attack.X,
                             held.Attack.Y - c.Attack.Y};
        for (float each : off) EXPECT_NEAR(each, 0, 1e-5f) << c.Discrete[0];
        EXPECT_EQ(held.Type, c.Type) << c.Discrete[0];
        EXPECT_EQ(held.AttackIsDown, c.Type == InputType::Attack);
    }
}

// A person's input that is converted to an action and back stays the same.
TEST(BattleActuator, InputsSurviveConversionToActions) {
    Fighter f;
    f.Behaviour.SetDecider(nullptr);
    for (int degrees = 5; degrees < 360; degrees += 50) {
        const Vec2 direction = TrainingUtils::PolarToCartesian2D(1, float(degrees)), other{direction.Y, -direction.X};
        f.Body.Keys = {};
        f.Body.Keys.Move = direction;
        f.Body.Keys.Attack = other;
        f.Decide();
        EXPECT_NEAR(f.Body.Held.Move.X, direction.X, 1e-4f) << degrees;
        EXPECT_NEAR(f.Body.Held.Attack.Y, other.Y, 1e-4f) << degrees;
        f.Body.Keys.Spell = direction; // the ability takes precedence
        f.Decide();
        EXPECT_EQ(f.Body.Held.Type, InputType::Ability);
        EXPECT_NEAR(f.Body.Held.Attack.X, direction.X, 1e-4f) << degrees;
    }
    f.Body.Keys = {};
    f.Body.Keys.Single = {0, 1};
    f.Body.Keys.Type = InputType::Attack; // a released stick
    f.Body.Keys.Reload = true;
    f.Body.Sent.clear();
    f.Decide();
    EXPECT_TRUE(f.Body.HasSent<CommandAttack>());
    EXPECT_TRUE(f.Body.Keys.Single.IsZero());
    EXPECT_TRUE(f.Body.Keys.Reload) << "one command per decision";
    f.Decide();
    EXPECT_TRUE(f.Body.HasSent<CommandReload>());
    EXPECT_FALSE(f.Body.Keys.Reload);
}

TEST(BattleActuator, MovesOnlyInFreeDirections) {
    Fighter f({}, {0, 0, 3}); // 0.75 in front of the wall
    f.Decide();
    EXPECT_EQ(f.Orders->Allowed(kd_MoveState_Index).size(), 13u) << "no raycast results yet";
    f.Run(3);
    f.Decide();
    EXPECT_EQ(f.Orders->Allowed(kd_MoveState_Index).size(), 12u) << "every sector, but not standing still";
    f.Decide();
    // Straight ahead is the end of sector 5, which is action 6.
    EXPECT_EQ(f.Orders->Allowed(kd_MoveState_Index), (std::vector{5, 6, 7}));
    f.Fight.Frame.Get<Pose3D>(f.Self).Position.Z = FixedNum::FromRaw(65536 * 7 / 2); // 0.25 before the wall: too near
    f.Run(2);
    f.Decide();
    const std::vector<int> near = f.Orders->Allowed(kd_MoveState_Index);
    EXPECT_EQ(std::count(near.begin(), near.end(), 6), 0);
}

TEST(BattleActuator, MovementCanBeLimitedToASector) {
    Fighter f;
    f.Decide();
    f.Run(3);
    BattleActuator legs(*f.Agent, {});
    std::vector<uint8_t> allowed(size_t(legs.Spec().Choices()), 1);
    learning::ActionMask mask(legs.Spec().Branches, allowed);
    auto freeSectors = [&](int sector) {
        legs.OnNewBattle();
        legs.UpdateMoveActionMaskValid(sector);
        legs.WriteMask(mask);
        std::vector<int> free;
        for (int i = 0; i < kd_MoveState_Count; ++i)
            if (mask.IsAllowed(kd_MoveState_Index, i)) free.push_back(i);
        return free;
    };
    EXPECT_EQ(freeSectors(4), (std::vector{4, 5, 6}));
    EXPECT_EQ(freeSectors(-1), (std::vector{11, 12}));
    EXPECT_EQ(freeSectors(12).size(), 12u) << "there is no such sector";
}

TEST(BattleActuator, AttacksOnlyTowardsTargets) {
    Fighter f;
    f.Body.Draw = 0;
    f.Decide();
    EXPECT_EQ(f.Orders->Allowed(kd_AttackState_Index).size(), 12u);
    EXPECT_FALSE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Aim)) << "no target";
    f.Fight.Frame.Get<CombatFsm>(f.Self).State = CombatState::Aim; // aiming already, still without a target
    f.Decide();
    EXPECT_TRUE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Aim));
    EXPECT_EQ(f.Orders->Allowed(kd_AttackState_Index).size(), 12u);
    f.Fight.Frame.Get<CombatFsm>(f.Self).State = CombatState::Idle;
    f.Run(3);
    f.Decide();
    EXPECT_EQ(f.Orders->Allowed(kd_AttackState_Index), std::vector{3});
    EXPECT_TRUE(f.Orders->IsAllowed(kd_AimState_Index, kd_AimState_Weapon));
    EXPECT_FALSE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Idle));
    EXPECT_FALSE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Attack)) << "it must aim first";
    EXPECT_FALSE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Reload));
    EXPECT_EQ(f.Agent->AttackTarget.Entity, f.Enemy);
    f.Fight.Frame.Get<CombatFsm>(f.Self).State = CombatState::Attack;
    f.Decide();
    EXPECT_TRUE(f.Orders->IsAllowed(kd_FsmState_Index, kd_FsmState_Attack));
}

} // namespace
} // namespace training::tests
