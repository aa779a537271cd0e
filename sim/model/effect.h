#pragma once
#include "sim/model/record.h"

namespace sim {

// Visual effects as the simulation names them.
struct EffectInst {
    int32_t EffectId = 0; // 0 is no effect
    int32_t SkinId = 0;
    int32_t SrcInstId = 0; // from the owner's EffectContainer
    FixedVector3 Direction;
    FixedVector3 Position;
    RECORD(EffectInst, 509, EffectId, SkinId, SrcInstId, Direction, Position)
};

struct EffectContainer {
    int32_t InstId = 0; // last effect instance id of the entity; raised before use
    RECORD(EffectContainer, 521, InstId)
};

} // namespace sim
