#pragma once
#include <memory>

#include "sim/model/core.h"

// The graphs that run on entities, their variables and timers. An entity runs graphs through its StateDevContainer;
// each started graph is an instance with an id of its own, from 1. All of it lives in the frame. Simulation thread
// only.
namespace sim {

class SdGraph;
struct StateDevContainer;

namespace StateDevSystem {

// Starts a graph for a number of ticks, 0: until it is removed. Returns the instance id; 0 for graph 0, and for one
// that runs there 100 times already. The entity must have a StateDevContainer.
int32_t AddStateDev(Frame& frame, EntityHandle entity, int32_t graphId, int32_t duration);
// These tell the graph that it ends. It hears nothing more then, and is freed later in the tick.
void RemoveStateDevByInstId(Frame& frame, EntityHandle entity, int32_t instId);
void RemoveStateDev(Frame& frame, EntityHandle entity, int32_t graphId); // the first instance of the graph
void RemoveAllStateDev(Frame& frame, EntityHandle entity);

// Variables by their key in the graph table, 0 when never written. "Temp" ones belong to a graph instance, "Keep" ones
// to the entity. Numbers pass the entity's modifiers on the way in and out; setting returns what is read then.
FixedNum GetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId);
FixedNum SetTempVar(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedNum value, bool isAdd);
FixedNum GetKeepVar(Frame& frame, EntityHandle entity, int32_t key);
FixedNum SetKeepVar(Frame& frame, EntityHandle entity, int32_t key, FixedNum value, bool isAdd);
FixedVector3 GetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId);
FixedVector3 SetTempV3(Frame& frame, EntityHandle entity, int32_t key, int32_t instId, FixedVector3 value);
FixedVector3 GetKeepV3(Frame& frame, EntityHandle entity, int32_t key);
FixedVector3 SetKeepV3(Frame& frame, EntityHandle entity, int32_t key, FixedVector3 value);

// Makes copies of a graph before a battle needs them; returns how many lie ready.
int32_t PreloadSdGraph(const SdGraph& graph);

std::unique_ptr<lockstep::SystemBase> Create(); // loops and timers

} // namespace StateDevSystem

namespace StateDevMainSystem {

// A timer by a variable's key: its event comes once, `time` ticks (1 or more) from now, unless it is closed before.
void OpenOnceTimer(Frame& frame, EntityHandle entity, int32_t key, int32_t time);
void CloseOnceTimer(Frame& frame, EntityHandle entity, int32_t key); // every pending one of that key

std::unique_ptr<lockstep::SystemBase> Create(); // delays, first graphs, and the end of instances

} // namespace StateDevMainSystem

namespace StateDevRemoveSystem {
std::unique_ptr<lockstep::SystemBase> Create(); // clears up behind a container
}
} // namespace sim
