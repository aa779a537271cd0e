#pragma once
#include <memory>

#include "sim/commands/command.h"

namespace sim {

// The last attack, switch or throw command of the followed player, kept until it is accepted: the client sends it again
// if the character couldn't act yet. At most one of the three is kept. The cache belongs to the simulating thread and
// isn't part of the frame, so rollbacks don't change it.
template <class Command>
struct CachedCommand {
    static void SetEntity(EntityHandle entity); // sets the followed entity
    static void CheckCache(Frame& frame, EntityHandle entity);
    static void SetCache(Frame& frame, const Command& command);
    static void InitCache(EntityHandle entity);                   // clears it if it belongs to the entity
    static const Command* HasCache(Frame& frame, int32_t window); // window: maximum age in ticks; null if older
};
void InitCachedCommands(EntityHandle entity); // clears the kept command if it belongs to the entity
void ResetCachedCommands();                   // clears the kept command and the followed entity

} // namespace sim
