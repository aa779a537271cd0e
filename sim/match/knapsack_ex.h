#pragma once
#include "sim/model/core.h"
#include "sim/model/prop_type.h"

// What bots ask about backpacks.
namespace sim {

struct PropData;
struct PropInst;

namespace KnapsackEx {

// How much of a kind it carries. Tactical: 1 when the one held is not propId, so propId 0 asks whether it holds any.
int32_t GetPropCount(ThreadFrameView frame, EntityHandle entity, PropType propType, int32_t propId);
FixedNum GetTacticalRange(ThreadFrameView frame, EntityHandle entity);
bool CheckTacticalPos(ThreadFrameView frame, EntityHandle entity, FixedVector3 position); // can it throw just there
bool CheckPickProp(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst, const PropData& propData);
bool CheckTacticalPropID(ThreadFrameView frame, EntityHandle entity, int32_t value);

} // namespace KnapsackEx
} // namespace sim
