#include "sim/actors/prop_utils.h"

#include "sim/actors/forbidden_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_fsm_pick.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/effect.h"
#include "sim/model/prop_picker.h"
#include "sim/model/weapon.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/weapon_config.h"

namespace sim::PropUtils {
namespace {

using Candidates = std::vector<AutoPickPropData>;

bool MayPickNow(ThreadFrameView frame, EntityHandle entity) {
    GameStatus status = frame->GameStatus();
    return frame->Exists(entity) && status != GameStatus::UnInit && status != GameStatus::BanInteracting &&
           status != GameStatus::End;
}

// Whether the healing bottle isn't full.
bool CanRefillBottle(ThreadFrameView frame, EntityHandle entity) {
    const ReplenishBlood* bottle = frame->TryGet<ReplenishBlood>(entity);
    return bottle && bottle->BloodVolume < bottle->BloodMaxVal;
}

bool Follows(const AutoPickPropData& candidate, const AutoPickPropData& entry) {
    if (candidate.PropData->PickGrade != entry.PropData->PickGrade)
        return candidate.PropData->PickGrade < entry.PropData->PickGrade;
    return candidate.PropData->PropType != PropType::Weapon && candidate.Prop.Value < entry.Prop.Value;
}

void ChooseWeapons(ThreadFrameView frame, EntityHandle entity, const Candidates& weapons, Candidates& chosen) {
    int32_t free = 3 - WeaponUtils::WeaponCount(frame, entity);
    if (free > 0) {
        chosen.insert(chosen.end(), weapons.begin(), weapons.begin() + std::min(free, int32_t(weapons.size())));
        return;
    }
    const WeaponContainer* container = frame->TryGet<WeaponContainer>(entity);
    if (free < 0 || !container || container->CurIndex == 0) return;
    // Takes a weapon of the same kind as the held one, but of a higher level.
    auto upgrade = [&](const WeaponData& held) {
        for (const AutoPickPropData& candidate : weapons) {
            const WeaponData& offered = WeaponConfig::GetData(candidate.Prop.PropId);
            if (offered.KId != held.KId || offered.KLevel <= held.KLevel) continue;
            chosen.push_back(candidate);
            return true;
        }
        return false;
    };
    int32_t other = container->CurIndex == 1 ? 2 : 1;
    const WeaponData& current = WeaponConfig::GetData(WeaponUtils::Weapon(*container, 3 - other).WeaponId);
    const WeaponData& second = WeaponConfig::GetData(WeaponUtils::Weapon(*container, other).WeaponId);
    if (!upgrade(current) || current.KId != second.KId) upgrade(second);
}

struct PickTarget {
    int32_t NodeId = 0, InstId = 0;
};
PickTarget FirstAutoPick(ThreadFrameView frame, EntityHandle entity) {
    PooledList<AutoPickPropData> list;
    CheckAutoPick(frame, entity, list);
    return list.empty() ? PickTarget() : PickTarget{list[0].NodeId, list[0].InstId};
}

void SetTarget(Frame& frame, EntityHandle entity, PickTarget target) {
    if (PropNodePicker* picker = frame.TryGet<PropNodePicker>(entity)) {
        picker->NodeId = target.NodeId;
        picker->InstId = target.InstId;
    }
}

} // namespace

PickTest CheckPropCanPick(ThreadFrameView frame, EntityHandle entity, const PropData& propData) {
    if (propData.PropType == PropType::BloodBottleVolume) {
        bool wants = CanRefillBottle(frame, entity);
        return {wants, wants};
    }
    // Only weapons and healing bottles are picked up automatically: any other discarded prop would return to the
    // backpack at once.
    if (propData.PropType != PropType::Weapon)
        return {KnapsackUtils::CanPickVal(frame, entity, propData.Id) > 0, false};
    bool isFull = true;
    for (int32_t slot : {1, 2}) {
        const WeaponInst& held = WeaponUtils::Weapon(frame, entity, slot);
        if (held.IsNull()) {
            isFull = false;
            continue;
        }
        const WeaponData& data = WeaponConfig::GetData(held.BaseWeaponId);
        if (data.KId != propData.KId) continue;
        bool isBetter = propData.Level > data.KLevel;
        return {isBetter, isBetter};
    }
    return {true, !isFull};
}

void PushToList(std::vector<AutoPickPropData>& list, const AutoPickPropData& candidate) {
    auto place = std::find_if(list.begin(), list.end(), [&](const auto& entry) { return !Follows(candidate, entry); });
    list.insert(place, candidate);
}

void FindNearPropNodes(ThreadFrameView frame, EntityHandle entity, std::vector<PropNode>& nodes) {
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    if (!pose) return;
    for (const auto& stored : FrameExtensions::AllPropNode(frame))
        for (auto [id, node] : stored)
            if (node.NodeId != 0 && PropNodeUtils::CheckPickable(frame, entity, pose->Position, node))
                nodes.push_back(node);
}

void CheckPickProp(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& pickList,
                   std::vector<AutoPickPropData>* notPickList) {
    CheckPick(frame, entity, &pickList, nullptr, notPickList);
}

void CheckPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>* canPickList,
               std::vector<AutoPickPropData>* autoPickList, std::vector<AutoPickPropData>* notPickList) {
    for (Candidates* list : {canPickList, autoPickList, notPickList})
        if (list) list->clear();
    if ((!canPickList && !autoPickList && !notPickList) || !MayPickNow(frame, entity)) return;
    PooledList<PropNode> nodes;
    FindNearPropNodes(frame, entity, nodes);
    for (const PropNode& node : nodes) {
        for (const PropInst& prop : FrameExtensions::GetAllPropInst(frame, node)) {
            if (prop.Value < 0) continue;
            AutoPickPropData candidate{node.NodeId, prop.InstId, prop, &PropConfig::GetPropDataById(prop.PropId)};
            PickTest test = CheckPropCanPick(frame, entity, *candidate.PropData);
            if (Candidates* list = test.CanPick ? canPickList : notPickList) PushToList(*list, candidate);
            if (test.CanAutoPick && autoPickList) PushToList(*autoPickList, candidate);
        }
    }
}

void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list,
                   const std::vector<AutoPickPropData>& pickList) {
    list.clear();
    if (!MayPickNow(frame, entity)) return;
    PooledList<AutoPickPropData> weapons, bottles;
    for (const AutoPickPropData& candidate : pickList) {
        if (candidate.Prop.LastOwner == entity) continue;
        PropType type = candidate.PropData->PropType;
        if (type == PropType::Weapon) PushToList(weapons, candidate);
        if (type == PropType::BloodBottleVolume) PushToList(bottles, candidate);
    }
    ChooseWeapons(frame, entity, weapons, list);
    if (!CanRefillBottle(frame, entity)) return;
    auto first = std::ptrdiff_t(list.size());
    for (const AutoPickPropData& bottle : bottles) // the fullest first
        list.insert(std::find_if(list.begin() + first, list.end(),
                                 [&](const auto& entry) { return entry.Prop.Value < bottle.Prop.Value; }),
                    bottle);
}

void CheckAutoPick(ThreadFrameView frame, EntityHandle entity, std::vector<AutoPickPropData>& list) {
    PooledList<AutoPickPropData> candidates;
    CheckPickProp(frame, entity, candidates);
    CheckAutoPick(frame, entity, list, candidates);
}

void StealProp(Frame& frame, EntityHandle entity) {
    if ((frame.Number() - entity.Index) % PropConfig::StealPropInterval1 != 0 || !MayPickNow(frame, entity)) return;
    const PropNodePicker* picker = frame.TryGet<PropNodePicker>(entity);
    const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
    if (!picker || !picker->IsOpenSteal || !fsm || fsm->State != CombatState::Idle) return;
    if (ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Pick)) return;

    PickTarget target{picker->NodeId, picker->InstId};
    if (!CombatFsmPick::CheckCanPickThisProp(frame, entity, target.NodeId, target.InstId)) {
        target = FirstAutoPick(frame, entity);
        if (!CombatFsmPick::CheckCanPickThisProp(frame, entity, target.NodeId, target.InstId))
            return SetTarget(frame, entity, {});
    }
    const PropNode* node = FrameExtensions::GetPropNode(frame, target.NodeId);
    FixedVector3 from = node ? FromXZ(node->Vector2) : FixedVector3();
    const PropInst* prop = FrameExtensions::GetPropInst(frame, target.NodeId, target.InstId);
    const bool isFind = prop && prop->IsFind();
    int32_t propId = CombatFsmPick::PickProp(frame, entity, target.NodeId, target.InstId);
    if (propId > 0) {
        CombatFsmPick::CheckRemoveNode(frame, target.NodeId);
        EffectInst effect;
        effect.EffectId = PropConfig::GetPropDataById(propId).StealEffectId;
        effect.SrcInstId = CommonUtils::EffectInstId(frame, entity);
        effect.Direction = FromXZ(frame.Get<Pose3D>(entity).Position.XZ() - from.XZ()).Normalized();
        effect.Position = from;
        EntityCommandBufferSystem::PushEvent<EventOnStealProp>(frame, entity, effect, FixedVector3());
        if (isFind) OnStealPropEvent::ExecuteEvent(frame, entity, propId);
    }
    SetTarget(frame, entity, FirstAutoPick(frame, entity));
}

} // namespace sim::PropUtils
