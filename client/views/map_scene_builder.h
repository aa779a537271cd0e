#pragma once
#include <map>

#include "client/views/map_scene.h"
#include "common/routine.h"

namespace lockstep {
struct StaticCollider3D;
}

// Builds a MapScene. Only the map's own source files include this.
namespace client {

struct Area { // rectangle on the ground; the vectors' Y is the map's Z
    glm::vec2 Low{1e9f}, High{-1e9f};
    bool Contains(glm::vec2 at) const { return at.x > Low.x && at.x < High.x && at.y > Low.y && at.y < High.y; }
    glm::vec2 Middle() const { return (Low + High) / 2.f; }
    glm::vec2 Size() const { return High - Low; }
    void Add(const Area& other) {
        Low = glm::min(Low, other.Low);
        High = glm::max(High, other.High);
    }
};

const engine::Material& StaticMaterial(); // of static objects; cut out in front of the player's character
constexpr float QuarterTurn = 1.5707963f;
constexpr float WaterHeight = -.7f;

class MapSceneBuilder {
  public:
    using Cell = std::pair<int, int>;

    MapSceneBuilder(MapScene& scene, const engine::ModelLibrary& models, const lockstep::SimMap& map,
                    const common::JsonValue& looks);
    common::Routine Build(); // in many short steps

  private:
    struct Wall {
        std::string Side; // "north", "west", "partition"
        Area Place;
    };
    struct House {
        std::string Name;
        int Number = 0;
        Area Place;
        std::vector<Wall> Walls;
        std::vector<Area> Inside; // solid objects in the house
    };
    struct Square { // merged models of one cell, at full and at low detail
        engine::MeshData Whole, Low;
    };
    struct Kind { // what the instances of a model share
        const engine::Mesh* Mesh;
        const engine::Material* Look;
    };

    // map_scene.cpp
    void ReadLook();
    void DressCollider(const lockstep::StaticCollider3D& collider);
    void Dress(std::string_view model, const engine::Vars& vars, const engine::Palette& colors, glm::vec3 at,
               float yaw);
    void PlantTree(const std::string& model, glm::vec3 at);
    using Scattered = std::pair<std::string, Cell>;
    Scattered Scatter(const std::string& model, const engine::Vars& vars, const engine::Material& look,
                      const glm::mat4& place, float sway, float tint = 1);
    void Finish();
    std::string ModelFor(std::string_view collider) const;

    // map_scene_houses.cpp
    void BuildHouse(House& house);
    void BuildRoof(const House& house);
    void RaiseSails(const engine::Vars& vars, const engine::Palette& colors, glm::vec3 ship, float yaw);
    void BuildDoors(const House& house);
    void LayRugs(const House& house);
    void AddWallDecorations(const House& house, const common::JsonValue& kind);
    engine::Palette HouseColors(const House& house) const;
    House& HouseOf(const std::string& collider);
    bool IsFree(const House& house, const Area& area) const;

    // map_scene_ground.cpp
    void BuildLand();
    void BuildShore();
    common::Routine BuildMask();
    void ScatterPlantsAndPebbles();
    void AddGroundDecorations();
    void PlantGrass();
    bool IsBasin(glm::vec2 at) const;
    float Height(glm::vec2 at) const;
    bool IsWater(glm::vec2 at) const { return Height(at) < WaterHeight; }

    MapScene& m_scene;
    const engine::ModelLibrary& m_models;
    const lockstep::SimMap& m_map;
    const common::JsonValue &m_looks, *m_look = nullptr;
    std::map<std::string, House> m_houses;
    std::map<Cell, Square> m_squares;
    std::map<std::string, Kind> m_kinds;
    std::map<Scattered, std::vector<engine::InstanceData>> m_scattered;
    struct Tuft {
        size_t Grass;
        Scattered Where;
        size_t Index;
    };
    std::vector<Tuft> m_tufts;
    std::vector<Area> m_basins, m_solids, m_doors;
    std::vector<glm::vec4> m_mask;
    std::vector<float> m_shade; // for each texel of the mask: 1 under solid objects, -1 on water, else 0
    float m_edge = 0;
};

} // namespace client
