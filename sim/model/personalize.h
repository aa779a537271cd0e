#pragma once
#include "sim/model/record.h"

namespace sim {

// Cosmetics that the player chose.
struct Personalize {
    int32_t DeathBoxSkinId = 0;
    int32_t KillEffectId = 0;
    FrameDictionaryRef<int32_t, int32_t> PropSkinDict; // skin id by prop id
    RECORD(Personalize, 739, DeathBoxSkinId, KillEffectId, PropSkinDict)
};

} // namespace sim
