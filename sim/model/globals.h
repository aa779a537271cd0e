#pragma once
#include "sim/model/core.h"
#include "sim/model/versus.h"

// The game's global record in the frame; it rolls back with the frame. The framework's own globals (map, random
// generator, tick length, enabled systems) are in lockstep::CoreGlobals.
namespace sim {

struct Casting;
struct DeleteFlyerData;
struct FallC;
struct GNpcSpawn;
struct MachineC;
struct PropBox;
struct PropNode;
struct Scout;
struct SmokeGrass;
struct TempGrasslandC;

// The player whose join data claim the match's main user. Their player list and their end of the match apply to all
// players.
struct MainLink {
    PlayerSlot Player;
    Bool32 IsValid;
    int64_t UserId = 0;
    RECORD(MainLink, 421, Player, IsValid, UserId)
};

struct _globals_ {
    int32_t ChallengeState; // use Frame::ChallengeState and SetChallengeState, which check the game mode
    int32_t CurCastingId;   // the Cur...Id and ...InstId counters hold the last id handed out; the first is 1
    int32_t CurPropBoxId;
    int32_t CurPropNodeId;
    int32_t CurScenePropInstId;
    int32_t CurrPlayerCount;
    int32_t DeleteFlyerInstId;
    int32_t GameBanInteractTick; // the Game...Tick fields hold the start tick of a phase; 0: not begun
    int32_t GameEndTick;
    int32_t GameInitTick;
    int32_t GameStartTick;
    int32_t LastUpdateResultTick;
    int32_t MatchEndTick; // tick at which matchmaking ended and all players were present
    int32_t MaxCount;
    int32_t ScoutInstId;
    int32_t SurvivalTeamCount;
    int32_t TeamPlayerNum; // team size, 1 to 3; 0: not set
    int32_t TotalTeamCount;
    Bool32 IsPickCost;                                // picking a prop removes it from its prop node
    FrameDictionaryRef<int32_t, int32_t> BoosterDict; // tick from which each booster is ready, by booster id
    FrameDictionaryRef<int32_t, Casting> CastingDict;
    FrameDictionaryRef<int32_t, DeleteFlyerData> DeleteFlyerDict;
    FrameDictionaryRef<int32_t, FallC> FallDict;      // air drops, keyed by the tick at which they are placed
    FrameDictionaryRef<int32_t, PlayerSlot> LinkDict; // player slot by user id, until the player's character is bound
    FrameDictionaryRef<int32_t, MachineC> MachineDict;
    FrameListRef<EntityHandle> NpcEliteList;
    FrameListRef<int32_t> NpcSpawnCheckPoints;
    FrameListRef<GNpcSpawn> NpcSpawnList;
    FrameListRef<int32_t> NpcSpawnLookupList;
    FrameDictionaryRef<int32_t, PropBox> PropBoxDict;
    FrameDictionaryRef<int32_t, PropNode> PropNodeDict2; // overflow of PropNodeDict
    FrameDictionaryRef<int32_t, PropNode> PropNodeDict;
    FrameDictionaryRef<int32_t, int32_t> PropSpawnerDict;
    FrameDictionaryRef<int32_t, int32_t> PropSpawnerNodeDict; // prop node created by each spawner, by spawner id
    FrameDictionaryRef<int32_t, Scout> ScoutDict;
    FrameDictionaryRef<int32_t, SmokeGrass> SmokeGrassDict;
    FrameDictionaryRef<int32_t, int32_t> TeleportDict;
    FrameDictionaryRef<int32_t, TempGrasslandC> TempGrasslandDict;
    EntityHandle PoisonCircleEntity; // also holds the records of the reward and versus modes
    int64_t TimeStamp;               // of the last accepted player list; older lists are ignored
    uint64_t HashCode;               // last stored checksum of the frame
    sim::MainLink MainLink;
    sim::FruitRanking FruitRanking;
    RECORD(_globals_, 431, ChallengeState, CurCastingId, CurPropBoxId, CurPropNodeId, CurScenePropInstId,
           CurrPlayerCount, DeleteFlyerInstId, GameBanInteractTick, GameEndTick, GameInitTick, GameStartTick,
           LastUpdateResultTick, MatchEndTick, MaxCount, ScoutInstId, SurvivalTeamCount, TeamPlayerNum, TotalTeamCount,
           IsPickCost, BoosterDict, CastingDict, DeleteFlyerDict, FallDict, LinkDict, MachineDict, NpcEliteList,
           NpcSpawnCheckPoints, NpcSpawnList, NpcSpawnLookupList, PropBoxDict, PropNodeDict2, PropNodeDict,
           PropSpawnerDict, PropSpawnerNodeDict, ScoutDict, SmokeGrassDict, TeleportDict, TempGrasslandDict,
           PoisonCircleEntity, TimeStamp, HashCode, MainLink, FruitRanking)
};

} // namespace sim
