#pragma once
#include <vector>

#include "sim/model/core.h"

// Who is near a point and ahead of a direction. Found entities join the list in order of distance; those in it stay.
namespace sim::QueryUtils {

// flag 0: every team. angle: the whole opening of the sector in degrees; 0 or no direction: all around.
void QueryAvatars(ThreadFrameView frame, int32_t flag, FixedVector3 point, FixedNum radius,
                  std::vector<EntityHandle>& entities, FixedVector2 direction, FixedNum angle, bool isPenetrateWall,
                  bool includeFall);
void QueryNpcs(ThreadFrameView frame, FixedVector3 point, FixedNum radius, std::vector<EntityHandle>& entities,
               FixedVector2 direction, FixedNum angle, bool isPenetrateWall);
// Everything that touches either edge of the sector.
void CheckRay(ThreadFrameView frame, FixedVector3 point, FixedNum radius, FixedNum angle, FixedVector2 direction,
              std::vector<EntityHandle>& entities);

} // namespace sim::QueryUtils
