#pragma once
#include <memory>
#include <string>
#include <vector>

#include "sim/model/frame.h"
#include "sim/model/input.h"

// An offline battle: its options, the session context that its frames share, the players, and their first messages.
namespace sim {

// The assets of all battles in the process. The tables are shared, too, so what they refer to must live as long.
const std::shared_ptr<AssetRegistry>& SharedAssets();

struct BattleOptions {
    std::string Mode; // battle, reward, versus or challenge; empty: the mode of the map
    std::string Map;  // empty: the default map of the mode
    int Players = 22;
    int Team = 1;                  // players per team; a versus battle has two teams
    int Humans = 0;                // players that aren't bots; they come first
    bool AreAgents = false;        // the players that aren't bots are training agents
    std::vector<int> Heroes;       // hero ids of the first players; 0 or missing: assigned automatically
    bool ShuffleHeroes = false;    // assigns heroes at random, from the seed; else in turn
    std::vector<int> Levels = {5}; // bot levels, assigned to the teams in turn
    int32_t Seed = 1;
    int Threads = 1;
    int MinParallelMicros = 0; // minimum work for parallel execution; 0: always use the threads
};

// Programs that control players derive from this class, and add the players' actions to the inputs of each tick.
class OfflineBattle {
  public:
    // Throws common::Error with a one-line message if options or content are invalid.
    explicit OfflineBattle(const BattleOptions& options);
    virtual ~OfflineBattle();
    OfflineBattle(const OfflineBattle&) = delete;
    OfflineBattle& operator=(const OfflineBattle&) = delete;

    sim::Frame& Frame() { return *m_frame; }
    const sim::Frame& Frame() const { return *m_frame; }
    FrameContextUser& Context() { return *m_context; }
    std::unique_ptr<sim::Frame> NewFrame() const; // another frame of the same session

    // A context for another peer of this battle.
    std::unique_ptr<FrameContextUser> MakeContext(int threads) const;
    const std::string& PlayerList() const { return m_playerList; }
    RuntimePlayer JoinDataOf(int player) const;

    const std::string& MapName() const { return m_map; }
    const std::string& ModeName() const { return m_mode; }
    int LevelOf(int32_t userId) const;

    // Fills the next tick's inputs with the messages that start the match. Call SetInput and AddCommand afterwards,
    // then TickInputs::Decode.
    void FillInputs(TickInputs& inputs) const;
    void SetInput(TickInputs& inputs, int player, const Input& input) const;
    // Returns false if the tick is full or carries the player's join data: add the command to the next tick.
    bool AddCommand(TickInputs& inputs, int player, CommandBase& command) const;
    EntityHandle AvatarOf(int player) const; // null handle before the match has begun

  private:
    BattleOptions m_options;
    std::string m_map, m_mode;
    const SimMap* m_simMap = nullptr;
    std::unique_ptr<SimulationSettings> m_settings;
    std::unique_ptr<FrameContextUser> m_context;
    std::unique_ptr<sim::Frame> m_frame;
    std::string m_playerList;
};

// Names of the modes, in the order of the help text.
extern const std::vector<std::string> BattleModes;
std::string SampleMaps(); // a map for each mode, for messages

} // namespace sim
