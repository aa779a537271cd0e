#include "sim/commands/all.h"
#include "sim/match/env_info_system.h"
#include "sim/match/env_query_system.h"
#include "sim/model/avatar.h"
#include "sim/model/env_info.h"
#include "sim/model/systems.h"

// Starts the perception queries that a client requests for a character: field of view, and entities, props and widgets
// nearby.
namespace sim::AIControlSystem {
namespace {

enum class AIControlType : uint8_t { FovObstacle, EnvEntity, EnvProp, EnvWidget };

struct Filter {
    EntityHandle Entity;
    Pose3D* Transform;
    sim::Avatar* Avatar;
    sim::EnvInfo* EnvInfo;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("AIControlSystem") {}
    void Update(Frame& frame, Filter& filter) override {
        const CommandAIControl* control = CommandAIControl::Check(frame, filter.Entity);
        if (!control) return;
        EntityHandle target = EntityHandle::FromRaw(control->EntityHandleRaw);
        const auto* known = frame.TryGet<sim::EnvInfo>(target);
        // Entries for fields of view are never removed, so half of them are reserved for the character's own client.
        if (!known || frame.Resolve(known->FovObstacleInfoDict).Count() >= EnvInfoSystem::MaxEnvResults / 2) return;
        const CommandBase* command = control->Command.get();
        switch (AIControlType(control->ControlType)) {
        case AIControlType::FovObstacle:
            if (const auto* fov = CommandCast<CommandFovObstacle>(command))
                EnvQuerySystem::AddFovObstacleQuery(frame, target, *fov);
            break;
        case AIControlType::EnvEntity:
            if (const auto* entities = CommandCast<CommandEnvEntity>(command))
                EnvQuerySystem::AddEnvEntityQuery(frame, target, *entities);
            break;
        case AIControlType::EnvProp:
            if (const auto* props = CommandCast<CommandEnvProp>(command))
                EnvQuerySystem::AddEnvPropQuery(frame, target, *props);
            break;
        case AIControlType::EnvWidget:
            if (const auto* widgets = CommandCast<CommandEnvWidget>(command))
                EnvQuerySystem::AddEnvWidgetQuery(frame, target, *widgets);
            break;
        }
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::AIControlSystem
