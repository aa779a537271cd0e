#pragma once
#include <memory>
#include <string>
#include <vector>

#include "sim/model/frame.h"
#include "sim/model/input.h"

// What an offline battle starts with: the session that its frames share, its players, and what they send first.
namespace sim {

// Of all battles of the process: the tables are its own, so what they link to must last as long.
const std::shared_ptr<AssetRegistry>& SharedAssets();

struct BattleOptions {
    std::string Mode; // battle, reward, versus or challenge; empty: the map's own
    std::string Map;  // empty: the mode's sample map
    int Players = 22;
    int Team = 1;                  // players in a team; in a versus battle at least half of them
    int People = 0;                // the first players, whom somebody steers; the rest are bots
    bool AreAgents = false;        // they learn to play
    std::vector<int> Heroes;       // of the first players; 0 or none: dealt
    bool ShuffleHeroes = false;    // deals them at random, by the seed; else in turn
    std::vector<int> Levels = {5}; // the bots' strength, dealt to the teams in turn
    int32_t Seed = 1;
    int Threads = 1;
    int MinParallelMicros = 0; // by default the threads are used, however little there is to do
};

// Whoever steers players derives from it and adds what they do to each tick's inputs.
class OfflineBattle {
  public:
    // common::Error with one clear line for options or content that can't be used.
    explicit OfflineBattle(const BattleOptions& options);
    virtual ~OfflineBattle();
    OfflineBattle(const OfflineBattle&) = delete;
    OfflineBattle& operator=(const OfflineBattle&) = delete;

    sim::Frame& Frame() { return *m_frame; }
    const sim::Frame& Frame() const { return *m_frame; }
    FrameContextUser& Context() { return *m_context; }
    std::unique_ptr<sim::Frame> NewFrame() const; // another frame of the same session

    // What further peers of this battle need.
    std::unique_ptr<FrameContextUser> MakeContext(int threads) const;
    const std::string& PlayerList() const { return m_playerList; }
    RuntimePlayer JoinDataOf(int player) const;

    const std::string& MapName() const { return m_map; }
    const std::string& ModeName() const { return m_mode; }
    int LevelOf(int32_t userId) const;

    // The next tick's inputs, as far as starting the match takes them. Then SetInput and AddCommand, then Decode.
    void FillInputs(TickInputs& inputs) const;
    void SetInput(TickInputs& inputs, int player, const Input& input) const;
    // False: the tick is full or brings the player's join data. Send the command with the next one.
    bool AddCommand(TickInputs& inputs, int player, CommandBase& command) const;
    EntityHandle AvatarOf(int player) const; // none before the match has begun

  private:
    BattleOptions m_options;
    std::string m_map, m_mode;
    const SimMap* m_simMap = nullptr;
    std::unique_ptr<SimulationSettings> m_settings;
    std::unique_ptr<FrameContextUser> m_context;
    std::unique_ptr<sim::Frame> m_frame;
    std::string m_playerList;
};

// The names of the modes in the order of their help text.
extern const std::vector<std::string> BattleModes;

} // namespace sim
