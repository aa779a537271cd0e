#include "sim/model/damageable.h"
#include "sim/model/systems.h"
#include "sim/model/turret.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/simple_frame.h"

namespace sim::TurretThreadSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Turret* Turret;
};

// Marks turrets for removal that are destroyed, have reached their lifetime, or are too far from their owner.
class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("TurretThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        Turret& turret = *filter.Turret;
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        const Damageable* health = frame->TryGet<Damageable>(filter.Entity);
        if ((health && health->Health + health->ReplyHealth <= 0) ||
            frame->Number() - turret.CreateTime >= turret.Lifetime) {
            turret.IsBlast = true;
            return;
        }
        const Pose3D* owner = frame->TryGet<Pose3D>(turret.Initiator);
        if (!owner) return;
        if (Distance(owner->Position.XZ(), filter.Pose->Position.XZ()) <= turret.ExploderDistance)
            SimpleFrameUtils::InsertPose(frame, filter.Entity);
        else
            turret.IsBlast = true;
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::TurretThreadSystem
