#pragma once
#include <optional>

#include "client/effects/simple_render.h"
#include "engine/render/mesh.h"

// Simplifies meshes, with a preview on a moving character.
namespace client {

// Prepares a mesh once, then creates versions of it with any number of vertices.
class Simplifier : public engine::Component {
  public:
    void ComputeProgressiveMesh(engine::MeshData source);
    // No result below three vertices, or before ComputeProgressiveMesh. With UniqueVertexCount() or more, a copy of the
    // source.
    void ComputeMeshWithVertexCount(const engine::Object& object, engine::MeshData& meshOut, std::string& nameOut,
                                    int vertexCount);
    int UniqueVertexCount() const { return m_uniqueCount; }                    // -1: not computed yet
    const std::vector<int32_t>& VertexS2O() const { return m_simpleToSource; } // of the last created mesh

  private:
    engine::MeshData m_source;
    int m_uniqueCount = -1;
    std::vector<int32_t> m_unique;   // for each source vertex: its unique vertex; those at the same position are one
    std::vector<int32_t> m_collapse; // by rank: the lower rank into which the vertex collapses
    // By unique vertex: its rank (the highest one collapses first), and a source vertex at its position.
    std::vector<int32_t> m_rank, m_kept;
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
