#pragma once
#include "common/enum_names.h"

namespace sim {

// Comparison operators of state graphs and buffs: equal, less, greater, less or equal, greater or equal, not equal.
enum class SdBranchOp : int32_t { E, LT, GT, LTE, GTE, NOE };
ENUM_NAMES(SdBranchOp, E, LT, GT, LTE, GTE, NOE)

template <class T>
bool Compare(T a, SdBranchOp op, T b) {
    switch (op) {
    case SdBranchOp::E:
        return a == b;
    case SdBranchOp::LT:
        return a < b;
    case SdBranchOp::GT:
        return a > b;
    case SdBranchOp::LTE:
        return a <= b;
    case SdBranchOp::GTE:
        return a >= b;
    case SdBranchOp::NOE:
        return a != b;
    }
    return false;
}

} // namespace sim
