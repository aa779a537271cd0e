#pragma once
#include "lockstep/math/fixed.h"

// Sum of the modifiers that an entity holds, each multiplied by its count.
namespace sim {

using lockstep::FixedNum;

struct FilterTerms {
    FixedNum FixedValue;
    FixedNum Ratio; // in per mille
    FixedNum CorrectedValue;

    template <class Filter>
    void Add(const Filter& filter, int32_t count) {
        if (count < 1) return;
        FixedValue += filter.FixedValue * count;
        Ratio += filter.Ratio * count;
        CorrectedValue += filter.CorrectedValue * count;
    }
    constexpr bool IsZero() const { return FixedValue.Raw == 0 && Ratio.Raw == 0 && CorrectedValue.Raw == 0; }
    // max(0, C + (value + F) * (1000 + R) / 1000). Without any terms, the unchanged value.
    FixedNum Apply(FixedNum value) const;
    int32_t Apply(int32_t value) const; // integer part of the result
    // max(0, C + (value + F) * (1 + R / 1000)): the variant for graph variables, which rounds differently.
    FixedNum ApplyFactor(FixedNum value) const;
};

} // namespace sim
