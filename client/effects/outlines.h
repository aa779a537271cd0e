#pragma once
#include <glm/vec4.hpp>
#include <memory>

#include "client/effects/render_events.h"
#include "engine/reflect/kind.h"
#include "engine/render/renderer.h"

// Outlines of single objects, in addition to those that the pipeline draws for everything.
namespace client {

struct Line { // an edge: its ends v0 and v1, its triangles t0 and t1, and their third corners v2 and v3; -1: none
    int32_t v0 = -1, v1 = -1, t0 = -1, v2 = -1, t1 = -1, v3 = -1;
    RECORD(Line, 0, v0, v1, t0, v2, t1, v3)
};
struct MeshOutlineInfo {
    std::string meshName;
    std::vector<glm::vec3> vertices, normals;
    std::vector<glm::vec4> tangents;
    std::vector<engine::Color> colors;
    std::vector<int32_t> vertRemapping; // for each vertex, the one that represents all at its position
    std::vector<glm::vec3> triangles;
    std::vector<Line> commonLines;
    RECORD(MeshOutlineInfo, 0, meshName, vertices, normals, tangents, colors, vertRemapping, triangles, commonLines)
};
struct OutlineObject {
    MeshOutlineInfo OutlineInfo;
    RECORD(OutlineObject, 0, OutlineInfo)
};

// The silhouette of a rigid object, found by a compute shader among the edges of its mesh.
class Outline : public engine::Component {
  public:
    std::string m_OutlineMaterial;
    ComputeProgram m_ComputeShader{"CheckEdge"};
    engine::Asset<OutlineObject> m_OutlineAsset;

    void SetLines(std::vector<Line> lines); // replaces the asset's
    uint32_t GroupCount() const { return m_GroupCount; }
    const ComputeBuffer& TrianglesBuffer() const { return m_TrianglesBuffer; }

    void OnEnable() override;
    void OnDisable() override;

  private:
    void Prepare();
    void Record(engine::CommandBuffer& out, const engine::RenderView& view);
    static constexpr uint32_t LineBytes = 24, ScratchBytes = 32;
    std::vector<Line> m_lines;
    uint32_t m_GroupCount = 0;
    ComputeBuffer m_VerticesBuffer, m_NormalsBuffer, m_VertRemappingBuffer, m_LineBuffer, m_TempBuffer,
        m_TrianglesBuffer;
};

// Gives its renderer a soft outline while a camera sees it.
class OutlineSoft : public engine::Component, public engine::VisibilityListener {
  public:
    static constexpr const char* Keyword = "ENABLE_OUTLINE_SOFT";
    engine::Ref<engine::Renderer> m_Renderer; // none: the one beside it

    void OnAwake() override;
    void OnEnable() override { OnVisible(true); }
    void OnDisable() override { OnVisible(false); }
    void OnVisible(bool isVisible) override;
};

// Draws the renderers with a soft outline into a small mask, and blurs it. No render feature uses it.
struct ToonOutlineMaskPass : engine::RenderPass {
    static constexpr int OutlineMaskWidth = 256, OutlineMaskHeight = 256;
    static void RegisterSoftOutlineRender(engine::Renderer& renderer);
    static void UnregisterSoftOutlineRender(engine::Renderer& renderer);
    static inline std::vector<engine::Ref<engine::Renderer>> s_arrRenders;

    ToonOutlineMaskPass();
    void SetUp(engine::CommandBuffer& out, const engine::RenderView& view) override;
    void Execute(engine::CommandBuffer& out, const engine::RenderView& view) override;
    void Dispose() override { m_mask = m_blurred = nullptr; }

  private:
    engine::TexturePtr m_mask, m_blurred;
    engine::DrawList m_list;
};

} // namespace client
