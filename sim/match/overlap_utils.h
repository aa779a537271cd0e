#pragma once
#include <vector>

#include "sim/model/core.h"

// What stands between a point and an entity, and who can be harmed in an area. Answered at once by the physics scene as
// this tick's physics step left it.
namespace sim::OverlapUtils {

// isPenetrate: other entities hide nothing, unless they are made to. The caster never does.
bool IsBlocked(ThreadFrameView frame, int32_t flag, EntityHandle target, FixedVector3 start, bool isPenetrate,
               EntityHandle caster = {});

// Both add to the list, the nearest to the start first. type 1: other teams, 2: that team, else all. isPartitionWall:
// walls between caster and target don't count; isPenetrateWall: nor do those between start and target.
void CheckRect(ThreadFrameView frame, EntityHandle caster, std::vector<EntityHandle>& entities, FixedVector3 start,
               FixedVector2 direction, FixedNum length, FixedNum width, bool isPenetrate, bool isPenetrateWall,
               int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall);
// angle: the whole opening, in degrees.
void CheckSector(ThreadFrameView frame, EntityHandle caster, int32_t flag, std::vector<EntityHandle>& entities,
                 FixedVector3 start, FixedVector2 direction, FixedNum radius, FixedNum angle, bool isPenetrate,
                 bool isPenetrateWall, int32_t type, bool includeSelf, bool isPartitionWall, bool includeFall);

} // namespace sim::OverlapUtils
