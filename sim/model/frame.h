#pragma once
#include <memory>
#include <optional>

#include "sim/model/component_list.h"
#include "sim/model/game_status.h"
#include "sim/model/globals.h"
#include "sim/model/input.h"
#include "sim/model/runtime_player.h"

// The game's simulation frame: extends the framework's frame with the match's globals, phases, counters and results.
// All state that must roll back is in the globals or in components.
namespace sim {

class AIDataTable;
class EventBuffers;
class FrameEvents;
struct FramePool;
class HitListPools;

// The context that all frames of a session share, with the game's additions.
class FrameContextUser : public FrameSharedContext {
  public:
    explicit FrameContextUser(Settings settings);
    ~FrameContextUser() override;

    // Pooled hit lists for each thread; see model/hit_list_pool.h.
    HitListPools& HitLists() { return *m_hitLists; }
    // Events queued until the end of the tick; see runtime/entity_command_buffer_system.h.
    EventBuffers& PushedEvents() { return *m_pushedEvents; }
    // AI settings of the bots by user id. Set before an offline match, and the same for all frames. Can be null.
    std::shared_ptr<const AIDataTable> AIDataDict;
    bool IsLocal = false; // an offline session

  private:
    std::unique_ptr<HitListPools> m_hitLists;
    std::unique_ptr<EventBuffers> m_pushedEvents;
};

class Frame : public FrameCore {
    std::unique_ptr<const FrameEvents> m_events;

  public:
    static constexpr int MaxPlayers = 22;

    explicit Frame(FrameContextUser& context);
    ~Frame() override;
    static uint32_t GlobalsBytes();

    FrameContextUser& Context() const { return static_cast<FrameContextUser&>(FrameCore::Context()); }
    _globals_* Global() const { return reinterpret_cast<_globals_*>(GameGlobals()); }
    const FrameEvents& Events; // usage: frame.Events.AvatarKill(...); needs model/frame_events.h

    // The match phase. Never stored: it follows from the start ticks of the phases.
    sim::GameStatus GameStatus() const;
    int32_t MaxCount() const { return Global()->MaxCount; }
    int32_t TeamPlayerNum() const { return Global()->TeamPlayerNum; }
    int32_t SurvivalTeamCount() const { return Global()->SurvivalTeamCount; }
    bool IsPickCost() const { return Global()->IsPickCost; }
    int32_t ChallengeState() const; // 0 outside the challenge mode
    void SetChallengeState(int32_t state);
    bool HasMainLink() const { return Global()->MainLink.IsValid; }
    // Binds the match's main user. Once bound, only the same user id can bind again.
    void SetMainLinkData(int player, int64_t userId);

    // Each call returns a new id.
    int32_t PropNodeId() { return ++Global()->CurPropNodeId; }
    int32_t ScenePropInstId() { return ++Global()->CurScenePropInstId; }
    int32_t PropBoxId() { return ++Global()->CurPropBoxId; }
    int32_t ScoutInstId() { return ++Global()->ScoutInstId; }
    int32_t DeleteFlyerInstId() { return ++Global()->DeleteFlyerInstId; }

    // The frame's random generator. Simulation thread only: worker slices use the generator of their entity.
    SessionRandom* RNG() { return &Rng(); }
    int32_t RNGNext(int32_t min, int32_t max) { return Rng().Next(min, max); }
    FixedNum RNGNext(FixedNum min, FixedNum max) { return Rng().Next(min, max); }
    int32_t RNGNext() { return Rng().Next(0, INT32_MAX); }

    // Throws ArgumentOutOfRangeError("player") outside 0 to 21.
    Input* GetPlayerInput(int player) const;
    void SetPlayerInput(int player, const Input& input) { *GetPlayerInput(player) = input; }
    std::optional<RuntimePlayer> GetPlayerData(int player) const; // nullopt: no join data received
    // Session settings: set before the match, never part of a frame.
    const std::shared_ptr<const AIDataTable>& AIDataDict() const { return Context().AIDataDict; }
    void SetAIDataDict(std::shared_ptr<const AIDataTable> table) { Context().AIDataDict = std::move(table); }
    // Also stores the checksum in the globals, which are part of the next checksum: all peers must call it at the same
    // ticks.
    uint64_t CalculateChecksum() override;

    // Phase transitions. Each happens once; later calls do nothing.
    void InitData(int32_t maxCount, int32_t num);
    void GameInit();
    void GameMatchEnd();
    void BanInteract();
    void GameStart(bool force = false);
    void GameEnd();

    void ResetPropAndPropBox();
    void CreatePropAndPropBox();
    void InitRewardRank();
    void UpdateResultData();
    void UpdateTotalTeamNum();
    void ResetSceneEnv(); // before a new training episode
    void InitSceneEnv();

    // Calls Free on each pool in PoolInsts. No effect so far: all their items are on the frame's heap.
    void FreePoolInsts(bool ignoreValid = true);
    // Compares by priority: below 0 if `a` comes first. PoolInsts itself keeps the order of registration.
    static int32_t SortPoolInsts(const FramePool& a, const FramePool& b);

    void OnResync() override;

  protected:
    void SerializeGlobals(StateSerializer& s) override;
    void CheckState() override;
    void DumpGlobals(std::string& out) override;
    void SetPlayerInput(int player, std::span<const std::byte> input) override;
    void DecodePlayerData(int player, const RawPlayerData& data) override;
    void OnTickEnd() override;
    void OnEntityCreated(EntityHandle entity) override;

  private:
    // The game's part of the frame's global memory.
    struct Globals {
        _globals_ Record;
        std::array<Input, MaxPlayers> Inputs;
    };
    void RaiseGameStatus(sim::GameStatus status);
};

} // namespace sim
