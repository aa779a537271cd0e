#pragma once
#include "sim/model/core.h"
#include "sim/model/versus.h"

// The game's frame-global record: what every entity shares and what rolls back with the frame. The framework keeps its
// own globals (map, random generator, tick length, enabled systems) in lockstep::CoreGlobals.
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

// The player whose join data name it as the match's main user; its player list and match end count for all.
struct MainLink {
    PlayerSlot Player;
    Bool32 IsValid;
    int64_t UserId = 0;
    RECORD(MainLink, 421, Player, IsValid, UserId)
};

struct _globals_ {
    int32_t ChallengeState; // read and written through the frame, which knows the mode
    int32_t CurCastingId;   // last ids handed out; the first one is 1
    int32_t CurPropBoxId;
    int32_t CurPropNodeId;
    int32_t CurScenePropInstId;
    int32_t CurrPlayerCount;
    int32_t DeleteFlyerInstId;
    int32_t GameBanInteractTick; // phase ticks: 0 while the phase hasn't begun
    int32_t GameEndTick;
    int32_t GameInitTick;
    int32_t GameStartTick;
    int32_t LastUpdateResultTick;
    int32_t MatchEndTick; // matchmaking ended: all players are here
    int32_t MaxCount;
    int32_t ScoutInstId;
    int32_t SurvivalTeamCount;
    int32_t TeamPlayerNum; // 1 to 3; 0 until set
    int32_t TotalTeamCount;
    Bool32 IsPickCost;                                // props leave their pile when picked
    FrameDictionaryRef<int32_t, int32_t> BoosterDict; // tick by booster id
    FrameDictionaryRef<int32_t, Casting> CastingDict;
    FrameDictionaryRef<int32_t, DeleteFlyerData> DeleteFlyerDict;
    FrameDictionaryRef<int32_t, FallC> FallDict;      // air drops by the tick at which they are placed
    FrameDictionaryRef<int32_t, PlayerSlot> LinkDict; // user id to player, until its character is bound
    FrameDictionaryRef<int32_t, MachineC> MachineDict;
    FrameListRef<EntityHandle> NpcEliteList;
    FrameListRef<int32_t> NpcSpawnCheckPoints;
    FrameListRef<GNpcSpawn> NpcSpawnList;
    FrameListRef<int32_t> NpcSpawnLookupList;
    FrameDictionaryRef<int32_t, PropBox> PropBoxDict;
    FrameDictionaryRef<int32_t, PropNode> PropNodeDict2; // what the first one has no room for
    FrameDictionaryRef<int32_t, PropNode> PropNodeDict;
    FrameDictionaryRef<int32_t, int32_t> PropSpawnerDict;
    FrameDictionaryRef<int32_t, int32_t> PropSpawnerNodeDict; // spawner id to the node it made
    FrameDictionaryRef<int32_t, Scout> ScoutDict;
    FrameDictionaryRef<int32_t, SmokeGrass> SmokeGrassDict;
    FrameDictionaryRef<int32_t, int32_t> TeleportDict;
    FrameDictionaryRef<int32_t, TempGrasslandC> TempGrasslandDict;
    EntityHandle PoisonCircleEntity; // carries the reward and versus records too
    int64_t TimeStamp;               // of the last player list taken; only newer ones count
    uint64_t HashCode;               // the frame's checksum as last stored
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
