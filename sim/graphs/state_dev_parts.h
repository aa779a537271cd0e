#pragma once
#include "sim/graphs/sd_core.h"
#include "sim/model/state_dev.h"

// Internal functions of the state-graph runtime.
namespace sim {

class SdNodes;

namespace StateDevSystem {
struct SdEventCall;
}
namespace sd {
// Runs an event node of a leased copy and the chain behind it, after call->Write has set its outputs. Exceptions are
// logged, not passed on.
void RunEvent(const SdNodes& nodes, int event, const SdContext& context,
              const StateDevSystem::SdEventCall* call = nullptr);
} // namespace sd

namespace StateDevSystem {
void LoopEvent(Frame& frame, EntityHandle entity);
void TimerEvent(Frame& frame, EntityHandle entity); // runs the timers that are due
} // namespace StateDevSystem

namespace StateDevMainSystem {
// Schedules a delayed node (OnSdDelayExecutionEvent); ignores all others.
void Schedule(Frame& frame, StateDevContainer& container, const SdNodes& nodes, int node, int32_t instId);
void DelayExecutionEvent(Frame& frame, EntityHandle entity); // runs the delayed nodes that are due
void FreeTick(Frame& frame, StateDevContainer& container);   // frees the delays and timers of the current tick
void RemoveAllTimer(Frame& frame, StateDevContainer& container);
void RemoveAllDelay(Frame& frame, StateDevContainer& container);

// Frees the instances that have ended, and ends those whose time is up.
void CheckRemoveStateDev(Frame& frame, EntityHandle entity);
// Ends all instances, and frees all collections of the container.
void RemoveAllStateDev(Frame& frame, EntityHandle entity);
} // namespace StateDevMainSystem
} // namespace sim
