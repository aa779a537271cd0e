#pragma once
#include <functional>

#include "client/effects/effect_ctrl.h"
#include "lockstep/frame/handles.h"
#include "sim/model/effect.h"

// Warning marks on the ground, which fill up until an attack hits.
namespace engine {
struct GroundMark;
}
namespace client {

using engine::Ref;

// Beside an effect controller: shows the warning marks of its entity when the simulation triggers them.
class EffectWarnInvoker : public EffectControllerInvoker {
  public:
    void OnEnable() override;
};

// Component of a warning mark: fills it over its duration, then has it removed.
class EffectWarn : public engine::Component {
  public:
    using EndAction = std::function<void(lockstep::EntityHandle, const sim::EffectInst&)>;

    Ref<EffectController> Controller; // none: the nearest one above
    Ref<engine::Renderer> Renderer;   // the one that fills; none: the first one below
    void SetDuration(float seconds) { m_currDuration = m_totalDuration = seconds; }
    float Duration() const { return m_totalDuration; }
    void SetScale(glm::vec3 scale);
    void Play(lockstep::EntityHandle entity, const sim::EffectInst& inst, EndAction onFull);
    void InvokeFullAmountAction();

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;

  private:
    void Fill(float part);
    EndAction m_fullAmountAction;
    lockstep::EntityHandle m_entityRef;
    sim::EffectInst m_effectInst;
    float m_currDuration = 0, m_totalDuration = 0;
    bool m_holdsBlinks = false;
};

} // namespace client
