#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/frame.h"

// Graph nodes that set numeric parameters of an entity, such as countdowns.
namespace sim::nodes {
namespace {

struct SdChangeAcState : SdAction {
    int32_t Val = 0;
    SdIn<SdPortInt> InputVal;
    SdOut<SdPortInt> OutVal;
    SD_NODE(SdChangeAcState, SdAction, Val, InputVal, OutVal)

    void Do(const SdContext& context) override {
        OutVal = ParamUtils::ChangeAcState(context.F, context.Entity, InputVal.Or(Val));
    }
};

// Defines a node that sets a parameter, or adds to it if IsAdd. OutVal is the new value.
#define SD_PARAM(Node, Function)                                                               \
    struct Node : SdAction {                                                                   \
        int32_t Val = 0;                                                                       \
        SdIn<SdPortInt> InputVal;                                                              \
        bool IsAdd = false;                                                                    \
        SdOut<SdPortInt> OutVal;                                                               \
        SD_NODE(Node, SdAction, Val, InputVal, IsAdd, OutVal)                                  \
        void Do(const SdContext& context) override {                                           \
            OutVal = ParamUtils::Function(context.F, context.Entity, InputVal.Or(Val), IsAdd); \
        }                                                                                      \
    };
SD_PARAM(SdChangePlayerPenetrateBullet, ChangePlayerPenetrateBullet)
SD_PARAM(SdChangeWallPenetrateBullet, ChangeWallPenetrateBullet)
SD_PARAM(SdChangeShapeState, ChangeShapeState)
#undef SD_PARAM

// Starts the entity's countdown, of TotalVal ticks.
struct SdSetTime : SdAction {
    int32_t TotalVal = 0;
    SdIn<SdPortInt> InputTotalVal;
    bool isTimeGrow = false; // the countdown is shown counting up
    SD_NODE(SdSetTime, SdAction, TotalVal, InputTotalVal, isTimeGrow)

    void Do(const SdContext& context) override {
        ParamUtils::SetTime(context.F, context.Entity, InputTotalVal.Or(TotalVal), isTimeGrow);
    }
};
struct SdAddTime : SdAction {
    int32_t Val = 0;
    SdIn<SdPortInt> InputVal;
    SdOut<SdPortInt> BackVal; // amount actually added
    SD_NODE(SdAddTime, SdAction, Val, InputVal, BackVal)

    void Do(const SdContext& context) override {
        BackVal = ParamUtils::AddTime(context.F, context.Entity, InputVal.Or(Val));
    }
};

// Applies the formula of the modifier tables to any value. InputRatio is in per mille.
struct SdChangeParams : SdAction {
    SdIn<SdPortFP> InputVal, InputFixedValue, InputRatio, InputCorrectedValue;
    SdOut<SdPortFP> OutVal;
    SD_NODE(SdChangeParams, SdAction, InputVal, InputFixedValue, InputRatio, InputCorrectedValue, OutVal)

    void Do(const SdContext&) override {
        ProfilerScope scope("SdChangeParams Execute");
        OutVal = CombatFilterUtils::GetValueByFormula(InputVal.Value(), InputFixedValue.Value(), InputRatio.Value(),
                                                      InputCorrectedValue.Value(), true);
    }
};

struct SdChangeBattleTick : SdAction {
    int32_t Tick = 0; // below 1: the character's BattleTick
    SdIn<SdPortInt> InputTick;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeBattleTick, SdAction, Tick, InputTick, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeBattleTick Execute");
        CombatFsmUtils::ChangeBattleTick(context.F, Target.OrIfNone(context.Entity), InputTick.Or(Tick));
    }
};

} // namespace
} // namespace sim::nodes
