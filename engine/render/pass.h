#pragma once
#include <memory>
#include <vector>

#include "common/enum_names.h"
#include "engine/render/draw_list.h"

// How the picture is put together: features give each camera its passes, and passes record commands.
//     struct WaterFeature : RenderFeature {
//         void AddPasses(PassQueue& queue, const RenderView&) override { queue.Add(m_reflection); }
//         ReflectionPass m_reflection;
//     };
namespace engine {

struct Camera;

// In this order; passes of the same stage run in the order in which they were added.
enum class Stage : uint8_t {
    AfterShadows,
    BeforeOpaques,
    AfterOpaques,
    BeforeTransparents,
    AfterTransparents,
    Overlay
};
ENUM_NAMES(Stage, AfterShadows, BeforeOpaques, AfterOpaques, BeforeTransparents, AfterTransparents, Overlay)

struct RenderView {             // what one camera draws in this frame
    const Camera* Of = nullptr; // null: a picture without a camera in the scene
    glm::mat4 View{1}, Projection{1}, ViewProjection{1};
    glm::vec3 Eye{0}, Target{0}; // Target: where it looks; shadows are sharpest there
    uint32_t Layers = ~0u;
    bool HasSky = false, HasOutlines = true;
    glm::vec3 Sun{0, 1, 0};
    float ShadowDistance = 0;
    int ShadowMapSize = 1024;
    Cmd::Target Begin{}; // what it draws into, cleared as it asks for
    const VisibleList* Seen = nullptr;
    std::span<const DrawList* const> Lists; // everything, for passes that look from elsewhere

    void Draw(CommandBuffer& out, const DrawFilter& filter) const { Seen->Draw(out, filter); }
    Cmd::Target Again() const { // after a pass that drew elsewhere
        Cmd::Target target = Begin;
        target.ClearColor = target.ClearDepth = false;
        return target;
    }
};

struct RenderPass {
    Stage When = Stage::AfterOpaques;
    const char* Name = "pass"; // a literal

    virtual ~RenderPass() = default;
    virtual void SetUp(CommandBuffer&, const RenderView&) {}     // makes the targets that it needs
    virtual void Configure(CommandBuffer&, const RenderView&) {} // sets its own target, if it has one
    virtual void Execute(CommandBuffer& out, const RenderView& view) = 0;
    virtual void CleanUp(CommandBuffer&, const RenderView&) {}
    virtual void Dispose() {}
    bool HasOwnTarget = false; // the camera's is set again after it
};

class PassQueue {
  public:
    void Add(RenderPass& pass); // after those of its stage
    void Run(CommandBuffer& out, const RenderView& view);
    void Clear() { m_passes.clear(); }

  private:
    std::vector<RenderPass*> m_passes;
};

struct RenderFeature {
    bool IsEnabled = true;
    virtual ~RenderFeature() = default;
    virtual void Create() {}                                 // when it is added to the pipeline
    virtual void BeginFrame() {}                             // before anything is recorded: for global values
    virtual void AddPasses(PassQueue&, const RenderView&) {} // for every camera in every frame
    virtual void Dispose() {}
};

} // namespace engine
