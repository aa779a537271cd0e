#pragma once
#include "sim/combat/filter_system.h"
#include "sim/combat/kda_record_system.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/interaction_system.h"
#include "sim/match/poison_circle_system.h"
#include "sim/match/reward_system.h"
#include "sim/match/versus_system.h"
#include "sim/setup/system_makers.h"
#include "sim/tables/birth_config.h"
#include "tests/sim/battle_fixture.h"

namespace sim::tests {

// A match from its first tick, with only the systems for the match rules.
struct Match : Battle {
    explicit Match(GameModel mode = GameModel::Battle, const SimMap* map = nullptr)
        : Battle({&StateDevRemoveSystem::Create, &MainSystem::Create, &InteractionMainSystem::Create,
                  &InteractionSystem::Create, &StateDevSystem::Create, &PoisonCircleSystem::Create,
                  &KdaRecordSystem::Create, &RewardSystem::Create, &VersusSystem::Create, &StateDevMainSystem::Create,
                  &FilterSystem::Create},
                 1, map) {
        BirthConfig::GameModel1 = mode;
        _globals_& g = *Frame.Global();
        g.GameInitTick = g.MatchEndTick = g.GameBanInteractTick = g.GameStartTick = 0;
        Run(); // the matching phase begins
    }
    void StartGame() {
        Frame.GameMatchEnd();
        Frame.BanInteract();
        Frame.GameStart();
    }
    EntityHandle Circle() const { return Frame.Global()->PoisonCircleEntity; }
};

} // namespace sim::tests
