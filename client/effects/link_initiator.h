#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "engine/reflect/class_info.h"
#include "engine/render/particles.h"
#include "sim/model/event_values.h"

// What stretches between two points.
namespace client {

// A beam from its entity to another one: a stretched model, or particles that live as long as the way is.
class LinkInitiator : public Component {
  public:
    Ref<Object> root;                    // below the source entity's view
    Ref<EntityViewBase> InitiatorTarget; // none: whoever set up the turret that it belongs to
    sim::MountPoint MountPoint{};        // where on the target it ends
    glm::vec3 m_RotateOffset{0};         // degrees, after it was aimed
    float m_LengthScale = 1;             // seconds that particles live for each unit
    bool isModel = false;
    bool usingModelPos = false; // it starts at its own place, not at the entity's
    float modelSizeFactor = 1;  // length for each unit
    Ref<Object> model;

    EntityViewBase* InitiatorTarget1() const { return InitiatorTarget.Get(); }
    void SetInitiatorTarget(EntityViewBase* view);
    void InitInitiator();
    void Updatelink();

    void OnAwake() override { m_firstTime = bool(InitiatorTarget); }
    void OnEnable() override;
    void OnLateFrame() override { Updatelink(); }
    void OnDisable() override;

  private:
    bool FindEnd(glm::vec3 from, glm::vec3& end) const; // false: it isn't known now
    void Stretch(float distance);
    Ref<EntityViewBase> m_EntityView;
    lockstep::EntityHandle m_targetEntity;
    bool m_firstTime = false; // the template names the target: its entity is still to be noted
    std::vector<Ref<engine::ParticleSystem>> m_ParticleSystems;
    glm::vec3 m_OriginScale{1};
    float m_LifeTime = 0;
};

// An arrow that leads from one object to another.
class ArrowController : public Component {
  public:
    Ref<Object> Source, Target, Arrow;
    float m_Scale = 1, m_Height = 0.5f; // its width; how far it hovers over the straight way

    void SetScale(float length);
    void UpdateArrow();
    void OnAwake() override;
    void OnEnable() override { UpdateArrow(); }
    void OnFrame() override { UpdateArrow(); }
    void OnDisable() override { SetScale(0); }

  private:
    Ref<Renderer> m_arrowRenderer;
};

} // namespace client
