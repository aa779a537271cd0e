/*
 * Connects node ports with numbers and vectors stored per entity under a key. IsKeep chooses
 * between two sets of StateDevSystem calls, of which the temporary ones also take context.InstId;
 * the node value pair goes through ParamUtils and has no such choice. SdGetVar and SdGetVector can
 * read from another entity, whereas SdSetVar, SdSetVector and SdAtomicCount write only to the one
 * running the graph. Numeric writers put the number returned by the store on their outputs, not
 * their input.
 */
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/frame.h"

// Graph nodes that read and write graph variables. A variable with value 0 counts as unset: both read as the node's
// default.
namespace sim::nodes {
namespace {

// Value of a node's inputs: Value if it is wired, else IntValue.
FixedNum InputValue(const SdIn<SdPortFP>& value, const SdIn<SdPortInt>& intValue) {
    // The test is for wiring, not for the number: a wired Value of 0 still wins over IntValue.
    return value ? value.Value() : FixedNum(intValue.Value());
}

struct SdGetVar : SdValue {
    SdVarKey KeyName;
    // Has to match the setting of the node that writes the key, since it selects which
    // StateDevSystem call does the reading.
    bool IsKeep = false;
    FixedNum Default;
    SdIn<SdPortFP> DefaultFP;
    SdIn<SdPortEntity> TargetEntity;
    SdOut<SdPortFP> Value;
    SdOut<SdPortInt> IntValue;
    SD_NODE(SdGetVar, SdValue, KeyName, IsKeep, Default, DefaultFP, TargetEntity, Value, IntValue)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdGetVar Execute");
        EntityHandle target = TargetEntity.Or(context.Entity);
        FixedNum value = IsKeep ? StateDevSystem::GetKeepVar(context.F, target, KeyName.Key())
                                : StateDevSystem::GetTempVar(context.F, target, KeyName.Key(), context.InstId);
        // A wired DefaultFP beats Default. With Default 5 and no wire, a variable that was
        // explicitly set to 0 reads as 5, so a graph that needs a real 0 must keep the default at
        // 0.
        if (value == FixedNum()) value = DefaultFP.Or(Default);
        Value = value;
        IntValue = value.ToInt();
    }
};

// Writes a variable of the entity that runs the graph.
FixedNum SetVar(const SdContext& context, bool isKeep, int32_t key, FixedNum value, bool isAdd) {
    // Callers rely on the returned number being the one now stored: with isAdd, SdAtomicCount
    // compares it with its maximum as the new total.
    return isKeep ? StateDevSystem::SetKeepVar(context.F, context.Entity, key, value, isAdd)
                  : StateDevSystem::SetTempVar(context.F, context.Entity, key, context.InstId, value, isAdd);
}

struct SdSetVar : SdValue {
    SdVarKey KeyName;
    bool IsKeep = false;
    bool IsAdd = false;
    SdIn<SdPortFP> Value;
    SdIn<SdPortInt> IntValue;
    SdOut<SdPortFP> BackValue;
    SdOut<SdPortInt> BackIntValue;
    std::string Format; // not used; for graph editors
    SD_NODE(SdSetVar, SdValue, KeyName, IsKeep, IsAdd, Value, IntValue, BackValue, BackIntValue, Format)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetVar Execute");
        // With IsAdd the input is only the step, so both outputs are taken from the result of the
        // write.
        FixedNum value = SetVar(context, IsKeep, KeyName.Key(), InputValue(Value, IntValue), IsAdd);
        BackValue = value;
        BackIntValue = value.ToInt();
    }
};

struct SdGetVector : SdValue {
    SdVarKey KeyName;
    bool IsKeep = false;
    FixedVector2 DefaultV2; // horizontal; takes precedence over DefaultV3
    FixedVector3 DefaultV3;
    SdIn<SdPortEntity> TargetEntity;
    SdOut<SdPortV2> V2;
    SdOut<SdPortV3> V3;
    SD_NODE(SdGetVector, SdValue, KeyName, IsKeep, DefaultV2, DefaultV3, TargetEntity, V2, V3)

    void Do(const SdContext& context) override {
        EntityHandle target = TargetEntity.Or(context.Entity);
        FixedVector3 value = IsKeep ? StateDevSystem::GetKeepV3(context.F, target, KeyName.Key())
                                    : StateDevSystem::GetTempV3(context.F, target, KeyName.Key(), context.InstId);
        // Only a vector with all components zero counts as unset, so a stored (0, 2, 0) is
        // returned as it is. DefaultV2 follows the same rule: left at (0, 0), it gives way to
        // DefaultV3.
        if (value == FixedVector3()) value = DefaultV2 == FixedVector2() ? DefaultV3 : FromXZ(DefaultV2);
        V3 = value;
        // Height is dropped: (1, 4, 2) comes out as (1, 2).
        V2 = FixedVector2{value.X, value.Z};
    }
};

struct SdSetVector : SdValue {
    SdVarKey KeyName;
    bool IsKeep = false;
    SdIn<SdPortV2> ValV2;
    SdIn<SdPortV3> ValV3;
    SdOut<SdPortV2> V2;
    SdOut<SdPortV3> V3;
    SD_NODE(SdSetVector, SdValue, KeyName, IsKeep, ValV2, ValV3, V2, V3)

    void Do(const SdContext& context) override {
        // A wired ValV3 wins; otherwise the two components of ValV2 become X and Z.
        FixedVector3 value = ValV3.Or(FromXZ(ValV2.Value()));
        if (IsKeep)
            StateDevSystem::SetKeepV3(context.F, context.Entity, KeyName.Key(), value);
        else
            StateDevSystem::SetTempV3(context.F, context.Entity, KeyName.Key(), context.InstId, value);
        V3 = value;
        V2 = FixedVector2{value.X, value.Z};
    }
};

struct SdGetNodeValue : SdValue {
    SdVarKey KeyName;
    FixedNum Default;
    SdIn<SdPortFP> DefaultFP;
    SdIn<SdPortEntity> TargetEntity;
    SdOut<SdPortFP> Value;
    SdOut<SdPortInt> IntValue;
    SD_NODE(SdGetNodeValue, SdValue, KeyName, Default, DefaultFP, TargetEntity, Value, IntValue)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdGetNodeValue Execute");
        FixedNum value = ParamUtils::GetNodeValue(context.F, TargetEntity.Or(context.Entity), KeyName.Key());
        if (value == FixedNum()) value = DefaultFP.Or(Default);
        Value = value;
        IntValue = value.ToInt();
    }
};

struct SdSetNodeValue : SdValue {
    SdVarKey KeyName;
    bool IsAdd = false;
    SdIn<SdPortFP> Value;
    SdIn<SdPortInt> IntValue;
    SdIn<SdPortEntity> target;
    SdOut<SdPortFP> BackValue;
    SdOut<SdPortInt> BackIntValue;
    std::string Format; // not used; for graph editors
    SD_NODE(SdSetNodeValue, SdValue, KeyName, IsAdd, Value, IntValue, target, BackValue, BackIntValue, Format)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetNodeValue Execute");
        // Unlike SdSetVar, this node can write to another entity, through its target input.
        FixedNum value = ParamUtils::ChangeNodeValue(context.F, target.Or(context.Entity), KeyName.Key(),
                                                     InputValue(Value, IntValue), IsAdd);
        BackValue = value;
        BackIntValue = value.ToInt();
    }
};

// Counts how often the node runs. At the maximum, resets the counter and runs MaxAc.
struct SdAtomicCount : SdValue {
    // Names an ordinary variable, so SdGetVar with the same key and IsKeep can read the count, and
    // SdSetVar on that key changes it.
    SdVarKey KeyName;
    bool IsKeep = false;
    // Turns the node into a pure reset: it writes 0 and never runs MaxAc.
    bool IsReset = false;
    int32_t MaxValue = 1;
    SdIn<SdPortInt> InputMaxValue;
    SdOut<SdPortInt> Value;
    SdLink MaxAc;
    SD_NODE(SdAtomicCount, SdValue, KeyName, IsKeep, IsReset, MaxValue, InputMaxValue, Value, MaxAc)

    void Do(const SdContext& context) override {
        // Both writes go through here so that Value follows the stored counter. On the run that
        // reaches the maximum, Value therefore ends at 0, not at the maximum.
        auto set = [&](int32_t value, bool isAdd) {
            FixedNum count = SetVar(context, IsKeep, KeyName.Key(), value, isAdd);
            Value = count.ToInt();
            return count;
        };
        FixedNum count = set(IsReset ? 0 : 1, !IsReset);
        // With a maximum of 3, runs give 1, 2 and then 3, which triggers. Using >= also catches a
        // counter already past a maximum that InputMaxValue has lowered: at 4 with a new maximum
        // of 3, the next run gives 5 and triggers.
        if (!IsReset && count >= FixedNum(InputMaxValue.Or(MaxValue))) {
            set(0, false);
            // Must follow the reset: nodes behind this link then see a counter of 0, and if they
            // lead back to this node, counting starts afresh instead of triggering again at once
            // on the old total.
            MaxAc.Execute(context);
        }
    }
};

} // namespace
} // namespace sim::nodes
