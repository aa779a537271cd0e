#pragma once
#include "common/event.h"
#include "engine/render/scene_passes.h"

// Events at fixed points of a camera's rendering, in which objects record draw commands of their own.
//     RenderPipelineManagerExtensions::OnRenderToonShadow.Add([this](auto& out, auto& view) { ... }, this);
namespace client {

namespace RenderPipelineManagerExtensions {
using RenderEvent = common::Event<engine::CommandBuffer&, const engine::RenderView&>;
inline RenderEvent OnRenderToonOutlineBegin, OnRenderToonOutlineEnd;
inline RenderEvent OnRenderToonShadow; // into the shadow map, from the light's view
} // namespace RenderPipelineManagerExtensions

struct RenderEventPass : engine::RenderPass {
    explicit RenderEventPass(RenderPipelineManagerExtensions::RenderEvent& event) : Event(event) { Name = "event"; }
    bool HasHandlers() const { return !Event.Empty(); }
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override { Event.Raise(out, view); }
    RenderPipelineManagerExtensions::RenderEvent& Event;
};
struct ToonShadowEventPass : RenderEventPass {
    explicit ToonShadowEventPass(engine::ShadowPass& shadows);
    void Configure(engine::CommandBuffer& out, const engine::RenderView& view) override;
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override;
    engine::ShadowPass& Shadows;
};

// A buffer of a compute shader. Only its size, since no supported device runs compute shaders.
struct ComputeBuffer {
    uint32_t Count = 0, Stride = 0;
    uint32_t Bytes() const { return Count * Stride; }
    void Release() { *this = {}; }
};
struct ComputeProgram { // as the template sets it
    std::string Name;
    uint32_t ThreadCount = 64; // in one group
    RECORD(ComputeProgram, 0, Name, ThreadCount)
    uint32_t Groups(size_t items) const { return uint32_t((items + ThreadCount - 1) / ThreadCount); }
};

} // namespace client
