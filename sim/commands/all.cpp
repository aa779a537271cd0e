#include "sim/commands/all.h"

#include <algorithm>

#include "sim/model/command_setup.h"

namespace sim {
namespace {

template <class... Command>
void AddAll(CommandFactories& factories) {
    constexpr int numbers[] = {Command::ClassId...};
    static_assert(std::ranges::adjacent_find(numbers, [](int a, int b) { return b != a + 1; }) == std::end(numbers),
                  "commands are listed by ClassId, without gaps: a new one comes last");
    (factories.Add(std::make_unique<Command>()), ...);
}

} // namespace

void CommandFactorySetup::AddCommandFactoriesUser(CommandFactories& factories) {
    AddAll<CommandAIControl, CommandAttack, CommandDiscardProp, CommandGameEvent, CommandMark, CommandCue,
           CommandPickProp, CommandReload, CommandReplenishBlood, CommandSpell, CommandSwitch, CommandTac,
           CommandSearchPath, CommandRaycast, CommandEnvEntity, CommandEnvProp, CommandEnvWidget, CommandFovObstacle,
           CommandEntityInstantiated, CommandRebirth, CommandSurrender, CommandMsg, CommandMatchEnd, CommandSyncPlayers,
           CommandChallengeTipClick, CommandLoadFinish, CommandTest>(factories);
}

} // namespace sim
