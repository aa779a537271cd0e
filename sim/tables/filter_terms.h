#pragma once
#include "lockstep/math/fixed.h"

// What the modifiers that an entity holds add up to: each counts as often as it is held.
namespace sim {

using namespace lockstep;

struct FilterTerms {
    FixedNum FixedValue;
    FixedNum Ratio; // per mille
    FixedNum CorrectedValue;

    template <class Filter>
    void Add(const Filter& filter, int32_t count) {
        if (count < 1) return;
        FixedValue += filter.FixedValue * count;
        Ratio += filter.Ratio * count;
        CorrectedValue += filter.CorrectedValue * count;
    }
    constexpr bool IsZero() const { return FixedValue.Raw == 0 && Ratio.Raw == 0 && CorrectedValue.Raw == 0; }
    // max(0, C + (value + F) * (1000 + R) / 1000), and the value itself without terms.
    FixedNum Apply(FixedNum value) const;
    int32_t Apply(int32_t value) const; // the integer part of it
    // max(0, C + (value + F) * (1 + R / 1000)): the form of graph variables, which rounds elsewhere.
    FixedNum ApplyFactor(FixedNum value) const;
};

} // namespace sim
