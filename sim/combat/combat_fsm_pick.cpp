#include "sim/combat/combat_fsm_pick.h"

#include "sim/actors/knapsack_utils.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/kda_record_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prop_config.h"

namespace sim::CombatFsmPick {
namespace {

using EntityCommandBufferSystem::PushEvent;

const PropNode* NodeInReach(ThreadFrameView frame, EntityHandle entity, int32_t nodeId) {
    const PropNode* node = FrameExtensions::GetPropNode(frame, nodeId);
    const Pose3D* pose = frame->TryGet<Pose3D>(entity);
    return node && pose && PropNodeUtils::CheckPickable(frame, entity, pose->Position, *node) ? node : nullptr;
}
const PropInst* PropInReach(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    const PropNode* node = NodeInReach(frame, entity, nodeId);
    return node && node->NodeId != 0 ? FrameExtensions::GetPropInst(frame, nodeId, instId) : nullptr;
}

// Adds the prop to the backpack. Returns the amount added.
int32_t AddToKnapsack(Frame& frame, EntityHandle entity, const PropInst& inst, const PropData& data) {
    switch (data.PropType) {
    case PropType::Any:
        return 0;
    case PropType::Tactical:
        return KnapsackUtils::AddTac(frame, entity, inst.PropId, inst.SkinId, true);
    case PropType::BulletBag:
        return KnapsackUtils::AddBulletBag(frame, entity, inst.Value);
    case PropType::BloodBottleVolume:
        return KnapsackUtils::AddBloodBottleVolume(frame, entity, inst.Value);
    case PropType::TacVolume:
        return KnapsackUtils::AddTacVolume(frame, entity, inst.PropId, inst.Value, inst.SkinId);
    default:
        throw common::ArgumentOutOfRangeError("PropType");
    }
}

} // namespace

CombatState Deal(Frame&, const CombatCharacter&) { throw common::NotSupportedError(); }

PropInst GetTempPropInst(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    const PropInst* inst = PropInReach(frame, entity, nodeId, instId);
    return inst ? *inst : PropInst();
}

PropInst* GetPropInst(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    return NodeInReach(frame, entity, nodeId) ? FrameExtensions::GetPropInst(frame, nodeId, instId) : nullptr;
}

bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId, int32_t& propId) {
    propId = 0;
    if (nodeId == 0 || instId == 0) return false;
    // Don't copy the whole PropInst: other threads write Picker concurrently.
    const PropInst* inst = PropInReach(frame, entity, nodeId, instId);
    propId = inst ? inst->PropId : 0;
    return propId != 0 && KnapsackUtils::CanPickVal(frame, entity, propId) != 0;
}
bool CheckCanPickThisProp(ThreadFrameView frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    int32_t propId;
    return CheckCanPickThisProp(frame, entity, nodeId, instId, propId);
}

int32_t PickProp(Frame& frame, EntityHandle entity, int32_t nodeId, int32_t instId) {
    const PropInst* found = GetPropInst(frame, entity, nodeId, instId);
    if (!found) {
        PushEvent<EventSelectPropFail>(frame, entity, nodeId, instId);
        return 0;
    }
    const PropInst inst = *found; // copied: props dropped in exchange may move the lists
    // Props that players dropped don't count as found: two players could pass one back and forth to raise their counts.
    if (inst.IsFind()) KdaRecordSystem::UpdatePickCount(frame, entity);
    const PropData& data = PropConfig::GetPropDataById(inst.PropId);
    int32_t left = inst.Value;
    if (data.PropType == PropType::Weapon) {
        KnapsackUtils::AddProp(frame, entity, data.Id, left, inst.SkinId, true);
        PushEvent<EventSelectProp>(frame, entity, inst.PropId, left);
        left = -1;
    } else if (int32_t gained = AddToKnapsack(frame, entity, inst, data); gained > 0) {
        PushEvent<EventSelectProp>(frame, entity, inst.PropId, gained);
        left = gained == left ? -1 : left - gained;
    }
    if (frame.IsPickCost()) {
        if (PropInst* live = FrameExtensions::GetPropInst(frame, nodeId, instId)) {
            live->Value = left;
            if (live->IsFind()) live->LastOwner = PropInst::Leftover;
        }
        if (left == -1) RemovePropInst(frame, nodeId, instId);
    }
    return data.Id;
}

void RemovePropInst(Frame& frame, int32_t nodeId, int32_t instId) {
    const PropNode* node = FrameExtensions::GetPropNode(frame, nodeId);
    if (!node) return;
    auto props = frame.Resolve(node->Props);
    for (int i = props.Count() - 1; i >= 0; --i)
        if (props[i].InstId == instId) return props.RemoveAt(i);
}

void CheckRemoveNode(Frame& frame, int32_t nodeId) {
    PropNode* node = frame.IsPickCost() ? FrameExtensions::GetPropNode(frame, nodeId) : nullptr;
    if (!node) return;
    auto props = frame.Resolve(node->Props);
    for (int i = props.Count() - 1; i >= 0; --i)
        if (props[i].Value < 0) props.RemoveAt(i);
    if (props.Empty()) FrameExtensions::RemovePropNode(frame, *node);
}

} // namespace sim::CombatFsmPick
