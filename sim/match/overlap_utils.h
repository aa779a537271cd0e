#pragma once
#include <vector>

#include "sim/model/core.h"

// Tests for obstacles between a point and an entity, and searches for entities that can be damaged in an area. They
// query the physics scene immediately, in the state after this tick's physics step.
namespace sim::OverlapUtils {

// isPenetrate: ignores entities in between, except those that are set to block. The caster never blocks.
bool IsBlocked(ThreadFrameView frame, int32_t flag, EntityHandle target, FixedVector3 start, bool isPenetrate,
               EntityHandle caster = {});

// Both append to the list, nearest to the start first. type 1: other teams, 2: the caster's team, else all.
// isPartitionWall: ignores walls between caster and target; isPenetrateWall: ignores walls between start and target.
void CheckRect(ThreadFrameView frame, EntityHandle caster, std::vector<EntityHandle>& entities, FixedVector3 start,
               FixedVector2 direction, FixedNum length, FixedNum width, bool isPenetrate, bool isPenetrateWall,
               int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall);
// angle: full opening angle in degrees.
void CheckSector(ThreadFrameView frame, EntityHandle caster, int32_t flag, std::vector<EntityHandle>& entities,
                 FixedVector3 start, FixedVector2 direction, FixedNum radius, FixedNum angle, bool isPenetrate,
                 bool isPenetrateWall, int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall);

} // namespace sim::OverlapUtils
