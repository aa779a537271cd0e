#pragma once
#include "sim/model/core.h"
#include "sim/model/prop_type.h"

// Queries about the backpack, for bots.
namespace sim {

struct PropData;
struct PropInst;

namespace KnapsackEx {

// Amount of a kind of prop. Tactical: 1 if the held prop isn't propId, so propId 0 tests whether any is held.
int32_t GetPropCount(ThreadFrameView frame, EntityHandle entity, PropType propType, int32_t propId);
FixedNum GetTacticalRange(ThreadFrameView frame, EntityHandle entity);
// Whether a throw can hit exactly this position.
bool CheckTacticalPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position);
bool CheckPickProp(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst, const PropData& propData);
bool CheckTacticalPropID(ThreadFrameView frame, EntityHandle entity, int32_t value);

} // namespace KnapsackEx
} // namespace sim
