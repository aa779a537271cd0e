#pragma once
#include <span>

#include "common/record.h"
#include "sim/model/core.h"

// Weighted random choice, with or without repetition.
namespace sim {

template <class T>
struct RandomWeightOf {
    T Value{};
    int32_t Weight = 0;
    bool IsPicked = false; // already returned by a draw
    RECORD(RandomWeightOf, 0, Value, Weight)
};
using RandomWeight = RandomWeightOf<int32_t>;

namespace RandomWeightUtil {

// Draws a number from 0 to total - 1 from the entity's generator, or from the frame's if the entity is null (simulation
// thread only).
int Draw(ThreadFrameView frame, EntityHandle entity, int32_t total);

// Chooses an entry by weight, with one call of Draw. If the weights sum to less than 1, it draws nothing and returns
// `none`. With `independent`, entries that were already picked can be chosen again.
template <class T>
T GetRandomWeightValue(ThreadFrameView frame, EntityHandle entity, std::span<RandomWeightOf<T>> weights,
                       bool independent, T none = {}) {
    int32_t total = 0;
    for (const auto& w : weights)
        if (independent || !w.IsPicked) total += w.Weight;
    if (total < 1) return none;
    int32_t r = Draw(frame, entity, total), sum = 0;
    for (auto& w : weights) {
        if (!independent && w.IsPicked) continue;
        sum += w.Weight;
        if (r >= sum) continue;
        w.IsPicked = true;
        return w.Value;
    }
    return weights[0].Value;
}
inline int32_t GetRandomWeightValue(ThreadFrameView frame, EntityHandle entity, std::span<RandomWeight> weights,
                                    bool independent) {
    return GetRandomWeightValue<int32_t>(frame, entity, weights, independent, -1);
}

} // namespace RandomWeightUtil
} // namespace sim
