#include "sim/combat/missile_main_system.h"

#include "sim/combat/missile_thread_system.h"
#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/interaction_utils.h"
#include "sim/match/squad_utils.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/missile.h"
#include "sim/model/model_container.h"
#include "sim/model/obstacle.h"
#include "sim/model/qrandom.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/simple_frame.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/prototype_config.h"

namespace sim::MissileMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Missile* Missile;
    StateDevContainer* Graphs;
};

// Removes the missile if it is in a zone that deletes projectiles.
bool CheckDeleteZone(Frame& frame, const Filter& filter) {
    FixedVector3 position = filter.Pose->Position;
    DeleteFlyerData zone =
        InteractionUtils::InDeleteZone(frame, SquadUtils::Flag(frame, filter.Missile->Initiator), position);
    if (zone.InstId == 0) return false;
    filter.Missile->IsBeingDeleted = true;
    OnDeleteFlyerEvent::ExecuteEvent(frame, zone.Initiator, filter.Entity, position, zone);
    CommonUtils::Remove(frame, filter.Entity, {});
    return true;
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("MissileMainSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        Missile& missile = *filter.Missile;
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        if (missile.FindTarget) {
            SdMissileFindTargetEvent::ExecuteEvent(frame, filter.Entity);
            missile.FindTarget = {};
        }
        if (missile.LostTarget) {
            SdMissileLostTargetEvent::ExecuteEvent(frame, filter.Entity);
            missile.LostTarget = {};
        }
        if (CheckDeleteZone(frame, filter)) return;
        filter.Pose->Position = missile.TempPoint;
        SimpleFrameUtils::InsertPose(frame, filter.Entity);
        if (!missile.IsBlast || CheckDeleteZone(frame, filter)) return;
        SdMissileBlastEvent::ExecuteEvent(frame, filter.Entity);
        CommonUtils::Remove(frame, filter.Entity, {});
    }
};

} // namespace

void GenerateMissile(Frame& frame, const MissileRequest& request) {
    int32_t now = frame.Number();
    EntityHandle entity = frame.Create(PrototypeConfig::MissilePrototype);
    Missile& missile = frame.Get<Missile>(entity);
    missile.Initiator = request.Initiator;
    missile.CreateTime = now;
    missile.Direction = request.Direction;
    missile.Radius = request.Radius;
    missile.HarmInfo = request.HarmInfo;
    missile.Distance = request.Distance;
    missile.Lifetime = request.Lifetime;
    missile.Angle = request.Angle;
    missile.CurrSpeed = request.InitialSpeed;
    missile.MaxSpeed = request.MaxSpeed;
    missile.Interval = request.Interval;
    missile.InvincibleTime = request.InvincibleTime + now;
    missile.Acc = request.Acc;
    missile.AutoFindTarget = request.AutoFindTarget;
    missile.WallPenetrate = request.WallPenetrate;
    missile.FindTargetTick = request.FindTargetDelayTick + now;
    missile.TempPoint = request.Point;
    if (now >= missile.FindTargetTick) {
        missile.Target = MissileThreadSystem::GetTarget(frame, request.Initiator, request.Distance);
        if (frame.Exists(missile.Target)) missile.FindTarget = missile.Target;
    }

    frame.Set(entity, CreateContainer{now, request.Initiator});
    frame.Set(entity, ModelContainer{request.ModelId, ModelType::Ability});
    Damageable& health = frame.Get<Damageable>(entity);
    health.Health = health.MaxHealth = request.Health;
    health.Armor = health.MaxArmor = request.Armor;
    frame.Set(entity, Obstacle{SquadUtils::Flag(frame, request.Initiator), ObstacleType::Damageable});
    TransformUtils::SetPosition(frame, entity, request.Point);
    if (request.GraphId != 0) StateDevSystem::AddStateDev(frame, entity, request.GraphId, 0);
    frame.Set(entity, QRandom::Create(frame));
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::MissileMainSystem
