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

// All players see and hear a weapon upgrade. A modified client that sends the command in every tick must cause no
// effect without the weapon and the bullets, a single one with them, and none for a dead player.
TEST(WeaponUpgrade, ShowsOneEffectPerUpgrade) {
    BattleOptions options;
    options.Players = options.Humans = 3;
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
    EXPECT_EQ(effects(), 0) << "without a weapon";
    KnapsackUtils::AddProp(frame, self, 12001, -1, 0, false);
    EXPECT_EQ(effects(), 0) << "without bullets";
    KnapsackUtils::AddProp(frame, self, 31001, 500, 0, false);
    EXPECT_EQ(effects(), 2) << "one for all players, one above the character";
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
    EXPECT_EQ(effects(), 0) << "dead";
}

} // namespace sim
