#pragma once
#include <span>
#include <vector>

#include "sim/model/core.h"

// Places props on the map: at the scene's spawn points, or dropped by characters. sim/match/frame_extensions_props.h
// stores the props that are on the map.
namespace sim {

enum class PropDotCreateType : int32_t;
struct PropDistributeData;
struct PropDotData;
struct PropInst;
struct PropNode;

namespace PropNodeUtils {

void InitProp(Frame& frame);  // places the props of the current match phase
void ResetProp(Frame& frame); // removes all props from the map
// Draws a resource's props and spreads them over its points. All are added to propDs; with createProp they are placed
// on the map, too. Returns false if the dot has no resource.
bool InitResource(Frame& frame, const PropDotData& dot, std::vector<PropDistributeData>& propDs, bool createProp);
bool FallingProps(Frame& frame, FixedVector3 position, FixedVector3 eulerAngles, int32_t resourceId,
                  std::vector<PropDistributeData>& propDs, bool createProp);
bool CreateProp(Frame& frame, const PropInst& prop, FixedVector2 point);

// Drops a prop near the character, or at target if that isn't zero. Returns false if the character drops no props.
bool AvatarCreateProp(Frame& frame, EntityHandle entity, const PropInst& prop, FixedVector3 target = {});
// Moves what a dying avatar drops from the avatar to drops.
void GetDeathDropProps(Frame& frame, EntityHandle entity, std::vector<PropInst>& drops);
// Adds prop to the entry of the same prop, except for weapons, which get one each.
void ChangeDropProps(std::vector<PropInst>& list, const PropInst& prop);
// Split props into piles of the table's size, or merge them into one pile per prop. Both append to back.
void SplitPile(std::span<const PropInst> list, std::vector<PropInst>& back);
void MergePile(std::span<const PropInst> list, std::vector<PropInst>& back);

// Whether props of this type are placed in the current match phase.
bool IsPlacedNow(const Frame& frame, PropDotCreateType type);
// A prop with its table's skin. The value of a weapon is the table's number of bullets.
PropDistributeData DistributeData(int32_t propId, int32_t value, FixedVector2 point);

FixedNum PickReach(ThreadFrameView frame, EntityHandle entity);
bool CheckPickable(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, const PropNode& node);

} // namespace PropNodeUtils
} // namespace sim
