#pragma once
#include <memory>

#include "client/effects/copy_mesh_job.h"
#include "client/effects/render_events.h"
#include "engine/reflect/kind.h"
#include "engine/render/material.h"
#include "engine/scene/component.h"

// Simplified copies of a character, which move with it and are drawn only for its outline or its shadow.
namespace engine {
class Animator;
struct CharacterModel;
} // namespace engine
namespace client {

class SimplifiedCopy : public engine::Component {
  public:
    engine::Ref<engine::CharacterModel> m_Skin; // none: the first one below
    engine::Ref<engine::Animator> m_Animator;
    engine::Asset<MeshSimplifyAsset> m_MeshSimplifyAsset; // none: nothing is drawn

    void OnAwake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnLateFrame() override; // follows the character

  protected:
    virtual const engine::Mesh* GetMesh() const;
    virtual void Subscribe() {}
    // Draws the copy in this pass of the character's material.
    void Draw(engine::CommandBuffer& out, engine::PassTags tag, glm::vec3 offset = glm::vec3(0));

  private:
    std::unique_ptr<engine::Material> m_material;
};

class OutlineRenderer : public SimplifiedCopy {
    void Subscribe() override;
};
class ShadowRenderer : public SimplifiedCopy {
  public:
    glm::vec4 m_ShadowOffest{0};

  private:
    void Subscribe() override;
};
class SimpleRender : public SimplifiedCopy {
  public:
    bool m_RenderOutline = true, m_RenderShadow = true;

  private:
    void Subscribe() override;
};

// Softer edges of an object's shadow, computed from its triangles by a compute shader.
class ShadowSmooth : public engine::Component {
  public:
    ComputeProgram m_ComputeShader{"", 64}; // without a name: none
    std::string m_SmoothMaterial;
    float m_OutFactor = 0.1f, m_InFactor = 0.1f;

    void Prepare(size_t vertices, size_t indices); // counts of the mesh
    uint32_t GroupCount() const { return m_GroupCount; }
    uint32_t SmoothVertexCount() const { return m_SmoothVertexCount; }
    const ComputeBuffer& TrianglesBuffer() const { return m_TrianglesBuffer; }
    const ComputeBuffer& EdgeVerticesBuffer() const { return m_EdgeVerticesBuffer; }
    const ComputeBuffer& EdgeTrianglesBuffer() const { return m_EdgeTrianglesBuffer; }

    void OnEnable() override;
    void OnDisable() override;

  private:
    void Record(engine::CommandBuffer& out);
    uint32_t m_GroupCount = 0, m_SmoothVertexCount = 0;
    ComputeBuffer m_NormalsBuffer, m_TrianglesBuffer, m_EdgeVerticesBuffer, m_EdgeTrianglesBuffer;
};

} // namespace client
