#pragma once
#include "sim/model/compare.h"
#include "sim/model/core.h"

// Buffs: timed effects that a source gives a holder; the buff's own state graph does the work. Removing only marks
// them; they go, with their graphs, when the system runs next.
namespace sim::BuffMainSystem {

// duration: ticks, 0 for ever, -1 as in the table. Returns the id of the instance added or refreshed; 0: refused.
int32_t AddBuff(Frame& frame, EntityHandle source, EntityHandle entity, int32_t buffId, int32_t duration = -1);
void RemoveBuffById(Frame& frame, EntityHandle entity, int32_t buffId);
void RemoveBuffByInstId(ThreadFrameView frame, EntityHandle entity, int32_t instId);
// Of a buff that stacks. isInterrupt: noted when none of its layers is left.
void RemoveBuffLayer(Frame& frame, EntityHandle entity, int32_t buffId, int32_t layer, bool isInterrupt);
// Those of the tag (-1: any) for which "level op the buff's level" does not hold.
void RemoveBuffGather(Frame& frame, EntityHandle entity, int32_t tag, int32_t level, SdBranchOp op);
std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::BuffMainSystem
