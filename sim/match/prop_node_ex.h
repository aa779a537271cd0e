#pragma once
#include <span>
#include <vector>

#include "lockstep/frame/collections.h"
#include "sim/model/core.h"
#include "sim/model/perception.h"
#include "sim/model/prop.h"

// What bots ask about piles of props and loot boxes. A mask names kinds of props. An empty node (NodeId 0) means none.
// ignoreCollecting: leaves out props that somebody picks up already.
namespace sim::PropNodeEx {

PropNode GetNearestProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, ECollectPropType mask,
                        bool randomProp, bool ignoreCollecting, bool isShowLog);
// ignore: no box that near to the nearest player.
PropNode GetNearestPropBox(ThreadFrameView frame, EntityHandle entity, FixedNum range, FixedNum ignore,
                           PropBoxState state, bool randomProp, bool isShowLog);
// The nearest weapon before anything else, then tactical props, then whatever there is.
PropNode GetNecessaryProp(ThreadFrameView frame, EntityHandle entity, FixedNum range, bool ignoreCollecting,
                          bool isShowLog);
// How much of the pile the bot could still take; 0 or below: nothing. Null: no pile. The second form counts each weapon
// as one.
int32_t GetPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                         bool ignoreCollecting, bool isShowLog);
int32_t GetEnvPropPickCount(ThreadFrameView frame, EntityHandle entity, const PropNode* node, ECollectPropType mask,
                            bool ignoreCollecting, bool isShowLog);
FixedVector3 GetPropPosition(ThreadFrameView frame, EntityHandle entity, const PropNode* node, bool isShowLog);
// Makes the bot pick a prop of the pile: true. Or switch weapons first: false, with that prop. prop is empty: nothing
// to pick.
bool PickPropInst(ThreadFrameView frame, EntityHandle entity, const PropNode& node, ECollectPropType mask,
                  PropInst& prop);

// Adds the nodes in range, the nearest first; distances holds their squared distances.
void GetRangeProps(FixedVector3 point, FixedNum range, const FrameDictionary<int32_t, PropNode>& nodes,
                   std::vector<int32_t>& ids, std::vector<FixedNum>& distances);
// Where the value belongs in the sorted list: at an equal element when the search meets one.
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
