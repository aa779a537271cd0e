#include "sim/actors/npc_spawn_system.h"
#include "sim/match/interaction_system.h"
#include "sim/model/common_container.h"
#include "sim/model/grassland.h"
#include "sim/model/systems.h"
#include "sim/runtime/simple_frame.h"

// The last system of a tick: destroys the entities marked during the tick, which all earlier systems could still
// access.
namespace sim::RemoveSystem {
namespace {

constexpr int32_t Forever = 1080000; // in ticks: ten hours

struct Filter {
    EntityHandle Entity;
    CommonContainer* Common;
};

// Shows the grassland that the removed entity covered.
void ShowGrassland(Frame& frame, const TempGrassland& grass) {
    TempGrasslandC* entry = frame.Resolve(frame.Global()->TempGrasslandDict).TryGet(grass.Id);
    if (!entry) return;
    int32_t start = entry->Show ? std::max(frame.Number(), entry->StartTick) : frame.Number() + grass.Delay;
    *entry = {start + (grass.Duration == 0 ? Forever : grass.Duration), start, true};
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("RemoveSystem") {
        // The match is initialized before the map's entities are created.
        Signals.MapChanged = [](FrameCore& frame) { InteractionSystem::InitTempGrassland(static_cast<Frame&>(frame)); };
        HandleRemoved<TempGrassland>(
            [](Frame& frame, EntityHandle, TempGrassland& grass) { ShowGrassland(frame, grass); });
    }
    void Update(Frame& frame, Filter& filter) override {
        if (!filter.Common->IsRemove) return;
        if (frame.Has<NpcElite>(filter.Entity)) NpcSpawnSystem::RemoveEliteNpcRecord(frame, filter.Entity);
        SimpleFrameUtils::ClearPoses(frame, filter.Entity);
        frame.Destroy(filter.Entity);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::RemoveSystem
