#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/tables/stored_player.h"
#include "common/event.h"
#include "common/lifetimes.h"

namespace client {

// Component of a battle's scene that gives an offline battle its players: those that the scene defines, and robots. In
// a scene that was opened directly it also prepares the start. Destroys itself in online battles.
class VorlanRunnerLocal : public SimViewCallbacks {
  public:
    static inline common::Event<> OnRestartGame;                 // a training game of bots starts again
    static inline auto& NeedRestart = common::PerBattle<bool>(); // restarts the game in the next frame

    // Stored in the scene.
    int32_t robotNum = 0;
    int32_t teamNum = 1;
    std::vector<StoredPlayer> players;
    std::vector<StoredRobot> robotPools; // robots are chosen from these

    void RestartGame(); // with a new seed
    void SyncPlayers(); // sends the player list until the simulation has it

    void OnAwake() override;
    void OnGameStart(SimGame& game) override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    bool m_isStart = false;
    double m_asksAgain = 0; // earliest time to send the player list again, in unscaled seconds
};

} // namespace client
