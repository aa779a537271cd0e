#pragma once
#include <span>
#include <vector>

#include "lockstep/frame/collections.h"
#include "sim/model/core.h"
#include "sim/model/perception.h"
#include "sim/model/prop.h"

// Queries about prop nodes and loot boxes, for bots. A mask selects kinds of props. NodeId 0 in the result: none found.
// ignoreCollecting: skips props that a character is already picking up.
namespace sim::PropNodeEx {

PropNode GetNearestProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, ECollectPropType mask,
                        bool randomProp, bool ignoreCollecting, bool isShowLog);
// ignore: skips boxes within this distance of the nearest enemy.
PropNode GetNearestPropBox(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedNum ignore,
                           PropBoxState state, bool randomProp, bool isShowLog);
// The nearest weapon; if there is none, the nearest tactical prop, then any prop.
PropNode GetNecessaryProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, bool ignoreCollecting,
                          bool isShowLog);
// Amount in the prop node that the bot can still take; 0 or below: nothing. node can be null. The second function
// counts each weapon as one.
int32_t GetPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                         bool ignoreCollecting, bool isShowLog);
int32_t GetEnvPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                            bool ignoreCollecting, bool isShowLog);
FixedVector3 GetPropPosition(ThreadFrameView frame, EntityHandle entity, const PropNode* node, bool isShowLog);
// Makes the bot pick a prop from the node and returns true. If it must switch weapons first, it does that and returns
// false. `prop` is the chosen prop, empty if there is none.
bool PickPropInst(ThreadFrameView frame, EntityHandle entity, const PropNode& node, ECollectPropType mask,
                  PropInst& prop);

// Adds the nodes in range, nearest first. distances holds their squared distances.
void GetRangeProps(FixedVector3 point, FixedNum range, const FrameDictionary<int32_t, PropNode>& nodes,
                   std::vector<int32_t>& ids, std::vector<FixedNum>& distances);
// Insertion index that keeps the list sorted; the index of an equal element if the binary search hits one.
template <class T>
int FindInsertIndex(const std::vector<T>& list, const T& value) {
    int low = 0, high = int(list.size()) - 1;
    while (low <= high) {
        int middle = low + (high - low) / 2;
        if (list[size_t(middle)] == value) return middle;
        if (list[size_t(middle)] < value)
            low = middle + 1;
        else
            high = middle - 1;
    }
    return low;
}

} // namespace sim::PropNodeEx
