#pragma once
#include <span>
#include <vector>

#include "sim/model/core.h"

// How props come onto the map: from the scene's places, and from characters. What lies there is kept by
// sim/match/frame_extensions_props.h.
namespace sim {

enum class PropDotCreateType : int32_t;
struct PropDistributeData;
struct PropDotData;
struct PropInst;
struct PropNode;

namespace PropNodeUtils {

void InitProp(Frame& frame);  // what belongs to this phase of the match
void ResetProp(Frame& frame); // clears the map
// Draws a resource's props and spreads them over its points. createProp: each one lies on the map at once, else it is
// only listed. False: the dot has no resource.
bool InitResource(Frame& frame, const PropDotData& dot, std::vector<PropDistributeData>& propDs, bool createProp);
bool FallingProps(Frame& frame, FixedVector3 position, FixedVector3 eulerAngles, int32_t resourceId,
                  std::vector<PropDistributeData>& propDs, bool createProp);
bool CreateProp(Frame& frame, const PropInst& prop, FixedVector2 point);

// Drops a prop near the character, or at a target that isn't zero. False: this character leaves nothing on the map.
bool AvatarCreateProp(Frame& frame, EntityHandle entity, const PropInst& prop, FixedVector3 target = {});
// Adds what a dying avatar leaves, and takes it from the avatar.
void GetDeathDropProps(Frame& frame, EntityHandle entity, std::vector<PropInst>& drops);
void ChangeDropProps(std::vector<PropInst>& list, const PropInst& prop); // one entry per prop, but for weapons
// Both append: piles as large as the table wants them, and one pile of each prop.
void SplitPile(std::span<const PropInst> list, std::vector<PropInst>& back);
void MergePile(std::span<const PropInst> list, std::vector<PropInst>& back);

// What is placed in this phase, and a drawn prop with what the tables give it: a weapon comes with its bullets.
bool IsPlacedNow(const Frame& frame, PropDotCreateType type);
PropDistributeData DistributeData(int32_t propId, int32_t value, FixedVector2 point);

FixedNum PickReach(ThreadFrameView frame, EntityHandle entity);
bool CheckPickable(ThreadFrameView frame, EntityHandle entity, FixedVector3 position, const PropNode& node);

} // namespace PropNodeUtils
} // namespace sim
