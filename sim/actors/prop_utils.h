#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/prop.h"

// Which props near a character it can pick up, which it picks by itself, and stealing.
namespace sim {

struct PropData;

struct AutoPickPropData {
    int32_t NodeId = 0;
    int32_t InstId = 0;
    PropInst Prop;
    const sim::PropData* PropData = nullptr;
};

namespace PropUtils {

struct PickTest {
    bool CanPick = false;
    bool CanAutoPick = false;
};
PickTest CheckPropCanPick(ThreadFrameView frame, EntityHandle entity, const PropData& propData);
void PushToList(std::vector<AutoPickPropData>& list, const AutoPickPropData& candidate); // the best first

void FindNearPropNodes(ThreadFrameView frame, EntityHandle entity, std::vector<PropNode>& nodes);
// The lists start empty; null: not wanted.
void CheckPickProp(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& pickList,
                   std::vector<AutoPickPropData>* notPickList = nullptr);
void CheckPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>* canPickList,
               std::vector<AutoPickPropData>* autoPickList, std::vector<AutoPickPropData>* notPickList);
// What the character takes by itself, of the candidates or of all that is near.
void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list,
                   const std::vector<AutoPickPropData>& pickList);
void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list);

void StealProp(Frame& frame, EntityHandle entity); // one step, at this entity's turn

} // namespace PropUtils
} // namespace sim
