#include <gtest/gtest.h>

#include "sim/commands/spell.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar.h"
#include "tests/content_folder.h"
#include "tools/battle/local_battle.h"

namespace sim {

// A hero who deals more damage for some time after a kill or by an ability (fury), and an enemy to kill.
struct FuriousHero {
    explicit FuriousHero(int hero) : Battle(Options(hero)) {
        while (Frame().GameStatus() != GameStatus::Gaming) Battle.Tick();
    }
    sim::Frame& Frame() { return Battle.Frame(); }
    EntityHandle Self() { return Battle.AvatarOf(0); }
    void Kills() { SdKillEvent::ExecuteEvent(Frame(), Self(), Battle.AvatarOf(1)); }
    void UsesAbility() {
        Battle.Steer = [this](lockstep::TickInputs& inputs) {
            CommandSpell spell;
            spell.Direction = {FixedNum(1), FixedNum()};
            Battle.AddCommand(inputs, 0, spell);
        };
        Battle.Tick();
        Battle.Steer = {};
    }
    int After(int ticks) { // returns the fury after that many ticks
        while (ticks--) Battle.Tick();
        const int fury = StateDevSystem::GetKeepVar(Frame(), Self(), SdGraphConfig::GetVarKey("Fury")).ToInt();
        EXPECT_EQ(ParamUtils::GetNodeValue(&Frame(), Self(), "Badge"), fury > 0) << "the badge is visible to all";
        return fury;
    }
    static BattleOptions Options(int hero) {
        BattleOptions options;
        options.Players = options.Humans = 2;
        options.Heroes = {hero, 1001};
        return options;
    }
    tools::LocalBattle Battle;
};

// Fury ends five seconds after the last kill.
TEST(Fury, EachKillRestartsIt) {
    FuriousHero hero(1001);
    EXPECT_EQ(hero.After(1), 0);
    hero.Kills();
    EXPECT_EQ(hero.After(100), 200);
    hero.Kills();
    EXPECT_EQ(hero.After(148), 200);
    EXPECT_EQ(hero.After(4), 0);
}

TEST(Fury, AKillDoesNotReduceAnAbilitysFury) {
    const struct {
        int Hero, Fury, Ticks;
    } cases[] = {{1002, 250, 300}, {1008, 270, 390}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.Hero);
        FuriousHero hero(each.Hero);
        hero.UsesAbility();
        int waited = 0;
        while (hero.After(1) == 0 && waited < 60) ++waited;
        hero.Kills();
        EXPECT_EQ(hero.After(each.Ticks - 50), each.Fury);
        hero.Kills();
        EXPECT_EQ(hero.After(40), each.Fury);
        EXPECT_EQ(hero.After(20), 200) << "the fury of the last kill continues";
        EXPECT_EQ(hero.After(100), 0);
    }
}

} // namespace sim
