#include "sim/tables/filter_terms.h"

namespace sim {

FixedNum FilterTerms::Apply(FixedNum value) const {
    if (IsZero()) return value;
    // Multiplies in 128 bits: very large damage values, which are meant to kill, would overflow 64 bits.
    const __int128 product = __int128((value + FixedValue).Raw) * (Ratio + FixedNum(1000)).Raw;
    return Max(0, CorrectedValue + FixedNum::FromRaw(int64_t(product >> FixedNum::Bits)) / 1000);
}

int32_t FilterTerms::Apply(int32_t value) const { return IsZero() ? value : Apply(FixedNum(value)).ToInt(); }

FixedNum FilterTerms::ApplyFactor(FixedNum value) const {
    if (IsZero()) return value;
    return Max(0, CorrectedValue + (value + FixedValue) * (Ratio / FixedNum(1000) + FixedNum(1)));
}

} // namespace sim
