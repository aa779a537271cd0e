#pragma once
#include <map>
#include <memory>
#include <string>

#include "client/bridge/sim_view_callbacks.h"

namespace lockstep {
class SimMap;
}
namespace client {

class MapScene;

// Shows the map of a battle. Part of the scene that has the map's name with "Game" appended.
class BattleMap : public SimViewCallbacks {
  public:
    BattleMap();
    ~BattleMap() override;
    std::string map; // name, such as "Harbour"

    void OnAwake() override;
    void OnGameStart(SimGame& game) override; // creates the interactables, whose tables the battle has loaded by now
    void OnLateFrame() override;
    void OnDestroy() override;

  private:
    void PlaceStands();
    const lockstep::SimMap* m_data = nullptr;
    std::map<std::string, std::string> m_stands; // scene template for each entity template, see PlaceStands
    std::unique_ptr<MapScene> m_scene;
    engine::Ref<engine::Object> m_things;
};

} // namespace client
