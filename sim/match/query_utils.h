#pragma once
#include <vector>

#include "sim/model/core.h"

// Searches for entities near a point, within a sector. Results are appended in order of distance.
namespace sim::QueryUtils {

// flag 0: all teams. angle: full opening angle in degrees; 0 or no direction: the whole circle.
void QueryAvatars(ThreadFrameView frame, int32_t flag, FixedVector3 point, FixedNum radius,
                  std::vector<EntityHandle>& entities, FixedVector2 direction, FixedNum angle, bool isPenetrateWall,
                  bool includeFall);
void QueryNpcs(ThreadFrameView frame, FixedVector3 point, FixedNum radius, std::vector<EntityHandle>& entities,
               FixedVector2 direction, FixedNum angle, bool isPenetrateWall);
// Adds all entities that touch an edge of the sector.
void CheckRay(ThreadFrameView frame, FixedVector3 point, FixedNum radius, FixedNum angle, FixedVector2 direction,
              std::vector<EntityHandle>& entities);

} // namespace sim::QueryUtils
