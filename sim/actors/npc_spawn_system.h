#pragma once
#include <memory>

#include "sim/model/core.h"

// Spawns the planned NPCs at their tick, at their place or near players chosen by their recent activity. Simulation
// thread only.
namespace sim::NpcSpawnSystem {

void InitNpcFrameData(Frame& frame); // resets the frame's lists of NPCs and planned spawns
void InsertEliteNpcRecord(Frame& frame, EntityHandle entity);
void RemoveEliteNpcRecord(Frame& frame, EntityHandle entity);
void RemoveAllNpc(Frame& frame);
// Weight of a player's current activity for NPC spawns nearby. Callable from any thread.
FixedNum CalcSpawnCondWeight(ThreadFrameView frame, EntityHandle entity);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::NpcSpawnSystem
