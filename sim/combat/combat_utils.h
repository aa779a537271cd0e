#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/combat_state.h"
#include "sim/model/core.h"
#include "sim/model/harm_source.h"

// Helpers for combat, interactables and graphs: units of time, geometry, logs, text. For damage and recovery see
// combat_utils_harm.h, for lists written as text sim/tables/arguments.h.
namespace sim::CombatUtils {

// Convert between seconds and ticks.
int32_t GetFrameValBySecond(FixedNum seconds); // rounded down
FixedNum GetSecondValByFrame(FixedNum ticks);
FixedNum GetSpeedValBySecond(FixedNum speed); // per tick, from a speed per second
FixedNum GetSpeedValByFrame(FixedNum speed);  // per second, from a speed per tick

// Angles in degrees. A direction on the ground turns clockwise seen from above.
FixedVector2 GetDirection(FixedNum angle, FixedVector2 direction);
FixedVector3 RotateRound(FixedVector3 position, FixedNum angle, FixedVector3 center); // about the up axis
FixedVector3 GetPoint(FixedVector3 point, FixedVector3 angles);                       // turned about X, then Y, then Z
// From local to world space: point is the entity's position, target the local point.
FixedVector3 TransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles);
FixedVector3 TransformPointWithDir(FixedVector3 point, FixedVector3 target, FixedVector3 dir);
// From world to local space. angles: Euler angles of the entity's rotation.
FixedVector3 InverseTransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles);

using sim::InState; // whether a set of combat states contains one
// Inserts target into a list sorted by distance to the point on the ground, unless the list contains it.
void PushToEntities(ThreadFrameView frame, std::vector<EntityHandle>& list, EntityHandle target, FixedVector3 point);

// Send entries of the battle log to the client.
void HarmLog(Frame& frame, EntityHandle source, EntityHandle target, HarmSource harmSource, int32_t val);
void RecoverLog(Frame& frame, EntityHandle entity, int32_t val);

// Text as UTF-8 bytes.
std::vector<std::byte> StringToBytes(std::string_view text);
void StringToBytes(std::string_view text, std::vector<std::byte>& bytes); // appends
std::string BytesToString(std::span<const std::byte> bytes);
void ResetArray(std::span<FixedNum> array);

} // namespace sim::CombatUtils
