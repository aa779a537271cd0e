#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec3.hpp>
#include <vector>

#include "common/event.h"
#include "engine/animation/curve.h"
#include "engine/reflect/class_info.h"
#include "engine/render/material.h"
#include "engine/scene/component.h"

// What joins effect objects to the effect controller of the model that they play on.
namespace engine {
class Animator;
struct Renderer;
} // namespace engine
namespace client {

class EffectController;
class EntityViewBase;
using namespace engine;

// Base of what stands beside an effect controller and turns one kind of the simulation's events into effects.
class EffectControllerInvoker : public Component {
  public:
    EffectController* Controller(); // looked for when none is held; null: there is none
    EntityViewBase* EntityView();   // the controller's; null: none
    void InitEffectController();    // the one on its object, else the first one below
    void OnEnable() override;       // who derives from it subscribes afterwards
    void OnDisable() override;      // drops every subscription

  private:
    Ref<EffectController> m_effectController;
};

// Base of effects that animate the model's surface. It runs while its object is shown; PlayEffect waits for its end.
class EffectCtrl : public Component {
  public:
    // Of the template.
    bool EnableAnim = false, Loop = false;
    float AnimTime = 0;
    Curve AnimCurve = Curve::EaseInOut(0, 0, 1, 1);
    Ref<Renderer> m_CtrlRenderer; // none: all of the controller's model

    common::Event<> OnEffectStart, OnEffectEnd; // each listener hears one, once
    void InvokeEffectStart();
    void InvokeEffectEnd();
    const std::vector<Ref<Renderer>>& Renderers() const { return m_Renderers; }
    const PropertyBlock& Properties() const { return m_Properties; }

    virtual void UpdateAnim() {}              // each frame
    virtual void SetEffectCtrlEnable(bool) {} // switches the surface's state
    virtual void UpdateProperties() {}        // writes the first values
    virtual void ApplyProperties();

    void OnEnable() override;
    void OnFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

  protected:
    void SetKeyword(const char* keyword, bool enable, int queue = 0); // queue 0: it stays
    // How far the animation is, on its curve. Below 0: it has ended, and this component is switched off.
    float Progress(bool mayLoop);
    Ref<EffectController> m_EffectCtrl;
    PropertyBlock m_Properties;

  private:
    void GetValidProperties();
    std::vector<Ref<Renderer>> m_Renderers;
    std::vector<int> m_originalRenderQueues;
    double m_AnimEnd = 0;
};

// Puts parts of an effect back as they were made whenever it is parked.
struct EffectCtrlResetParam {
    Ref<engine::Animator> Animator;
    Ref<client::EffectCtrl> EffectCtrl;
    Ref<Object> Transform;
    RECORD(EffectCtrlResetParam, 0, Animator, EffectCtrl, Transform)
    glm::vec3 Position{0}, Scale{1}; // as made
    glm::quat Rotation{1, 0, 0, 0};
    bool Enable = false;
};
struct EffectCtrlReset : Component {
    std::vector<EffectCtrlResetParam> ResetList;
    void OnAwake() override;
    void OnDisable() override;
};

} // namespace client
