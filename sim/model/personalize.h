#pragma once
#include "sim/model/record.h"

namespace sim {

// What a player chose to look like.
struct Personalize {
    int32_t DeathBoxSkinId = 0;
    int32_t KillEffectId = 0;
    FrameDictionaryRef<int32_t, int32_t> PropSkinDict; // skin by prop
    RECORD(Personalize, 739, DeathBoxSkinId, KillEffectId, PropSkinDict)
};

} // namespace sim
