#pragma once
#include "sim/model/core.h"

// What bots ask about a character's ability.
namespace sim {

struct AbilityData;

namespace AbilityEx {

// How the stick is held for a cast or throw at end: its length is the part of the range. range 0: full length.
FixedVector2 ConvertToDirection(FixedVector3 start, FixedVector3 end, FixedNum range);
const AbilityData* GetAbilityData(ThreadFrameView frame, EntityHandle entity); // null: it has no abilities
FixedNum GetAbilityRange(ThreadFrameView frame, EntityHandle entity);
bool CheckAbilityReady(ThreadFrameView frame, EntityHandle entity);
// Whether a cast or throw can hit just there: the condition allows it and leaves the aim alone.
bool CheckAimPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, int32_t conditionId, FixedNum range,
                 bool isThrow);
bool CheckAbilityPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
bool CheckTargetInAbilityRange(ThreadFrameView frame, EntityHandle entity, EntityHandle target,
                               FixedNum range); // 0: the range bots cast at

} // namespace AbilityEx
} // namespace sim
