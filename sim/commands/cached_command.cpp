#include "sim/commands/cached_command.h"

#include "sim/commands/attack.h"
#include "sim/commands/switch.h"
#include "sim/commands/tac.h"
#include "sim/match/frame_extensions.h"

namespace sim {
namespace {

template <class Command>
struct CacheOf {
    EntityHandle Entity;
    std::unique_ptr<Command> Last;
    int32_t Number = 0;
};
template <class Command>
CacheOf<Command>& Cache() {
    static thread_local CacheOf<Command> cache;
    return cache;
}

} // namespace

template <class Command>
void CachedCommand<Command>::SetEntity(EntityHandle entity) {
    Cache<Command>().Entity = entity;
}
template <class Command>
void CachedCommand<Command>::InitCache(EntityHandle entity) {
    if (entity == Cache<Command>().Entity) Cache<Command>() = {entity, nullptr};
}
template <class Command>
void CachedCommand<Command>::SetCache(Frame& frame, const Command& command) {
    InitCachedCommands(Cache<Command>().Entity);
    Cache<Command>().Last = std::make_unique<Command>(command);
    Cache<Command>().Number = frame.Number();
}
template <class Command>
void CachedCommand<Command>::CheckCache(Frame& frame, EntityHandle entity) {
    using namespace FrameExtensions;
    if (entity != Cache<Command>().Entity || !(InMatching(frame) || InWaiting(frame) || InGaming(frame))) return;
    if (const auto* command = CommandExtensions::GetCommand<Command>(frame, entity)) SetCache(frame, *command);
}
template <class Command>
const Command* CachedCommand<Command>::HasCache(Frame& frame, int32_t window) {
    if (window < frame.Number() - Cache<Command>().Number) InitCache(Cache<Command>().Entity);
    return Cache<Command>().Last.get();
}
template struct CachedCommand<CommandAttack>;
template struct CachedCommand<CommandSwitch>;
template struct CachedCommand<CommandTac>;

void InitCachedCommands(EntityHandle entity) {
    CommandAttack::InitCache(entity);
    CommandSwitch::InitCache(entity);
    CommandTac::InitCache(entity);
}
void ResetCachedCommands() {
    Cache<CommandAttack>() = {};
    Cache<CommandSwitch>() = {};
    Cache<CommandTac>() = {};
}

} // namespace sim
