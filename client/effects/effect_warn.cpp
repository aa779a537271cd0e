#include "client/effects/effect_warn.h"

#include "client/bridge/numbers.h"
#include "client/effects/effect_controller.h"
#include "engine/reflect/register.h"
#include "engine/render/ground_mark.h"
#include "engine/scene/time.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/events.h"

namespace client {

using namespace engine;

COMPONENT(EffectWarnInvoker, EffectControllerInvoker)
COMPONENT(EffectWarn, Component, Controller, Renderer)

void EffectWarnInvoker::OnEnable() {
    EffectControllerInvoker::OnEnable();
    lockstep::SimEventDispatcher::Subscribe<sim::EventWarnEffect>(this, [this](sim::EventWarnEffect& event) {
        Ref<EffectController> controller = Controller();
        const EntityViewBase* view = EntityView();
        if (!view || event.Entity != view->EntityHandle) return;
        Object* made = controller->AddEffectSync(event.Entity, event.EffectInst, 0, {});
        if (!made) return controller->RemoveEffect(event.Entity, event.EffectInst);
        auto* warn = made->Get<EffectWarn>();
        if (!warn) return;
        warn->SetDuration(ToFloat(event.Duration));
        warn->SetScale(ToScene(event.Scale));
        warn->Play(event.Entity, event.EffectInst, [controller](lockstep::EntityHandle entity, const auto& inst) {
            if (controller) controller->RemoveEffect(entity, inst);
        });
    });
}

void EffectWarn::SetScale(glm::vec3 scale) { Owner().Scale = scale; }
void EffectWarn::Play(lockstep::EntityHandle entity, const sim::EffectInst& inst, EndAction onFull) {
    m_entityRef = entity;
    m_effectInst = inst;
    m_fullAmountAction = std::move(onFull);
}
void EffectWarn::InvokeFullAmountAction() {
    const EndAction end = std::exchange(m_fullAmountAction, nullptr);
    if (end) end(std::exchange(m_entityRef, {}), std::exchange(m_effectInst, {}));
}

// Prevents the entity's model from blinking while its warning mark is visible.
void EffectWarn::OnEnable() {
    if (!Controller) Controller = Owner().GetAbove<EffectController>();
    if (Controller) Controller->BlinkPriority = 255;
    m_holdsBlinks = bool(Controller);
    if (!Renderer) Renderer = Owner().GetBelow<engine::Renderer>();
}
void EffectWarn::OnDisable() {
    if (Controller && m_holdsBlinks) Controller->BlinkPriority = 0;
    Controller = nullptr;
    Renderer = nullptr;
}

void EffectWarn::Fill(float part) {
    static const PropertyId fillAmount = Property("_FillAmount");
    if (auto* mark = dynamic_cast<GroundMark*>(Renderer.Get()))
        mark->fill = part;
    else if (Renderer)
        Renderer->OwnMaterial().Values.Set(fillAmount, part);
}
void EffectWarn::OnFrame() {
    if (m_currDuration > 0) {
        if (m_totalDuration <= 0) return;
        Fill((m_totalDuration - m_currDuration) / m_totalDuration);
        m_currDuration -= Time::Delta();
        return;
    }
    InvokeFullAmountAction();
    m_currDuration = m_totalDuration = 0;
}

} // namespace client
