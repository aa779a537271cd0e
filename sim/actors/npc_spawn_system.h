#pragma once
#include <memory>

#include "sim/model/core.h"

// Brings the planned NPCs into the match, at their tick or to players who are quiet at that time. Simulation thread
// only.
namespace sim::NpcSpawnSystem {

void InitNpcFrameData(Frame& frame); // the frame's lists
void InsertEliteNpcRecord(Frame& frame, EntityHandle entity);
void RemoveEliteNpcRecord(Frame& frame, EntityHandle entity);
void RemoveAllNpc(Frame& frame);
// How much a player's doings attract NPCs now. Any thread.
FixedNum CalcSpawnCondWeight(ThreadFrameView frame, EntityHandle entity);

std::unique_ptr<lockstep::SystemBase> Create();

} // namespace sim::NpcSpawnSystem
