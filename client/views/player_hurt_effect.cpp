#include "client/views/player_hurt_effect.h"

#include <glm/gtc/quaternion.hpp>

#include "client/bridge/numbers.h"
#include "client/effects/audio_manager.h"
#include "client/effects/effect_controller.h"
#include "client/framework/engine_object_extend.h"
#include "client/tables/effect_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/maths.h"
#include "engine/scene/random.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"

namespace client {

using namespace engine;

COMPONENT(PlayerHurtEffect, SimViewCallbacks, m_Body, m_OffsetVal, m_Elasticity, m_BlinkColor, m_ArmorColor,
          m_BlinkIntensity, m_BlinkTime, m_ArmorIntensity, m_ArmorTime, m_ShieldEffectId, m_ShieldTime,
          m_ShieldFadeTime, m_ShieldSmoothTime, m_ShieldEffectHeight, ShieldAudio)

static constexpr uint8_t ArmorPriority = 1, HealthPriority = 2;

void PlayerHurtEffect::Init(lockstep::EntityHandle entity) {
    m_entity = entity;
    m_effects = Owner().GetAbove<EffectController>();
}
void PlayerHurtEffect::OnEnable() {
    SimViewCallbacks::OnEnable();
    if (m_Body) m_originPos = m_Body->Position;
    lockstep::SimEventDispatcher::Subscribe<sim::EventBulletEvent>(
        this, [this](sim::EventBulletEvent& event) { OnEntityHurt(event); });
    lockstep::SimEventDispatcher::Subscribe<sim::EventAvatarPropertyChange>(
        this, [this](sim::EventAvatarPropertyChange& event) { OnAvatarPropertyChange(event); });
}
void PlayerHurtEffect::OnDisable() {
    SimViewCallbacks::OnDisable();
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    RemoveShield();
    m_entity = {};
    m_offset = m_velocity = glm::vec3(0);
    m_hits = {};
    PlaceBody();
}

// --- The body

void PlayerHurtEffect::OnEntityHurt(sim::EventBulletEvent& event) {
    if (event.IsAdd || !m_entity || event.Other != m_entity) return;
    const glm::vec2 direction = engine::Normalized(ToScene(event.Bullet.MoveDirection));
    m_bulletDir = {direction.x, 0, direction.y};
    m_offset = m_bulletDir * m_OffsetVal;
    m_velocity = glm::vec3(0);
    PlaceBody();
}
void PlayerHurtEffect::PlaceBody() {
    if (m_Body) m_Body->Position = m_originPos + glm::inverse(Owner().WorldRotation()) * m_offset;
}
void PlayerHurtEffect::OnFrame() {
    if (m_offset != glm::vec3(0)) {
        m_offset = engine::SmoothDamp(m_offset, glm::vec3(0), m_velocity, m_Elasticity, Time::Delta());
        if (engine::IsSame(m_offset, glm::vec3(0))) m_offset = glm::vec3(0);
        PlaceBody();
    }
    UpdateShieldEffect();
}

void PlayerHurtEffect::OnAvatarPropertyChange(const sim::EventAvatarPropertyChange& event) {
    if (!m_entity || event.Target != m_entity || event.Val == 0 || !m_effects) return;
    if (event.Type == sim::RecoverType::Health)
        m_effects->OnEnterBlink(m_BlinkColor, m_BlinkIntensity, m_BlinkTime, HealthPriority);
    const bool isArmor = event.Type == sim::RecoverType::Armor || event.Type == sim::RecoverType::BaseArmor;
    if (!isArmor || event.Val > 0) return;
    m_effects->OnEnterBlink(m_ArmorColor, m_ArmorIntensity, m_ArmorTime, ArmorPriority);
    if (m_ShieldEffectId > 0) ShowShield();
}

// --- The shield

sim::EffectInst PlayerHurtEffect::ShieldInst() const {
    sim::EffectInst inst;
    inst.EffectId = m_ShieldEffectId;
    inst.SrcInstId = m_entity.Index;
    return inst;
}

ComponentTask<> PlayerHurtEffect::ShowShield() {
    m_shieldEndTime = Time::Now() + m_ShieldTime;
    m_hits[m_next] = {m_bulletDir, 1, 0, Random::Range(0.f, 1.f) * m_ShieldEffectHeight + 0.1f};
    m_next = (m_next + 1) % Slots;
    if (ShieldAudio) AudioManager::Instance().PlaySound(*ShieldAudio);
    if (m_shield || m_loading) co_return;
    m_loading = true;
    const lockstep::EntityHandle entity = m_entity;
    const sim::EffectInst inst = ShieldInst();
    const Ref<EffectController> effects = m_effects;
    const EffectInstRef shown = co_await effects->AddEffectObjAsync(entity, inst, 1, {});
    m_loading = false;
    if (entity == m_entity)
        m_shield = shown.Obj;
    else if (effects) // the model shows another entity now
        effects->RemoveEffect(entity, inst, 1);
}

void PlayerHurtEffect::RemoveShield() {
    if (m_shield && m_effects && m_entity) m_effects->RemoveEffect(m_entity, ShieldInst(), 1);
    m_shield = nullptr;
    m_bulletDir = glm::vec3(0);
}

void PlayerHurtEffect::UpdateShieldEffect() {
    if (!m_shield) return;
    const float left = float(m_shieldEndTime - Time::Now());
    if (left <= 0) return RemoveShield();
    const float alpha = std::min(left / std::max(m_ShieldFadeTime, 0.01f), 1.f);
    const auto& plates = m_shield->Children();
    for (size_t i = 0; i < Slots && i < plates.size(); ++i) {
        Hit& hit = m_hits[i];
        hit.Intensity = engine::SmoothDamp(hit.Intensity, 0, hit.Speed, m_ShieldSmoothTime, Time::Delta());
        if (hit.Intensity <= 0.1f) hit.Intensity = 0;
        Object& plate = *plates[i];
        SetShown(&plate, hit.Intensity > 0);
        plate.Position.y = hit.Height;
        if (hit.Direction != glm::vec3(0)) plate.SetWorldRotation(engine::LookAlong(-hit.Direction));
        if (auto* look = plate.GetBelow<ModelRenderer>()) look->color.A = uint8_t(255 * alpha * hit.Intensity);
    }
}

} // namespace client
