#pragma once
#include <functional>

#include "client/effects/effect_ctrl.h"
#include "lockstep/frame/handles.h"
#include "sim/model/effect.h"

// Marks on the ground that fill until the blow comes.
namespace engine {
struct GroundMark;
}
namespace client {

// Beside an effect controller: shows a warning of its entity where the simulation tells.
class EffectWarnInvoker : public EffectControllerInvoker {
  public:
    void OnEnable() override;
};

// On the warning: fills it over its duration, then it is taken away.
class EffectWarn : public Component {
  public:
    using EndAction = std::function<void(lockstep::EntityHandle, const sim::EffectInst&)>;

    Ref<EffectController> Controller; // none: the nearest one above
    Ref<engine::Renderer> Renderer;   // what fills; none: the first one below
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
