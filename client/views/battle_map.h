#pragma once
#include <memory>
#include <string>

#include "client/bridge/sim_view_callbacks.h"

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
    std::unique_ptr<MapScene> m_scene;
    engine::Ref<engine::Object> m_interactables;
};

} // namespace client
