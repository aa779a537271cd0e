#pragma once
#include <deque>
#include <map>

#include "engine/render/renderer.h"

namespace common {
class JsonValue;
}
namespace lockstep {
class SimMap;
}
namespace client {

// A map's still life: every collider is dressed by its name (see Maps/Looks.json) and merged into squares of 25 units, so
// that a square is one draw; trees, flowers and grass are instances.
class MapScene : public engine::Surroundings {
  public:
    MapScene(engine::Device& device, const engine::ModelLibrary& models, const lockstep::SimMap& map,
             const common::JsonValue& looks);

    ~MapScene();

  private:
    void MakeGround(engine::Device& device, const engine::ModelLibrary& models, const common::JsonValue& look,
                    const std::vector<glm::vec4>& basins, const std::vector<glm::vec4>& solids);
    void MakeGrass(engine::Device& device, const engine::ModelLibrary& models, const std::string& map);

    struct House;
    std::vector<House> m_houses;
    std::deque<engine::Mesh> m_meshes;
    std::map<std::string, engine::Mesh> m_trees;
    engine::Mesh m_tuft;
    float m_edge = 0;
};

} // namespace client
