#pragma once
#include "client/views/model_views.h"
#include "sim/model/model_container.h"

// Views of thrown props, and models that the simulation selects.
namespace sim {
class Frame;
struct TacticalProp;
struct TacticalPropData;
} // namespace sim
namespace client {

using engine::Object, engine::Ref;

// Beside or below an entity view: shows the model that the entity's ModelContainer names.
class UIGeneralModelView : public SimViewCallbacks {
  public:
    void OnUpdateView(sim::Frame& frame) override;
    void OnDisable() override;

  private:
    void InitModel(sim::Frame& frame, lockstep::EntityHandle entity);
    Ref<Object> m_model;
    std::vector<Ref<ModelHideView>> m_hideViews;
    int32_t m_modelId = 0;
    sim::ModelType m_type{};
};

// Below the entity view of a thrown prop. The entity moves along the ground from the thrower to the landing point; this
// adds the height of the flight, which starts at the hand, and the rotation. A prop that has come to rest is visible
// only to the thrower's team, unless its table row says otherwise.
class TacticalPropView : public SimViewCallbacks {
  public:
    Ref<Object> invisibleObj, rotationNode;
    Ref<Object> indicatorRender;                                        // marks the damage range; 1 unit wide
    float rotationAngle = 300, rotationAngle2 = 300, groundAngle = 600; // degrees per second: flying, rolling, at rest
    float groundTime = 0.5f;                                            // s that it continues to turn at rest

    // The prop's position relative to its entity at a tick. `start`: that of the hand, where the flight begins.
    static glm::vec3 FlightPoint(const sim::TacticalProp& prop, const sim::TacticalPropData& data, glm::vec3 start,
                                 float tick);

    void OnEnable() override;
    void OnUpdateView(sim::Frame& frame) override;
    void OnFrame() override;

  private:
    enum class Ground { Flying, Landed, Lying };
    float ShownTick(const sim::TacticalProp& prop) const;
    static glm::vec3 HandOf(sim::Frame& frame, const sim::TacticalProp& prop);
    void ShowReach(const sim::TacticalPropData& data, bool isShown);

    Ground m_ground = Ground::Flying;
    float m_angle = 0, m_groundTime = 0;
    bool m_isThrow = true;
};

} // namespace client
