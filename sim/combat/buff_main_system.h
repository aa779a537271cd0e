#pragma once
#include "sim/model/compare.h"
#include "sim/model/core.h"

// Buffs: timed effects that a source applies to a holder, implemented by the buff's state graph. Removing a buff only
// marks it: it is deleted with its graph when the system runs next.
namespace sim::BuffMainSystem {

// duration: in ticks, 0: unlimited, -1: the table's. Returns the instance id of the buff added or refreshed; 0:
// refused.
int32_t AddBuff(Frame& frame, EntityHandle source, EntityHandle entity, int32_t buffId, int32_t duration = -1);
void RemoveBuffById(Frame& frame, EntityHandle entity, int32_t buffId);
void RemoveBuffByInstId(ThreadFrameView frame, EntityHandle entity, int32_t instId);
// Removes layers of a buff that stacks. isInterrupt is stored in the buff if no layer is left.
void RemoveBuffLayer(Frame& frame, EntityHandle entity, int32_t buffId, int32_t layer, bool isInterrupt);
// Removes the buffs of a tag (-1: any) for which the comparison "level op buff's level" is false.
void RemoveBuffGather(Frame& frame, EntityHandle entity, int32_t tag, int32_t level, SdBranchOp op);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::BuffMainSystem
