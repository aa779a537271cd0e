#pragma once
#include <memory>
#include <span>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/perception.h"

// Perception of entities: stores the results of physics queries in the entity's records, and reads those records.
namespace sim {

struct EnvEntity;
struct EnvEntityInfo;
struct EnvWidgetInfo;
struct FovObstacleInfo;
struct QFovObstacle;

enum class EnvEntityType : uint8_t { Enemy, Teammate, Npc, Damageable };
ENUM_NAMES(EnvEntityType, Enemy, Teammate, Npc, Damageable)

namespace EnvInfoSystem {

std::unique_ptr<lockstep::SystemBase> Create();

constexpr int32_t EnvValidFrame = 10; // ticks until a result is outdated
constexpr int32_t EnvLivedFrame = 30; // ticks that an outdated result is kept
constexpr int32_t MaxEnvResults = 8;  // results of each kind per character above which player commands are refused
constexpr int32_t EnvPropMaxCount = 8;
constexpr int32_t FovObstacleMaxCount = 32;
constexpr FixedNum SearchRange = 20; // radius of entity queries

// Append the known results within the range. Return whether they are up to date. With `safe`, a missing or outdated
// result is requested for the next tick (raycast: including the line of sight to each entity found).
bool GetEnvRangeEntities(ThreadFrameView frame, EntityHandle entity, EnvEntityType searchType, FixedNum range,
                         std::vector<EnvEntity>& list, bool safe, StealthType stealthType, PeculiarType peculiarType,
                         bool raycast);
// The known result for one entity; all zero if unknown.
EnvEntity GetEnvRangeEntity(ThreadFrameView frame, EntityHandle entity, EntityHandle target, EnvEntityType searchType,
                            bool safe, StealthType stealthType, PeculiarType peculiarType, bool raycast);
std::span<const EnvEntity> GetEnvRangeEntities(const EnvEntityInfo& info, EnvEntityType searchType);
void GetEnvTeammates(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<EnvEntity>& list);
EnvEntity GetEnvTeammate(ThreadFrameView frame, EntityHandle entity, EntityHandle target); // all zero if unknown
bool GetEnvRangeWidgets(ThreadFrameView frame, EntityHandle entity, EnvWidgetType widgetType, int32_t range,
                        std::vector<EnvEntity>& list, bool safe);
std::span<const EnvEntity> GetEnvRangeWidgets(const EnvWidgetInfo& info, EnvWidgetType mode); // includes empty slots
bool GetFovObstacles(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<QFovObstacle>& list,
                     bool safe);
std::span<const int32_t> GetFovObstacles(const FovObstacleInfo& info); // indices of the map's static colliders

} // namespace EnvInfoSystem
} // namespace sim
