#pragma once
#include <functional>
#include <vector>

#include "client/effects/effect_ctrl.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/vector.h"
#include "sim/model/effect.h"

// Effects of props that fly: those that fall from the sky, and those that a character pulls to itself.
namespace engine {
struct ParticleSystem;
}
namespace sim {
class EventFallingPropItem;
class Frame;
struct PropDistributeData;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

// Shows props that fall from the sky. Beside the effect controller of the poison circle's entity, which has the effects
// of the whole battle.
struct FallingProp : EffectControllerInvoker {
    void OnEnable() override;
};
// Shows props that a player's character pulls to itself. Beside the character's effect controller.
struct StealProp : EffectControllerInvoker {
    void OnEnable() override;
};

// Base of EffectFallingProp and EffectStealProp: moves from one position to another, with a trail.
class FlyingEffect : public engine::Component {
  public:
    using EndAction = std::function<void(lockstep::EntityHandle, const sim::EffectInst&)>;

    std::vector<Ref<engine::ParticleSystem>> pcs;
    float delayTime = 0.2f; // s until the trail is visible
    Ref<Object> trailNode;
    void PlayEnd();
    bool IsFlying() const { return m_isStart; }
    void OnEnable() override;

  protected:
    void Start(lockstep::EntityHandle entity, const sim::EffectInst& inst, EndAction onEnd);
    void Move(float totalTime); // advances by one frame. totalTime: s of the whole flight
    glm::vec3 m_startV3{0}, m_endV3{0};
    lockstep::EntityHandle m_entityRef;
    float m_currTime = 0;

  private:
    bool m_isStart = false;
    EndAction m_endAc;
    sim::EffectInst m_effectInst;
};

// Moves the prop's model to its landing point, which it reaches at the tick that the simulation has set.
class EffectFallingProp : public FlyingEffect {
  public:
    void SetModel(const sim::PropDistributeData& prop);
    Object& PropModelNode();
    void Play(lockstep::EntityHandle entity, const sim::EventFallingPropItem& event, EndAction onEnd);
    void OnFrame() override;

  private:
    Ref<Object> m_animTran, m_propNode;
    int m_startNum = 0, m_time = 0; // start and duration in ticks
};

// Flies to the character that takes the prop, or to a fixed position if it has one.
class EffectStealProp : public FlyingEffect {
  public:
    float totalTime = 3; // s
    void Play(sim::Frame& frame, lockstep::EntityHandle entity, const sim::EffectInst& inst,
              lockstep::FixedVector3 targetPos, EndAction onEnd);
    void OnFrame() override;

  private:
    void FollowEntity(sim::Frame* frame);
    bool m_setTargetPos = false;
};

} // namespace client
