#pragma once
#include "sim/model/random_weight_util.h"
#include "sim/tables/table.h"

// Which NPCs a scene has, how many, when and where. Simulation thread only, but for the look-ups.
namespace sim {

struct GNpcSpawn;

enum class SpawnType : uint8_t { GameStart, MapCreate, PlayerAction };
ENUM_NAMES(SpawnType, GameStart, MapCreate, PlayerAction)
// A set of them.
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
    int32_t SpawnBegin = 0; // ticks from the game's start; the tick is drawn between the two
    int32_t SpawnEnd = 0;
    int32_t Flag = 0;      // team
    int32_t LiveFrame = 0; // below 1: for ever
    std::vector<RandomWeight> CountWeights;
    std::vector<RandomWeight> IdWeights;
    std::vector<RandomWeight> SpawnWeights; // way paths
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
    static const NpcSpawnData& GetNpcSpawnData(int32_t id); // all zero when there is none
    // Fills the list with the records of the types, in table order.
    static void GetNpcSpawnData(ESpawnType types, std::vector<const NpcSpawnData*>& list);
    static int32_t GetActionWeight(ActionType type); // 0 when there is none

    static void SpawnMapNpc(Frame& f);  // creates the NPCs that the map starts with
    static void InitNpcSpawn(Frame& f); // plans those that come later
    // A zero position is chosen here; position receives the result.
    static EntityHandle SpawnNpc(Frame& f, const GNpcSpawn& spawn, FixedVector3* position);
    // An air-drop point for the NPC, unused if there is one; an index below 0 receives the point's place in the table.
    static FixedVector3 GetSpawnNpcPoint(Frame& f, EntityHandle npc, int32_t* index);
    static int32_t SortNpcSpawn(const GNpcSpawn& a, const GNpcSpawn& b);
};

} // namespace sim
