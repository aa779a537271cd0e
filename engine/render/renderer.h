#pragma once
#include "engine/reflect/kind.h"
#include "engine/render/gfx.h"
#include "engine/render/walk.h"
#include "engine/scene/object.h"

// How scene objects get into the picture: live renderers are asked for their items each frame.
namespace engine {

enum class Look : uint8_t { Solid, Plain, Fading, Light, Decal, Smoke };
ENUM_NAMES(Look, Solid, Plain, Fading, Light, Decal, Smoke)

struct RenderList {
    std::vector<Item> Items;
    std::vector<glm::mat4> Joints;
};

struct Renderer : Component {
    virtual void Collect(RenderList&) {}
    void OnEnable() override { Live.push_back(this); }
    void OnDisable() override { std::erase(Live, this); }
    static std::vector<Renderer*> Live;
};

struct ModelRenderer : Renderer {
    std::string model;
    engine::Look look = Look::Plain;
    Color color;
    float paint = 0; // 0 adds light, 1 covers; for light and decals
    bool shown = true;
    void Collect(RenderList& list) override;

  protected:
    void Add(RenderList& list, const glm::mat4& at, int joint);
    const Mesh* m_mesh = nullptr;
    std::string m_meshName;
};

// A walking figure. Its hand moves the object that holds what it carries.
struct CharacterModel : ModelRenderer {
    Ref<Object> hand;
    void Pose(float phase, float speed, bool armed, float recoil);
    void Collect(RenderList& list) override;

  private:
    std::array<glm::mat4, JointCount> m_pose = RestPose();
};

// What stands still around the moving things; whoever builds a map's look keeps it alive while it is shown.
struct Surroundings {
    std::vector<Item> Still, Roofs;
    std::vector<std::pair<std::string, glm::vec4>> Air; // values that every shader may read: light, fog, colours
    Palette Colors;
};

// Draws what the camera sees.
class SceneRenderer {
  public:
    SceneRenderer(int width, int height, int samples);
    void Show(const Surroundings* around); // null: nothing stands still
    unsigned MapPicture(int side); // the map from above, as a texture for the interface
    void List();                   // asks the renderers
    void Command(glm::vec3 eye, glm::vec3 target, const glm::mat4& viewProjection, float time);
    Stats Run() { return m_device.Run(m_commands); }
    void Present(int width, int height) { m_device.Show(width, height); }
    Device& GetDevice() { return m_device; }
    const ModelLibrary& Models() const { return m_models; }
    const Mesh* Get(const std::string& name);
    glm::vec4 Circle{0}; // poison: centre and radius
    float Range = 45; // from the target: nothing beyond is seen
    float FogStart = 30, Fog = 0.012f, ShadowSize = 17;
    bool Roofs = false;
    int ShadowMap = 1024;

  private:
    Device m_device;
    ModelLibrary m_models;
    Surroundings m_empty;
    const Surroundings* m_around = &m_empty;
    std::map<std::string, Mesh, std::less<>> m_meshes;
    RenderList m_list;
    std::vector<Item> m_near; // of what stands still, around m_nearAt
    glm::vec3 m_nearAt{1e9f};
    float m_nearRange = 0;
    CommandBuffer m_commands;
};
extern SceneRenderer* TheRenderer;

} // namespace engine
