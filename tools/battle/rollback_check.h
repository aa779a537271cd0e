#pragma once
#include <deque>
#include <memory>
#include <vector>

#include "tools/battle/local_battle.h"

namespace tools {

// Checks determinism: after each tick it predicts N ticks, then rolls back N ticks and simulates them again. Throws if
// the checksum differs.
class RollbackCheck {
  public:
    RollbackCheck(LocalBattle& battle, int ticks);
    void BeforeTick();
    void AfterTick();

  private:
    struct Past {
        std::unique_ptr<sim::Frame> Frame;
        lockstep::TickInputs Inputs;
    };
    void Simulate(sim::Frame& frame, lockstep::TickInputs& inputs, int tick, bool predicted);

    LocalBattle& m_battle;
    int m_ticks;
    std::unique_ptr<sim::Frame> m_again, m_predicted;
    std::deque<Past> m_past;
    std::vector<std::unique_ptr<sim::Frame>> m_spare;
};

} // namespace tools
