#include "sim/match/main_system_drops.h"

#include "sim/actors/forbidden_system.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/overlap_utils.h"
#include "sim/match/poison_circle_system_drops.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/effect.h"
#include "sim/model/falling.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"

namespace sim {
namespace {

using EntityCommandBufferSystem::PushEvent;

// A character that can open loot boxes.
struct Opener {
    EntityHandle Entity;
    FixedVector2 Position;
    FixedNum Reach;
};

void FindOpeners(Frame& frame, std::vector<Opener>& openers) {
    for (auto [entity, avatar] : frame.All<Avatar>()) {
        const CombatFsm* fsm = frame.TryGet<CombatFsm>(entity);
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        if (!fsm || !pose || fsm->State == CombatState::Fall || fsm->State == CombatState::Death) continue;
        if (ForbiddenSystem::CheckForbiddenAction(frame, entity, ForbiddenType::Pick)) continue;
        openers.push_back({entity, pose->Position.XZ(), PropNodeUtils::PickReach(frame, entity)});
    }
}

bool CanOpen(Frame& frame, const Opener& opener, const PropBox& box) {
    // Cheap test first, to avoid the square root for distant boxes; the margin covers rounding.
    FixedVector2 offset = opener.Position - box.Vector2;
    FixedNum far = opener.Reach + 1;
    if (offset.X > far || offset.X < -far || offset.Y > far || offset.Y < -far || offset.Length() > opener.Reach)
        return false;
    FixedVector3 eye = FromXZ(box.Vector2, PrototypeConfig::GetModelLimitY());
    return !OverlapUtils::IsBlocked(frame, SquadUtils::Flag(frame, opener.Entity), opener.Entity, eye, true);
}

// Props with a landing point fall out around the box; the others are picked from the box.
void OpenBox(Frame& frame, PropBox& box, const PropBoxData& data) {
    box.Type = 2;
    PushEvent<EventOnBoxOpen>(frame, {}, box.InstId);
    if (data.PropPoints.empty()) {
        box.CanPick = true;
        return;
    }
    const PropNode* node = FrameExtensions::GetPropNode(frame, box.PropNodeId);
    if (!node) return;
    PooledList<FixedVector2> points;
    points.assign(data.PropPoints.begin(), data.PropPoints.end());
    PooledList<PropDistributeData> burst;
    FrameList<PropInst> props = FrameExtensions::GetAllPropInst(frame, *node);
    for (int i = props.Count() - 1; i >= 0 && !points.empty(); --i) {
        PropInst prop = props[i];
        if (!PropConfig::GetPropDataById(prop.PropId).IsBurst) continue;
        auto drawn = points.begin() + frame.RNGNext(0, int32_t(points.size()));
        burst.push_back({prop.PropId, prop.SkinId, prop.Value, *drawn + box.Vector2});
        points.erase(drawn);
        props.RemoveAt(i);
    }
    if (burst.empty())
        box.CanPick = true;
    else
        PoisonCircleSystem::FallingProps(frame, FromXZ(box.Vector2), FixedVector3::Forward(), burst);
}

} // namespace

namespace MainSystem {

void CheckFallProps(Frame& frame) {
    auto drops = frame.Resolve(frame.Global()->FallDict);
    const FallC* due = drops.TryGet(frame.Number());
    if (!due) return;
    FallC landing = *due;
    for (FallData& drop : frame.Resolve(landing.Falls)) {
        for (const PropDistributeData& prop : frame.Resolve(drop.PropDs))
            PropNodeUtils::CreateProp(frame, {0, 0, prop.PropId, prop.SkinId, prop.Value}, prop.V2);
        frame.Free(drop.PropDs);
    }
    frame.Free(landing.Falls);
    drops.Remove(frame.Number());
}

void CheckPropBoxes(Frame& frame) {
    using namespace FrameExtensions;
    auto boxes = GetAllPropBox(frame);
    if (boxes.Empty() || !(InGaming(frame) || InWaiting(frame) || InMatching(frame))) return;
    PooledList<Opener> openers;
    FindOpeners(frame, openers);
    int32_t now = frame.Number();
    for (auto [instId, box] : boxes) {
        if (box.CanPick) continue;
        const PropBoxData& data = PropBoxConfig::GetPropBoxData(box.Id);
        if (box.Type == -1) {
            if (now - box.CreateTime > data.WaitOpenTime) box.Type = 0;
        } else if (box.Type == 2) {
            if (now - box.StartOpenTime >= data.OpenTime + PrototypeConfig::FallingPropTime1) box.CanPick = true;
        } else if (box.StartOpenTime != 0 && now - box.StartOpenTime >= data.OpenTime) {
            return OpenBox(frame, box, data); // at most one box per tick
        } else if (std::none_of(openers.begin(), openers.end(),
                                [&, &b = box](const Opener& opener) { return CanOpen(frame, opener, b); })) {
            box.StartOpenTime = box.Type = 0; // the character that was opening it has left
        } else if (box.Type == 0) {
            box.Type = 1;
            box.StartOpenTime = now;
        }
    }
}

} // namespace MainSystem

namespace PoisonCircleSystem {

void FallingProps(Frame& frame, FixedVector3 startPoint, FixedVector3 eulerAngles,
                  std::span<const PropDistributeData> props) {
    int32_t now = frame.Number(), time = PrototypeConfig::FallingPropTime1, landing = now + time;
    EntityHandle circle = frame.Global()->PoisonCircleEntity;
    for (const PropDistributeData& prop : props) {
        FixedVector3 endPoint = FromXZ(prop.V2);
        EffectInst effect;
        effect.EffectId = PropConfig::GetPropDataById(prop.PropId).EffectId;
        effect.SrcInstId = CommonUtils::EffectInstId(frame, circle);
        effect.Direction = (endPoint - startPoint).Normalized();
        effect.Position = startPoint;
        PushEvent<EventFallingPropItem>(frame, circle, effect, now, time, startPoint, endPoint, prop);
    }

    auto drops = frame.Resolve(frame.Global()->FallDict);
    FallC* due = drops.TryGet(landing);
    if (!due) due = &drops.Add(landing, {landing, frame.AllocateList<FallData>(8)});
    FallData drop{landing, frame.AllocateList<PropDistributeData>(8), eulerAngles, startPoint};
    auto list = frame.Resolve(drop.PropDs);
    for (const PropDistributeData& prop : props) list.Add(prop);
    frame.Resolve(due->Falls).Add(drop);
}

} // namespace PoisonCircleSystem
} // namespace sim
