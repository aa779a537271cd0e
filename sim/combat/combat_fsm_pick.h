#pragma once
#include "sim/model/core.h"

// Moves props from a pile on the map into the backpack.
namespace sim {

struct PropInst;

namespace CombatFsmPick {

// Whether the entity can take that prop now. propId: which it is, 0 when it isn't there or out of reach.
bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId, int32_t& propId);
bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId);
PropInst GetTempPropInst(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId); // all 0: none
// In its pile, valid until that changes. Null: none.
PropInst* GetPropInst(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId);
int32_t PickProp(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId); // the prop's id; 0: it is gone
void RemovePropInst(Frame& frame, int32_t nodeId, int32_t instId);
void CheckRemoveNode(Frame& frame, int32_t nodeId); // drops what is used up, and the pile when it is empty

} // namespace CombatFsmPick
} // namespace sim
