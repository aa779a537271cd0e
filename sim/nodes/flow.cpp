#include "lockstep/assets/map.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/common_container.h"
#include "sim/model/compare.h"
#include "sim/model/frame.h"
#include "sim/model/harm.h"
#include "sim/model/knapsack.h"
#include "sim/model/weapon.h"
#include "sim/tables/arguments.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/weapon_config.h"

// Graph nodes for control flow: branches, loops and delays.
namespace sim::nodes {
namespace {

// Follows one of two links.
struct SdBranch : SdNode {
    SdLink True, False;
    SD_FIELDS(SdNode, True, False)

    virtual bool Test(const SdContext& context) = 0;
    SdLink Execute(const SdContext& context) override { return Test(context) ? True : False; }
};
// Runs one of two links, then continues with Next.
struct SdBranchThenNext : SdBranch {
    SdLink Next;
    SD_FIELDS(SdBranch, Next)

    SdLink Execute(const SdContext& context) override {
        SdLink chosen = SdBranch::Execute(context);
        if (!Next) return chosen;
        chosen.Execute(context);
        return Next;
    }
};

struct SdBranchInt : SdBranchThenNext {
    SdIn<SdPortInt> ValueA, ValueB;
    SdBranchOp Op{};
    SD_NODE(SdBranchInt, SdBranchThenNext, ValueA, ValueB, Op)
    bool Test(const SdContext&) override { return Compare(ValueA.Value(), Op, ValueB.Value()); }
};

struct SdBranchFp : SdBranch {
    SdIn<SdPortFP> ValueA, ValueB;
    SdBranchOp Op{};
    SD_NODE(SdBranchFp, SdBranch, ValueA, ValueB, Op)
    bool Test(const SdContext&) override { return Compare(ValueA.Value(), Op, ValueB.Value()); }
};

// Tests whether the value is one of four. Unset candidates are 0, and are compared, too.
struct SdBranchInt2 : SdBranchThenNext {
    SdIn<SdPortInt> Value;
    SdIn<SdPortInt> InputValue0, InputValue1, InputValue2, InputValue3;
    int32_t Value0 = 0, Value1 = 0, Value2 = 0, Value3 = 0;
    bool IsEqual = false; // false: tests that the value is none of them
    SD_NODE(SdBranchInt2, SdBranchThenNext, Value, InputValue0, Value0, InputValue1, Value1, InputValue2, Value2,
            InputValue3, Value3, IsEqual)

    bool Test(const SdContext&) override {
        int32_t value = Value.Value();
        bool isAny = value == InputValue0.Or(Value0) || value == InputValue1.Or(Value1) ||
                     value == InputValue2.Or(Value2) || value == InputValue3.Or(Value3);
        return isAny == IsEqual;
    }
};

struct SdBranchMapName : SdBranchThenNext {
    std::string Name1, Name2, Name3;
    SD_NODE(SdBranchMapName, SdBranchThenNext, Name1, Name2, Name3)

    bool Test(const SdContext& context) override {
        const SimulationSettings* settings = context.F.Settings();
        std::string_view map = settings ? std::string_view(settings->MapName) : std::string_view();
        return map == Name1 || map == Name2 || map == Name3;
    }
};

struct SdBranchModel : SdBranchThenNext {
    GameModel Model{};
    SD_NODE(SdBranchModel, SdBranchThenNext, Model)
    bool Test(const SdContext&) override { return Model == BirthConfig::GameModel1; }
};

struct SdBranchKeyName : SdBranch {
    SdIn<SdPortObj<std::string_view>> ValueA;
    std::string ValueB;
    SD_NODE(SdBranchKeyName, SdBranch, ValueA, ValueB)
    bool Test(const SdContext&) override { return ValueA.Value() == ValueB; }
};

// Runs the link of the value's range, then continues with Next: Next0 up to Val1, Next1 up to Val2, Next2 up to Val3,
// Next3 above. A threshold that isn't greater than the previous one is ignored, as are all after it.
struct SdCheckInt : SdNode {
    SdIn<SdPortInt> Value;
    int32_t Val = 0;
    int32_t Val1 = 0, Val2 = 0, Val3 = 0;
    SdLink Next0, Next1, Next2, Next3, Next;
    SD_NODE(SdCheckInt, SdNode, Next0, Next1, Next2, Next3, Next, Val1, Val2, Val3, Val, Value)

    const SdLink& Band(int32_t value) const {
        if (value <= Val1) return Next0;
        if (Val1 >= Val2) return Next3;
        if (value <= Val2) return Next1;
        if (Val2 >= Val3) return Next3;
        return value <= Val3 ? Next2 : Next3;
    }
    SdLink Execute(const SdContext& context) override {
        Band(Value.Or(Val)).Execute(context);
        return Next;
    }
};

// Tests whether the list has at least Val entities.
struct SdCheckCount : SdBranch {
    int32_t Val = 0;
    SdIn<SdPortList> Entities;
    SD_NODE(SdCheckCount, SdBranch, Val, Entities)

    bool Test(const SdContext&) override {
        const auto* list = Entities.Get<EntityHandle>();
        return list && int32_t(list->size()) >= Val;
    }
};

struct SdCheckExistsEntity : SdBranch {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdCheckExistsEntity, SdBranch, Target)
    bool Test(const SdContext& context) override { return context.F.Exists(Target.Or(context.Entity)); }
};

struct SdCheckCombatFsm : SdBranch {
    SdIn<SdPortEntity> Target;
    ICombatState InputState{};
    SdOut<SdPortInt> OutState;
    SD_NODE(SdCheckCombatFsm, SdBranch, Target, InputState, OutState)

    bool Test(const SdContext& context) override {
        const CombatFsm* fsm = context.F.TryGet<CombatFsm>(Target.Or(context.Entity));
        OutState = fsm ? int32_t(fsm->State) : 0;
        return fsm && CombatUtils::InState(InputState, fsm->State);
    }
};

struct SdCheckCanUpgrade : SdBranch {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdCheckCanUpgrade, SdBranch, Target)

    bool Test(const SdContext& context) override {
        const Knapsack* knapsack = context.F.TryGet<Knapsack>(Target.Or(context.Entity));
        return knapsack && (knapsack->CanUpgradeWeapon || knapsack->CanUpgradeProp);
    }
};

struct SdCheckHarmSource : SdBranch {
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    HarmSource Source1{}, Source2{}, Source3{};
    bool Include = false; // false: tests that it is none of them
    SD_NODE(SdCheckHarmSource, SdBranch, HarmInfo, Source1, Source2, Source3, Include)

    bool Test(const SdContext&) override {
        HarmSource source = HarmInfo.Value().Source;
        return (source == Source1 || source == Source2 || source == Source3) == Include;
    }
};

struct SdEliminateHarmSource : SdBranch {
    sim::HarmSource HarmSource{};
    SdNeeded<SdPortObj<sim::HarmInfo>> HarmInfo;
    SD_NODE(SdEliminateHarmSource, SdBranch, HarmSource, HarmInfo)
    bool Test(const SdContext&) override { return HarmInfo.Value().Source != HarmSource; }
};

// Tests whether the target is currently protected from repeated damage with this key from this source.
struct SdCheckRepetitionHarm : SdBranch {
    SdIn<SdPortEntity> Source;
    SdNeeded<SdPortEntity> Target;
    int32_t Key = 0;
    SdIn<SdPortInt> InputKey;
    SD_NODE(SdCheckRepetitionHarm, SdBranch, Source, Target, Key, InputKey)

    bool Test(const SdContext& context) override {
        return KdaRecordSystem::CheckRepetitionHarm(context.F, Target.Value(), Source.OrIfNone(context.Entity),
                                                    InputKey.Or(Key));
    }
};

// Returns the entity that caused the removal of this one, and tests whether it still exists.
struct SdCheckDamageableKiller : SdBranch {
    SdOut<SdPortEntity> Killer;
    SD_NODE(SdCheckDamageableKiller, SdBranch, Killer)

    bool Test(const SdContext& context) override {
        const CommonContainer* common = context.F.TryGet<CommonContainer>(context.Entity);
        if (!common) return false;
        Killer = common->Killer;
        return common->Killer && context.F.Exists(common->Killer);
    }
};

struct SdCheckWeaponType : SdBranch {
    WeaponType Type1 = WeaponType::None, Type2 = WeaponType::None, Type3 = WeaponType::None;
    SD_NODE(SdCheckWeaponType, SdBranch, Type1, Type2, Type3)

    bool Test(const SdContext& context) override {
        ProfilerScope scope("CheckWeaponType Execute");
        WeaponType type = WeaponConfig::GetData(WeaponUtils::Weapon(context.F, context.Entity).WeaponId).WeaponType;
        return type == Type1 || type == Type2 || type == Type3;
    }
};

// Runs True or False by the target's invisibility, then continues with Next. Entities that can't be invisible run
// neither.
struct SdAvatarInvisible : SdNode {
    SdLink Next, True, False;
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> LastTick, InvisibleTick;
    SD_NODE(SdAvatarInvisible, SdNode, Next, True, False, Target, LastTick, InvisibleTick)

    SdLink Execute(const SdContext& context) override {
        if (const auto* invisible = context.F.TryGet<AvatarInvisible>(Target.OrIfNone(context.Entity))) {
            LastTick = invisible->LastTick;
            InvisibleTick = invisible->InvisibleDuration;
            (invisible->IsInvisible ? True : False).Execute(context);
        }
        return Next;
    }
};

// Tests whether the target has all props. Continues with True or False, never with Next.
struct SdHasAllProp : SdAction {
    std::string Props; // prop ids, as in "101,205"
    SdIn<SdPortEntity> Target;
    SdLink True, False;
    SD_NODE(SdHasAllProp, SdAction, Props, Target, True, False)

    std::vector<int32_t> Ids;
    void Init() override { Ids = CombatUtils::ParseIntArguments(Props); }
    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdHasProp Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        bool hasAll = !Ids.empty() && std::all_of(Ids.begin(), Ids.end(), [&](int32_t id) {
            return KnapsackUtils::HasProp(context.F, target, id);
        });
        return hasAll ? True : False;
    }
};

// Runs Deal for each item of the list, including items that Deal adds. Without a list, the chain ends here, and Next
// doesn't run.
template <class Port>
struct SdForeachOf : SdNode {
    using T = typename Port::Type;
    SdLink Next, Deal;
    SdIn<SdPortList> Collection;
    SdOut<Port> CurrItem;
    SD_FIELDS(SdNode, Next, Deal, Collection, CurrItem)

    SdLink ForEach(const SdContext& context) {
        if (!Collection.Get<T>()) return {};
        for (size_t i = 0;; ++i) {
            const std::vector<T>* list = Collection.Get<T>();
            if (!list || i >= list->size()) break;
            CurrItem = T((*list)[i]);
            Deal.Execute(context);
        }
        return Next;
    }
};
struct SdForeach : SdForeachOf<SdPortEntity> {
    SD_NODE(SdForeach, SdForeachOf<SdPortEntity>)
    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdForeach Execute");
        return ForEach(context);
    }
};
struct SdForeachIntList : SdForeachOf<SdPortInt> {
    SD_NODE(SdForeachIntList, SdForeachOf<SdPortInt>)
    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdForeachIntList Execute");
        return ForEach(context);
    }
};

// Runs Deal Count times; Deal can change the count. If Count is 0, the chain ends here, and Next doesn't run.
struct SdForeachNum : SdNode {
    SdLink Next, Deal;
    SdIn<SdPortInt> Count;
    SD_NODE(SdForeachNum, SdNode, Next, Deal, Count)

    SdLink Execute(const SdContext& context) override {
        if (Count.Value() == 0) return {};
        ProfilerScope scope("SdForeachNum Execute");
        for (int32_t i = 0; Deal && i < Count.Value(); ++i) Deal.Execute(context);
        return Next;
    }
};

struct SdSequence : SdNode {
    std::vector<SdLink> Children;
    SD_NODE(SdSequence, SdNode, Children)

    SdLink Execute(const SdContext& context) override {
        ProfilerScope scope("SdSequence Execute");
        if (!context.F.Exists(context.Entity)) return {};
        for (const SdLink& child : Children) {
            ProfilerScope childScope("SdSequence Child Execute");
            child.Execute(context);
        }
        return {};
    }
};

// Runs Deal at intervals; the node itself must run in every tick. The first time is DelayTime + 1 ticks after
// StartTime.
struct SdDelayIntervalExecute : SdNode {
    int32_t DelayTime = 0;
    int32_t IntervalTime = 30; // ticks; 0: runs Deal only once
    int32_t ExecuteNum = 0;    // maximum number of runs; 0: unlimited
    SdIn<SdPortInt> StartTime; // 0: the tick at which the graph started
    SdIn<SdPortInt> InputDelayTime, InputIntervalTime;
    SdLink Next, Deal;
    SD_NODE(SdDelayIntervalExecute, SdNode, DelayTime, IntervalTime, ExecuteNum, StartTime, InputDelayTime,
            InputIntervalTime, Next, Deal)

    bool IsDue(const SdContext& context) const {
        int32_t start = StartTime.Value() != 0 ? StartTime.Value() : context.CreatedAt;
        int32_t interval = InputIntervalTime.Or(IntervalTime);
        int32_t elapsed = context.F.Number() - start - InputDelayTime.Or(DelayTime) - 1;
        if (elapsed < 0) return false;
        if (interval == 0) return elapsed == 0;
        return elapsed % interval == 0 && (ExecuteNum == 0 || elapsed / interval < ExecuteNum);
    }
    SdLink Execute(const SdContext& context) override {
        if (IsDue(context)) Deal.Execute(context);
        return context.F.Exists(context.Entity) ? Next : SdLink();
    }
};

// Ends the graph instance. Chains that are already running are completed.
struct SdQuit : SdNode {
    SD_NODE(SdQuit, SdNode)
    SdLink Execute(const SdContext& context) override {
        StateDevSystem::RemoveStateDevByInstId(context.F, context.Entity, context.InstId);
        return {};
    }
};

// Example of the available field types, for graph editors.
struct SdTest : SdNode {
    int64_t longField = 0;
    std::string stringField;
    int32_t layerMaskField = 0;
    SD_NODE(SdTest, SdNode, longField, stringField, layerMaskField)
};

// Has no effect; existing graphs contain it.
struct SdRectCollision : SdAction {
    FixedNum Width = 1, Length = 1;
    SdOut<SdPortList> HitObjs;
    SD_NODE(SdRectCollision, SdAction, Width, Length, HitObjs)
};

// Has no effect; existing graphs contain it.
struct SdThreadSafeTestAction : SdAction {
    SD_NODE(SdThreadSafeTestAction, SdAction)
};

} // namespace
} // namespace sim::nodes
