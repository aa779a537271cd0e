#pragma once
#include <functional>

#include "engine/render/camera.h"
#include "engine/render/graphics_device.h"
#include "engine/render/model.h"
#include "engine/render/pass.h"
#include "engine/render/picture.h"

// The render pipeline: collects items from renderers, culls them per camera, lets features add passes, and executes the
// recorded commands.
//     Pipeline pipeline(GraphicsDevice::OnContext(), {.Samples = 4});
//     each frame: pipeline.Collect(); pipeline.Record(seconds); pipeline.Run();
namespace engine {

struct Renderer;

struct PipelineSettings {
    float RenderScale = 1; // render resolution relative to the window
    int Samples = 4;       // multisample anti-aliasing (MSAA); 1: none
    bool MainLightShadows = true;
    int ShadowMapSize = 1024;
    float ShadowDistance = 17;              // radius around the camera's target
    int ShaderDetail = 0x7fffffff;          // shader level of detail (LOD); up to 100, surfaces are simplified
    bool Outlines = true, Occlusion = true; // Occlusion: silhouettes of hidden characters
};

// The static part of the scene: a map's geometry and light. The caller keeps it alive while it is shown.
struct Surroundings {
    DrawList Static, Roofs;
    std::vector<std::pair<PropertyId, glm::vec4>> Air; // global shader values: light, fog, colours
    std::vector<std::pair<PropertyId, TexturePtr>> Textures;
    Palette Colors;
    std::vector<glm::vec4> Water; // see VisibleList::Settings
};

class Pipeline {
  public:
    static Pipeline* Main;

    explicit Pipeline(std::unique_ptr<GraphicsDevice> device, PipelineSettings settings = {});
    ~Pipeline();

    PipelineSettings Settings;          // can be changed at any time
    void Resize(int width, int height); // size of the window in pixels

    void Show(const Surroundings* around); // null: removes the static part
    bool ShowRoofs = false;
    // Global shader values; they keep their value until set again.
    void SetGlobal(PropertyId name, glm::vec4 value);
    void SetGlobal(PropertyId name, std::span<const float> values);
    glm::vec4 Global(PropertyId name) const;
    void SetGlobalKeyword(std::string_view name, bool on);
    bool IsGlobalKeywordOn(std::string_view name) const;
    // Cuts open static objects between a camera and this position; radius 0: off.
    void KeepInSight(glm::vec3 place, float radius = 1.6f) { m_inSight = {place, radius}; }

    // Initially contains the SceneFeature, which can be replaced.
    std::vector<std::unique_ptr<RenderFeature>>& Features() { return m_features; }
    RenderFeature& AddFeature(std::unique_ptr<RenderFeature> feature);
    void RemoveFeature(const RenderFeature& feature);

    // Draws a mesh for one frame without a renderer. Call it before Collect; mesh and material must exist until the
    // frame is drawn.
    void DrawMesh(const Mesh& mesh, const Material& look, std::span<const InstanceData> at);
    void Collect();              // gathers the items of all renderers
    void Record(double seconds); // records the commands of all cameras; seconds since the start, for animated shaders
    DrawStats Run();
    const CommandBuffer& Commands() const { return m_commands; }

    // The view of an image rendered outside the frame.
    struct Shot {
        glm::mat4 View{1}, Projection{1};
        glm::vec3 Eye{0}, Target{0};
        glm::vec4 Background{0};
        bool Sky = false;
        float OutlineWidth = 0;   // in units; 0: none
        glm::vec3 Sun{0};         // direction towards the sun; 0: the global one
        float ShadowDistance = 3; // 0: no shadows
        int ShadowMapSize = 1024;
    };
    // Renders lists of items immediately, outside the frame: for portraits and overview maps.
    TexturePtr Draw(const Shot& shot, std::span<const DrawList* const> lists, int width, int height, int samples = 4);
    enum class Portrait { Head, Whole }; // Head: only the upper part of a figure
    // Renders a single model as a portrait. yaw: in degrees.
    TexturePtr DrawModel(std::string_view model, Portrait part, int width, int height, float yaw = 200);
    // Builds meshes in advance, to avoid stalls.
    void Prepare(std::span<const std::string> models);
    Picture Read(const Texture& texture);
    Picture ReadWindow(); // valid only before the frame is presented

    const ModelLibrary& Models() const;               // loaded on first use
    const Mesh& GetMesh(const std::string& model);    // cached; an unknown model is replaced by a box
    int MeshVersion() const { return m_meshVersion; } // changes when references from GetMesh become invalid
    const Surroundings& Around() const { return *m_around; }

  private:
    struct Values { // a global value and its range in m_globalVectors
        PropertyId Name;
        uint32_t First, Count;
    };
    void Set(PropertyId name, std::span<const glm::vec4> values);
    void SendGlobals(CommandBuffer& out) const;
    void DrawCamera(const Camera& camera, const Texture* target, bool isOverlay);
    void DrawView(CommandBuffer& out, RenderView& view, VisibleList& visible);
    void NotifyVisibility();

    std::unique_ptr<GraphicsDevice> m_device;
    mutable std::unique_ptr<ModelLibrary> m_models;
    Surroundings m_empty;
    const Surroundings* m_around = &m_empty;
    Palette m_colors; // palette of the last map, kept after Show(nullptr)
    std::map<std::string, std::unique_ptr<Mesh>, std::less<>> m_meshes;
    int m_meshVersion = 1;
    std::vector<std::unique_ptr<RenderFeature>> m_features;
    PassQueue m_queue;
    DrawList m_list, m_extra;
    VisibleList m_visible;
    CommandBuffer m_commands;
    std::vector<Values> m_globals;
    std::vector<glm::vec4> m_globalVectors;
    KeywordBits m_keywords = 0;
    std::vector<const Camera*> m_cameras;
    std::vector<Ref<Renderer>> m_changed;
    TexturePtr m_picture, m_detail;
    double m_seconds = 0;
    int m_frame = 0;
    glm::vec4 m_inSight{0};
    int m_width = 1280, m_height = 720;
};

} // namespace engine
