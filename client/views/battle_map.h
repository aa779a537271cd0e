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

// The look of a battle's map, in the scene of the same name with "Game" behind it.
class BattleMap : public SimViewCallbacks {
  public:
    BattleMap();
    ~BattleMap() override;
    std::string map; // "Harbour"

    void OnAwake() override;
    void OnGameStart(SimGame& game) override; // what can be used stands in tables that a battle loads
    void OnLateFrame() override;
    void OnDestroy() override;

  private:
    void PlaceStands();
    const lockstep::SimMap* m_data = nullptr;
    std::map<std::string, std::string> m_stands; // what stands in the scene for entities of which template
    std::unique_ptr<MapScene> m_scene;
    engine::Ref<engine::Object> m_things;
};

} // namespace client
