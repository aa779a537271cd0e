#pragma once
#include <array>
#include <functional>
#include <glm/mat4x4.hpp>

#include "engine/reflect/kind.h"
#include "engine/render/draw_list.h"
#include "engine/render/joints.h"
#include "engine/scene/object.h"

// Components that draw. The pipeline asks all live renderers for their draw items in each frame.
namespace engine {

// Implemented by components on the same object: called when the renderer becomes visible to a camera, and when it is no
// longer visible to any.
struct VisibilityListener {
    virtual void OnVisible(bool isVisible) = 0;

  protected:
    ~VisibilityListener() = default;
};

struct Bounds {
    glm::vec3 Center{0};
    float Radius = 0;
};

struct Renderer : Component {
    int sortingOrder = 0; // for transparent items: higher ones are drawn later
    int priority = 0;     // like sortingOrder, within the same order and render queue; -128 to 127
    bool castShadows = true;
    // Names of shaders or material files; empty: the default of the renderer's class.
    std::vector<std::string> materials;

    // Set by engine/assets; null: no such file.
    static std::function<std::shared_ptr<const Material>(const std::string& file)> ReadMaterial;
    // The renderer's own copy of the material, created on first use.
    Material& OwnMaterial(size_t index = 0);
    const Material& SharedMaterial(size_t index = 0) const;

    bool HasPropertyBlock() const { return !m_block.IsEmpty(); }
    const PropertyBlock& GetPropertyBlock() const { return m_block; }
    void SetPropertyBlock(const PropertyBlock& block) { m_block = block; }
    void ClearPropertyBlock() { m_block.Clear(); }

    bool IsVisible() const { return m_isVisible; } // to any camera, in the last frame
    virtual Bounds WorldBounds() const { return {Owner().WorldPosition(), 0.5f}; }

    virtual void Collect(DrawList&) {}
    void OnEnable() override;
    void OnDisable() override;
    static std::vector<Renderer*> Live;

  protected:
    virtual const Material& StandardMaterial() const;

  private:
    friend class Pipeline;
    void SetVisible(bool isVisible);
    std::vector<std::unique_ptr<Material>> m_own;
    PropertyBlock m_block;
    int m_seenFrame = 0;
    size_t m_index = 0; // index in Live
    bool m_isVisible = false;
};

// Standard materials, for renderers that name no shader:
//   Solid: characters, drawn as a silhouette where something hides them. Plain: other objects. Fading: transparent,
//   with depth. Light: additive. Decal: flat on the ground. Smoke: like Plain, but without a shadow.
enum class Look : uint8_t { Solid, Plain, Fading, Light, Decal, Smoke };
ENUM_NAMES(Look, Solid, Plain, Fading, Light, Decal, Smoke)
const Material& MaterialOf(Look look);

// Draws a model of Models/Models by name.
struct ModelRenderer : Renderer {
    std::string model;
    engine::Look look = Look::Plain;
    engine::Color color;
    engine::Color outline{0, 0, 0, 0}; // outline colour if not transparent; also makes the outline thicker
    float paint = 0;                   // 0: additive, 1: opaque; only for Light and Decal
    bool shown = true;
    void Collect(DrawList& list) override;
    Bounds WorldBounds() const override;
    const Mesh* GetMesh() const;

  protected:
    const Material& StandardMaterial() const override { return MaterialOf(look); }
    void AddModel(DrawList& list, const glm::mat4& at, int firstJoint);

  private:
    mutable const Mesh* m_mesh = nullptr;
    mutable std::string m_meshName;
    mutable int m_library = 0;
};

// A character model with rigid parts on joints. It also moves the objects attached to its hands; the right one holds
// items.
struct CharacterModel : ModelRenderer {
    Ref<Object> hand, leftHand;
    JointPose Joints = RestPose(); // relative to the model; set by animation
    void Pose(const JointPose& joints);
    void Collect(DrawList& list) override;
};

} // namespace engine
