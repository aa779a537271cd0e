#include "sim/graphs/sd_core.h"

// Graph nodes for arithmetic.
namespace sim::nodes {

enum class StateMathOp : int32_t { Add, Minus, Multi, Divide, Surplus, Min, Max }; // Surplus: remainder of a division
ENUM_NAMES(StateMathOp, Add, Minus, Multi, Divide, Surplus, Min, Max)
enum class StateMathV2 : int32_t { Add, Minus, Normalized }; // Normalized: uses only A
ENUM_NAMES(StateMathV2, Add, Minus, Normalized)
enum class StateMathV3 : int32_t { Add, Minus, Normalized };
ENUM_NAMES(StateMathV3, Add, Minus, Normalized)

namespace {

struct SdMathInt : SdValue {
    SdNeeded<SdPortInt> ValueA, ValueB;
    SdOut<SdPortInt> BackVal;
    StateMathOp Operation{};
    SD_NODE(SdMathInt, SdValue, ValueA, ValueB, BackVal, Operation)

    void Do(const SdContext&) override { BackVal = Compute(ValueA.Value(), ValueB.Value()); }
    int32_t Compute(int32_t a, int32_t b) const {
        int64_t wide = a; // 64 bits, because INT32_MIN / -1 would overflow
        switch (Operation) {
        case StateMathOp::Add:
            return a + b;
        case StateMathOp::Minus:
            return a - b;
        case StateMathOp::Multi:
            return a * b;
        case StateMathOp::Divide:
            return int32_t(b == 0 ? wide : wide / b);
        case StateMathOp::Surplus:
            return int32_t(b == 0 ? wide : wide % b);
        case StateMathOp::Min:
            return std::min(a, b);
        case StateMathOp::Max:
            return std::max(a, b);
        }
        return 0;
    }
};

struct SdMathFP : SdAction {
    SdIn<SdPortFP> ValueA, ValueB;
    StateMathOp Op{};
    SdOut<SdPortFP> Value;
    SD_NODE(SdMathFP, SdAction, ValueA, ValueB, Op, Value)

    void Do(const SdContext&) override { Value = Compute(ValueA.Value(), ValueB.Value()); }
    FixedNum Compute(FixedNum a, FixedNum b) const {
        switch (Op) {
        case StateMathOp::Add:
            return a + b;
        case StateMathOp::Minus:
            return a - b;
        case StateMathOp::Multi:
            return a * b;
        case StateMathOp::Divide:
            return a / b;
        case StateMathOp::Surplus:
            return b == FixedNum() ? a : a % b;
        case StateMathOp::Min:
            return std::min(a, b);
        case StateMathOp::Max:
            return std::max(a, b);
        }
        return {};
    }
};

template <class Vector, class Op>
Vector Compute(Vector a, Op op, Vector b) {
    switch (op) {
    case Op::Add:
        return a + b;
    case Op::Minus:
        return a - b;
    case Op::Normalized:
        return a.Normalized();
    }
    return {};
}

struct SdMathV2 : SdValue {
    SdIn<SdPortV2> ValueA, ValueB;
    StateMathV2 Op{};
    SdOut<SdPortV2> Value;
    SD_NODE(SdMathV2, SdValue, ValueA, ValueB, Op, Value)
    void Do(const SdContext&) override { Value = Compute(ValueA.Value(), Op, ValueB.Value()); }
};

struct SdMathV3 : SdValue {
    SdIn<SdPortV3> ValueA, ValueB;
    StateMathV3 Op{};
    SdOut<SdPortV3> Value;
    SD_NODE(SdMathV3, SdValue, ValueA, ValueB, Op, Value)
    void Do(const SdContext&) override { Value = Compute(ValueA.Value(), Op, ValueB.Value()); }
};

} // namespace
} // namespace sim::nodes
