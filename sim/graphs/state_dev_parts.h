#pragma once
#include "sim/graphs/sd_core.h"
#include "sim/model/state_dev.h"

// Between the parts of the graph runtime only.
namespace sim {

class SdNodes;

namespace StateDevSystem {
struct SdEventCall;
}
namespace sd {
// Runs an event node of a leased copy and the chain behind it, when the call has written its values. Errors are logged
// and don't pass.
void RunEvent(const SdNodes& nodes, int event, const SdContext& context,
              const StateDevSystem::SdEventCall* call = nullptr);
} // namespace sd

namespace StateDevSystem {
void LoopEvent(Frame& frame, EntityHandle entity);
void TimerEvent(Frame& frame, EntityHandle entity); // the timers that end now
} // namespace StateDevSystem

namespace StateDevMainSystem {
// Delayed nodes. Schedule does nothing for nodes of other kinds.
void Schedule(Frame& frame, StateDevContainer& container, const SdNodes& nodes, int node, int32_t instId);
void DelayExecutionEvent(Frame& frame, EntityHandle entity); // those due now
void FreeTick(Frame& frame, StateDevContainer& container);   // what was kept for the current tick
void RemoveAllTimer(Frame& frame, StateDevContainer& container);
void RemoveAllDelay(Frame& frame, StateDevContainer& container);

// Frees the instances that have ended, and ends those whose time is up.
void CheckRemoveStateDev(Frame& frame, EntityHandle entity);
// Ends everything and gives back every collection of the container.
void RemoveAllStateDev(Frame& frame, EntityHandle entity);
} // namespace StateDevMainSystem
} // namespace sim
