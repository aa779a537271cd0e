#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "sim/model/frame.h"

// An offline battle among bots, tick by tick: what the client's offline runner does, without a client. Programs, tests
// and benchmarks play their battles with it.
namespace tools {

struct BattleOptions {
    std::string Mode; // battle, reward, versus or challenge; empty: the map's own
    std::string Map;  // empty: the mode's sample map
    int Players = 22;
    int Team = 1;                  // players in a team
    int People = 0;                // the first players, whom somebody steers; the rest are bots
    std::vector<int> Levels = {5}; // the bots' strength, dealt to the teams in turn
    int32_t Seed = 1;
    int Threads = 1;
    int MinParallelMicros = 0; // by default the threads are used, however little there is to do
};

class LocalBattle {
  public:
    // common::Error with one clear line for options or content that can't be used.
    explicit LocalBattle(const BattleOptions& options);
    ~LocalBattle();

    // Simulates one tick. Events go to the handler and back to their pool.
    void Tick(const std::function<void(lockstep::SimEventBase&)>& onEvent = {});
    // Whoever steers players adds what they do to each tick's inputs here.
    std::function<void(lockstep::TickInputs&)> Steer;
    bool IsOver() const; // by its mode's rules
    std::string_view Status() const;

    sim::Frame& Frame() { return *m_frame; }
    sim::FrameContextUser& Context() { return *m_context; }
    std::unique_ptr<sim::Frame> NewFrame() const; // another frame of the same session

    // What further peers of this battle need.
    std::unique_ptr<sim::FrameContextUser> MakeContext(int threads) const;
    const std::string& PlayerList() const { return m_playerList; }
    sim::RuntimePlayer JoinDataOf(int player) const;

    const std::string& MapName() const { return m_map; }
    const std::string& ModeName() const { return m_mode; }
    const lockstep::TickInputs& LastInputs() const { return m_inputs; }
    int LevelOf(int32_t userId) const;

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
    void FillInputs();

    BattleOptions m_options;
    std::string m_map, m_mode;
    const lockstep::SimMap* m_simMap = nullptr;
    std::unique_ptr<lockstep::SimulationSettings> m_settings;
    std::unique_ptr<sim::FrameContextUser> m_context;
    std::unique_ptr<sim::Frame> m_frame;
    lockstep::TickInputs m_inputs;
    std::string m_playerList;
    bool m_challengeOver = false;
};

// One verified tick as a session runs it: every ChecksumInterval ticks the frame's checksum is stored in it.
void SimulateVerified(sim::Frame& frame, const lockstep::TickInputs& inputs);

// The names of the modes in the order of their help text.
extern const std::vector<std::string> BattleModes;

} // namespace tools
