#include "engine/render/draw_list.h"

#include <algorithm>
#include <bit>

namespace engine {
using glm::mat4, glm::vec3, glm::vec4;

static constexpr int StaticQueue = 2000;

static float Scale(const InstanceData& at) {
    return std::max({glm::length(vec3(at.Row[0])), glm::length(vec3(at.Row[1])), glm::length(vec3(at.Row[2]))});
}

DrawItem& DrawList::Add(const Mesh& mesh, const Material& look, const InstanceData& at, const PropertyBlock* own) {
    Instances.push_back(at);
    DrawItem item{&mesh, &look, own && !own->IsEmpty() ? own : nullptr};
    item.First = uint32_t(Instances.size()) - 1;
    item.Center = at.Apply(mesh.Center);
    item.Radius = mesh.Radius * Scale(at);
    return Items.emplace_back(item);
}
DrawItem& DrawList::Add(const Mesh& mesh, const Material& look, std::span<const InstanceData> many, vec3 center,
                        float radius) {
    DrawItem item{&mesh, &look, nullptr, many.data(), 0, uint32_t(many.size()), center, radius};
    return Items.emplace_back(item);
}
int DrawList::AddJoints(std::span<const mat4> joints) {
    int first = int(Joints.size() / 3);
    for (const mat4& joint : joints) {
        InstanceData rows = InstanceData::At(joint);
        Joints.insert(Joints.end(), std::begin(rows.Row), std::end(rows.Row));
    }
    return first;
}
void DrawList::Clear() {
    Items.clear();
    Instances.clear();
    Joints.clear();
}

Frustum::Frustum(const mat4& viewProjection) {
    const mat4 rows = glm::transpose(viewProjection);
    for (int i = 0; i < 3; ++i) {
        Planes[i * 2] = rows[3] + rows[i];
        Planes[i * 2 + 1] = rows[3] - rows[i];
    }
    for (vec4& plane : Planes) plane /= glm::length(vec3(plane));
}
bool Frustum::Intersects(vec3 center, float radius) const {
    for (const vec4& plane : Planes)
        if (glm::dot(vec3(plane), center) + plane.w < -radius) return false;
    return true;
}

// The passes of an item, as its material's keywords and queue allow.
static PassTags TagsOf(const Material& look) {
    PassTags tags = look.Shader().AllTags() & ~look.DisabledPasses;
    const KeywordBits keywords = look.KeywordMask;
    // The outline of a dissolving object would remain as an empty shell, and its reflection whole.
    const bool dissolves = keywords & Keywords::Dissolve;
    if (!(keywords & Keywords::Outline) || dissolves || look.RenderQueue >= TransparentFrom)
        tags &= ~(Tags::Outline | Tags::Mirror);
    if (!(keywords & Keywords::OcclusionRim) || dissolves) tags &= ~Tags::Occlusion;
    return tags;
}

static bool Hides(const DrawItem& item, const VisibleList::Settings& view) {
    const vec3 place(view.SeeThrough), ray = place - view.Eye;
    if (view.SeeThrough.w <= 0 || item.Look->RenderQueue != StaticQueue) return false;
    float along = glm::clamp(glm::dot(item.Center - view.Eye, ray) / glm::dot(ray, ray), 0.f, 1.f);
    return glm::distance(item.Center, view.Eye + ray * along) < item.Radius + view.SeeThrough.w;
}

// Whether the item is a character whose reflection is in view: the line of sight to its top meets water. Other moving
// objects have none, which would tell characters disguised as crates from those of the map.
static bool IsMirrored(const DrawItem& item, const DrawList& list, const VisibleList::Settings& view) {
    if (view.Water.empty() || item.From || list.Instances[item.First].Fx.w < 0) return false;
    const float depth = item.Center.y + item.Radius + 1; // of the reflected top; the water lies below the ground
    const vec3 at = glm::mix(item.Center, view.Eye, depth / (depth + view.Eye.y));
    for (vec4 area : view.Water)
        if (at.x > area.x && at.z > area.y && at.x < area.z && at.z < area.w) return true;
    return false;
}

void VisibleList::Add(const DrawItem& item, const DrawList& list, const Settings& view) {
    const Material& look = *item.Look;
    if (view.IsShadow && !(look.Shader().AllTags() & Tags::Shadow)) return;
    const float depth = (view.ViewProjection * vec4(item.Center, 1)).w;
    if (item.Count == 1 && item.Radius < depth * .004f) return; // only a few pixels wide
    const bool low = item.Geometry->Low && (view.IsShadow || depth > item.Geometry->LowFrom);
    static const KeywordBits variants = // keywords that select another program
        Keywords::Dissolve | Keyword("ENABLE_DISLOVE_VERTEX") | Keyword("ENABLE_SCAN");
    const Mesh* mesh = low ? item.Geometry->Low.get() : item.Geometry;
    Entry entry{0, &item, &list, mesh, look.KeywordMask & variants, TagsOf(look), depth};
    if (!view.IsShadow && Hides(item, view)) entry.Variant |= Keywords::Cut;
    if (entry.Tags & Tags::Mirror && !IsMirrored(item, list, view)) entry.Tags &= ~Tags::Mirror;

    // Sort key: opaque items are grouped by shader state for batching, transparent ones go from back to front.
    const uint64_t queue = uint64_t(std::clamp(look.RenderQueue, 0, 5000));
    if (look.RenderQueue < TransparentFrom)
        entry.Key = queue << 50 | (std::bit_cast<uintptr_t>(&look.Shader()) >> 4 & 0x1ff) << 41 |
                    uint64_t(entry.Variant != 0) << 40 | uint64_t(entry.Tags & 0x3f) << 34 |
                    uint64_t(entry.Geometry->Id & 0xffffff) << 10 | (std::bit_cast<uintptr_t>(item.Own) >> 4 & 0x3ff);
    else
        entry.Key = uint64_t(1) << 63 | uint64_t(std::clamp<int>(item.Order, -1024, 1023) + 1024) << 52 | queue << 39 |
                    uint64_t(item.Priority + 128) << 31 | (~std::bit_cast<uint32_t>(std::max(depth, 0.f)) & 0x7fffffff);
    m_entries.push_back(entry);
}

void VisibleList::Fill(std::span<const DrawList* const> lists, const Settings& settings, CommandBuffer& out) {
    m_entries.clear();
    const Frustum frustum(settings.ViewProjection);
    const auto isSeen = [&](const DrawItem& item) { // tested first, since most items are outside the view
        return settings.Layers >> item.Layer & 1 && item.Count && (item.Shadows || !settings.IsShadow) &&
               frustum.Intersects(item.Center, item.Radius);
    };
    for (const DrawList* list : lists)
        for (const DrawItem& item : list->Items)
            if (isSeen(item)) Add(item, *list, settings);
    std::sort(m_entries.begin(), m_entries.end(), [](const Entry& a, const Entry& b) {
        // Deterministic order: the same scene gives the same image.
        return a.Key != b.Key ? a.Key < b.Key : a.Item < b.Item;
    });
    MakeGroups(out);
}

void VisibleList::MakeGroups(CommandBuffer& out) {
    m_groups.clear();
    for (const Entry& entry : m_entries) {
        const DrawItem& item = *entry.Item;
        const Material& look = *item.Look;
        const PropertyBlock* own = item.Own && item.Own->NeedsOwnDraw() ? item.Own : nullptr;
        Group* last = m_groups.empty() ? nullptr : &m_groups.back();
        const bool joins = last && last->Geometry == entry.Geometry && last->Own == own && last->Tags == entry.Tags &&
                           last->Variant == entry.Variant && &last->Look->Shader() == &look.Shader() &&
                           last->Look->RenderQueue == look.RenderQueue &&
                           (last->Look == &look || !(last->Look->Values.NeedsOwnDraw() || look.Values.NeedsOwnDraw()));
        if (!joins)
            last = &m_groups.emplace_back(Group{entry.Geometry, &look, own, entry.Variant, entry.Tags,
                                                uint32_t(out.Instances.size()), 0, entry.Depth});
        last->Count += item.Count;
        if (item.From)
            out.Instances.insert(out.Instances.end(), item.From, item.From + item.Count);
        else
            for (uint32_t i = item.First; i < item.First + item.Count; ++i)
                out.Instances.push_back(Pack(entry.List->Instances[i], look, item.Own));
    }
}

void VisibleList::DrawGroup(CommandBuffer& out, const Group& group, PassTags tag) {
    const ShaderPass& pass = *group.Look->Shader().Pass(tag);
    PassState state = pass.State;
    if (group.Look->RenderQueue >= TransparentFrom && tag == Tags::Lit) {
        state.DepthWrite = false;
        state.Mix = Blend::Over;
    }
    out.Use(pass.ProgramFor(group.Variant), state);
    if (group.Own || group.Look->Values.NeedsOwnDraw()) out.SetValues(&group.Look->Values, group.Own);
    const bool low = tag == Tags::Occlusion && group.Geometry->Low;
    out.Commands.push_back(Cmd::Draw{low ? group.Geometry->Low.get() : group.Geometry, group.First, group.Count});
}

bool VisibleList::Has(PassTags tag) const {
    return std::ranges::any_of(m_groups, [tag](const Group& group) { return group.Tags & tag; });
}
void VisibleList::Draw(CommandBuffer& out, const DrawFilter& filter) const {
    m_chosen.clear();
    for (const Group& group : m_groups) {
        const int queue = group.Look->RenderQueue;
        if (group.Tags & filter.Tag && queue >= filter.QueueFrom && queue < filter.QueueTo) m_chosen.push_back(&group);
    }
    if (filter.Order == DrawOrder::BackToFront)
        std::sort(m_chosen.begin(), m_chosen.end(),
                  [](const Group* a, const Group* b) { return a->Depth != b->Depth ? a->Depth > b->Depth : a < b; });
    // Fading objects write their depth first, so that their inner faces don't show through.
    auto fades = [&](const Group* group) {
        return filter.Tag == Tags::Lit && group->Look->RenderQueue >= TransparentFrom && group->Tags & Tags::Depth;
    };
    for (size_t i = 0; i < m_chosen.size();) {
        size_t end = i + 1;
        if (fades(m_chosen[i])) {
            while (end < m_chosen.size() && fades(m_chosen[end])) ++end;
            for (size_t k = i; k < end; ++k) DrawGroup(out, *m_chosen[k], Tags::Depth);
        }
        for (; i < end; ++i) DrawGroup(out, *m_chosen[i], filter.Tag);
    }
}

} // namespace engine
