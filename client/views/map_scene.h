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

// The visible scene of a map, generated from its colliders: content/Maps/Looks.json assigns models to their names.
// Static models are merged into square cells, each of which is one draw call; trees, flowers and grass are instanced.
// Houses also get doors, floors and decoration, and the ground a mask of its surfaces.
class MapScene : public engine::Surroundings {
  public:
    MapScene() = default; // empty, for MapSceneBuilder
    MapScene(const engine::ModelLibrary& models, const lockstep::SimMap& map, const common::JsonValue& looks);

    // Renders the whole map from above, north up, for the minimap.
    engine::TexturePtr PictureFromAbove(engine::Pipeline& pipeline, int side) const;

    // Creates the objects that fade where the followed team is, and so aren't part of the static models: roofs, and
    // masts with sails, which are as high as the camera.
    void MakeHouses(engine::Object& parent) const;
    // Creates the areas of tall grass, which is transparent around the followed team.
    void MakeGrasslands(engine::Object& parent);

  private:
    friend class MapSceneBuilder;
    struct House {
        glm::vec3 Place;
        glm::vec2 Size; // along X and Z
        float Yaw;      // of the roof, in radians
        const engine::Mesh* Roof;
        bool IsShip = false; // Roof is a mast with sails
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
