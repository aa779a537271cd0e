#pragma once
#include <vector>

#include "client/bridge/sim_view_callbacks.h"
#include "client/tables/stored_player.h"
#include "common/event.h"
#include "common/lasting.h"

namespace client {

// Stands in a battle's scene and gives an offline battle its players: those that the scene names, and robots. In a
// scene that was opened directly it also prepares the start. It goes when the battle is online.
class VorlanRunnerLocal : public SimViewCallbacks {
  public:
    static inline common::Event<> OnRestartGame;                 // a game of bots in training has ended and begins anew
    static inline auto& NeedRestart = common::PerBattle<bool>(); // set it, and the next frame restarts the game

    // Stored.
    int32_t robotNum = 0;
    int32_t teamNum = 1;
    std::vector<StoredPlayer> players;
    std::vector<StoredRobot> robotPools; // that robots are drawn from

    void RestartGame(); // with a new seed
    void SyncPlayers(); // until the simulation has taken the player list

    void OnAwake() override;
    void OnGameStart(SimGame& game) override;
    void OnFrame() override;
    void OnDestroy() override;

  private:
    bool m_isStart = false;
    double m_asksAgain = 0; // when the list goes out once more
};

} // namespace client
