#pragma once
#include <string>

// An offline battle in its scene, started as the lobby does it, for whoever wants one at once.
namespace client {

struct OfflineBattleOptions {
    std::string Map = "Harbour";
    int Players = 22, Seed = 3; // 0 players: as many as the map's mode has
    bool Steered = true;        // by a person; else the own hero plays by itself
    int Hero = 0;               // the own one, in the order of the table; the others follow
    int Mode = 0;               // as the lobby numbers them, on its own map; 0: the first one of the map above
};

class OfflineBattleScene {
  public:
    explicit OfflineBattleScene(const OfflineBattleOptions& options); // returns when the battle runs
    ~OfflineBattleScene();

    bool IsFighting() const; // the own hero has just fired
};

} // namespace client
