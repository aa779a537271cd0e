#include <gtest/gtest.h>

#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/avatar.h"
#include "tests/content_folder.h"
#include "tools/battle/local_battle.h"

namespace sim {

// Five seconds from the last kill, however soon it came after the one before.
TEST(Fury, EachKillBeginsItAnew) {
    BattleOptions options;
    options.Players = options.People = 2;
    tools::LocalBattle battle(options);
    Frame& frame = battle.Frame();
    while (frame.GameStatus() != GameStatus::Gaming) battle.Tick();
    const EntityHandle killer = battle.AvatarOf(0);
    const auto play = [&](int ticks) {
        while (ticks--) battle.Tick();
        return ParamUtils::GetNodeValue(&frame, killer, "Badge") == 1;
    };
    EXPECT_FALSE(play(1));
    SdKillEvent::ExecuteEvent(frame, killer, battle.AvatarOf(1));
    EXPECT_TRUE(play(100));
    SdKillEvent::ExecuteEvent(frame, killer, battle.AvatarOf(1));
    EXPECT_TRUE(play(148));
    EXPECT_FALSE(play(4));
}

} // namespace sim
