#pragma once
#include "sim/model/core.h"

// Queries about a character's ability, for bots.
namespace sim {

struct AbilityData;

namespace AbilityEx {

// Aim vector for a cast or throw from start to end, as from the stick: its length is the fraction of the range. range
// 0: length 1.
FixedVector2 ConvertToDirection(FixedVector3 start, FixedVector3 end, FixedNum range);
const AbilityData* GetAbilityData(ThreadFrameView frame, EntityHandle entity); // null: the entity has no ability
FixedNum GetAbilityRange(ThreadFrameView frame, EntityHandle entity);
bool CheckAbilityReady(ThreadFrameView frame, EntityHandle entity);
// Whether a cast or throw can hit exactly this position: the ability's condition allows it and doesn't change the aim.
bool CheckAimPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, int32_t conditionId, FixedNum range,
                 bool isThrow);
bool CheckAbilityPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
// range 0: the ability's AICastRange.
bool CheckTargetInAbilityRange(ThreadFrameView frame, EntityHandle entity, EntityHandle target, FixedNum range);

} // namespace AbilityEx
} // namespace sim
