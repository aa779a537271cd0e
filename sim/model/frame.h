#pragma once
#include <memory>
#include <optional>

#include "sim/model/component_list.h"
#include "sim/model/game_status.h"
#include "sim/model/globals.h"
#include "sim/model/input.h"
#include "sim/model/runtime_player.h"

// The simulation frame as the game sees it: the framework's frame with the match's globals, phases, counters and
// results. Everything that must roll back lives in the globals or in components.
namespace sim {

class AIDataTable;
class EventBuffers;
class FrameEvents;
struct FramePool;
class HitListPools;

// What all frames of a session share, with the game's additions.
class FrameContextUser : public FrameSharedContext {
  public:
    explicit FrameContextUser(Settings settings);
    ~FrameContextUser() override;

    // Hit lists by thread; see model/hit_list_pool.h.
    HitListPools& HitLists() { return *m_hitLists; }
    // Events that wait for the end of the tick; see runtime/entity_command_buffer_system.h.
    EventBuffers& PushedEvents() { return *m_pushedEvents; }
    // Bots' settings by user id, set before an offline match and the same for all frames; may be absent.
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
    const FrameEvents& Events; // frame.Events.AvatarKill(...), with model/frame_events.h

    // The phase is never stored: it follows from the ticks at which phases began.
    sim::GameStatus GameStatus() const;
    int32_t MaxCount() const { return Global()->MaxCount; }
    int32_t TeamPlayerNum() const { return Global()->TeamPlayerNum; }
    int32_t SurvivalTeamCount() const { return Global()->SurvivalTeamCount; }
    bool IsPickCost() const { return Global()->IsPickCost; }
    int32_t ChallengeState() const; // 0 outside the challenge mode
    void SetChallengeState(int32_t state);
    bool HasMainLink() const { return Global()->MainLink.IsValid; }
    // The first claim binds; afterwards only the same user may bind again.
    void SetMainLinkData(int player, int64_t userId);

    // Each call hands out the next id.
    int32_t PropNodeId() { return ++Global()->CurPropNodeId; }
    int32_t ScenePropInstId() { return ++Global()->CurScenePropInstId; }
    int32_t PropBoxId() { return ++Global()->CurPropBoxId; }
    int32_t ScoutInstId() { return ++Global()->ScoutInstId; }
    int32_t DeleteFlyerInstId() { return ++Global()->DeleteFlyerInstId; }

    // The frame's random generator. Simulation thread only: worker slices draw from their entity's own.
    SessionRandom* RNG() { return &Rng(); }
    int32_t RNGNext(int32_t min, int32_t max) { return Rng().Next(min, max); }
    FixedNum RNGNext(FixedNum min, FixedNum max) { return Rng().Next(min, max); }
    int32_t RNGNext() { return Rng().Next(0, INT32_MAX); }

    // ArgumentOutOfRangeError("player") outside 0 to 21.
    Input* GetPlayerInput(int player) const;
    void SetPlayerInput(int player, const Input& input) { *GetPlayerInput(player) = input; }
    std::optional<RuntimePlayer> GetPlayerData(int player) const; // none: no join data came
    // The session's: set before the match, never part of a frame.
    const std::shared_ptr<const AIDataTable>& AIDataDict() const { return Context().AIDataDict; }
    void SetAIDataDict(std::shared_ptr<const AIDataTable> table) { Context().AIDataDict = std::move(table); }
    // Stored in the globals too, so it enters the next checksum: all peers call it at the same ticks.
    uint64_t CalculateChecksum() override;

    // Phases. Each begins once; a later call does nothing.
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
    void ResetSceneEnv(); // for a new training episode
    void InitSceneEnv();

    // Asks every pool of PoolInsts, in its order, to give up what it holds for this frame.
    void FreePoolInsts(bool ignoreValid = true);
    // Less than 0: `a` comes first by priority. PoolInsts itself keeps the order of registration.
    static int32_t SortPoolInsts(const FramePool& a, const FramePool& b);

    void OnResync() override;

  protected:
    void SerializeGlobals(StateSerializer& s) override;
    void CheckState() override;
    void DumpGlobals(std::string& out) override;
    void SetPlayerInput(int player, std::span<const std::byte> input) override;
    void TakePlayerData(int player, const RawPlayerData& data) override;
    void OnTickEnd() override;
    void OnEntityCreated(EntityHandle entity) override;

  private:
    // The game's block of the frame's memory.
    struct Globals {
        _globals_ Record;
        std::array<Input, MaxPlayers> Inputs;
    };
    void RaiseGameStatus(sim::GameStatus status);
};

} // namespace sim
