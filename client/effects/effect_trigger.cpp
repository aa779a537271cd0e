#include "client/effects/effect_trigger.h"

#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/effects/particle_controller.h"
#include "engine/reflect/register.h"
#include "lockstep/session/dispatcher.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/tables/weapon_config.h"

namespace client {

using lockstep::SimEventDispatcher::Subscribe;

COMPONENT(EffectTrigger, engine::Component, root, effect, TriggerID, BirthEnable, PlayEffect, StopEffect)
COMPONENT(EffectScaleController, engine::Component, m_ScaleSource, m_FixedScale, m_KeyName)

EntityViewBase* EffectTrigger::View() {
    if (!m_View && root && root->Parent()) m_View = Owner().GetAbove<EntityViewBase>();
    return m_View.Get();
}
void EffectTrigger::PlayEffect() {
    if (effect && !effect->IsActive()) effect->SetActive(true);
    if (m_EffCtrl) m_EffCtrl->StartPlayingParticle();
}
void EffectTrigger::StopEffect() {
    if (effect && effect->IsActive()) effect->SetActive(false);
    if (m_EffCtrl) m_EffCtrl->DisableParticle();
}

void EffectTrigger::OnEnable() {
    m_EffCtrl = (effect ? *effect : Owner()).GetBelow<ParticleController>(engine::Which::All);
    if (!BirthEnable && m_EffCtrl) m_EffCtrl->Owner().SetActive(m_EffCtrl->IsPlaying());
    if (m_EffCtrl || effect)
        Subscribe<sim::EventTriggerEffect>(this, [this](sim::EventTriggerEffect& event) {
            const EntityViewBase* view = View();
            if (!view || event.Entity != view->EntityHandle || event.EffId != TriggerID) return;
            event.Enable ? PlayEffect() : StopEffect();
        });
    if (BirthEnable && !std::exchange(m_birthPlayed, true)) PlayEffect();
}
void EffectTrigger::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_View = nullptr;
}

void EffectScaleController::OnEnable() {
    m_IsDirty = true;
    if (m_ScaleSource == ScaleSource::FixedValue) return void(Owner().Scale = glm::vec3(m_FixedScale));
    m_EntityView = Owner().GetAbove<EntityViewBase>();
    if (m_ScaleSource == ScaleSource::Key && !m_KeyName.empty()) m_Key = sim::SdGraphConfig::GetVarKey(m_KeyName);
    if (m_ScaleSource == ScaleSource::Weapon)
        Subscribe<sim::EventSwitchWeapon>(this, [this](sim::EventSwitchWeapon& event) {
            if (m_EntityView && event.Entity == m_EntityView->EntityHandle) m_IsDirty = true;
        });
}
void EffectScaleController::OnFrame() {
    if (m_ScaleSource == ScaleSource::FixedValue) return;
    if (m_IsDirty || !m_EntityView) m_EntityView = Owner().GetAbove<EntityViewBase>();
    if (!m_IsDirty || !m_EntityView) return;
    sim::Frame* frame = VorlanTools::GetFrameVerified();
    if (!frame || frame->Number() == m_LastUpdateFrame || !frame->Exists(m_EntityView->EntityHandle)) return;
    m_LastUpdateFrame = frame->Number();
    lockstep::FixedNum range;
    if (m_ScaleSource == ScaleSource::Weapon) {
        range = sim::WeaponConfig::GetRange(*frame, m_EntityView->EntityHandle);
        m_IsDirty = false;
    } else if (m_Key >= 0) {
        range = sim::ParamUtils::GetNodeValue(*frame, m_EntityView->EntityHandle, m_Key);
    } else {
        return;
    }
    Owner().Scale = glm::vec3(2 * ToFloat(range));
}
void EffectScaleController::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_EntityView = nullptr;
}

} // namespace client
