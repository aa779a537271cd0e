#include "lockstep/physics/physics.h"
#include "sim/bots/falling_boxes.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/ai_agent.h"
#include "sim/model/events.h"
#include "sim/model/physics_query.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"

// Executes the events that bots triggered in worker slices, on the simulation thread, and reports sensor results.
namespace sim::AIMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::AIAgent* AIAgent;
};

HitList3D HitsOf(Frame& frame, int32_t query) {
    HitList3D hits;
    for (const HitRecord3D& hit : frame.Context().Physics().Hits(query)) hits.Add(hit);
    hits.SortByCastDistance();
    return hits;
}

// Reports what a training agent's ray sensors hit. Predicted frames send no synced events, so they gather nothing.
void SendRaycastResult(Frame& frame, EntityHandle entity, PhysicsQuery& query) {
    auto rays = frame.Resolve(query.RaycastSensorQueryList);
    for (int i = 0; i < rays.Count(); ++i) {
        auto insts = frame.Resolve(rays[i].RayInsts);
        if (frame.IsVerified())
            for (int angle = 0; angle < insts.Count(); ++angle)
                frame.Events.RaycastResult(entity, i, angle, HitsOf(frame, insts[angle]));
        insts.Clear();
    }
}
void SendOverlapResult(Frame& frame, EntityHandle entity, PhysicsQuery& query) {
    auto overlaps = frame.Resolve(query.OverlapSensorQueryList);
    for (int i = 0; i < overlaps.Count() && frame.IsVerified(); ++i)
        frame.Events.OverlapResult(entity, i, HitsOf(frame, overlaps[i].Inst));
}

void ExecuteAIEvent(Frame& frame, EntityHandle entity, AIAgent& agent) {
    AIEventInfo info = agent.AIEventInfo;
    agent.AIEventInfo = {}; // cleared first, so that it runs only once even if it throws
    switch (info.Event) {
    case AIEvent::None:
        return;
    case AIEvent::PreAttack:
        SdPrepareAttackEvent::PrepareAttack(frame, entity, info.Target, AIEvent::PreAttack);
        return;
    case AIEvent::Attack:
        SdAttackEvent::ExecuteEvent(frame, entity, info.Target);
        return;
    case AIEvent::Spell:
        SdCastSpellEvent::OnCastSpell(frame, entity, info.Target, FixedVector3());
        return;
    case AIEvent::RemoveEntity:
        CommonUtils::Remove(frame, info.Target, {});
        return;
    default:
        throw common::ArgumentOutOfRangeError("Event");
    }
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("AIMainSystem") {}
    void Update(Frame& frame, Filter& filter) override {
        if (PhysicsQuery* query = frame.TryGet<PhysicsQuery>(filter.Entity)) {
            SendRaycastResult(frame, filter.Entity, *query);
            SendOverlapResult(frame, filter.Entity, *query);
        }
        AvatarAIType type = filter.AIAgent->AIType;
        if (frame.IsPredicted() || (type != AvatarAIType::Managed && type != AvatarAIType::GOAP)) return;
        FallingBoxes::Create(frame, filter.Entity);
        if (filter.AIAgent->AIEventInfo.Event != AIEvent::None) ExecuteAIEvent(frame, filter.Entity, *filter.AIAgent);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AIMainSystem
