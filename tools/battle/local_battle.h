#pragma once
#include <functional>
#include <memory>

#include "sim/setup/offline_battle.h"

// An offline battle among bots, tick by tick: what the client's offline runner does, without a client. Programs, tests
// and benchmarks play their battles with it.
namespace tools {

using sim::BattleModes;
using sim::BattleOptions;

class LocalBattle : public sim::OfflineBattle {
  public:
    using OfflineBattle::OfflineBattle;

    // Simulates one tick. Events go to the handler and back to their pool.
    void Tick(const std::function<void(lockstep::SimEventBase&)>& onEvent = {});
    // Whoever steers players adds what they do to each tick's inputs here.
    std::function<void(lockstep::TickInputs&)> Steer;
    bool IsOver() const; // by its mode's rules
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

// One verified tick as a session runs it: every ChecksumInterval ticks the frame's checksum is stored in it.
void SimulateVerified(sim::Frame& frame, const lockstep::TickInputs& inputs);

} // namespace tools
