#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sim/model/combat_state.h"
#include "sim/model/core.h"
#include "sim/model/harm_source.h"

// Small things that combat, interactables and graphs share. Harm and recovery stand in headers of their own, lists
// written as text in sim/tables/arguments.h.
namespace sim::CombatUtils {

// Between seconds and ticks.
int32_t GetFrameValBySecond(FixedNum seconds); // rounded down
FixedNum GetSecondValByFrame(FixedNum ticks);
FixedNum GetSpeedValBySecond(FixedNum speed); // per tick, from a speed per second
FixedNum GetSpeedValByFrame(FixedNum speed);  // per second, from a speed per tick

// Angles in degrees. A direction on the ground turns clockwise seen from above.
FixedVector2 GetDirection(FixedNum angle, FixedVector2 direction);
FixedVector3 RotateRound(FixedVector3 position, FixedNum angle, FixedVector3 center); // about the up axis
FixedVector3 GetPoint(FixedVector3 point, FixedVector3 angles);                       // turned about X, then Y, then Z
// From an entity's own space to the world: point is the origin, target the place in it.
FixedVector3 TransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles);
FixedVector3 TransformPointWithDir(FixedVector3 point, FixedVector3 target, FixedVector3 dir);
// And back; the angles are those of a rotation.
FixedVector3 InverseTransformPoint(FixedVector3 point, FixedVector3 target, FixedVector3 angles);

using sim::InState; // whether a set of combat states holds one
// Keeps the list in order of distance to the point on the ground. Each entity once.
void PushToEntities(ThreadFrameView frame, std::vector<EntityHandle>& list, EntityHandle target, FixedVector3 point);

// The log of the battle.
void HarmLog(Frame& frame, EntityHandle source, EntityHandle target, HarmSource harmSource, int32_t val);
void RecoverLog(Frame& frame, EntityHandle entity, int32_t val);

// UTF-8.
std::vector<std::byte> StringToBytes(std::string_view text);
void StringToBytes(std::string_view text, std::vector<std::byte>& bytes); // appends
std::string BytesToString(std::span<const std::byte> bytes);
void ResetArray(std::span<FixedNum> array);

} // namespace sim::CombatUtils
