#include "sim/combat/combat_utils.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/model/tactical_prop.h"
#include "sim/runtime/common_utils.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/tactical_prop_config.h"

namespace sim::TacThreadSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    TacticalProp* Prop;
    StateDevContainer* Graphs;
};

FixedNum SpeedOf(const TacticalProp& prop, const TacticalPropData& data, int32_t now) {
    if (now <= prop.LandingTime2) {
        FixedNum speed = CombatUtils::GetSpeedValBySecond(data.HorizontalSpeed);
        return speed < FixedNum::Smallest() ? FixedNum(1) : speed;
    }
    FixedNum first = prop.RollDistance * 2 / data.RollTime; // rolling: the speed falls linearly to 0
    return first + -first / data.RollTime * (now - prop.LandingTime2);
}

// Moves thrown props: they fly, roll and rest until they explode. Their height stays the same: the client draws the
// arc.
class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("TacThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        if (CommonUtils::IsRemove(frame, filter.Entity)) return;
        TacticalProp& prop = *filter.Prop;
        const TacticalPropData& data = TacticalPropConfig::GetData(prop.Id);
        int32_t now = frame->Number();
        if (now <= prop.LandingTime)
            filter.Pose->Position += FromXZ(prop.Direction).Normalized() * SpeedOf(prop, data, now);
        else if (now > prop.LandingTime + data.LandingDuration)
            prop.IsBlast = true;
        SimpleFrameUtils::InsertPose(frame, filter.Entity);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::TacThreadSystem
