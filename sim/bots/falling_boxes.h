#pragma once
#include "sim/model/core.h"

// Loot boxes dropped by bots. AI actions run in worker slices, so they only queue the boxes; AIMainSystem creates them
// in the same tick.
namespace sim {

struct AIAgent;
struct AIFallingBox;

namespace FallingBoxes {
void Add(ThreadFrameView frame, AIAgent& agent, const AIFallingBox& box);
void Create(Frame& frame, EntityHandle entity); // creates the entity's queued boxes
} // namespace FallingBoxes

} // namespace sim
