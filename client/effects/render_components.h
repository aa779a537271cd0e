#pragma once
#include <memory>

#include "engine/reflect/kind.h"
#include "engine/render/renderer.h"
#include "engine/scene/ui_event.h"

// Small things beside renderers and images.
namespace engine {
struct Image;
}
namespace client {

using namespace engine;

struct RendererPriorityOffset : Component { // among what is seen through
    int32_t m_Offset = 0;
    void OnAwake() override;
};
struct RendererQueueOffset : Component { // added to the queue of its material
    int32_t m_Offset = 0;
    void OnAwake() override;
};

// A cloud or a bank of mist: the model beside it, drawn as shells, each thinner than the one below.
class VolumeCloud : public Component {
  public:
    static constexpr int MaxBumps = 8;
    std::string m_Material = "Cloud";
    int32_t m_BumpCount = 2;
    float m_BumpSetp = 0.01f, m_AlphaClip = 0.05f; // from shell to shell
    Color color;

    float GetOffest(int shell) const { return m_BumpSetp * float(shell); }
    float GetAlphaClip(int shell) const { return m_AlphaClip * float(shell + 1); }
    glm::vec4 GetColor(int shell) const { return glm::vec4(float(shell + 1) / float(m_BumpCount)); }
    const engine::Material* Material() const { return m_look; } // null: not started yet

    void OnStart() override;
    void OnFrame() override;

  private:
    void Reset();
    const engine::Material* m_look = nullptr;
    std::vector<InstanceData> m_shells;
};

// Water on a level surface. Its light comes from behind the followed hero.
class ToonPlaneWater : public Component {
  public:
    float height = 80, length = 20, offset = 20;
    glm::vec3 LightAt(glm::vec3 viewed) const;
    void OnEnable() override;
    void OnFrame() override;

  private:
    Ref<engine::Renderer> m_renderer;
    PropertyBlock m_values;
};

struct AnimationSprite : Component { // the image beside it shows the sprite that an animation chooses
    std::vector<std::string> m_Sprite;
    int32_t m_Index = 0;
    void OnAwake() override;
    void OnFrame() override;

  private:
    int32_t m_CurIndex = -1;
    Ref<Image> m_Image;
};

} // namespace client
