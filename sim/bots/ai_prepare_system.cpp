#include "lockstep/nav/navigation.h"
#include "sim/bots/path_find_system.h"
#include "sim/commands/search_path.h"
#include "sim/model/ai_agent.h"
#include "sim/model/systems.h"

// Moves a person's character along a path when the client requests it by CommandSearchPath.
namespace sim::AIPrepareSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Transform;
    sim::AIAgent* AIAgent;
};

class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("AIPrepareSystem") {}
    int SlicesCount() const override { return 8; }
    void Update(ThreadFrameView frame, Filter& filter) override {
        if (frame->IsPredicted() || filter.AIAgent->AIType != AvatarAIType::Unmanaged ||
            !frame->Has<PathfinderComponent>(filter.Entity))
            return;
        const CommandSearchPath* search = CommandSearchPath::Check(frame, filter.Entity);
        if (search && PathFindSystem::MoveToTarget(frame, filter.Entity, search->Position))
            Pathfinder::ForceRepath(*frame, filter.Entity);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AIPrepareSystem
