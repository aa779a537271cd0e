#pragma once
#include <optional>

#include "client/effects/simple_render.h"
#include "engine/render/mesh.h"

// Meshes with fewer vertices, and a preview of them on a moving character.
namespace client {

// Computed once, then any number of vertices can be had of it.
class Simplifier : public engine::Component {
  public:
    void ComputeProgressiveMesh(engine::MeshData source);
    // Nothing below three vertices, or before it was computed. With as many as the source has, or more, a copy of it.
    void ComputeMeshWithVertexCount(const engine::Object& object, engine::MeshData& meshOut, std::string& nameOut,
                                    int vertexCount);
    int UniqueVertexCount() const { return m_uniqueCount; }                    // -1: not computed yet
    const std::vector<int32_t>& VertexS2O() const { return m_simpleToSource; } // of the last mesh it made

  private:
    engine::MeshData m_source;
    int m_uniqueCount = -1;
    std::vector<int32_t> m_unique;       // for each vertex of the source: which of those at different places it is
    std::vector<int32_t> m_collapse;     // by rank: the rank that takes its place, always lower
    std::vector<int32_t> m_rank, m_kept; // of each unique one: when it goes, the last first; a source vertex for it
    std::vector<int32_t> m_simpleToSource;
};

class MeshSimplify : public engine::Component {
  public:
    std::vector<engine::Ref<MeshSimplify>> ListDependentChildren;
    engine::Ref<Simplifier> _meshSimplifier;
    bool _generateIncludeChildren = false;
};

class TestSimplifier : public SimplifiedCopy {
  public:
    void OnEnable() override;

  protected:
    const engine::Mesh* GetMesh() const override { return m_Mesh ? &*m_Mesh : nullptr; }
    void Subscribe() override;

  private:
    std::optional<engine::Mesh> m_Mesh;
};

} // namespace client
