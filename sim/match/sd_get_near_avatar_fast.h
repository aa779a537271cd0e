#pragma once
#include <vector>

#include "sim/model/core.h"

namespace sim::SdGetNearAvatarFast {

// Adds the characters within the radius, in no order of distance, through walls. isTeammate, includeEnemy: those of
// that team, those of others. An angle below 360 leaves those from whom the centre lies where `self` looks.
void GetNearAvatarFast(ThreadFrameView frame, EntityHandle self, int32_t flag, FixedVector3 centre, FixedNum radius,
                       FixedNum angle, std::vector<EntityHandle>& list, bool includeSelf, bool isTeammate,
                       bool includeEnemy, bool includeFall);

} // namespace sim::SdGetNearAvatarFast
