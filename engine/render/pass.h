#pragma once
#include <memory>
#include <vector>

#include "common/enum_names.h"
#include "engine/render/draw_list.h"

// Extension points of the render pipeline: features add passes for each camera, and passes record commands.
//     struct WaterFeature : RenderFeature {
//         void AddPasses(PassQueue& queue, const RenderView&) override { queue.Add(m_reflection); }
//         ReflectionPass m_reflection;
//     };
namespace engine {

struct Camera;

// Stages run in this order; passes of the same stage in the order of their addition.
enum class Stage : uint8_t {
    AfterShadows,
    BeforeOpaques,
    AfterOpaques,
    BeforeTransparents,
    AfterTransparents,
    Overlay
};
ENUM_NAMES(Stage, AfterShadows, BeforeOpaques, AfterOpaques, BeforeTransparents, AfterTransparents, Overlay)

struct RenderView {             // the view of one camera in this frame
    const Camera* Of = nullptr; // null: rendered without a camera of the scene
    glm::mat4 View{1}, Projection{1}, ViewProjection{1};
    glm::vec3 Eye{0}, Target{0}; // Target: the point it looks at; shadows are sharpest there
    uint32_t Layers = ~0u;
    bool HasSky = false, HasOutlines = true;
    glm::vec3 Sun{0, 1, 0};
    float ShadowDistance = 0;
    int ShadowMapSize = 1024;
    Cmd::Target Begin{}; // its render target and how it is cleared
    const VisibleList* Seen = nullptr;
    std::span<const DrawList* const> Lists; // all items, for passes with another point of view

    void Draw(CommandBuffer& out, const DrawFilter& filter) const { Seen->Draw(out, filter); }
    Cmd::Target WithoutClearing() const { // its target, for continuing after a pass with another one
        Cmd::Target target = Begin;
        target.ClearColor = target.ClearDepth = false;
        return target;
    }
};

struct RenderPass {
    Stage When = Stage::AfterOpaques;
    const char* Name = "pass"; // a string literal

    virtual ~RenderPass() = default;
    virtual void SetUp(CommandBuffer&, const RenderView&) {}     // prepares textures
    virtual void Configure(CommandBuffer&, const RenderView&) {} // sets its own render target, if it has one
    virtual void Execute(CommandBuffer& out, const RenderView& view) = 0;
    virtual void CleanUp(CommandBuffer&, const RenderView&) {}
    virtual void Dispose() {}
    bool HasOwnTarget = false; // the camera's target is restored after it
};

class PassQueue {
  public:
    void Add(RenderPass& pass); // after existing passes of the same stage
    void Run(CommandBuffer& out, const RenderView& view);
    void Clear() { m_passes.clear(); }

  private:
    std::vector<RenderPass*> m_passes;
};

struct RenderFeature {
    bool IsEnabled = true;
    virtual ~RenderFeature() = default;
    virtual void Create() {}                                 // called when it is added to the pipeline
    virtual void BeginFrame() {}                             // before recording, for global shader values
    virtual void AddPasses(PassQueue&, const RenderView&) {} // for each camera in each frame
    virtual void Dispose() {}
};

} // namespace engine
