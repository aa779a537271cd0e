#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/movement_main_system.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/poison_circle_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar_state.h"
#include "sim/model/casting.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/exclude_collision.h"
#include "sim/model/frame.h"
#include "sim/model/obstacle.h"
#include "sim/model/prop_picker.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"

// Nodes that set what other systems go by: weapons, countdowns and the like, collisions, and how a character is seen.
namespace sim::nodes {
namespace {

// The upgrade level of weapons that the character gets from now on.
struct SdChangeWeaponExtraLevel : SdAction {
    int32_t Level = 0;
    SdIn<SdPortInt> InputLevel;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeWeaponExtraLevel, SdAction, Level, InputLevel, Target)

    void Do(const SdContext& context) override {
        if (auto* container = context.F.TryGet<WeaponContainer>(Target.OrIfNone(context.Entity)))
            container->ExtraLevel = InputLevel.Or(Level);
    }
};

// A weapon for a while, and back to the old one.
struct SdInExclusiveWeapon : SdAction {
    int32_t WeaponId = 0;
    SdIn<SdPortInt> BulletVal; // unwired: a full clip
    SD_NODE(SdInExclusiveWeapon, SdAction, WeaponId, BulletVal)

    void Do(const SdContext& context) override {
        if (WeaponId != 0) WeaponUtils::InExtraWeapon(context.F, context.Entity, WeaponId, BulletVal.Or(-1));
    }
};
struct SdOutExclusiveWeapon : SdAction {
    SD_NODE(SdOutExclusiveWeapon, SdAction)
    void Do(const SdContext& context) override { WeaponUtils::OutExtraWeapon(context.F, context.Entity); }
};

struct SdUpgradeWeapon : SdAction {
    int32_t Cost = 0;
    int32_t Index = 0; // slot; 0: the weapon in hand
    int32_t Level = 0;
    SdIn<SdPortInt> InputLevel;
    SdIn<SdPortEntity> Target;
    bool mustInIdle = true;
    SD_NODE(SdUpgradeWeapon, SdAction, Cost, Index, Level, InputLevel, Target, mustInIdle)

    void Do(const SdContext& context) override {
        WeaponUtils::UpgradeWeapon(context.F, Target.OrIfNone(context.Entity), Cost, Index, InputLevel.Or(Level),
                                   mustInIdle);
    }
};

struct SdChangeWeaponNodeType : SdAction {
    bool IsHide = true;
    SD_NODE(SdChangeWeaponNodeType, SdAction, IsHide)

    void Do(const SdContext& context) override {
        if (auto* container = context.F.TryGet<WeaponContainer>(context.Entity)) container->WeaponNodeIsHide = IsHide;
    }
};

// The client repeats what its player pressed lately.
struct SdUseCacheCommand : SdAction {
    int32_t num = 5;
    SD_NODE(SdUseCacheCommand, SdAction, num)

    void Do(const SdContext& context) override {
        EntityCommandBufferSystem::PushEvent<EventOnUseCacheCommand>(context.F, context.Entity, num);
    }
};

// As if the tactical prop had been used now.
struct SdSignTacticalCoolDown : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdSignTacticalCoolDown, SdAction, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSignTacticalCoolDown Execute");
        auto* prop = context.F.TryGet<AvatarTacticalProp>(Target.OrIfNone(context.Entity));
        if (!prop) return;
        prop->InCoolDown = true;
        prop->LastUseTick = context.F.Number();
    }
};

struct SdChangeAcState : SdAction {
    int32_t Val = 0;
    SdIn<SdPortInt> InputVal;
    SdOut<SdPortInt> OutVal;
    SD_NODE(SdChangeAcState, SdAction, Val, InputVal, OutVal)

    void Do(const SdContext& context) override {
        OutVal = ParamUtils::ChangeAcState(context.F, context.Entity, InputVal.Or(Val));
    }
};

// Numbers that are set or added to. OutVal is what they are then.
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

// The entity's countdown, in ticks.
struct SdSetTime : SdAction {
    int32_t TotalVal = 0;
    SdIn<SdPortInt> InputTotalVal;
    bool isTimeGrow = false; // shown counting up
    SD_NODE(SdSetTime, SdAction, TotalVal, InputTotalVal, isTimeGrow)

    void Do(const SdContext& context) override {
        ParamUtils::SetTime(context.F, context.Entity, InputTotalVal.Or(TotalVal), isTimeGrow);
    }
};
struct SdAddTime : SdAction {
    int32_t Val = 0;
    SdIn<SdPortInt> InputVal;
    SdOut<SdPortInt> BackVal; // what was really added
    SD_NODE(SdAddTime, SdAction, Val, InputVal, BackVal)

    void Do(const SdContext& context) override {
        BackVal = ParamUtils::AddTime(context.F, context.Entity, InputVal.Or(Val));
    }
};

// The formula of all modifiers, for a graph's own numbers. Ratio is per mille.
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
    int32_t Tick = 0; // below 1: the character's own
    SdIn<SdPortInt> InputTick;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeBattleTick, SdAction, Tick, InputTick, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeBattleTick Execute");
        CombatFsmUtils::ChangeBattleTick(context.F, Target.OrIfNone(context.Entity), InputTick.Or(Tick));
    }
};

// Who goes through the target: a squad, unwired that of the entity whose graph runs.
struct SdExcludeCollision : SdAction {
    bool Enabled = false;
    SdIn<SdPortInt> Flag;
    SdIn<SdPortEntity> Target;
    SdOut<SdPortEntity> BackTarget;
    SD_FIELDS(SdAction, Enabled, Flag, Target, BackTarget)

    template <class Component>
    void Change(const SdContext& context) const {
        EntityHandle target = Target.Or(context.Entity);
        if (Component* exclude = context.F.TryGet<Component>(target)) {
            exclude->Enabled = Enabled;
            if (Enabled) exclude->Flag = Flag ? Flag.Value() : SquadUtils::Flag(context.F, context.Entity);
        }
        BackTarget = target;
    }
};
struct SdChangeAvatarExcludeCollision : SdExcludeCollision {
    SD_NODE(SdChangeAvatarExcludeCollision, SdExcludeCollision)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeAvatarExcludeCollision Execute");
        Change<AvatarExcludeCollision>(context);
    }
};
struct SdChangeFactorExcludeCollision : SdExcludeCollision {
    SD_NODE(SdChangeFactorExcludeCollision, SdExcludeCollision)
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeFactorCollision Execute");
        Change<FactorExcludeCollision>(context);
    }
};

struct SdChangeObstacle : SdAction {
    SdIn<SdPortInt> Val;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeObstacle, SdAction, Val, Target)

    void Do(const SdContext& context) override {
        if (Obstacle* obstacle = context.F.TryGet<Obstacle>(Target.Or(context.Entity))) obstacle->Val = Val.Value();
    }
};

struct SdChangeOnlyMoveFace : SdAction {
    bool isOnly = false;
    SD_NODE(SdChangeOnlyMoveFace, SdAction, isOnly)
    void Do(const SdContext& context) override {
        MovementMainSystem::ChangeOnlyMoveFace(context.F, context.Entity, isOnly);
    }
};

struct SdChangeCanBeingScout : SdAction {
    bool CanBeingScout = false;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeCanBeingScout, SdAction, CanBeingScout, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeCanBeingScout Execute");
        AvatarUtils::ChangeCanBeingScout(context.F, Target.OrIfNone(context.Entity), CanBeingScout);
    }
};

struct SdChangeInvisible : SdAction {
    int32_t Time = 0; // ticks
    SdIn<SdPortInt> InputTime;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeInvisible, SdAction, Time, InputTime, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeInvisible Execute");
        AvatarThreadSystem::OpenInvisible(context.F, Target.OrIfNone(context.Entity), InputTime.Or(Time));
    }
};

struct SdChangeManifest : SdAction {
    bool IsOpen = false;
    SD_NODE(SdChangeManifest, SdAction, IsOpen)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeManifest Execute");
        AvatarThreadSystem::ChangeManifest(context.F, context.Entity, IsOpen);
    }
};

// Disguise: as one of the key's models, or as a certain one.
struct SdChangeModel : SdAction {
    bool IsReset = false;
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangeModel, SdAction, IsReset, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, IsReset);
    }
};
struct SdChangePersonalize : SdAction {
    std::string ModelName; // empty: none
    SdIn<SdPortEntity> Target;
    std::string Key;
    SD_NODE(SdChangePersonalize, SdAction, ModelName, Target, Key)

    void Do(const SdContext& context) override {
        KnapsackUtils::ChangePersonalizeModelIndex(context.F, Target.OrIfNone(context.Entity), Key, ModelName);
    }
};

// Not while it picks something up.
struct SdChangeSteal : SdAction {
    bool IsOpen = true;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeSteal, SdAction, IsOpen, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeSteal Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        const CombatFsm* fsm = context.F.TryGet<CombatFsm>(target);
        PropNodePicker* picker = context.F.TryGet<PropNodePicker>(target);
        if (fsm && fsm->State != CombatState::Pick && picker) picker->IsOpenSteal = IsOpen;
    }
};

// The circle shrinks after that many ticks.
struct SdSetPoisonCircleCD : SdAction {
    int32_t CD = 0;
    SD_NODE(SdSetPoisonCircleCD, SdAction, CD)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdSetPoisonCircleCD Execute");
        PoisonCircleSystem::SetWaiting(context.F, CD);
    }
};

// An area that someone channels for a while.
struct SdStartCasting : SdAction {
    SdIn<SdPortEntity> creator;
    SdNeeded<SdPortV3> poison; // its centre
    SdNeeded<SdPortFP> radius;
    SdNeeded<SdPortInt> duration;
    SdOut<SdPortInt> CastID;
    bool includeSelf = true, includeTeam = true, includeEnemy = true, includeFall = false;
    SD_NODE(SdStartCasting, SdAction, creator, poison, radius, duration, CastID, includeSelf, includeTeam, includeEnemy,
            includeFall)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdStartCasting Execute");
        Casting casting;
        casting.Creator = creator.Or(context.Entity);
        casting.CreateTick = context.F.Number();
        casting.Duration = duration.Value();
        casting.Pos = poison.Value();
        casting.Radius = radius.Value();
        casting.IncludeSelf = includeSelf;
        casting.IncludeTeam = includeTeam;
        casting.IncludeEnemy = includeEnemy;
        casting.IncludeFall = includeFall;
        CastID = InteractionUtils::AddCasting(context.F, casting);
    }
};

// These two do nothing; graphs have them.
struct SdRectCollision : SdAction {
    FixedNum Width = 1, Length = 1;
    SdOut<SdPortList> HitObjs;
    SD_NODE(SdRectCollision, SdAction, Width, Length, HitObjs)
};
struct SdThreadSafeTestAction : SdAction {
    SD_NODE(SdThreadSafeTestAction, SdAction)
};

} // namespace
} // namespace sim::nodes
