#include "sim/combat/combat_fsm_system.h"

#include "sim/actors/knapsack_system.h"
#include "sim/actors/prop_utils.h"
#include "sim/combat/combat_fsm_states.h"
#include "sim/combat/combat_fsm_utils.h"
#include "sim/combat/combat_signals_utils.h"
#include "sim/commands/all.h"
#include "sim/graphs/sd_events.h"
#include "sim/match/frame_extensions.h"
#include "sim/model/ability.h"
#include "sim/model/ai_agent.h"
#include "sim/model/avatar.h"
#include "sim/model/avatar_state.h"
#include "sim/model/damageable.h"
#include "sim/model/entity_state.h"
#include "sim/model/input_link.h"
#include "sim/model/kda.h"
#include "sim/model/knapsack.h"
#include "sim/model/systems.h"
#include "sim/model/weapon.h"
#include "sim/runtime/entity_command_buffer_system.h"

namespace sim::CombatFsmSystem {
namespace {

using EntityCommandBufferSystem::PushEvent;

using Handler = CombatState (*)(Frame&, const CombatCharacter&);
constexpr Handler Handlers[] = {
    CombatFsmIdle::Deal,     CombatFsmAim::Deal,    CombatFsmAttack::Deal,         CombatFsmReload::Deal,
    CombatFsmThrowing::Deal, ComBatFsmSwitch::Deal, ComBatFsmReplenishBlood::Deal, CombatFsmPick::Deal,
    CombatFsmSpell::Deal,    CombatFsmFall::Deal,   CombatFsmDeath::Deal,          CombatFsmPreSpell::Deal,
    CombatFsmGhost::Deal,
};
static_assert(std::size(Handlers) == size_t(CombatState::Ghost) + 1);

// Whether the character has a command in this tick, from its player or its bot AI.
bool HasCommand(Frame& frame, const CombatFilter& c) {
    if (!frame.PlayerCommands(c.Link->Player).empty()) return true;
    const AIAgent* agent = frame.TryGet<AIAgent>(c.Entity);
    return agent && agent->AICommand.Type != AICommandType::None;
}

void CheckSignals(Frame& frame, const CombatCharacter& c) {
    if (!c.HasCommand) return;
    KnapsackSystem::CheckAndDiscardProp(frame, c.Entity);
    CommandMark::Check(frame, c.Entity);
    CommandCue::Check(frame, c.Entity);
}

void KnockDown(Frame& frame, const CombatCharacter& c) {
    if (AvatarRecover* recover = frame.TryGet<AvatarRecover>(c.Entity))
        recover->LastRecoverFallHealthTic = frame.Number();
    if (const KdaRecord* record = frame.TryGet<KdaRecord>(c.Entity)) {
        if (frame.Exists(record->Killer)) OnFlattenTargetEvent::ExecuteEvent(frame, record->Killer, c.Entity);
        frame.Events.KdaBillboard(c.Entity, record->Killer, record->KillHarm.Source, true);
    }
    if (c.Fsm->State == CombatState::ReplenishBlood) ComBatFsmReplenishBlood::ReplenishBloodEnd(frame, c.Entity);
    c.Weapon->AimTime = 0; // or the camera would stay in its aiming position
}

class System : public MainThreadFilterSystem<CombatFilter> {
  public:
    System() : MainThreadFilterSystem<CombatFilter>("CombatFsmSystem") {}

    void Update(Frame& frame, CombatFilter& filter) override {
        const CombatCharacter c{filter, HasCommand(frame, filter)};
        CombatState& state = c.Fsm->State;
        CombatState previous = state;
        auto notify = [&] {
            if (state == previous) return;
            ProfilerScope scope("CombatFsmSystem OnFsmStateChange");
            c.Fsm->LastState = previous;
            CombatFsmSystem::OnFsmStateChange(frame, c.Entity, previous, state);
            previous = state;
        };
        auto step = [&](std::string_view name, Handler next) {
            ProfilerScope scope(name);
            state = next(frame, c);
        };

        if (state != CombatState::Death) {
            if (c.HasCommand) {
                {
                    ProfilerScope scope("CombatFsmSystem CommandMsg Check");
                    CommandMsg::Check(frame, c.Entity);
                }
                ProfilerScope scope("CombatFsmSystem CommandSurrender Check");
                CommandSurrender::Check(frame, c.Entity);
            }
            if (c.Fsm->BattleTick > 0 && --c.Fsm->BattleTick == 0) {
                ProfilerScope scope("CombatFsmSystem ChangeInBattle");
                CombatFsmUtils::ChangeInBattle(frame, c.Entity, false);
            }
            step("CombatFsmSystem AnyState", CombatFsmSystem::AnyState);
        }
        if (c.HasCommand) {
            CommandEntityInstantiated::Check(frame, c.Entity);
            CommandGameEvent::Check(frame, c.Entity);
            CommandChallengeTipClick::Check(frame, c.Entity);
        }
        notify();
        step("CombatFsmPreSpell ToPreSpellState", CombatFsmPreSpell::ToPreSpellState);
        notify();
        step("CombatFsmSpell ToSpellState", CombatFsmSpell::ToSpellState);
        notify();
        step("CombatFsmPreSpell ToTacState", CombatFsmThrowing::ToTacState);
        notify();
        if (uint32_t(state) >= std::size(Handlers)) throw common::KeyNotFoundError();
        step("CombatFsmSystem OnFsmStateChange", Handlers[int(state)]);
        notify();
        if (FrameExtensions::InGaming(frame)) {
            ProfilerScope scope("CombatFsmSystem StealProp");
            PropUtils::StealProp(frame, c.Entity);
        }
    }
};

} // namespace

CombatState AnyState(Frame& frame, const CombatCharacter& c) {
    // Only in verified frames: a command in a predicted frame is still on its way, and the client would send it twice.
    if (c.HasCommand && frame.IsVerified()) {
        CommandAttack::CheckCache(frame, c.Entity);
        CommandTac::CheckCache(frame, c.Entity);
        CommandSwitch::CheckCache(frame, c.Entity);
    }
    if (c.Link->IsLeave) c.Damageable->Health = c.Damageable->ReplyHealth = 0;
    CombatState state = c.Fsm->State;
    if (state == CombatState::Death) return state;
    if (state == CombatState::Fall || state == CombatState::Ghost ||
        c.Damageable->Health + c.Damageable->ReplyHealth > 0) {
        CheckSignals(frame, c);
        return state;
    }
    KnockDown(frame, c);
    return CombatState::Fall;
}

void OnFsmStateChange(Frame& frame, EntityHandle entity, CombatState previousState, CombatState state) {
    PushEvent<EventCombatFsmChange>(frame, entity, state, previousState, RandomOf(frame, entity).Next());
    CombatSignalsUtils::OnFsmStateChange(frame, entity, previousState, state);
}

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace sim::CombatFsmSystem
