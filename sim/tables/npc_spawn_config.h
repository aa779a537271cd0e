#pragma once
#include "sim/model/random_weight_util.h"
#include "sim/tables/table.h"

// Spawn rules for the NPCs of a scene: which, how many, when and where. Simulation thread only, except for lookups.
namespace sim {

struct GNpcSpawn;

enum class SpawnType : uint8_t { GameStart, MapCreate, PlayerAction };
ENUM_NAMES(SpawnType, GameStart, MapCreate, PlayerAction)
// Set of spawn types.
enum class ESpawnType : int32_t { None = 0, GameStart = 1, MapCreate = 2, PlayerAction = 4, All = 255 };
ENUM_NAMES(ESpawnType, None, GameStart, MapCreate, PlayerAction, All)
constexpr ESpawnType operator|(ESpawnType a, ESpawnType b) { return ESpawnType(int32_t(a) | int32_t(b)); }

enum class ActionType : int32_t {
    Aim = 1,
    Reload = 3,
    ReplenishBlood = 6,
    Idle = 100,
    Grass = 101,
    Transfer = 102,
    Battle = 103,
    Poison = 104
};
ENUM_NAMES(ActionType, Aim, Reload, ReplenishBlood, Idle, Grass, Transfer, Battle, Poison)

struct NpcSpawnData {
    int32_t Id = 0;
    sim::SpawnType SpawnType{};
    int32_t SpawnBegin = 0; // range of ticks since the start of the game, from which the spawn tick is drawn
    int32_t SpawnEnd = 0;
    int32_t Flag = 0;      // team flag
    int32_t LiveFrame = 0; // lifetime in ticks; below 1: unlimited
    std::vector<RandomWeight> CountWeights;
    std::vector<RandomWeight> IdWeights;
    std::vector<RandomWeight> SpawnWeights; // patrol paths
    RECORD(NpcSpawnData, 0, Id, SpawnType, SpawnBegin, SpawnEnd, Flag, LiveFrame, CountWeights, IdWeights, SpawnWeights)
};

struct ActionWeight {
    sim::ActionType ActionType{};
    int32_t WeightValue = 0;
    RECORD(ActionWeight, 0, ActionType, WeightValue)
};

class NpcSpawnConfig : public SimAsset {
  public:
    int32_t WeightInterval = 3;
    int32_t WeightCount = 10;
    FixedNum MinRange = 5;
    FixedNum MaxRange = 10;
    FixedNum OverlapDistance = 8;
    std::vector<NpcSpawnData> NpcSpawDatas;
    std::vector<ActionWeight> ActionWeights;
    TABLE(NpcSpawnConfig, WeightInterval, WeightCount, MinRange, MaxRange, OverlapDistance, NpcSpawDatas, ActionWeights)

    static inline PerScene<int32_t> GWeightInterval;
    static inline PerScene<int32_t> GWeightCount;
    static inline PerScene<FixedNum> GMinRange;
    static inline PerScene<FixedNum> GMaxRange;
    static inline PerScene<FixedNum> GOverlapDistance;

    static void InitConfig(FrameCore& f);
    static const NpcSpawnData& GetNpcSpawnData(int32_t id); // all zero if not found
    // Fills the list with the rows of these types, in table order.
    static void GetNpcSpawnData(ESpawnType types, std::vector<const NpcSpawnData*>& list);
    static int32_t GetActionWeight(ActionType type); // 0 if not found

    static void SpawnMapNpc(Frame& f);  // creates the initial NPCs of the map
    static void InitNpcSpawn(Frame& f); // schedules the NPCs that spawn later
    // If the spawn position is zero, chooses one. position receives the final position.
    static EntityHandle SpawnNpc(Frame& f, const GNpcSpawn& spawn, FixedVector3* position);
    // Chooses an air-drop point for the NPC, preferring unused ones. If index is below 0, it receives the point's row.
    static FixedVector3 GetSpawnNpcPoint(Frame& f, EntityHandle npc, int32_t* index);
    static int32_t SortNpcSpawn(const GNpcSpawn& a, const GNpcSpawn& b);
};

} // namespace sim
