#include "sim/combat/combat_filter_utils.h"

#include "sim/tables/filter_terms.h"

namespace sim::CombatFilterUtils {

FixedNum GetValueByFormula(FixedNum value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue, bool isVague) {
    FilterTerms terms{fixedValue, ratio, correctedValue};
    return isVague ? terms.ApplyFactor(value) : terms.Apply(value);
}
int32_t GetValueByFormula(int32_t value, FixedNum fixedValue, FixedNum ratio, FixedNum correctedValue, bool isVague) {
    return GetValueByFormula(FixedNum(value), fixedValue, ratio, correctedValue, isVague).ToInt();
}

} // namespace sim::CombatFilterUtils
