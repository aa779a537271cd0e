#pragma once
#include <vector>

#include "sim/model/core.h"
#include "sim/model/prop.h"

// Finds the props near a character that it can pick up or picks up automatically, and steals props from a distance.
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
void PushToList(std::vector<AutoPickPropData>& list, const AutoPickPropData& candidate); // sorted, best first

void FindNearPropNodes(ThreadFrameView frame, EntityHandle entity, std::vector<PropNode>& nodes);
// Both clear the lists first. A list may be null.
void CheckPickProp(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& pickList,
                   std::vector<AutoPickPropData>* notPickList = nullptr);
void CheckPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>* canPickList,
               std::vector<AutoPickPropData>* autoPickList, std::vector<AutoPickPropData>* notPickList);
// Props that the character picks up automatically, out of pickList or of everything in reach.
void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list,
                   const std::vector<AutoPickPropData>& pickList);
void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list);

void StealProp(Frame& frame, EntityHandle entity); // at most one prop, once per StealPropInterval1 ticks

} // namespace PropUtils
} // namespace sim
