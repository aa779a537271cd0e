#pragma once
#include <memory>

#include "sim/model/core.h"

// The state graphs that run on entities, with their variables and timers. An entity needs a StateDevContainer to run
// graphs; each started graph is an instance with its own id, from 1. All state is stored in the frame. Simulation
// thread only.
namespace sim {

class SdGraph;
struct StateDevContainer;

namespace StateDevSystem {

// Starts a graph for a number of ticks, 0: until it is removed. Returns the instance id; 0 for graph 0, or if 100
// instances of the graph run on the entity already. The entity must have a StateDevContainer.
int32_t AddStateDev(Frame& frame, EntityHandle entity, int32_t graphId, int32_t duration);
// These send a removal event to the instance, which gets no more events then, and is freed later in the tick.
void RemoveStateDevByInstId(Frame& frame, EntityHandle entity, int32_t instId);
void RemoveStateDev(Frame& frame, EntityHandle entity, int32_t graphId); // the first instance of the graph
void RemoveAllStateDev(Frame& frame, EntityHandle entity);

// Variables by their key in the graph table; 0 if never set. "Temp" variables belong to a graph instance, "Keep" ones
// to the entity. The entity's modifiers apply to numbers when they are set and read; setters return the value as it
// would be read.
FixedNum GetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId);
FixedNum SetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedNum value, bool isAdd);
FixedNum GetKeepVar(Frame& frame, EntityHandle entity, int32_t key);
FixedNum SetKeepVar(Frame& frame, EntityHandle entity, int32_t key, FixedNum value, bool isAdd);
FixedVector3 GetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId);
FixedVector3 SetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedVector3 value);
FixedVector3 GetKeepV3(Frame& frame, EntityHandle entity, int32_t key);
FixedVector3 SetKeepV3(Frame& frame, EntityHandle entity, int32_t key, FixedVector3 value);

// Copies a graph before a battle needs it. Returns the number of copies available.
int32_t PreloadSdGraph(const SdGraph& graph);

std::unique_ptr<lockstep::SystemBase> Create(); // runs loops and timers

} // namespace StateDevSystem

namespace StateDevMainSystem {

// Starts a timer with the key of a variable. Its event is triggered once, after `time` ticks (at least 1), unless it is
// closed before.
void OpenOnceTimer(Frame& frame, EntityHandle entity, int32_t key, int32_t time);
void CloseOnceTimer(Frame& frame, EntityHandle entity, int32_t key); // closes all pending timers of the key

std::unique_ptr<lockstep::SystemBase> Create(); // runs delayed nodes, starts default graphs, and frees ended instances

} // namespace StateDevMainSystem

namespace StateDevRemoveSystem {
std::unique_ptr<lockstep::SystemBase> Create(); // frees the data of removed containers
}
} // namespace sim
