#include "sim/combat/buff_main_system.h"
#include "sim/model/buff.h"
#include "sim/model/entity_state.h"
#include "sim/model/systems.h"

namespace sim::BuffThreadSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    BuffContainer* Container;
};

// Marks expired buffs, and all buffs of dead characters, for removal.
class System : public SlicedFilterSystem<Filter> {
  public:
    System() : SlicedFilterSystem<Filter>("BuffThreadSystem") {}
    int SlicesCount() const override { return 8; }

    void Update(ThreadFrameView frame, Filter& filter) override {
        bool isDead = IsIn(frame, filter.Entity, CombatState::Death);
        for (auto [id, buff] : frame->Resolve(filter.Container->BuffDict))
            if (isDead || (buff.Duration != 0 && frame->Number() - buff.RefreshTick >= buff.Duration))
                BuffMainSystem::RemoveBuffByInstId(frame, filter.Entity, id);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }
} // namespace sim::BuffThreadSystem
