#pragma once
#include "sim/model/record.h"

namespace sim {

// Visual effects as the simulation identifies them.
struct EffectInst {
    int32_t EffectId = 0; // 0: no effect
    int32_t SkinId = 0;
    int32_t SrcInstId = 0; // instance id from the owner's EffectContainer
    FixedVector3 Direction;
    FixedVector3 Position;
    RECORD(EffectInst, 509, EffectId, SkinId, SrcInstId, Direction, Position)
};

struct EffectContainer {
    int32_t InstId = 0; // last effect instance id of the entity; incremented before use
    RECORD(EffectContainer, 521, InstId)
};

} // namespace sim
