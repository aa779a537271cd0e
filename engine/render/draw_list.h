#pragma once
#include <glm/mat4x4.hpp>
#include <span>

#include "common/enum_names.h"
#include "engine/render/command_buffer.h"

// The items to render in a frame, and the subset that is visible to a camera.
namespace engine {

struct Renderer;

struct DrawItem {
    const Mesh* Geometry;
    const Material* Look;
    const PropertyBlock* Own = nullptr; // the renderer's own values; they override those of the material
    const InstanceData* From = nullptr; // packed instances owned by the caller; null: the list's own
    uint32_t First = 0, Count = 1;
    glm::vec3 Center{0}; // of the bounding sphere, in world space
    float Radius = 0;
    // Transparent items are drawn in ascending Order, then render queue, then Priority, and otherwise from back to
    // front.
    int16_t Order = 0;
    int8_t Priority = 0;
    uint8_t Layer = 0;
    bool Shadows = true;
    Renderer* Of = nullptr; // notified of its visibility; null: none
};

struct DrawList {
    std::vector<DrawItem> Items;
    std::vector<InstanceData> Instances;
    std::vector<glm::vec4> Joints;

    // Adds a single instance. The returned item may be modified.
    DrawItem& Add(const Mesh& mesh, const Material& look, const InstanceData& at, const PropertyBlock* own = nullptr);
    // Adds instances of one mesh and material. The caller keeps them alive until the frame is drawn.
    DrawItem& Add(const Mesh& mesh, const Material& look, std::span<const InstanceData> many, glm::vec3 center,
                  float radius);
    int AddJoints(std::span<const glm::mat4> joints); // returns the index of the first joint, for InstanceData::Fx.w
    void Clear();
};

struct Frustum { // for frustum culling
    glm::vec4 Planes[6];
    explicit Frustum(const glm::mat4& viewProjection);
    bool Intersects(glm::vec3 center, float radius) const;
};

// Natural: opaque items batched, transparent ones from back to front.
enum class DrawOrder : uint8_t { Natural, BackToFront };
ENUM_NAMES(DrawOrder, Natural, BackToFront)
struct DrawFilter {
    PassTags Tag = Tags::Lit;
    int QueueFrom = 0, QueueTo = 5000; // QueueTo is exclusive
    DrawOrder Order = DrawOrder::Natural;
};
inline constexpr int TransparentFrom = 3000; // first render queue of transparent items

// The items visible to one camera, sorted once and shared by all its passes.
class VisibleList {
  public:
    struct Settings {
        glm::mat4 ViewProjection{1};
        uint32_t Layers = ~0u;
        bool IsShadow = false;   // only shadow casters, with their low-detail meshes
        glm::vec4 SeeThrough{0}; // position and radius: objects between it and the eye are cut open; radius 0: off
        glm::vec3 Eye{0};
        std::span<const glm::vec4> Water = {}; // areas that mirror characters: lower and upper corner
    };
    // Culls and sorts the items, and copies the visible instances into the buffer.
    void Fill(std::span<const DrawList* const> lists, const Settings& settings, CommandBuffer& out);
    void Draw(CommandBuffer& out, const DrawFilter& filter) const;
    bool Has(PassTags tag) const; // whether any item takes part in such passes
    template <class Fn>
    void EachRenderer(const Fn& call) const {
        for (const Entry& entry : m_entries)
            if (entry.Item->Of) call(*entry.Item->Of);
    }
    size_t Count() const { return m_entries.size(); }

  private:
    struct Entry {
        uint64_t Key;
        const DrawItem* Item;
        const DrawList* List;
        const Mesh* Geometry;
        KeywordBits Variant;
        PassTags Tags;
        float Depth;
    };
    struct Group { // adjacent items that share a draw call
        const Mesh* Geometry;
        const Material* Look;
        const PropertyBlock* Own;
        KeywordBits Variant;
        PassTags Tags;
        uint32_t First, Count;
        float Depth;
    };
    void Add(const DrawItem& item, const DrawList& list, const Settings& settings);
    void MakeGroups(CommandBuffer& out);
    static void DrawGroup(CommandBuffer& out, const Group& group, PassTags tag);
    std::vector<Entry> m_entries;
    std::vector<Group> m_groups;
    mutable std::vector<const Group*> m_chosen;
};

} // namespace engine
