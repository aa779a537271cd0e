#pragma once
#include <memory>
#include <span>
#include <vector>

#include "common/enum_names.h"
#include "sim/model/core.h"
#include "sim/model/perception.h"

// What entities perceive: reads the physics step's answers into their records, and the records for whoever asks.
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

constexpr int32_t EnvValidFrame = 10;   // ticks an answer stays fresh
constexpr int32_t EnvLivedFrame = 30;   // ticks it is kept after that
constexpr int32_t EnvAskedMaxCount = 8; // answers of a kind about a character, from which on no device gets another one
constexpr int32_t EnvPropMaxCount = 8;
constexpr int32_t FovObstacleMaxCount = 32;
constexpr FixedNum SearchRange = 20; // around whoever asks for entities

// Append what is known within the range. True: the answer is fresh. With safe a missing or old answer is asked for anew
// (raycast: whether to look at everyone found), for the next tick.
bool GetEnvRangeEntities(ThreadFrameView frame, EntityHandle entity, EnvEntityType searchType, FixedNum range,
                         std::vector<EnvEntity>& list, bool safe, StealthType stealthType, PeculiarType peculiarType,
                         bool raycast);
EnvEntity GetEnvRangeEntity(ThreadFrameView frame, EntityHandle entity, EntityHandle target, EnvEntityType searchType,
                            bool safe, StealthType stealthType, PeculiarType peculiarType, bool raycast); // or all zero
std::span<const EnvEntity> GetEnvRangeEntities(const EnvEntityInfo& info, EnvEntityType searchType);
void GetEnvTeammates(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<EnvEntity>& list);
EnvEntity GetEnvTeammate(ThreadFrameView frame, EntityHandle entity, EntityHandle target); // or all zero
bool GetEnvRangeWidgets(ThreadFrameView frame, EntityHandle entity, EnvWidgetType widgetType, int32_t range,
                        std::vector<EnvEntity>& list, bool safe);
std::span<const EnvEntity> GetEnvRangeWidgets(const EnvWidgetInfo& info, EnvWidgetType mode); // empty slots too
bool GetFovObstacles(ThreadFrameView frame, EntityHandle entity, FixedNum range, std::vector<QFovObstacle>& list,
                     bool safe);
std::span<const int32_t> GetFovObstacles(const FovObstacleInfo& info); // static colliders of the map

} // namespace EnvInfoSystem
} // namespace sim
