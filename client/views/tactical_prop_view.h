#pragma once
#include "client/views/model_views.h"
#include "sim/model/model_container.h"

// What somebody has thrown, and models that the simulation chooses.
namespace sim {
class Frame;
struct TacticalProp;
struct TacticalPropData;
} // namespace sim
namespace client {

// Beside or below an entity view: shows the model that the entity names.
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

// Below the entity view of a thrown thing, which goes along the ground from the thrower to where it lands. It flies
// over that from the hand, rolls, and lies; then others than the thrower's team don't see it unless it is a kind that
// shows.
class TacticalPropView : public SimViewCallbacks {
  public:
    Ref<Object> invisibleObj, rotationNode;
    Ref<Object> indicatorRender;                                        // how far it harms; 1 unit wide
    float rotationAngle = 300, rotationAngle2 = 300, groundAngle = 600; // degrees a second: flying, rolling, lying
    float groundTime = 0.5f;                                            // s that it still turns when it lies

    // Where it is over its entity's place at a tick; start: the hand.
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
