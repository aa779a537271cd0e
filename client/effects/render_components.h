#pragma once
#include <memory>

#include "engine/reflect/kind.h"
#include "engine/render/renderer.h"
#include "engine/scene/ui_event.h"

// Small components for renderers and images.
namespace engine {
struct Image;
}
namespace client {

using engine::Ref;

struct RendererPriorityOffset : engine::Component { // order among transparent renderers
    int32_t m_Offset = 0;
    void OnAwake() override;
};
struct RendererQueueOffset : engine::Component { // added to the material's render queue
    int32_t m_Offset = 0;
    void OnAwake() override;
};

// A cloud or mist: draws the model beside it as several shells, each thinner than the one below.
class VolumeCloud : public engine::Component {
  public:
    static constexpr int MaxBumps = 8;
    std::string m_Material = "Cloud";
    int32_t m_BumpCount = 2;
    float m_BumpSetp = 0.01f, m_AlphaClip = 0.05f; // change from shell to shell
    engine::Color color;

    float GetOffest(int shell) const { return m_BumpSetp * float(shell); }
    float GetAlphaClip(int shell) const { return m_AlphaClip * float(shell + 1); }
    glm::vec4 GetColor(int shell) const { return glm::vec4(float(shell + 1) / float(m_BumpCount)); }
    const engine::Material* Material() const { return m_look; } // null: not started yet

    void OnStart() override;
    void OnFrame() override;

  private:
    void Reset();
    const engine::Material* m_look = nullptr;
    std::vector<engine::InstanceData> m_shells;
};

// Water on a flat surface. It reflects a light above the map's centre, shifted towards the followed character.
class ToonPlaneWater : public engine::Component {
  public:
    // Position of the light, in units: its height, its shift towards the character, and a further shift to the north.
    float height = 80, length = 20, offset = 20;
    glm::vec3 LightAt(glm::vec3 viewed) const;
    void OnEnable() override;
    void OnFrame() override;

  private:
    Ref<engine::Renderer> m_renderer;
    engine::PropertyBlock m_values;
};

struct AnimationSprite : engine::Component { // shows the sprite that an animation selects on the image beside it
    std::vector<std::string> m_Sprite;
    int32_t m_Index = 0;
    void OnAwake() override;
    void OnFrame() override;

  private:
    int32_t m_CurIndex = -1;
    Ref<engine::Image> m_Image;
};

} // namespace client
