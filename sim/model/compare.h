#pragma once
#include "sim/model/enums.h"

namespace sim {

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
