#pragma once
#include "sim/model/core.h"

// The team of an entity: a character's squad, or the team of an obstacle. 0: none.
namespace sim::SquadUtils {

int32_t Flag(ThreadFrameView frame, EntityHandle entity);
inline bool AreAllies(int32_t flag, int32_t other) { return flag == other; }
int32_t Index(ThreadFrameView frame, EntityHandle entity); // index within the squad; -100: not a character
void SetIndex(Frame& frame, EntityHandle entity);          // assigns the lowest free index
void UpdateFlag(Frame& frame, EntityHandle entity, int32_t flag, int32_t index); // changes the team

} // namespace sim::SquadUtils
