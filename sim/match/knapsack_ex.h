#pragma once
#include "sim/model/core.h"
#include "sim/model/enums.h"

// What bots ask about backpacks.
namespace sim {

struct PropData;
struct PropInst;

namespace KnapsackEx {

int32_t GetPropCount(ThreadFrameView frame, EntityHandle entity, PropType propType, int32_t propId);
bool CheckPickProp(ThreadFrameView frame, EntityHandle entity, const PropInst& propInst, const PropData& propData);

} // namespace KnapsackEx
} // namespace sim
