#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/prop_picker.h"
#include "sim/model/weapon.h"
#include "sim/tables/var_config.h"

// Graph nodes that set a single property of an entity.
namespace sim::nodes {
namespace {

#define SD_SWITCH(Node, Field, Initial, Component, Switch)                                                         \
    struct Node : SdAction {                                                                                       \
        bool Field = Initial;                                                                                      \
        SdIn<SdPortEntity> Target;                                                                                 \
        SD_NODE(Node, SdAction, Field, Target)                                                                     \
        void Do(const SdContext& context) override {                                                               \
            ProfilerScope scope(#Node " Execute");                                                                 \
            if (auto* found = context.F.TryGet<Component>(Target.OrIfNone(context.Entity))) found->Switch = Field; \
        }                                                                                                          \
    };
SD_SWITCH(SdChangeBeFound, beFound, false, ExtraAvatar, BeFound)
SD_SWITCH(SdChangeResistDamage, ResistDamage, true, Damageable, IsResistDamage)
SD_SWITCH(SdChangeAutoPick, AutoPickUp, true, PropNodePicker, IsAutoPickUp)
SD_SWITCH(SdChangeAutoReload, AutoReload, true, WeaponContainer, AutoReload)
SD_SWITCH(SdChangeCanCreateSceneProp, CanCreateSceneProp, true, Knapsack, IsCreateSceneProp)
SD_SWITCH(SdChangeCanUpgrade, CanUpgrade, true, Knapsack, CanUpgradeWeapon)
SD_SWITCH(SdChangeCanUpgradeWeapon, CanUpgrade, true, Knapsack, CanUpgradeWeapon)
SD_SWITCH(SdChangeCanUpgradeProp, CanUpgrade, true, Knapsack, CanUpgradeProp)
SD_SWITCH(SdChangeNoCostTacVal, IsNoCost, true, Knapsack, NoCostTacVal)
SD_SWITCH(SdChangeCanRunning, CanRunning, true, Movable, CanInRunning)
SD_SWITCH(SdChangeCanRunning2, CanRunning2, true, Movable, CanInRunning2)
#undef SD_SWITCH

// Sets whether picking up a prop removes it from the map, for the whole match.
struct SdChangePickCost : SdAction {
    bool IsPickCost = true;
    SD_NODE(SdChangePickCost, SdAction, IsPickCost)
    void Do(const SdContext& context) override { context.F.Global()->IsPickCost = IsPickCost; }
};

struct SdChangeCanStillness : SdAction {
    bool IsCan = true;
    SD_NODE(SdChangeCanStillness, SdAction, IsCan)
    void Do(const SdContext& context) override { ParamUtils::ChangeCanStillness(context.F, context.Entity, IsCan); }
};

struct SdChangeModelShow : SdAction {
    bool IsShow = true;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeModelShow, SdAction, IsShow, Target)

    void Do(const SdContext& context) override {
        ParamUtils::ChangeIsModelShow(context.F, Target.Or(context.Entity), IsShow);
    }
};

struct SdChangePeculiarState : SdAction {
    bool IsIn = true;
    std::string EventKey; // graph variable that is sent with the event
    SD_NODE(SdChangePeculiarState, SdAction, IsIn, EventKey)

    void Do(const SdContext& context) override {
        ParamUtils::ChangePeculiarState(context.F, context.Entity, IsIn, EventKey);
    }
};

struct SdChangeBuildingExtraRange : SdAction {
    SdIn<SdPortFP> Range;
    SdIn<SdPortEntity> Target;
    FixedNum RangeField;
    SD_NODE(SdChangeBuildingExtraRange, SdAction, Range, Target, RangeField)

    void Do(const SdContext& context) override {
        context.F.Get<Avatar>(Target.Or(context.Entity)).extraBuildingRange = Range.Or(RangeField);
    }
};

struct SdChangeDetectDistance : SdAction {
    FixedNum distanceField;
    SdIn<SdPortFP> distance;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeDetectDistance, SdAction, distanceField, distance, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdChangeDetectDistance Execute");
        if (auto* invisible = context.F.TryGet<AvatarInvisible>(Target.Or(context.Entity)))
            invisible->DetectDistance = distance.Or(distanceField);
    }
};

struct SdChangeForbiddenSurrenderTick : SdAction {
    int32_t Num = 0; // ticks from now
    SdIn<SdPortInt> InputNum;
    SdIn<SdPortEntity> Target;
    SdOut<SdPortInt> Tick;
    SD_NODE(SdChangeForbiddenSurrenderTick, SdAction, Num, InputNum, Target, Tick)

    void Do(const SdContext& context) override {
        int32_t tick = 0;
        if (Avatar* avatar = context.F.TryGet<Avatar>(Target.OrIfNone(context.Entity)))
            tick = avatar->ForbiddenSurrenderTick = context.F.Number() + InputNum.Or(Num);
        Tick = tick;
    }
};

struct SdGhostToIdle : SdAction {
    SdIn<SdPortEntity> Entity;
    SD_NODE(SdGhostToIdle, SdAction, Entity)

    void Do(const SdContext& context) override {
        if (CombatFsm* fsm = context.F.TryGet<CombatFsm>(Entity.Or(context.Entity))) fsm->GhostToIdle = true;
    }
};

struct SdInterruptReplenishBlood : SdAction {
    SdIn<SdPortEntity> Target;
    SD_NODE(SdInterruptReplenishBlood, SdAction, Target)

    void Do(const SdContext& context) override {
        if (auto* bottle = context.F.TryGet<ReplenishBlood>(Target.OrIfNone(context.Entity)))
            bottle->IsInterrupted = true;
    }
};

// Sets or changes the number of bullets in the clips.
struct SdChangeBullet : SdAction {
    int32_t Val = 0;
    bool IsAdd = true;
    int32_t type = 0; // 0: current weapon, 1: the other picked-up weapon, 2: both
    SdIn<SdPortInt> InputVal;
    SdIn<SdPortEntity> Target;
    SD_NODE(SdChangeBullet, SdAction, Val, IsAdd, type, InputVal, Target)

    void Do(const SdContext& context) override {
        EntityHandle entity = Target.OrIfNone(context.Entity);
        WeaponInst current = WeaponUtils::Weapon(context.F, entity);
        if (type != 1) Change(context, entity, current);
        if (type == 0 || (current.Index != 1 && current.Index != 2)) return;
        WeaponInst other = WeaponUtils::Weapon(context.F, entity, 3 - current.Index);
        if (!other.IsNull()) Change(context, entity, other);
    }
    void Change(const SdContext& context, EntityHandle entity, WeaponInst weapon) const {
        int32_t count = InputVal.Or(Val) + (IsAdd ? weapon.BulletNum : 0);
        weapon.BulletNum = std::max(0, std::min(count, weapon.ClipSize));
        WeaponUtils::UpdateWeapon(context.F, entity, weapon);
    }
};

// Looks up the id that replaces Value for a skin.
struct SdGetVarBySkinId : SdAction {
    SdIn<SdPortEntity> Target;
    int32_t Value = 0;
    SdIn<SdPortInt> InputValue;
    int32_t SkinId = 0; // 0: the character's skin
    SdIn<SdPortInt> InputSkinId;
    SdOut<SdPortInt> OutValue;
    SD_NODE(SdGetVarBySkinId, SdAction, Target, Value, InputValue, SkinId, InputSkinId, OutValue)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdGetVarBySkinId Execute");
        int32_t skin = InputSkinId.Or(SkinId);
        const Avatar* avatar = context.F.TryGet<Avatar>(Target.OrIfNone(context.Entity));
        if (skin == 0 && avatar) skin = avatar->SkinId;
        OutValue = VarConfig::GetVar(InputValue.Or(Value), skin);
    }
};

} // namespace
} // namespace sim::nodes
