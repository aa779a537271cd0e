#pragma once
#include <vector>

#include "engine/reflect/color.h"
#include "engine/render/renderer.h"

// Small parts of models that follow what they stand for.
namespace client {

using namespace engine;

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
