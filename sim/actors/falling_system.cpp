#include "sim/actors/falling_system.h"

#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"
#include "sim/actors/prop_node_utils.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/poison_circle_system_drops.h"
#include "sim/model/falling.h"
#include "sim/model/qrandom.h"
#include "sim/model/systems.h"
#include "sim/tables/prototype_config.h"

namespace sim::FallingSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::Falling* Falling;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("FallingSystem") {
        HandleRemoved<Falling>([](Frame& frame, EntityHandle entity, Falling& falling) {
            if (!falling.OnRemoveFalling || !FrameExtensions::InGaming(frame)) return;
            if (const Pose3D* pose = frame.TryGet<Pose3D>(entity)) {
                falling.Position = pose->Position;
                falling.EulerAngles = pose->Rotation.EulerAngles();
            }
            falling.Number = frame.Number() + PrototypeConfig::FallingPropTime1;
            FallingSystem::FallingProps(frame, entity, falling);
        });
    }

    void Update(Frame& frame, Filter& filter) override {
        if (filter.Falling->Number != 0 && FrameExtensions::InGaming(frame))
            FallingSystem::FallingProps(frame, filter.Entity, *filter.Falling);
    }
};

// Spreads props over reachable ground within range; a prop keeps its position if no point is found.
void Scatter(Frame& frame, EntityHandle entity, const Falling& falling, std::vector<PropDistributeData>& props) {
    const NavigationMesh* mesh = frame.Map() ? frame.Map()->FindNavMesh("NavMesh") : nullptr;
    QRandom* random = nullptr;
    QRandom::Check(frame, entity, random);
    if (!mesh || !random) return;
    for (PropDistributeData& prop : props) {
        FixedVector3 point;
        if (mesh->FindRandomPoint(falling.Position, falling.Range, random->RNG, NavRegionMask::Default(), &point))
            prop.V2 = point.XZ();
    }
}

} // namespace

void FallingProps(Frame& frame, EntityHandle entity, Falling& falling) {
    if (!FrameExtensions::InGaming(frame) || falling.Number < frame.Number()) return;
    PooledList<PropDistributeData> props;
    PropNodeUtils::FallingProps(frame, falling.Position, falling.EulerAngles, falling.FallingId, props, false);
    if (falling.Type == 1) Scatter(frame, entity, falling, props);
    if (!props.empty()) PoisonCircleSystem::FallingProps(frame, falling.Position, falling.EulerAngles, props);
    falling.Number = 0;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::FallingSystem
