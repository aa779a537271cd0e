#pragma once
#include "sim/model/core.h"

// Loot boxes that bots leave. Their actions run in worker slices and only note them; the main-thread AI system makes
// them in the same tick, entity by entity.
namespace sim {

struct AIAgent;
struct AIFallingBox;

namespace FallingBoxes {
void Add(ThreadFrameView frame, AIAgent& agent, const AIFallingBox& box);
void Create(Frame& frame, EntityHandle entity); // all that the entity noted
} // namespace FallingBoxes

} // namespace sim
