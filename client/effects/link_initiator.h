#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "engine/reflect/class_info.h"
#include "engine/render/particles.h"
#include "sim/model/event_values.h"

// Effects that stretch between two points.
namespace client {

using engine::Object, engine::Ref;

// A beam from its entity to another one: a stretched model, or particles whose lifetime depends on the distance.
class LinkInitiator : public engine::Component {
  public:
    Ref<Object> root;                    // below the source entity's view
    Ref<EntityViewBase> InitiatorTarget; // none: the entity that placed the turret which the beam belongs to
    sim::MountPoint MountPoint{};        // mount point of the target at which it ends
    glm::vec3 m_RotateOffset{0};         // degrees, added to the beam's direction
    float m_LengthScale = 1;             // lifetime of particles per unit of distance, in seconds
    bool isModel = false;
    bool usingModelPos = false; // starts at its own position, not at the entity's
    float modelSizeFactor = 1;  // length per unit of distance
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
    bool FindEnd(glm::vec3 from, glm::vec3& end) const; // false: unknown at the moment
    void Stretch(float distance);
    Ref<EntityViewBase> m_EntityView;
    lockstep::EntityHandle m_targetEntity;
    bool m_firstTime = false; // the template sets the target, but m_targetEntity isn't known yet
    std::vector<Ref<engine::ParticleSystem>> m_ParticleSystems;
    glm::vec3 m_OriginScale{1};
    float m_LifeTime = 0;
};

// An arrow stretched from one object to another.
class ArrowController : public engine::Component {
  public:
    Ref<Object> Source, Target, Arrow;
    float m_Scale = 1, m_Height = 0.5f; // its width; its height above the straight line

    void SetScale(float length);
    void UpdateArrow();
    void OnAwake() override;
    void OnEnable() override { UpdateArrow(); }
    void OnFrame() override { UpdateArrow(); }
    void OnDisable() override { SetScale(0); }

  private:
    Ref<engine::Renderer> m_arrowRenderer;
};

} // namespace client
