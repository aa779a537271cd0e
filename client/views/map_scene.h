#pragma once
#include <deque>

#include "engine/render/pipeline.h"

namespace common {
class JsonValue;
}
namespace lockstep {
class SimMap;
}
namespace client {

// What a map looks like. Nobody models maps: each collider is dressed by its name (see content/Maps/Looks.json) and
// merged into squares, so that a square is one draw; houses get doors, floors and furniture, the ground its colours,
// and trees, flowers and grass are instances.
class MapScene : public engine::Surroundings {
  public:
    MapScene() = default; // bare, for MapSceneBuilder
    MapScene(const engine::ModelLibrary& models, const lockstep::SimMap& map, const common::JsonValue& looks);

    // The whole map from above, north up, as the small map shows it.
    engine::TexturePtr PictureFromAbove(engine::Pipeline& pipeline, int side) const;

    // Roofs are no part of what stands still: these objects open where the followed team is. So do masts and sails,
    // which are as high as the camera.
    void MakeHouses(engine::Object& parent) const;
    // So are areas of tall grass, which is seen through around the team.
    void MakeGrasslands(engine::Object& parent);

  private:
    friend class MapSceneBuilder;
    struct House {
        glm::vec3 Place;
        glm::vec2 Size; // along X and Z
        float Yaw;      // of the roof
        const engine::Mesh* Roof;
        bool IsShip = false; // it has a mast with sails there
    };
    struct Grass {
        int Id;
        bool IsTemp;
        std::vector<engine::InstanceData*> Tufts;
    };
    std::vector<House> m_houses;
    std::vector<Grass> m_grass;
    std::deque<engine::Mesh> m_meshes;
    std::deque<std::vector<engine::InstanceData>> m_instances;
    float m_halfSize = 100;
};

} // namespace client
