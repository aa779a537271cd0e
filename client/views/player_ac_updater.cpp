#include "client/views/player_ac_updater.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "client/bridge/duv_entity_view.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/audio_manager.h"
#include "client/effects/effect_controller.h"
#include "client/framework/engine_object_extend.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/scene/maths.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/actors/forbidden_system.h"
#include "sim/combat/weapon_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/weapon_config.h"

namespace client {

using engine::IdOfParameter, engine::ParameterId;
using sim::CombatState, sim::TacticalType, sim::WeaponType;

COMPONENT(PlayerAcUpdater, SimViewCallbacks, animator, animPacks, anim1Packs, defaultType, MoveAudio, strideSpeed,
          _footprintRoot, footPrintDistance, baseSpeed, specialAnimKey, useMove)

namespace {

constexpr float QuitTime = 0.2f, ReloadDelay = 0.15f; // s
constexpr int32_t Confetti = 6001;                    // effect id
constexpr int ArmsLayer = 1;                          // index of the animator's layer that moves only the arms
consteval ParameterId operator""_id(const char* name, size_t length) { return IdOfParameter({name, length}); }

} // namespace

// A pooled model may show another character than before.
void PlayerAcUpdater::OnEnable() {
    SimViewCallbacks::OnEnable();
    m_visible = m_reloadTrigger = m_isPlayingAbility = m_isPlayingAbilityLoop = false;
    m_previousState = {};
    m_aimQuitTimer = m_atkQuitTimer = m_reloadTimer = m_currentStride = 0;
    m_previousFootprintPos = glm::vec2(0);

    using lockstep::SimEventDispatcher::Subscribe;
    const auto isOwn = [this](const auto& event) { return m_visible && animator && event.Entity == Entity; };
    Subscribe<sim::EventTriggerAttack>(this, [=, this](auto& event) {
        if (isOwn(event)) AttackEvent(event);
    });
    Subscribe<sim::EventTriggerThrow>(this, [=, this](auto& event) {
        if (isOwn(event)) ThrowEvent(event);
    });
    Subscribe<sim::EventTriggerSwitch>(this, [=, this](auto& event) {
        if (isOwn(event)) SwitchEvent(event);
    });
    Subscribe<sim::EventAbilityEnd>(this, [=, this](auto& event) {
        if (isOwn(event)) AbilityEndEvent(event);
    });
    Subscribe<sim::EventPickPropStart>(this, [=, this](auto& event) {
        if (!isOwn(event)) return;
        animator->Trigger("Idle"_id);
        animator->Trigger("Pick"_id);
    });
    Subscribe<sim::EventOnMsg>(this, [=, this](auto& event) {
        if (event.Type == 0 && isOwn(event)) animator->Trigger("Emote"_id);
    });
    Subscribe<sim::EventAvatarPropertyChange>(this, [this](auto& event) {
        if (m_visible && animator && event.Target == Entity && event.Type == sim::RecoverType::Health && event.Val < 0)
            animator->Trigger("Hit"_id);
    });
    Subscribe<sim::EventGameEnd>(this, [this](auto&) {
        if (m_visible && animator) GameEndEvent();
    });
}
void PlayerAcUpdater::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
}
void PlayerAcUpdater::UpdateVisibility(bool, bool force) {
    if (!force && m_visible) return;
    m_visible = true;
    if (!animator) return;
    animator->Rebind();
    m_hasWon = false;
    animator->SetEnabled(true);
}

// --- Controllers

const sim::WeaponData* PlayerAcUpdater::Weapon(sim::Frame& frame) const {
    const auto* hands = frame.TryGet<sim::WeaponContainer>(Entity);
    const int32_t id = hands ? sim::WeaponUtils::Weapon(*hands).WeaponId : 0;
    return id ? &sim::WeaponConfig::GetData(id) : nullptr;
}
bool PlayerAcUpdater::Install(const std::vector<WeaponAnimPack>& packs, WeaponType type) {
    const auto pack = std::ranges::find(packs, type, &WeaponAnimPack::weaponType);
    if (pack == packs.end()) return false;
    defaultType = type;
    if (animator && animator->controller.Path != pack->ac) animator->SetController(pack->ac);
    return true;
}
void PlayerAcUpdater::UpdateAimPacks(sim::Frame& frame, lockstep::EntityHandle entity) {
    const int32_t index = sim::ParamUtils::GetAcState(frame, entity);
    if (index == m_animIndex) return;
    m_animIndex = index;
    if (index == 0 || index == 1) m_animPacks = index == 1 ? &anim1Packs : &animPacks;
    if (const sim::WeaponData* weapon = Weapon(frame)) Install(*m_animPacks, weapon->WeaponType);
    animator->Trigger("ChangeAnimPack"_id);
}

// --- View updates

void PlayerAcUpdater::OnUpdateView(sim::Frame& frame) {
    if (!animator || !frame.Exists(Entity) || frame.Global()->GameInitTick == 0) return;
    sim::Frame& hands = OwnHero::FrameOfHands(frame, Entity);
    const auto* fsm = hands.TryGet<sim::CombatFsm>(Entity);
    if (!fsm) return;
    const CombatState state = fsm->State;
    UpdateAimPacks(hands, Entity);
    if (const auto* movable = frame.TryGet<sim::Movable>(Entity)) {
        const Moves moves = ShowMoves(frame, *movable);
        if (moves.Ratio > 0.1f && state != CombatState::Death) PlayMoveAudio();
        ShowFootprints(frame, moves.Speed > 0.1f && state != CombatState::Death);
    }
    if (m_visible) ShowState(hands, state);
    if (!specialAnimKey.empty())
        animator->Set(IdOfParameter(specialAnimKey),
                      sim::ParamUtils::GetNodeValue(&hands, Entity, specialAnimKey).ToInt() == 1);
    ShowAbility(hands, state);
    if (m_visible) ShowConsumables(hands, state);
    m_previousState = state;
}

PlayerAcUpdater::Moves PlayerAcUpdater::ShowMoves(sim::Frame& frame, const sim::Movable& movable) {
    if (baseSpeed <= 0) baseSpeed = 3.5f;
    const bool isHeld = movable.ControlType != sim::ControlType::None ||
                        sim::ForbiddenSystem::CheckForbiddenAction(frame, Entity, sim::ForbiddenType::Move);
    const float ownSpeed = ToFloat(movable.MoveSpeed);
    Moves moves;
    if (!isHeld) {
        const auto* view = dynamic_cast<DUVEntityView*>(EntityViewUpdaterPool::ViewOf(Entity));
        moves.Speed = std::max(ownSpeed, view ? view->SmoothMoveSpeed : 0);
    }
    moves.Ratio = moves.Speed / baseSpeed;
    animator->Set("Speed"_id, std::max(moves.Ratio, 1.f));
    if (useMove) animator->Set("Move"_id, ownSpeed > 0);

    // The direction of movement relative to the one that the character faces.
    const glm::vec2 move = ToScene(movable.Move), forward = ToScene(movable.Forward);
    glm::vec2 direction(move.x * forward.y - move.y * forward.x, glm::dot(move, forward));
    direction = engine::Normalized(engine::Normalized(direction) * std::clamp(moves.Speed, 0.f, 3.f) / 3.f);
    if (m_currentStride < 0.01f) m_currentStride = moves.Ratio;
    m_currentStride += (moves.Ratio - m_currentStride) * engine::Clamp01(engine::Time::Delta() * strideSpeed);
    if (m_visible) {
        animator->Set("MoveX"_id, direction.x * m_currentStride);
        animator->Set("MoveZ"_id, direction.y * m_currentStride);
    }
    return moves;
}

void PlayerAcUpdater::PlayMoveAudio() {
    if (MoveAudio && !MoveAudio->IsPlaying) AudioManager::Instance().PlaySound(*MoveAudio);
}
void PlayerAcUpdater::ShowFootprints(sim::Frame& frame, bool isMoving) {
    if (!_footprintRoot) return;
    if (const auto* pose = frame.TryGet<lockstep::Pose3D>(Entity)) {
        const glm::vec3 at = ToScene(pose->Position);
        const glm::vec2 before = std::exchange(m_previousFootprintPos, glm::vec2(at.x, at.z));
        isMoving = isMoving && !engine::IsSame(before, glm::vec2(0)) &&
                   glm::distance(before, m_previousFootprintPos) < footPrintDistance;
    }
    SetShown(_footprintRoot, isMoving);
}

void PlayerAcUpdater::ShowState(sim::Frame& frame, CombatState state) {
    const float seconds = engine::Time::Delta();
    const auto isAiming = [](CombatState each) { return each == CombatState::Aim || each == CombatState::Attack; };
    const auto enters = [&](CombatState each) { return state == each && m_previousState != each; };
    const sim::WeaponData* weapon = Weapon(frame);

    if (std::abs(frame.Number() - m_packTick) >= 10 && weapon) {
        m_packTick = frame.Number();
        m_hasInterval = weapon->HasInterval;
        if (state != CombatState::Switch && weapon->WeaponType != defaultType)
            Install(*m_animPacks, weapon->WeaponType);
    }
    animator->Set("IntvMode"_id, m_hasInterval ? 2 : isAiming(state) ? 1 : 0);

    if (isAiming(m_previousState) && !isAiming(state)) m_aimQuitTimer = QuitTime;
    if (m_aimQuitTimer > 0) m_aimQuitTimer -= seconds;
    animator->Set("Aiming"_id, !m_hasWon && (isAiming(state) || m_aimQuitTimer > 0));
    if (m_atkQuitTimer > 0) {
        m_atkQuitTimer -= seconds;
        if (m_atkQuitTimer <= 0) animator->ResetTrigger("Attack"_id);
    }

    if (enters(CombatState::Reload)) {
        m_reloadTimer = ReloadDelay;
        m_reloadTrigger = true;
    }
    m_reloadTimer -= seconds;
    if (m_reloadTrigger && state == CombatState::Reload && m_reloadTimer <= 0) {
        m_reloadTrigger = false;
        animator->Trigger("Reload"_id);
        animator->ResetTrigger("Attack"_id);
    }

    for (const auto& [each, enter, stay] :
         {std::tuple{CombatState::Fall, "Fall"_id, "Falling"_id}, {CombatState::Death, "Death"_id, "Dead"_id}}) {
        if (enters(each)) {
            animator->Trigger(enter);
            animator->Trigger("Idle"_id);
        }
        animator->Set(stay, state == each);
    }
    if (enters(CombatState::Switch) && weapon && weapon->WeaponType != WeaponType::Fist)
        animator->Trigger("SwitchOut"_id);
}

// AbilityAnimationType has three digits. First: 1 animates the whole body, 2 only the arms. Second: 1 if the animation
// has a loop. Third: 1 if it has an end clip.
void PlayerAcUpdater::ShowAbility(sim::Frame& frame, CombatState state) {
    animator->Set("PreSpell"_id, state == CombatState::PreSpell);
    animator->Set("Spelling"_id, state == CombatState::Spell);
    const bool isRunning = animator->IsEnabled() && animator->Owner().IsActiveInScene();
    if (state != CombatState::Spell) {
        if (!std::exchange(m_isPlayingAbility, false)) return;
        m_isPlayingAbilityLoop = false;
        for (const ParameterId each : {"AbilityUp"_id, "AbilityDown"_id, "AbilityLoop"_id})
            animator->ResetTrigger(each);
        return;
    }
    if (std::exchange(m_isPlayingAbility, isRunning)) return;
    const auto* ability = frame.TryGet<sim::AbilityContainer>(Entity);
    if (ability && ability->Id != 0) {
        const int32_t type = sim::AbilityConfig::GetAbilityDataById(ability->Id).AbilityAnimationType;
        const int32_t kind = type / 100 % 10;
        if (kind == 1 || kind == 2) {
            if (m_isPlayingAbilityLoop) {
                animator->Trigger("AbilityLoop"_id);
            } else {
                animator->Trigger("AbilityUp"_id);
                if (kind == 1) animator->Trigger("AbilityDown"_id);
            }
        }
        animator->Set("AbilityHasLoop"_id, type / 10 % 10 == 1);
        animator->Set("AbilityHasEnd"_id, type % 10 == 1);
    }
    if (m_isPlayingAbility) m_isPlayingAbilityLoop = true;
}

void PlayerAcUpdater::ShowConsumables(sim::Frame& frame, CombatState state) {
    animator->Set("Drink"_id, state == CombatState::ReplenishBlood);
    animator->Set("Throwing"_id, state == CombatState::Throwing);
    const auto* bag = state == CombatState::Throwing ? frame.TryGet<sim::Knapsack>(Entity) : nullptr;
    const int32_t id = !bag ? 0 : bag->TacId ? bag->TacId : bag->lastTacId;
    if (id == 0) return;
    const sim::TacticalPropData& prop = sim::TacticalPropConfig::GetData(id);
    switch (prop.type) {
    case TacticalType::Normal:
        break;
    case TacticalType::Throw:
        animator->Set("Throwing2"_id, true);
        break;
    case TacticalType::Drink:
        animator->Set("Drink"_id, true);
        break;
    case TacticalType::Aim:
        animator->Set("Aiming"_id, true);
        Install(animPacks, prop.AimAnimation);
        break;
    }
}

// --- Events

void PlayerAcUpdater::AttackEvent(sim::EventTriggerAttack& event) {
    const sim::Frame* frame = &OwnHero::FrameOfHands(VorlanTools::FrameOf(event.Game()), Entity);
    const auto* hands = frame->TryGet<sim::WeaponContainer>(Entity);
    if (!hands) return;
    animator->Set("AtkMode"_id, hands->AttackIndex % 2);
    animator->Trigger("Attack"_id);
    m_atkQuitTimer = QuitTime;
}
void PlayerAcUpdater::ThrowEvent(sim::EventTriggerThrow& event) {
    const sim::TacticalPropData& prop = sim::TacticalPropConfig::GetData(event.PropId);
    if (!prop.NeedInThrow) return;
    switch (prop.type) {
    case TacticalType::Normal:
        return animator->Trigger("UseTacWithoutThrow"_id);
    case TacticalType::Throw:
        animator->Set("ThrowDist"_id, ToFloat(event.Distance));
        return animator->Trigger("Throw"_id);
    case TacticalType::Drink:
        return animator->Set("Drink"_id, true);
    case TacticalType::Aim:
        return animator->Set("Aiming"_id, true);
    }
}
void PlayerAcUpdater::SwitchEvent(sim::EventTriggerSwitch& event) {
    const sim::WeaponData& weapon = sim::WeaponConfig::GetData(event.WeaponId);
    m_hasInterval = weapon.HasInterval;
    Install(*m_animPacks, weapon.WeaponType);
    if (weapon.WeaponType != WeaponType::Fist) animator->Play("SwitchIn", ArmsLayer);
}
void PlayerAcUpdater::AbilityEndEvent(sim::EventAbilityEnd& event) {
    const sim::Frame* frame = &OwnHero::FrameOfHands(VorlanTools::FrameOf(event.Game()), Entity);
    const auto* ability = frame->TryGet<sim::AbilityContainer>(Entity);
    if (ability && ability->Id != 0 &&
        sim::AbilityConfig::GetAbilityDataById(ability->Id).AbilityAnimationType % 10 == 1)
        animator->Trigger("AbilityEnd"_id);
}
void PlayerAcUpdater::GameEndEvent() {
    const sim::Frame* frame = VorlanTools::GetFrameVerified();
    const auto* record = frame ? frame->TryGet<sim::KdaRecord>(Entity) : nullptr;
    const auto* fsm = record ? frame->TryGet<sim::CombatFsm>(Entity) : nullptr;
    if (!fsm || record->CurrData.Rank != 1 || fsm->State == CombatState::Fall || fsm->State == CombatState::Death)
        return;
    animator->Trigger("Win"_id);
    animator->Set("Aiming"_id, false); // the battle may have ended while the character was firing
    m_hasWon = true;
    if (auto* effects = Owner().GetAbove<EffectController>()) {
        sim::EffectInst confetti;
        confetti.EffectId = Confetti;
        confetti.SrcInstId = Entity.Index;
        effects->AutoEffectAsync(Entity, confetti, 1, {});
    }
}

} // namespace client
