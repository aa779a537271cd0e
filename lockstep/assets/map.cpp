#include "lockstep/assets/map.h"

#include <algorithm>

#include "common/errors.h"
#include "lockstep/assets/entity_template.h"
#include "lockstep/assets/read.h"
#include "lockstep/nav/navigation.h"

namespace lockstep {
namespace {

constexpr size_t MaxLayers = 32; // a layer mask has 32 bits
constexpr int32_t MaxEntities = 1 << 16;

// Validates a part of the map: returns the error, or an empty text.
std::string FaultOf(const SimMap& map, const StaticCollider3D& c) {
    const FixedVector3& half = c.HalfExtents;
    if (map.LayerIndex(c.Layer) < 0) return "the map has no layer " + c.Layer;
    if (!map.Contains(c.Position)) return "the collider lies outside the map";
    switch (c.Shape) {
    case ColliderShape::Box:
        return half.X > 0 && half.Y > 0 && half.Z > 0 ? "" : "a box needs HalfExtents above 0";
    case ColliderShape::Sphere:
        return c.Radius > 0 ? "" : "a sphere needs a Radius above 0";
    case ColliderShape::Capsule:
        return c.Radius > 0 && c.Height > 0 ? "" : "a capsule needs a Radius and a Height above 0";
    default:
        return "a collider needs a shape";
    }
}
std::string FaultOf(const SimMap& map, const MapEntity& entity) {
    return map.Contains(entity.Position) ? "" : "the entity lies outside the map";
}
std::string FaultOf(const SimMap& map) {
    if (!(map.Min.X < map.Max.X && map.Min.Y <= map.Max.Y && map.Min.Z < map.Max.Z)) return "Min must lie below Max";
    if (map.Layers.size() >= MaxLayers) return "a map has at most 31 layers of its own";
    for (size_t i = 0; i < map.Layers.size(); ++i)
        if (map.Layers[i].empty() || map.LayerIndex(map.Layers[i]) != int(i) + 1)
            return "two layers have the same name, or one has none";
    return {};
}
template <class T>
void CheckParts(const SimMap& map, const std::vector<T>& parts, const JsonValue* list) {
    for (size_t i = 0; i < parts.size(); ++i) {
        std::string fault = FaultOf(map, parts[i]);
        if (fault.empty()) continue;
        if (list) (*list)[i].Fail(fault);
        throw common::ArgumentError(fault);
    }
}

// Loads the assets that the map refers to by path.
void CheckLinks(const JsonValue* list, std::string_view field) {
    if (!list) return;
    for (const JsonValue& part : *list)
        if (const JsonValue* link = part.Find(field)) detail::ReadLink(*link, true);
}

} // namespace

REGISTER_ASSET(SimMap);
REGISTER_ASSET(SimulationSettings);

void SimMap::Read(const common::JsonValue& json) {
    ReadValue(json, *this);
    if (std::string fault = FaultOf(*this); !fault.empty()) json.Fail(fault);
    CheckParts(*this, StaticColliders, json.Find("StaticColliders"));
    CheckParts(*this, Entities, json.Find("Entities"));
    CheckLinks(json.Find("Entities"), "Template");
    CheckLinks(json.Find("NavMeshes"), "Path");
}

void SimMap::Loaded(AssetRegistry& assets) {
    if (std::string fault = FaultOf(*this); !fault.empty()) throw common::ArgumentError(fault);
    CheckParts(*this, StaticColliders, nullptr);
    CheckParts(*this, Entities, nullptr);
    for (StaticCollider3D& collider : StaticColliders) {
        collider.LayerIndex = LayerIndex(collider.Layer);
        collider.Orientation = FixedQuaternion::Euler(collider.Rotation);
    }
    m_navMeshes.clear();
    for (const MapNavMesh& mesh : NavMeshes) {
        if (FindNavMesh(mesh.Name)) throw common::ArgumentError("two navigation meshes are named " + mesh.Name);
        const auto* found = assets.Find<NavigationMesh>(mesh.Path);
        if (!found) throw common::ArgumentError("there is no navigation mesh " + mesh.Path);
        m_navMeshes.emplace_back(mesh.Name, found);
    }
    m_templates.clear();
    for (const MapEntity& entity : Entities) {
        const EntityTemplate* found = entity.Template.empty() ? nullptr : assets.Find<EntityTemplate>(entity.Template);
        if (!found && !entity.Template.empty())
            throw common::ArgumentError("there is no entity template " + entity.Template);
        m_templates.push_back(found);
    }
}

bool SimMap::Contains(FixedVector3 p) const {
    return p.X >= Min.X && p.X <= Max.X && p.Y >= Min.Y && p.Y <= Max.Y && p.Z >= Min.Z && p.Z <= Max.Z;
}

int SimMap::LayerIndex(std::string_view name) const {
    if (name == "Default") return 0;
    auto found = std::find(Layers.begin(), Layers.end(), name);
    return found == Layers.end() ? -1 : int(found - Layers.begin()) + 1;
}

const NavigationMesh* SimMap::FindNavMesh(std::string_view name) const {
    for (const auto& [each, mesh] : m_navMeshes)
        if (each == name) return mesh;
    return nullptr;
}

void SimulationSettings::Read(const common::JsonValue& json) {
    ReadValue(json, *this);
    if (EntityCapacity < 1 || EntityCapacity > MaxEntities)
        json.At("EntityCapacity").Fail("1 to 65536 entities are possible");
}

} // namespace lockstep
