#pragma once
#include "common/record.h"
#include "lockstep/assets/asset.h"
#include "lockstep/frame/components.h"

// The map of a session: static colliders, initial entities and navigation meshes.
namespace lockstep {

class EntityTemplate;
class NavigationMesh;

// Referred to by its index in SimMap::StaticColliders.
struct StaticCollider3D {
    std::string Name;
    std::string Layer = "Default";
    ColliderShape Shape = ColliderShape::Box;
    FixedVector3 Position;    // of the centre
    FixedVector3 Rotation;    // degrees
    FixedVector3 HalfExtents; // box
    FixedNum Radius;          // sphere, capsule
    FixedNum Height;          // capsule: from end to end
    RECORD(StaticCollider3D, 0, Name, Layer, Shape, Position, Rotation, HalfExtents, Radius, Height)

    int LayerIndex = 0; // set when the map is loaded
    FixedQuaternion Orientation;
};

struct MapEntity {
    std::string Template; // path
    FixedVector3 Position;
    FixedVector3 Rotation; // degrees
    RECORD(MapEntity, 0, Template, Position, Rotation)
};

struct MapNavMesh {
    std::string Name = "NavMesh";
    std::string Path;
    AssetId Agent = {}; // NavAgentSettings of the agents on this mesh; as a link, it is loaded with the map
    RECORD(MapNavMesh, 0, Name, Path, Agent)
};

class SimMap : public SimAsset {
  public:
    std::string SceneName;
    std::string SceneGuid;
    FixedVector3 Min, Max;           // bounds of all colliders and entities
    std::vector<std::string> Layers; // names of layers 1 and up; layer 0 is "Default"
    std::vector<StaticCollider3D> StaticColliders;
    std::vector<MapEntity> Entities;
    std::vector<MapNavMesh> NavMeshes;
    RECORD(SimMap, 0, SceneName, SceneGuid, Min, Max, Layers, StaticColliders, Entities, NavMeshes)

    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
    void Loaded(AssetRegistry& assets) override;

    bool Contains(FixedVector3 position) const;
    int LayerIndex(std::string_view name) const; // -1: no such layer
    int LayerMask(std::string_view name) const { return LayerIndex(name) < 0 ? 0 : 1 << LayerIndex(name); }
    const NavigationMesh* FindNavMesh(std::string_view name) const; // null: none
    const lockstep::EntityTemplate* EntityTemplateAt(int index) const { return m_templates[size_t(index)]; }

  private:
    std::vector<std::pair<std::string, const NavigationMesh*>> m_navMeshes;
    std::vector<const lockstep::EntityTemplate*> m_templates;
};

class SimulationSettings : public SimAsset {
  public:
    int32_t EntityCapacity = 2048;
    bool EnableTestCommands = false;
    std::string MapName; // selects the scene's tables; set when a session starts
    RECORD(SimulationSettings, 0, EntityCapacity, EnableTestCommands, MapName)

    std::string_view ClassName() const override { return TypeName; }
    void Read(const common::JsonValue& json) override;
};

} // namespace lockstep
