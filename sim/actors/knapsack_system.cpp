#include "sim/actors/knapsack_system.h"

#include "sim/actors/avatar_thread_system.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_utils.h"
#include "sim/combat/kda_record_system.h"
#include "sim/commands/discard_prop.h"
#include "sim/commands/tac.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/avatar_state.h"
#include "sim/model/create_container.h"
#include "sim/model/knapsack.h"
#include "sim/model/model_container.h"
#include "sim/model/obstacle.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/model/tactical_prop.h"
#include "sim/runtime/entity_command_buffer_system.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::KnapsackSystem {
namespace {

using EntityCommandBufferSystem::PushEvent;

class System : public SignalOnlySystem {
  public:
    System() : SignalOnlySystem("KnapsackSystem") {
        HandleAdded<Knapsack>(
            [](Frame& frame, EntityHandle, Knapsack& knapsack) { frame.Allocate(knapsack.Fruits, 8); });
        HandleRemoved<Knapsack>([](Frame& frame, EntityHandle, Knapsack& knapsack) { frame.Free(knapsack.Fruits); });
    }
};

int32_t CostOf(const Knapsack& knapsack, const TacticalPropData& data) {
    return knapsack.NoCostTacVal ? 0 : data.UseVal;
}

AimResult Aim(ThreadFrameView frame, EntityHandle entity, const Knapsack& knapsack, const TacticalPropData& data,
              FixedVector2 direction) {
    return ConditionConfig::GetConditionV2(frame, entity, data.ConditionId, direction, knapsack.ThrowDistance,
                                           data.IsThrow);
}

// Parameters of one throw.
struct Throw {
    int32_t PropId;
    int32_t SkinId;
    FixedNum Distance; // when aimed at full range
    FixedVector2 Aim;  // direction; its length is the fraction of Distance
    FixedVector2 Facing;
    FixedVector3 Mark;
};

void SetFlight(TacticalProp& prop, const TacticalPropData& data, const Throw& t, int32_t now) {
    if (!data.IsThrow) {
        prop.LandingTime = prop.LandingTime2 = now;
        prop.MaxHeight = prop.RollDistance = 0;
        return;
    }
    FixedNum ratio = t.Aim.Length(), fly = ratio * t.Distance;
    FixedNum speed = CombatUtils::GetSpeedValBySecond(data.HorizontalSpeed);
    if (speed < FixedNum::Smallest()) speed = 1;
    prop.MaxHeight = data.MaxHeight * ratio;
    prop.LandingTime = prop.LandingTime2 = now + (fly / speed).ToInt();
    if (fly <= 0 || data.RollDistanceRadio <= 0 || data.RollTime < 1) return;
    FixedNum air = CombatFilterUtils::GetValueByFormula(fly, 0, -data.RollDistanceRadio, 0);
    prop.LandingTime2 = now + (air / speed).ToInt();
    prop.LandingTime = prop.LandingTime2 + data.RollTime;
    prop.MaxHeight = prop.MaxHeight * air / fly;
    prop.RollDistance = fly - air;
}

EntityHandle CreateThrownProp(Frame& frame, EntityHandle entity, const TacticalPropData& data, const Throw& t) {
    int32_t now = frame.Number();
    EntityHandle created = frame.Create(data.PrototypeKey.empty() ? PrototypeConfig::GeneralPrototype
                                                                  : PrototypeConfig::GetPrototype(data.PrototypeKey));
    if (ModelContainer* model = frame.TryGet<ModelContainer>(created)) *model = {t.SkinId, ModelType::TacticalProp};
    frame.Set(created, CreateContainer{now, entity});
    if (Obstacle* obstacle = frame.TryGet<Obstacle>(created)) obstacle->Val = SquadUtils::Flag(frame, entity);
    frame.Add<TacticalProp>(created);
    frame.Add<StateDevContainer>(created);
    TransformUtils::SetPosition(frame, created, TransformUtils::Position(frame, entity));
    TransformUtils::Rotation(frame, created, t.Facing);
    StateDevSystem::AddStateDev(frame, created, data.GraphId, 0);

    TacticalProp* prop = frame.TryGet<TacticalProp>(created);
    if (!prop) return created; // removed by its state graph
    prop->Id = t.PropId;
    prop->Initiator = entity;
    prop->CreateTime = now;
    prop->Direction = t.Aim;
    prop->MarkPoint = t.Mark;
    SetFlight(*prop, data, t, now);
    if (!data.IsThrow) TransformUtils::SetPosition(frame, created, t.Mark);
    return created;
}

} // namespace

void CheckAndDiscardProp(Frame& frame, EntityHandle entity) {
    const CommandDiscardProp* command = CommandDiscardProp::Check(frame, entity);
    if (!command || command->PropId == 0) return;
    if (PropConfig::TryGet(command->PropId))
        KnapsackUtils::RemoveProp(frame, entity, command->PropId, command->Val);
    else
        SimLog::Warn("Entity_{0} discards an unknown prop {1}", entity.Index, command->PropId);
}

bool CheckAndUseTacticalProp(Frame& frame, EntityHandle entity) {
    const Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    AvatarTacticalProp* use = frame.TryGet<AvatarTacticalProp>(entity);
    if (!knapsack || !use || knapsack->TacId == 0 || !use->InCoolDown) return false;
    const TacticalPropData& data = TacticalPropConfig::GetData(knapsack->TacId);
    if (knapsack->TacVal < CostOf(*knapsack, data)) return false;
    if (use->LastUseTick != 0 && frame.Number() - use->LastUseTick < knapsack->CoolDown) return false;
    const CommandTac* command = CommandTac::Check(frame, entity);
    if (!command) return false;
    FixedVector2 direction = data.Directional ? command->Direction.Normalized() : command->Direction;
    if (!CheckUseTacticalProp(frame, entity, direction)) return false;
    use->Direction = direction;
    use->LastUseTick = frame.Number();
    use->InCoolDown = false;
    return true;
}

bool CheckUseTacticalProp(ThreadFrameView frame, EntityHandle entity, FixedVector2& direction) {
    const Knapsack* knapsack = frame->TryGet<Knapsack>(entity);
    if (!knapsack || knapsack->TacId == 0) return false;
    const TacticalPropData& data = TacticalPropConfig::GetData(knapsack->TacId);
    if (knapsack->TacVal < CostOf(*knapsack, data)) return false;
    AimResult aim = Aim(frame, entity, *knapsack, data, direction);
    direction = aim.Direction;
    return aim.CanUse;
}

int32_t UseTacticalProp(Frame& frame, EntityHandle entity) {
    Knapsack* knapsack = frame.TryGet<Knapsack>(entity);
    AvatarTacticalProp* use = frame.TryGet<AvatarTacticalProp>(entity);
    if (!knapsack || !use || knapsack->TacId == 0) return 0;
    const TacticalPropData& data = TacticalPropConfig::GetData(knapsack->TacId);
    FixedVector2 direction = use->Direction;
    if (data.Directional || direction.SqrLength() > 1) direction = direction.Normalized();
    AimResult aim = Aim(frame, entity, *knapsack, data, direction);
    if (!aim.CanUse) return 0;

    Throw t{knapsack->TacId, knapsack->TacSkinId, knapsack->ThrowDistance, aim.Direction, {}, {}};
    t.Facing = TransformUtils::Forward(frame, entity);
    FixedVector3 from = TransformUtils::Position(frame, entity);
    t.Mark = {from.X + t.Aim.X * t.Distance, PrototypeConfig::GetModelLimitY(), from.Z + t.Aim.Y * t.Distance};
    KnapsackUtils::RemoveTacVolume(frame, entity, CostOf(*knapsack, data), false);
    KdaRecordSystem::UpdateTacUse(frame, entity);
    frame.Events.OnUseTac(entity, t.PropId);
    EntityHandle created = data.NeedCreateEntity ? CreateThrownProp(frame, entity, data, t) : EntityHandle();
    knapsack->lastTacId = t.PropId;
    knapsack->lastTacSkinId = t.SkinId;
    OnSdUseTacEvent::ExecuteEvent(frame, entity, t.PropId, t.Mark, FromXZ(t.Facing), knapsack->TacVal, created);

    use = frame.TryGet<AvatarTacticalProp>(entity); // state graphs may have removed the component
    if (use && data.UseInCoolDown) {
        use->InCoolDown = true;
        use->LastUseTick = frame.Number();
    }
    if (use && data.NeedRotation) {
        TransformUtils::Rotation(frame, entity, t.Aim);
        use->LastUseTick2 = frame.Number();
    }
    AvatarThreadSystem::CloseInvisible(frame, entity);
    AvatarThreadSystem::OpenManifest(frame, entity, 30);
    PushEvent<EventThrowingProp>(frame, entity, t.PropId, t.Aim.Length());
    PushEvent<EventTriggerThrow>(frame, entity, t.PropId, t.Aim.Length());
    return data.KeepTime;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::KnapsackSystem
