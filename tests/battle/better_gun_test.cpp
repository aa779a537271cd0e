#include <gtest/gtest.h>

#include <utility>

#include "sim/actors/knapsack_utils.h"
#include "sim/commands/game_event.h"
#include "sim/commands/surrender.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/weapon.h"
#include "tools/battle/local_battle.h"

namespace sim {

// All see and hear a gun become a better one, so an altered game that presses the button all the time shows nothing
// until it has the gun and the bullets, and then once; nor do the fallen.
TEST(BetterGun, ShowsOnceItIsOne) {
    BattleOptions options;
    options.Players = options.People = 3;
    tools::LocalBattle battle(options);
    Frame& frame = battle.Frame();
    while (frame.GameStatus() != GameStatus::Gaming) battle.Tick();
    for (int i = 0; i < 60; ++i) battle.Tick();
    const EntityHandle self = battle.AvatarOf(0);
    battle.Steer = [&](lockstep::TickInputs& inputs) {
        CommandGameEvent press;
        press.KeyName = "UpgradeWeapon_1";
        battle.AddCommand(inputs, 0, press);
    };
    auto effects = [&] {
        int count = 0;
        for (int i = 0; i < 60; ++i)
            battle.Tick([&](lockstep::SimEventBase& event) { count += event.Id == EventEffectEvent::ID; });
        return count;
    };
    EXPECT_EQ(effects(), 0) << "he has no gun";
    KnapsackUtils::AddProp(frame, self, 12001, -1, 0, false);
    EXPECT_EQ(effects(), 0) << "he has no bullets";
    KnapsackUtils::AddProp(frame, self, 31001, 500, 0, false);
    EXPECT_EQ(effects(), 2) << "for all, and over his own head";
    EXPECT_EQ(frame.Get<WeaponContainer>(self).First.WeaponId, 12003);
    const auto press = std::exchange(battle.Steer, [&](lockstep::TickInputs& inputs) {
        CommandSurrender command;
        battle.AddCommand(inputs, 0, command);
    });
    effects();
    ASSERT_EQ(frame.Get<CombatFsm>(self).State, CombatState::Death);
    KnapsackUtils::AddProp(frame, self, 12001, -1, 0, false);
    KnapsackUtils::AddProp(frame, self, 31001, 500, 0, false);
    battle.Steer = press;
    EXPECT_EQ(effects(), 0) << "he has fallen";
}

} // namespace sim
