#include "common/errors.h"
#include "sim/bots/ai_function.h"
#include "sim/model/compare.h"
#include "sim/model/frame.h"
#include "sim/model/goap_agent.h"

// AI functions that compare, compute and convert values.
namespace sim {

enum class AIMathOp : int32_t { Add, Subtract, Multiply, Divide };
ENUM_NAMES(AIMathOp, Add, Subtract, Multiply, Divide)

namespace {

template <class T>
bool Compare(SdBranchOp op, const T& a, const T& b) {
    if (op < SdBranchOp::E || op > SdBranchOp::NOE) throw common::ArgumentOutOfRangeError("CompareOp");
    return sim::Compare(a, op, b);
}

// Math and conversion functions return 0 for entities without a planner.
bool IsPlanned(ThreadFrameView frame, EntityHandle entity) {
    return frame->Has<AIBlackboardComponent>(entity) && frame->Has<GOAPAgent>(entity);
}

struct CompareInt : AIValueFunction<bool> {
    AIValueParam<int32_t> ValueA, ValueB;
    SdBranchOp CompareOp{};
    AI_ASSET(CompareInt, AIValueFunction<bool>, ValueA, ValueB, CompareOp)
    bool Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        int32_t a = ValueA.Resolve(frame, entity, context), b = ValueB.Resolve(frame, entity, context);
        return Compare(CompareOp, a, b);
    }
};

struct CompareFP : AIValueFunction<bool> {
    AIValueParam<FixedNum> ValueA, ValueB;
    SdBranchOp CompareOp{};
    AI_ASSET(CompareFP, AIValueFunction<bool>, ValueA, ValueB, CompareOp)
    bool Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        FixedNum a = ValueA.Resolve(frame, entity, context), b = ValueB.Resolve(frame, entity, context);
        return Compare(CompareOp, ReplaceNone(a), ReplaceNone(b));
    }
    // Max, Min and 0 stand for "none": they all count as the same small number.
    static FixedNum ReplaceNone(FixedNum value) {
        return value == FixedNum::Max() || value == FixedNum::Min() || value == 0 ? FixedNum(1) / 1000 : value;
    }
};

struct CompareFPVector3 : AIValueFunction<bool> {
    AIValueParam<FixedVector3> ValueA, ValueB;
    SdBranchOp CompareOp{};
    AI_ASSET(CompareFPVector3, AIValueFunction<bool>, ValueA, ValueB, CompareOp)
    bool Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        FixedVector3 a = ReplaceNone(ValueA.Resolve(frame, entity, context)),
                     b = ReplaceNone(ValueB.Resolve(frame, entity, context));
        if (CompareOp == SdBranchOp::E) return a == b;
        if (CompareOp == SdBranchOp::NOE) return a != b;
        return Compare(CompareOp, a.SqrLength(), b.SqrLength());
    }
    static FixedVector3 ReplaceNone(FixedVector3 value) {
        return value == FixedVector3::MaxValue() || value == FixedVector3::MinValue() ? FixedVector3() : value;
    }
};

struct MathInt : AIValueFunction<int32_t> {
    AIValueParam<int32_t> ValueA, ValueB;
    AIMathOp MathOp{};
    AI_ASSET(MathInt, AIValueFunction<int32_t>, ValueA, ValueB, MathOp)
    int32_t Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        if (!IsPlanned(frame, entity)) return 0;
        int32_t a = ValueA.Resolve(frame, entity, context), b = ValueB.Resolve(frame, entity, context);
        switch (MathOp) {
        case AIMathOp::Add:
            return a + b;
        case AIMathOp::Subtract:
            return a - b;
        case AIMathOp::Multiply:
            return a * b;
        case AIMathOp::Divide:
            return b == 0 ? 0 : int32_t(int64_t(a) / b);
        }
        throw common::ArgumentOutOfRangeError("MathOp");
    }
};

struct MathFP : AIValueFunction<FixedNum> {
    AIValueParam<FixedNum> ValueA, ValueB;
    AIMathOp MathOp{};
    AI_ASSET(MathFP, AIValueFunction<FixedNum>, ValueA, ValueB, MathOp)
    FixedNum Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        if (!IsPlanned(frame, entity)) return 0;
        FixedNum a = ValueA.Resolve(frame, entity, context), b = ValueB.Resolve(frame, entity, context);
        switch (MathOp) {
        case AIMathOp::Add:
            return a + b;
        case AIMathOp::Subtract:
            return a - b;
        case AIMathOp::Multiply:
            return a * b;
        case AIMathOp::Divide:
            return a / b;
        }
        throw common::ArgumentOutOfRangeError("MathOp");
    }
};

struct MathFPVector3 : AIValueFunction<FixedVector3> {
    AIValueParam<FixedVector3> ValueA, ValueB;
    AIMathOp MathOp{};
    AI_ASSET(MathFPVector3, AIValueFunction<FixedVector3>, ValueA, ValueB, MathOp)
    FixedVector3 Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        if (!IsPlanned(frame, entity)) return {};
        FixedVector3 a = ValueA.Resolve(frame, entity, context), b = ValueB.Resolve(frame, entity, context);
        if (MathOp == AIMathOp::Add) return a + b;
        if (MathOp == AIMathOp::Subtract) return a - b;
        throw common::ArgumentOutOfRangeError("MathOp");
    }
};

struct ConvertToFP : AIValueFunction<FixedNum> {
    AIValueParam<int32_t> Value;
    AI_ASSET(ConvertToFP, AIValueFunction<FixedNum>, Value)
    FixedNum Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        return IsPlanned(frame, entity) ? FixedNum(Value.Resolve(frame, entity, context)) : FixedNum();
    }
};

struct ConvertToInt : AIValueFunction<int32_t> {
    AIValueParam<FixedNum> Value;
    AI_ASSET(ConvertToInt, AIValueFunction<int32_t>, Value)
    int32_t Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const override {
        return IsPlanned(frame, entity) ? Value.Resolve(frame, entity, context).ToInt() : 0; // rounds down
    }
};

} // namespace
} // namespace sim
