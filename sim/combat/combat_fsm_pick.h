#pragma once
#include "sim/model/core.h"

// Moves props from a prop node on the map to the backpack.
namespace sim {

struct PropInst;

namespace CombatFsmPick {

// Whether the entity can pick up the prop now. propId receives its prop id; 0: gone or out of reach.
bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId, int32_t& propId);
bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId);
PropInst GetTempPropInst(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId); // all 0: none
// Valid until the node's list of props changes. Null: gone or out of reach.
PropInst* GetPropInst(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId);
// Returns the prop id; 0: gone or out of reach.
int32_t PickProp(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId);
void RemovePropInst(Frame& frame, int32_t nodeId, int32_t instId);
void CheckRemoveNode(Frame& frame, int32_t nodeId); // removes used-up props, and the node if it is empty

} // namespace CombatFsmPick
} // namespace sim
