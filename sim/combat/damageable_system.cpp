#include "sim/combat/damageable_system.h"

#include "sim/combat/combat_filter_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/damageable.h"
#include "sim/model/systems.h"
#include "sim/tables/damageable_config.h"

namespace sim::DamageableSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    sim::Damageable* Damageable;
};

bool CanReply(const CombatFsm* fsm) {
    return !fsm ||
           (fsm->State != CombatState::Fall && fsm->State != CombatState::Death && fsm->State != CombatState::Ghost);
}

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("DamageableSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        Damageable& d = *filter.Damageable;
        if (d.InvincibleTime > 0) --d.InvincibleTime;
        if (frame.Number() != d.NextReplyHealthTick || d.ReplyHealth >= d.MaxReplyHealth || d.ReplyHealthSingleVal <= 0)
            return;
        if (CanReply(frame.TryGet<CombatFsm>(filter.Entity))) {
            int32_t val = CombatFilterUtils::GetValueByFormula(d.MaxReplyHealth, 0, d.ReplyHealthSingleVal - 1000, 0);
            if (val > 0) {
                RecoverInfo info = CombatUtils::CreateRecover(frame, filter.Entity,
                                                              {val, RecoverSource::Base, RecoverType::ReplyHealth});
                CombatUtils::ReceiveRecover(frame, filter.Entity, filter.Entity, info, false);
            }
        }
        d.NextReplyHealthTick = frame.Number() + DamageableConfig::ReplyHealthInterval1;
    }
};

} // namespace

void UpdateNextReplyHealthTick(ThreadFrameView frame, EntityHandle entity) {
    Damageable* d = frame->TryGet<Damageable>(entity);
    if (d && d->ReplyHealthSingleVal > 0 && d->ReplyHealth < d->MaxReplyHealth)
        d->NextReplyHealthTick = frame->Number() + DamageableConfig::ReplyHealthDelay1;
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::DamageableSystem
