#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "common/event.h"
#include "engine/animation/curve.h"
#include "engine/reflect/class_info.h"
#include "engine/render/material.h"
#include "engine/scene/component.h"

// Base classes that connect effect objects with the EffectController of their model.
namespace engine {
class Animator;
struct Renderer;
} // namespace engine
namespace client {

class EffectController;
class EntityViewBase;
using engine::Object, engine::Ref;

// Base of components beside an EffectController that turn one kind of simulation event into effects.
class EffectControllerInvoker : public engine::Component {
  public:
    EffectController* Controller(); // searched if not known yet; null: there is none
    EntityViewBase* EntityView();   // the controller's; null: none
    void InitEffectController();    // finds the one on its object, else the first one below
    void OnEnable() override;       // derived classes subscribe after calling it
    void OnDisable() override;      // removes all subscriptions

  private:
    Ref<EffectController> m_effectController;
};

// Base of effects that animate the model's surface while their object is active.
class EffectCtrl : public engine::Component {
  public:
    // Settings of the template.
    bool EnableAnim = false, Loop = false;
    float AnimTime = 0; // duration in s; with Loop, the speed instead
    engine::Curve AnimCurve = engine::Curve::EaseInOut(0, 0, 1, 1);
    Ref<engine::Renderer> m_CtrlRenderer; // none: all renderers of the controller's model

    common::Event<> OnEffectStart, OnEffectEnd; // raised once, then all listeners are removed
    void InvokeEffectStart();
    void InvokeEffectEnd();
    const std::vector<Ref<engine::Renderer>>& Renderers() const { return m_Renderers; }
    const engine::PropertyBlock& Properties() const { return m_Properties; }

    virtual void UpdateAnim() {}              // called in each frame
    virtual void SetEffectCtrlEnable(bool) {} // enables or disables the effect on the surface
    virtual void UpdateProperties() {}        // writes the initial values
    virtual void ApplyProperties();

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

  protected:
    void SetKeyword(const char* keyword, bool enable, int queue = 0); // queue 0: unchanged
    // Progress of the animation, for AnimCurve. Below 0: it has ended, and the component is disabled.
    float Progress(bool mayLoop);
    Ref<EffectController> m_EffectCtrl;
    engine::PropertyBlock m_Properties;

  private:
    void GetValidProperties();
    std::vector<Ref<engine::Renderer>> m_Renderers;
    std::vector<int> m_originalRenderQueues;
    double m_AnimEnd = 0;
};

struct EffectCtrlResetParam { // a part that EffectCtrlReset resets, with its original state
    Ref<engine::Animator> Animator;
    Ref<client::EffectCtrl> EffectCtrl;
    Ref<Object> Transform;
    RECORD(EffectCtrlResetParam, 0, Animator, EffectCtrl, Transform)
    glm::vec3 Position{0}, Scale{1}; // original transform
    glm::quat Rotation{1, 0, 0, 0};
    bool Enable = false;
};
// Resets parts of an effect to their original state whenever it is deactivated.
struct EffectCtrlReset : engine::Component {
    std::vector<EffectCtrlResetParam> ResetList;
    void OnAwake() override;
    void OnDisable() override;
};

} // namespace client
