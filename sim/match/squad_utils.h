#pragma once
#include "sim/model/core.h"

// Which side an entity is on: a character's squad, anything else's team. 0: nobody's.
namespace sim::SquadUtils {

int32_t Flag(ThreadFrameView frame, EntityHandle entity);
inline bool AreAllies(int32_t flag, int32_t other) { return flag == other; }
int32_t Index(ThreadFrameView frame, EntityHandle entity); // place in the squad; -100: no character
void SetIndex(Frame& frame, EntityHandle entity);          // the lowest place free
void UpdateFlag(Frame& frame, EntityHandle entity, int32_t flag, int32_t index); // changes sides

} // namespace sim::SquadUtils
