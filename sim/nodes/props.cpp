#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_core.h"
#include "sim/match/poison_circle_system_drops.h"
#include "sim/model/avatar_state.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/falling.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/personalize.h"
#include "sim/model/prop.h"
#include "sim/model/prop_picker.h"
#include "sim/model/qrandom.h"
#include "sim/model/weapon.h"
#include "sim/nodes/random.h"
#include "sim/tables/arguments.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"

// Graph nodes that place props on the map, and add or remove props in backpacks.
namespace sim::nodes {
namespace {

using PropList = PooledList<PropInst>;

struct SdCreateProp : SdAction {
    int32_t PropId = 0;
    int32_t Value = 0;  // 0: one piece, for countable props
    int32_t SkinId = 0; // 0: the prop's default skin
    SdIn<SdPortEntity> Target;
    SdIn<SdPortV3> V3; // default: the target's position
    SD_NODE(SdCreateProp, SdAction, PropId, Value, SkinId, Target, V3)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateProp Execute");
        if (PropId == 0) return;
        const PropData& data = PropConfig::GetPropDataById(PropId);
        bool isCounted = data.PropType == PropType::Tactical || data.PropType == PropType::BulletBag ||
                         data.PropType == PropType::BloodBottleVolume;
        PropInst prop;
        prop.PropId = PropId;
        prop.SkinId = SkinId != 0 ? SkinId : data.SkinId;
        prop.Value = Value == 0 && isCounted ? 1 : Value;
        FixedVector3 point = V3 ? V3.Value() : context.F.Get<Pose3D>(Target.OrIfNone(context.Entity)).Position;
        PropNodeUtils::CreateProp(context.F, prop, point.XZ());
    }
};

struct SdCreatePropBox : SdAction {
    int32_t BoxId = 0;
    SdIn<SdPortV3> V3; // default: the entity's position
    SD_NODE(SdCreatePropBox, SdAction, BoxId, V3)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreatePropBox Execute");
        if (BoxId == 0) return;
        FixedVector3 point = V3 ? V3.Value() : context.F.Get<Pose3D>(context.Entity).Position;
        PropBoxUtils::GeneratePropBox(context.F, point, BoxId, {}, 0);
    }
};

// Stores and returns the position at which a dead character's props are dropped.
FixedVector3 MarkDeathDrop(const SdContext& context) {
    FixedVector3 position = context.F.Get<Pose3D>(context.Entity).Position;
    position.Y = PrototypeConfig::GetModelLimitY();
    return context.F.Get<AvatarDeath>(context.Entity).Position = position;
}

// Drops the props of a dead character in a loot box.
struct SdCreateDeathDrop : SdAction {
    int32_t BoxId = 5;
    SD_NODE(SdCreateDeathDrop, SdAction, BoxId)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateDeathDrop Execute");
        FixedVector3 point = MarkDeathDrop(context);
        PropList drops, piles;
        PropNodeUtils::GetDeathDropProps(context.F, context.Entity, drops);
        PropNodeUtils::SplitPile(drops, piles);
        const Personalize* personalize = context.F.TryGet<Personalize>(context.Entity);
        PropBoxUtils::GeneratePropBox(context.F, point, BoxId, piles, personalize ? personalize->DeathBoxSkinId : 0);
    }
};

// Drops the props of a dead character on the ground, together with the contents of a loot box.
struct SdCreateDeathDrop2 : SdAction {
    int32_t BoxId = 5;
    FixedNum Radius = 3;
    SD_NODE(SdCreateDeathDrop2, SdAction, BoxId, Radius)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdCreateDeathDrop2 Execute");
        FixedVector3 point = MarkDeathDrop(context);
        PropList drops, merged, piles;
        PropNodeUtils::GetDeathDropProps(context.F, context.Entity, drops);
        PropBoxUtils::GetProps(context.F, BoxId, drops);
        PropNodeUtils::MergePile(drops, merged);
        PropNodeUtils::SplitPile(merged, piles);

        SessionRandom& random = RandomOf(context).Random();
        const NavigationMesh* mesh = context.F.Map() ? context.F.Map()->FindNavMesh("NavMesh") : nullptr;
        PooledList<PropDistributeData> props;
        for (const PropInst& pile : piles) {
            FixedVector3 landing = point;
            if (mesh) mesh->FindRandomPoint(point, Radius, random, NavRegionMask::Default(), &landing);
            props.push_back({pile.PropId, pile.SkinId, pile.Value, landing.XZ()});
        }
        PoisonCircleSystem::FallingProps(context.F, point, FixedVector3::Forward(), props);
    }
};

struct SdFallingProp : SdAction {
    SdIn<SdPortEntity> Target; // entity with the Falling component that performs the drop
    SdIn<SdPortInt> Id;        // resource that is dropped, id in ResourceConfig
    SdIn<SdPortV3> Position;
    SdIn<SdPortV3> EulerAngles;
    SD_NODE(SdFallingProp, SdAction, Target, Id, Position, EulerAngles)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdFallingProp Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        Falling* falling = context.F.TryGet<Falling>(target);
        if (!falling) return;
        const Pose3D& pose = context.F.Get<Pose3D>(target);
        falling->Position = Position.Or(pose.Position);
        falling->EulerAngles = EulerAngles ? EulerAngles.Value() : pose.EulerAngles();
        falling->FallingId = Id.Or(falling->FallingId);
        falling->Number = context.F.Number() + PrototypeConfig::FallingPropTime1;
    }
};

struct SdAddProp : SdAction {
    std::string Weapons; // weapon ids, as in "101,205"
    std::string Props;   // pairs of prop id and value
    SdIn<SdPortEntity> Target;
    SD_NODE(SdAddProp, SdAction, Weapons, Props, Target)

    std::vector<int32_t> WeaponIds, PropPairs;
    void Init() override {
        WeaponIds = CombatUtils::ParseIntArguments(Weapons);
        PropPairs = CombatUtils::ParseIntArguments(Props);
    }
    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddProp Execute");
        EntityHandle target = Target.OrIfNone(context.Entity);
        for (int32_t id : WeaponIds) KnapsackUtils::AddProp(context.F, target, id, -1, 0, true);
        for (size_t i = 0; i + 1 < PropPairs.size(); i += 2) {
            PropType type = PropConfig::GetPropDataById(PropPairs[i]).PropType;
            if (type != PropType::Any && type != PropType::Weapon)
                KnapsackUtils::AddProp(context.F, target, PropPairs[i], PropPairs[i + 1], 0, true);
        }
    }
};

struct SdAddProp2 : SdAction {
    int32_t PropId = 0;
    int32_t Val = 0;
    int32_t SkinId = 0;
    int32_t SceneCreateType = 0; // 2: replaced props are discarded instead of dropped
    SdIn<SdPortEntity> Target;
    SdIn<SdPortInt> propIDPort;
    SdIn<SdPortInt> ValPort;
    SD_NODE(SdAddProp2, SdAction, PropId, Val, SkinId, SceneCreateType, Target, propIDPort, ValPort)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdAddProp2 Execute");
        KnapsackUtils::AddProp(context.F, Target.OrIfNone(context.Entity), propIDPort.Or(PropId), ValPort.Or(Val),
                               SkinId, SceneCreateType != 2);
    }
};

struct SdRemoveProp : SdAction {
    sim::PropType PropType{}; // Weapon: removes the current weapon unless it is the default one
    int32_t PropId = 0;       // not used; for graph editors
    int32_t PropVal = 0;
    bool SceneCreate = true; // the removed prop is dropped on the map
    SdIn<SdPortEntity> Target;
    SD_NODE(SdRemoveProp, SdAction, PropType, PropId, PropVal, SceneCreate, Target)

    void Do(const SdContext& context) override {
        ProfilerScope scope("SdRemoveProp Execute");
        Frame& frame = context.F;
        EntityHandle target = Target.OrIfNone(context.Entity);
        const Knapsack* bag = frame.TryGet<Knapsack>(target);
        if (!bag) return;
        if (PropType == PropType::Weapon) {
            const WeaponContainer* weapons = frame.TryGet<WeaponContainer>(target);
            if (weapons && weapons->CurIndex != 0)
                WeaponUtils::RemoveWeapon(frame, target, weapons->CurIndex, SceneCreate);
        } else if (PropType == PropType::Tactical) {
            if (bag->TacId != 0) KnapsackUtils::RemoveTac(frame, target, SceneCreate);
        } else if (PropType == PropType::BulletBag) {
            KnapsackUtils::RemoveBulletBag(frame, target, std::min(bag->BulletBagVal, PropVal), SceneCreate);
        } else if (PropType == PropType::BloodBottleVolume) {
            const ReplenishBlood* bottle = frame.TryGet<ReplenishBlood>(target);
            KnapsackUtils::RemoveBloodBottleVolume(frame, target, std::min(bottle ? bottle->BloodVolume : 0, PropVal),
                                                   SceneCreate);
        } else if (PropType == PropType::TacVolume) {
            if (bag->TacId != 0)
                KnapsackUtils::RemoveTacVolume(frame, target, std::min(bag->TacVal, PropVal), SceneCreate);
        }
    }
};

// Switches the steal mode of the prop picker; ignored while the target is picking something up.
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

} // namespace
} // namespace sim::nodes
