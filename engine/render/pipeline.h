#pragma once
#include <functional>

#include "engine/render/camera.h"
#include "engine/render/graphics_device.h"
#include "engine/render/model.h"
#include "engine/render/pass.h"
#include "engine/render/picture.h"

// Draws the scene: renderers give their items, cameras see them, features add passes, the device runs the commands.
//     Pipeline pipeline(GraphicsDevice::OnContext(), {.Samples = 4});
//     each frame: pipeline.Collect(); pipeline.Record(seconds); pipeline.Run();
namespace engine {

struct Renderer;

struct PipelineSettings {
    float RenderScale = 1; // of the window's size
    int Samples = 4;
    bool MainLightShadows = true;
    int ShadowMapSize = 1024;
    float ShadowDistance = 17; // around what the camera looks at
    int ShaderDetail = 0x7fffffff;
    bool Outlines = true, Occlusion = true; // of the engine's own feature
};

// What stands still. Whoever builds a map's look keeps it alive while it is shown.
struct Surroundings {
    DrawList Still, Roofs;
    std::vector<std::pair<PropertyId, glm::vec4>> Air; // global values: light, fog, colours
    std::vector<std::pair<PropertyId, TexturePtr>> Textures;
    Palette Colors;
};

class Pipeline {
  public:
    static Pipeline* Main;

    explicit Pipeline(std::unique_ptr<GraphicsDevice> device, PipelineSettings settings = {});
    ~Pipeline();

    PipelineSettings Settings;          // may change at any time
    void Resize(int width, int height); // of the window, in pixels

    void Show(const Surroundings* around); // null: nothing stands still
    bool ShowRoofs = false;
    // Global values of every shader; they stay until they are set again.
    void SetGlobal(PropertyId name, glm::vec4 value);
    void SetGlobal(PropertyId name, std::span<const float> values);
    glm::vec4 Global(PropertyId name) const;
    void SetGlobalKeyword(std::string_view name, bool on);
    bool IsGlobalKeywordOn(std::string_view name) const;
    // What stands between a camera and this place is cut open; radius 0: nothing.
    void KeepInSight(glm::vec3 place, float radius = 1.6f) { m_inSight = {place, radius}; }

    // The engine's own feature draws the scene; another one may take its place.
    std::vector<std::unique_ptr<RenderFeature>>& Features() { return m_features; }
    RenderFeature& AddFeature(std::unique_ptr<RenderFeature> feature);
    void RemoveFeature(const RenderFeature& feature);

    // For this frame only, without a renderer; before Collect. Mesh and material live until the frame is drawn.
    void DrawMesh(const Mesh& mesh, const Material& look, std::span<const InstanceData> at);
    void Collect();              // asks the renderers
    void Record(double seconds); // the commands for all cameras; seconds since the start, for what moves by itself
    DrawStats Run();
    const CommandBuffer& Commands() const { return m_commands; }

    // Draws a list or the scene at once, outside the frames: portraits, the map from above.
    struct Shot {
        glm::mat4 View{1}, Projection{1};
        glm::vec3 Eye{0}, Target{0};
        glm::vec4 Background{0};
        bool Sky = false;
        float OutlineWidth = 0;   // in units; 0: none
        glm::vec3 Sun{0};         // where it stands; 0: as everywhere
        float ShadowDistance = 3; // 0: no shadows
        int ShadowMapSize = 1024;
    };
    TexturePtr Draw(const Shot& shot, std::span<const DrawList* const> lists, int width, int height, int samples = 4);
    // A model alone, as in a portrait. Head: only the upper part of a figure.
    enum class Portrait { Head, Whole };
    TexturePtr DrawModel(std::string_view model, Portrait part, int width, int height, float yaw = 200);
    // Builds meshes before they are seen.
    void Prepare(std::span<const std::string> models);
    Picture Read(const Texture& texture);
    Picture ReadWindow(); // before it is shown: afterwards its contents are anybody's guess

    const ModelLibrary& Models() const;               // read when first asked for
    const Mesh& GetMesh(const std::string& model);    // built when first asked for; an unknown one is a plain crate
    int MeshVersion() const { return m_meshVersion; } // changes when kept meshes are no longer valid
    const Surroundings& Around() const { return *m_around; }

  private:
    struct Values { // of one global, and where they stand in the list of all
        PropertyId Name;
        uint32_t First, Count;
    };
    void Set(PropertyId name, std::span<const glm::vec4> values);
    void SendGlobals(CommandBuffer& out) const;
    void DrawCamera(const Camera& camera, const Texture* target, bool isOverlay);
    void DrawView(CommandBuffer& out, RenderView& view, VisibleList& visible);
    void TellVisible();

    std::unique_ptr<GraphicsDevice> m_device;
    mutable std::unique_ptr<ModelLibrary> m_models;
    Surroundings m_empty;
    const Surroundings* m_around = &m_empty;
    Palette m_colors; // of the last that stood around: what was there may come back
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
