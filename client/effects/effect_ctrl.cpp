#include "client/effects/effect_ctrl.h"

#include <cfloat>

#include "client/effects/effect_controller.h"
#include "engine/animation/animator.h"
#include "engine/reflect/register.h"
#include "engine/render/renderer.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"

namespace client {

using namespace engine;

COMPONENT(EffectControllerInvoker, Component)
COMPONENT(EffectCtrl, Component, EnableAnim, Loop, AnimTime, AnimCurve, m_CtrlRenderer)
COMPONENT(EffectCtrlReset, Component, ResetList)

void EffectControllerInvoker::InitEffectController() {
    m_effectController = Owner().Get<EffectController>();
    if (!m_effectController) m_effectController = Owner().GetBelow<EffectController>(Which::All);
}
EffectController* EffectControllerInvoker::Controller() {
    if (!m_effectController) InitEffectController();
    return m_effectController.Get();
}
EntityViewBase* EffectControllerInvoker::EntityView() {
    const EffectController* controller = Controller();
    return controller ? controller->EntityView() : nullptr;
}
void EffectControllerInvoker::OnEnable() { InitEffectController(); }
void EffectControllerInvoker::OnDisable() {
    lockstep::SimEventDispatcher::UnsubscribeAll(this);
    m_effectController = nullptr;
}

static void RaiseOnce(common::Event<>& event) {
    event.Raise();
    event.Clear();
}
void EffectCtrl::InvokeEffectStart() { RaiseOnce(OnEffectStart); }
void EffectCtrl::InvokeEffectEnd() { RaiseOnce(OnEffectEnd); }

void EffectCtrl::OnEnable() {
    m_EffectCtrl = Owner().GetAbove<EffectController>();
    if (m_CtrlRenderer) {
        m_Renderers = {m_CtrlRenderer};
    } else if (m_EffectCtrl && m_EffectCtrl->PlayerModel) {
        m_Renderers.clear();
        for (Renderer* each : m_EffectCtrl->PlayerModel->AllBelow<Renderer>(Which::All)) m_Renderers.push_back(each);
    }
    if (m_Renderers.empty()) return;
    m_originalRenderQueues.assign(m_Renderers.size(), 0);
    for (size_t i = 0; i < m_Renderers.size(); ++i)
        if (m_Renderers[i]) m_originalRenderQueues[i] = m_Renderers[i]->OwnMaterial().RenderQueue;
    SetEffectCtrlEnable(true);
    GetValidProperties();
    UpdateProperties();
    ApplyProperties();
    m_AnimEnd = Time::Now() + AnimTime;
    InvokeEffectStart();
}

void EffectCtrl::GetValidProperties() {
    for (const auto& each : m_Renderers)
        if (each) return void(m_Properties = each->GetPropertyBlock());
}
void EffectCtrl::ApplyProperties() {
    for (const auto& each : m_Renderers)
        if (each) each->SetPropertyBlock(m_Properties);
}
void EffectCtrl::OnFrame() {
    if (m_Renderers.empty()) return;
    GetValidProperties();
    if (EnableAnim) UpdateAnim();
    if (IsEnabled()) ApplyProperties();
}
void EffectCtrl::OnDisable() {
    SetEffectCtrlEnable(false);
    if (!m_EffectCtrl) return;
    for (const auto& each : m_Renderers) // own values would prevent batched draw calls
        if (each) each->SetPropertyBlock(m_EffectCtrl->Properties());
}
void EffectCtrl::OnDestroy() {
    for (const auto& each : m_Renderers)
        if (each) each->ClearPropertyBlock();
    m_Renderers.clear();
    m_EffectCtrl = nullptr;
}

void EffectCtrl::SetKeyword(const char* keyword, bool enable, int queue) {
    for (size_t i = 0; i < m_Renderers.size(); ++i) {
        if (!m_Renderers[i]) continue;
        Material& material = m_Renderers[i]->OwnMaterial();
        enable ? material.EnableKeyword(keyword) : material.DisableKeyword(keyword);
        // Transparent materials keep their queue, even if they have become transparent since.
        if (queue > 0 && enable && material.RenderQueue < TransparentFrom) material.RenderQueue = queue;
        if (queue > 0 && !enable && material.RenderQueue == queue) material.RenderQueue = m_originalRenderQueues[i];
    }
}

float EffectCtrl::Progress(bool mayLoop) {
    const double now = Time::Now();
    if (mayLoop && Loop) return 0.5f + 0.5f * float(std::sin(AnimTime * now));
    if (now <= m_AnimEnd) return (AnimTime - float(m_AnimEnd - now)) / (AnimTime + FLT_MIN);
    InvokeEffectEnd();
    SetEnabled(false);
    return -1;
}

void EffectCtrlReset::OnAwake() {
    for (EffectCtrlResetParam& part : ResetList) {
        if (const Object* place = part.Transform.Get()) {
            part.Position = place->Position;
            part.Rotation = place->Rotation;
            part.Scale = place->Scale;
        }
        if (part.EffectCtrl) part.Enable = part.EffectCtrl->IsEnabled();
    }
}
void EffectCtrlReset::OnDisable() {
    for (EffectCtrlResetParam& part : ResetList) {
        if (Object* place = part.Transform.Get()) {
            place->Position = part.Position;
            place->Rotation = part.Rotation;
            place->Scale = part.Scale;
        }
        if (part.EffectCtrl) part.EffectCtrl->SetEnabled(part.Enable);
        if (part.Animator) part.Animator->Rebind();
    }
}

} // namespace client
