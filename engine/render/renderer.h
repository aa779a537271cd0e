#pragma once
#include <array>
#include <functional>
#include <glm/mat4x4.hpp>

#include "engine/reflect/kind.h"
#include "engine/render/draw_list.h"
#include "engine/render/joints.h"
#include "engine/scene/object.h"

// How scene objects get into the picture: live renderers are asked for their items each frame.
namespace engine {

// Components beside a renderer that derive from this hear when it comes into some camera's view and when it leaves all.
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
    int sortingOrder = 0; // among what is seen through: higher ones are drawn later
    int priority = 0;     // the same, within one order and render queue; -128 to 127
    bool castShadows = true;
    std::vector<std::string> materials; // names of shaders or material files; none: what the renderer's kind asks for

    static std::function<std::shared_ptr<const Material>(const std::string& file)> ReadMaterial; // null: no such file
    // Its own copy, made when it is first asked for; the same ever after.
    Material& OwnMaterial(size_t index = 0);
    const Material& SharedMaterial(size_t index = 0) const;

    bool HasPropertyBlock() const { return !m_block.IsEmpty(); }
    const PropertyBlock& GetPropertyBlock() const { return m_block; }
    void SetPropertyBlock(const PropertyBlock& block) { m_block = block; }
    void ClearPropertyBlock() { m_block.Clear(); }

    bool IsVisible() const { return m_isVisible; } // to some camera, in the last frame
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
    size_t m_place = 0; // in Live
    bool m_isVisible = false;
};

// What most things need, without naming a shader.
//   Solid: characters, drawn as strokes where something hides them. Plain: things. Fading: seen through, with depth.
//   Light: adds to the picture. Decal: flat on the ground. Smoke: soft, behind nothing.
enum class Look : uint8_t { Solid, Plain, Fading, Light, Decal, Smoke };
ENUM_NAMES(Look, Solid, Plain, Fading, Light, Decal, Smoke)
const Material& MaterialOf(Look look);

// Shows a model by its name: a list of shapes in Models/Models, or a glTF file.
struct ModelRenderer : Renderer {
    std::string model;
    engine::Look look = Look::Plain;
    engine::Color color;
    engine::Color outline{0, 0, 0, 0}; // its own colour when opaque; a thicker line
    float paint = 0;                   // 0 adds light, 1 covers; for light and decals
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

// A figure whose parts follow joints rigidly. Its hands move the objects that stand for them; the right one carries.
struct CharacterModel : ModelRenderer {
    Ref<Object> hand, leftHand;
    JointPose Joints = RestPose(); // within the model; animation writes it
    void Pose(const JointPose& joints);
    void Collect(DrawList& list) override;
};

} // namespace engine
