#pragma once
#include "sim/tables/table.h"

namespace sim {

// Settings of a character controller as a separate asset. The game's controller uses AvatarConfig::MoveData instead.
class AvatarControllerConfig : public SimAsset {
  public:
    FixedVector3 Offset;
    FixedNum Radius = FixedNum::Half();
    FixedNum MaxPenetration = FixedNum(1) / 10;
    FixedNum PenetrationCorrection = FixedNum::Half();
    FixedNum Extent;
    int32_t MaxContacts = 4;
    int32_t LayerMask = -1;
    FixedNum Acceleration = 10;
    FixedNum Braking = 10;
    TABLE(AvatarControllerConfig, Offset, Radius, MaxPenetration, PenetrationCorrection, Extent, MaxContacts, LayerMask,
          Acceleration, Braking)
};

} // namespace sim
