#include "client/bridge/own_hero.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/local_input.h"
#include "client/bridge/vorlan_tools.h"
#include "sim/combat/input_system.h"
#include "sim/match/avatar_ex.h"
#include "sim/model/ai_agent.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/input.h"
#include "sim/model/input_link.h"
#include "sim/model/weapon.h"
#include "sim/setup/battle_session.h"

namespace client::OwnHero {

using lockstep::EntityHandle;
using sim::CombatState;

sim::Frame* FrameOfButtons() {
    return CameraFollow::IsFollowSelf() ? VorlanTools::GetFrame() : VorlanTools::GetFrameVerified();
}

namespace {

bool IsDown(CombatState state) {
    return state == CombatState::Fall || state == CombatState::Death || state == CombatState::Ghost;
}
} // namespace

void SwitchToSlot(int32_t slot) {
    const EntityHandle self = CameraFollow::Self();
    sim::Frame* frame = FrameOfButtons();
    const auto* hands = frame ? frame->TryGet<sim::WeaponContainer>(self) : nullptr;
    const auto* fsm = frame ? frame->TryGet<sim::CombatFsm>(self) : nullptr;
    if (!hands || !fsm || hands->CurIndex == slot) return;
    if (fsm->State == CombatState::Switch && hands->SwitchIndex == slot) return;
    const auto* agent = frame->TryGet<sim::AIAgent>(self);
    if (agent && agent->AIType == sim::AvatarAIType::Training) // training observes the controls, not the commands
        LocalInput::SetSwitch(CameraFollow::GetEntityInput(true), slot);
    else
        LocalCommand::SendSwitchCommand(slot);
}

sim::Frame& FrameOfHands(sim::Frame& verified, EntityHandle entity) {
    sim::Frame* ahead = entity == CameraFollow::Self() ? VorlanTools::GetFrame() : nullptr;
    if (!ahead || ahead == &verified || !ahead->Exists(entity)) return verified;
    const auto *now = verified.TryGet<sim::CombatFsm>(entity), *soon = ahead->TryGet<sim::CombatFsm>(entity);
    if (!now || !soon || IsDown(now->State) || IsDown(soon->State)) return verified;
    return *ahead;
}

uint64_t FeedbackKey(const lockstep::SimEventBase& event) {
    using namespace sim;
    const auto keyOf = [&](EntityHandle who, int32_t what) -> uint64_t {
        if (!who || who != CameraFollow::Self()) return 0;
        sim::Frame& verified = *VorlanTools::GetFrameVerified();
        const bool isPredicted = event.Tick > verified.Number();
        return isPredicted && &FrameOfHands(verified, who) == &verified ? 0 : uint64_t(event.Id) << 32 | uint32_t(what);
    };
    switch (event.Id) {
    case EventTriggerAttack::ID:
        return keyOf(static_cast<const EventTriggerAttack&>(event).Entity, 0);
    case EventOnAttack::ID:
        return keyOf(static_cast<const EventOnAttack&>(event).Entity, 0);
    case EventTriggerThrow::ID:
        return keyOf(static_cast<const EventTriggerThrow&>(event).Entity, 0);
    case EventTriggerSwitch::ID:
        return keyOf(static_cast<const EventTriggerSwitch&>(event).Entity,
                     static_cast<const EventTriggerSwitch&>(event).WeaponId);
    case EventAbilityEnd::ID:
        return keyOf(static_cast<const EventAbilityEnd&>(event).Entity, 0);
    case EventCombatFsmChange::ID: // for the reload sound
        return static_cast<const EventCombatFsmChange&>(event).State == CombatState::Reload
                   ? keyOf(static_cast<const EventCombatFsmChange&>(event).Entity, 0)
                   : 0;
    default:
        return 0;
    }
}

void PredictAim(lockstep::FrameCore& predicted, const lockstep::TickInputs& next) {
    auto& frame = static_cast<sim::Frame&>(predicted);
    const EntityHandle self = CameraFollow::Self();
    const auto* link = frame.TryGet<sim::InputLink>(self);
    if (!link || !link->Player.IsValid() || link->TargetAttackTick > 0 || !frame.Has<sim::CombatFsm>(self)) return;
    const int slot = link->Player.Index();
    // Other input than the player's: a bot controls the character.
    if (sim::AvatarEx::GetPLayerInput(frame, self, link) != frame.GetPlayerInput(slot)) return;
    const sim::Input input = sim::Input::FromByteArray(next.Players[size_t(slot)].Input);
    sim::InputSystem::Aim(frame, self, input.Type, input.ADirection);
}

[[maybe_unused]] static const bool s_isKnown = [] {
    sim::FeedbackKeyOfView = &FeedbackKey;
    sim::PredictionHookOfView = &PredictAim;
    return true;
}();

} // namespace client::OwnHero
