#pragma once
#include <vector>

#include "sim/model/core.h"

namespace sim::SdGetNearAvatarFast {

// Adds the characters within the radius, unsorted and ignoring walls. isTeammate, includeEnemy: includes the team
// `flag`, or the others. With an angle below 360, only characters for which the centre lies in the direction that
// `self` faces.
void GetNearAvatarFast(ThreadFrameView frame, EntityHandle self, int32_t flag, FixedVector3 centre, FixedNum radius,
                       FixedNum angle, std::vector<EntityHandle>& list, bool includeSelf, bool isTeammate,
                       bool includeEnemy, bool includeFall);

} // namespace sim::SdGetNearAvatarFast
