#pragma once
#include "sim/model/core.h"

namespace lockstep {
class CommandBase;
}
namespace sim {

struct Input;
struct InputLink;

// What a character does and can do, whoever steers it.
namespace AvatarEx {

// The input that steers the entity: an AI's, else its player's. link: the entity's; null: none. Null: nobody steers it.
Input* GetPLayerInput(ThreadFrameView frame, EntityHandle entity, const InputLink* link);
// The first command of that class that drives the entity in this tick: an AI's own, else its player's. Null: none.
const CommandBase* GetPlayerCommand(ThreadFrameView frame, EntityHandle entity, int classId);

FixedVector3 GetEntityRandomPos(ThreadFrameView frame, EntityHandle self, EntityHandle target, FixedNum minRange,
                                FixedNum maxRange, bool correct, bool isShowLog);

} // namespace AvatarEx
} // namespace sim
