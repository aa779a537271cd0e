#pragma once
#include <glm/mat4x4.hpp>
#include <span>

#include "common/enum_names.h"
#include "engine/render/command_buffer.h"

// What is to be drawn in a frame, and what of it one camera sees.
namespace engine {

struct Renderer;

struct DrawItem {
    const Mesh* Geometry;
    const Material* Look;
    const PropertyBlock* Own = nullptr; // the renderer's, wins over the material's values
    const InstanceData* From = nullptr; // kept by somebody else, packed already; null: the list's own
    uint32_t First = 0, Count = 1;
    glm::vec3 Center{0}; // of the sphere that holds it, in the world
    float Radius = 0;
    // Among what is seen through, higher ones are drawn later: by order, then queue, then priority, then distance.
    int16_t Order = 0;
    int8_t Priority = 0;
    uint8_t Layer = 0;
    bool Shadows = true;
    Renderer* Of = nullptr; // who hears that it is seen
};

struct DrawList {
    std::vector<DrawItem> Items;
    std::vector<InstanceData> Instances;
    std::vector<glm::vec4> Joints;

    // One thing at a place. The returned item may still be changed.
    DrawItem& Add(const Mesh& mesh, const Material& look, const InstanceData& at, const PropertyBlock* own = nullptr);
    // Many of the same kind, which their owner keeps until the frame is drawn.
    DrawItem& Add(const Mesh& mesh, const Material& look, std::span<const InstanceData> many, glm::vec3 center,
                  float radius);
    int AddJoints(std::span<const glm::mat4> joints); // what the instance's Fx.w shall be
    void Clear();
};

struct Frustum {
    glm::vec4 Planes[6];
    explicit Frustum(const glm::mat4& viewProjection);
    bool Sees(glm::vec3 center, float radius) const;
};

enum class DrawOrder : uint8_t { Natural, BackToFront }; // Natural: solid things joined, the others from back to front
ENUM_NAMES(DrawOrder, Natural, BackToFront)
struct DrawFilter {
    PassTags Tag = Tags::Lit;
    int QueueFrom = 0, QueueTo = 5000; // without the last
    DrawOrder Order = DrawOrder::Natural;
};
inline constexpr int TransparentFrom = 3000; // render queues

// What lies in a camera's view, sorted once; every pass then only walks its groups.
class VisibleList {
  public:
    struct Settings {
        glm::mat4 ViewProjection{1};
        uint32_t Layers = ~0u;
        bool IsShadow = false;   // only what throws shadows, in its low form
        glm::vec4 SeeThrough{0}; // place and radius: what stands between it and the eye is cut open
        glm::vec3 Eye{0};
    };
    // Copies the instances that are seen into the buffer.
    void Fill(std::span<const DrawList* const> lists, const Settings& settings, CommandBuffer& out);
    void Draw(CommandBuffer& out, const DrawFilter& filter) const;
    bool Has(PassTags tag) const; // something that takes part in such passes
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
        float Depth;
    };
    struct Group { // neighbours that one draw can show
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
