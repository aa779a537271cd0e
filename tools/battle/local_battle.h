#pragma once
#include <functional>
#include <memory>

#include "sim/setup/offline_battle.h"

// Runs an offline battle of bots tick by tick, as the client's offline runner does, for programs, tests and benchmarks.
namespace tools {

using sim::BattleModes;
using sim::BattleOptions;
using sim::SampleMaps;

class LocalBattle : public sim::OfflineBattle {
  public:
    using OfflineBattle::OfflineBattle;

    // Simulates one tick. Events are passed to the handler, then returned to their pool.
    void Tick(const std::function<void(lockstep::SimEventBase&)>& onEvent = {});
    // Adds the inputs of controlled players to each tick but the first.
    std::function<void(lockstep::TickInputs&)> Steer;
    bool IsOver() const; // the mode's end condition is met
    std::string_view Status() const;

    const lockstep::TickInputs& LastInputs() const { return m_inputs; }

    // A second peer that starts from a snapshot of this one's frame and takes the same inputs.
    class Peer {
      public:
        Peer(const LocalBattle& host, std::span<const std::byte> snapshot);
        ~Peer();
        void Tick(const lockstep::TickInputs& inputs);
        sim::Frame& Frame() { return *m_frame; }

      private:
        std::unique_ptr<sim::FrameContextUser> m_context;
        std::unique_ptr<sim::Frame> m_frame;
    };

  private:
    lockstep::TickInputs m_inputs;
    bool m_challengeOver = false;
};

// Simulates one verified tick as a session does, including the checksum every ChecksumInterval ticks.
void SimulateVerified(sim::Frame& frame, const lockstep::TickInputs& inputs);

} // namespace tools
