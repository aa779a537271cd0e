#include "sim/combat/turret_main_system.h"

#include "sim/graphs/sd_events.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/match/squad_utils.h"
#include "sim/model/create_container.h"
#include "sim/model/damageable.h"
#include "sim/model/obstacle.h"
#include "sim/model/qrandom.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/model/turret.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/prototype_config.h"

namespace sim::TurretMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Turret* Turret;
    StateDevContainer* Graphs;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("TurretMainSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        if (filter.Turret->IsBlast)
            CommonUtils::Remove(frame, filter.Entity, {});
        else if (filter.Turret->StartTime < frame.Number())
            SdTurretUpdateEvent::ExecuteEvent(frame, filter.Entity);
    }
};

} // namespace

void GenerateTurret(Frame& frame, const TurretRequest& request) {
    int32_t now = frame.Number();
    EntityHandle entity = frame.Create(PrototypeConfig::TurretPrototype);
    Turret& turret = frame.Get<Turret>(entity);
    turret.CreateTime = now;
    turret.Initiator = request.Initiator;
    turret.StartTime = request.StartTime + now;
    turret.ExploderDistance = request.ExploderDistance;
    turret.Lifetime = request.Lifetime;
    turret.HarmInfo = request.HarmInfo;

    frame.Set(entity, CreateContainer{now, request.Initiator});
    Damageable& health = frame.Get<Damageable>(entity);
    health.Health = health.MaxHealth = request.Health;
    health.Armor = health.MaxArmor = health.ReplyHealth = health.MaxReplyHealth = request.Armor;
    frame.Set(entity, Obstacle{SquadUtils::Flag(frame, request.Initiator), ObstacleType::Damageable});
    TransformUtils::SetPosition(frame, entity, request.Point);
    TransformUtils::Rotation(frame, entity, request.Direction);
    if (request.GraphId != 0) StateDevSystem::AddStateDev(frame, entity, request.GraphId, 0);
    frame.Set(entity, QRandom::Create(frame));
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::TurretMainSystem
