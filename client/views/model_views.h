#pragma once
#include <vector>

#include "client/bridge/entity_view_base.h"
#include "client/bridge/sim_view_callbacks.h"
#include "engine/reflect/color.h"
#include "engine/render/renderer.h"

// Components of models that change with the state of their entity.
namespace sim {
class Frame;
}
namespace client {

using engine::Object, engine::Ref;

// Marks parts of a model that are hidden while the simulation hides the entity's model.
struct ModelHideView : engine::Component {};

enum class ModelSkinType : int32_t { Material, Color };
ENUM_NAMES(ModelSkinType, Material, Color)

// Beside a renderer whose material or outline depends on the level of a prop or skin.
class ModelSkinView : public engine::Component {
  public:
    Ref<engine::Renderer> render; // none: the one of this object
    ModelSkinType type = ModelSkinType::Material;
    std::vector<std::string> materials; // by level, from 1
    std::vector<engine::Color> colors;  // outline colours by level, from 1

    void UpdateData(int32_t level);                   // level 0 and levels without an entry change nothing
    static void Update(Object& model, int32_t level); // updates each ModelSkinView in the model

  private:
    int32_t m_level = 0;
};

// Shows one of several nodes, selected by a variable of the entity's state graphs.
class ModelNodeItem : public engine::Component {
  public:
    std::vector<Ref<Object>> nodes; // by the variable's value, from 0
    std::string keyName;            // name of the variable
    bool onlySelf = false;          // only for the followed entity and those it created; others show the first node
    bool onlyTeam = false;          // only for the followed player's squad; others show the first node
    bool fromPoison = false; // reads the variable of the poison circle's entity, which applies to the whole battle

    void SetNode(int32_t index);
    void OnEnable() override { m_entityView = nullptr; }
    void OnFrame() override;

  private:
    bool Applies(sim::Frame& frame, lockstep::EntityHandle entity) const;
    int32_t m_lastIndex = -1, m_key = -1;
    Ref<EntityViewBase> m_entityView;
};

// The mark where a character died. A variable of its state graphs selects the model.
class PlayerDeathView : public SimViewCallbacks {
  public:
    std::string keyName = "DeathPoint";
    float minY = 0, maxY = 1; // random height between these, against z-fighting of overlapping marks
    void OnUpdateView(sim::Frame& frame) override;

  private:
    Ref<Object> m_model;
    int32_t m_modelIndex = -1, m_key = -1;
};

// Shows a model of BattleAssetConfig below an entity view, with the glow of the entity's side.
class UIModelView : public SimViewCallbacks {
  public:
    Ref<Object> modelContent; // parent of the model; none: this object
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

// Activates a node some time after its own object.
class ModelDelayShow : public engine::Component {
  public:
    float delayTime = 1; // s
    Ref<Object> delayNode;
    void OnEnable() override;
    void OnFrame() override;

  private:
    float m_currTime = 0;
};

// Keeps a fixed rotation in the world, regardless of its parents.
struct ModelLockDirection : engine::Component {
    glm::vec3 direction{0}; // degrees, in the world
    void OnFrame() override;
};

} // namespace client
