#pragma once
#include <memory>
#include <string>

// An offline battle on the screen: its session, the dressed map, camera, views, sounds and the battle display.
namespace client {

struct OfflineBattleOptions {
    std::string Map = "Harbour";
    int Players = 22, Seed = 3, Threads = 1;
    bool Steered = true; // by a person; else the own hero plays by itself
};

class OfflineBattleScene {
  public:
    explicit OfflineBattleScene(const OfflineBattleOptions& options);
    ~OfflineBattleScene();

    bool IsFighting() const; // the own hero has just fired

  private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

} // namespace client
