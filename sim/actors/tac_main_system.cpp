#include "sim/graphs/sd_events.h"
#include "sim/model/state_dev.h"
#include "sim/model/systems.h"
#include "sim/model/tactical_prop.h"
#include "sim/runtime/common_utils.h"

namespace sim::TacMainSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    TacticalProp* Prop;
    StateDevContainer* Graphs;
};

// Sends the state graph of a thrown prop the landing event in every tick from landing on, and finally the blast event.
class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("TacMainSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        if (CommonUtils::IsRemove(frame, filter.Entity) || frame.Number() < filter.Prop->LandingTime) return;
        if (!filter.Prop->IsBlast) return SdTacLandingEvent::ExecuteEvent(frame, filter.Entity);
        SdTacBlastEvent::ExecuteEvent(frame, filter.Entity);
        CommonUtils::Remove(frame, filter.Entity, {});
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::TacMainSystem
