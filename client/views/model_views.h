#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"
#include "engine/render/renderer.h"

// Small parts of models that follow what they stand for.
namespace sim {
class Frame;
}
namespace client {

// Marks the parts of a model that go while the simulation hides it.
struct ModelHideView : Component {};

enum class ModelSkinType : int32_t { Material, Color };
ENUM_NAMES(ModelSkinType, Material, Color)

// Beside a renderer that looks different from level to level.
class ModelSkinView : public Component {
  public:
    Ref<Renderer> render; // none: the one beside it
    ModelSkinType type = ModelSkinType::Material;
    std::vector<std::string> materials; // from level 1 on
    std::vector<engine::Color> colors;  // of the outline

    void UpdateData(int32_t level);                   // 0 and levels that it lacks change nothing
    static void Update(Object& model, int32_t level); // all below it

  private:
    int32_t m_level = 0;
};

// Shows one of several nodes, by a number that the state graphs keep for the entity.
class ModelNodeItem : public Component {
  public:
    std::vector<Ref<Object>> nodes; // from 0 on
    std::string keyName;            // of the number
    bool onlySelf = false;          // others than the followed player, and what he made, see the first node
    bool onlyTeam = false;          // the same for other teams
    bool fromPoison = false;        // the number is the whole battle's

    void SetNode(int32_t index);
    void OnEnable() override { m_entityView = nullptr; }
    void OnFrame() override;

  private:
    bool Applies(sim::Frame& frame, lockstep::EntityHandle entity) const;
    int32_t m_lastIndex = -1, m_key = -1;
    Ref<EntityViewBase> m_entityView;
};

// What stands where somebody fell: a state graph says which mark.
class PlayerDeathView : public SimViewCallbacks {
  public:
    std::string keyName = "DeathPoint";
    float minY = 0, maxY = 1; // somewhere between, so that several don't flicker through each other
    void OnUpdateView(sim::Frame& frame) override;

  private:
    Ref<Object> m_model;
    int32_t m_modelIndex = -1, m_key = -1;
};

// A model of the battle's table below an entity view, in the glow of its side.
class UIModelView : public SimViewCallbacks {
  public:
    Ref<Object> modelContent; // none: its own object
    std::string modelKey;

    void OnStart() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnUpdateView(sim::Frame& frame) override;

  private:
    void UpdateEffectControllerGlow();
    Ref<EntityViewBase> m_entityView;
    Ref<Object> m_model;
    std::vector<Ref<ModelHideView>> m_hideViews;
};

// Switches a node on some time after its own object.
class ModelDelayShow : public Component {
  public:
    float delayTime = 1; // s
    Ref<Object> delayNode;
    void OnEnable() override;
    void OnFrame() override;

  private:
    float m_currTime = 0;
};

// Stays turned as it is, however its parents turn.
struct ModelLockDirection : Component {
    glm::vec3 direction{0}; // degrees, in the world
    void OnFrame() override;
};

} // namespace client
