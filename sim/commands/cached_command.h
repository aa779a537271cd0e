#pragma once
#include <memory>

#include "sim/commands/command.h"

namespace sim {

// The last attack, switch or throw of the followed player, kept for the client to send again when it came too early. At
// most one of the three is kept, outside the rolled-back frame, for the thread that simulates.
template <class Command>
struct CachedCommand {
    static void SetEntity(EntityHandle entity); // the followed one
    static void CheckCache(Frame& frame, EntityHandle entity);
    static void SetCache(Frame& frame, const Command& command);
    static void InitCache(EntityHandle entity);                   // empties it, if it is his
    static const Command* HasCache(Frame& frame, int32_t window); // null when older than that many ticks
};
void InitCachedCommands(EntityHandle entity); // all three
void ResetCachedCommands();                   // and forgets whose they are

} // namespace sim
