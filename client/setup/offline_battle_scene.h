#pragma once
#include <string>

// Starts an offline battle directly, without the lobby.
namespace client {

struct OfflineBattleOptions {
    std::string Map = "Harbour";
    int Players = 22, Seed = 3; // Players 0: the number of the map's mode
    bool Steered = true;        // false: a bot plays the player's own hero
    int Hero = 0;               // the player's own hero, as index in the table; the others follow in order
    int Mode = 0;               // mode id, played on its own map; 0: the first mode of `Map`
};

class OfflineBattleScene {
  public:
    explicit OfflineBattleScene(const OfflineBattleOptions& options); // returns when the battle is running
    ~OfflineBattleScene();

    bool IsFighting() const; // the player's own hero has just fired
};

} // namespace client
