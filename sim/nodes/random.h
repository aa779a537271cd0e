#pragma once
#include "sim/graphs/sd_core.h"
#include "sim/model/frame.h"
#include "sim/model/qrandom.h"

namespace sim::nodes {

// Random generator for a graph: that of its entity. If the entity no longer exists while its chain still runs, a
// temporary generator is seeded from entity index and tick.
inline QRandom& RandomOf(const SdContext& context) {
    QRandom* random = nullptr;
    QRandom::Check(context.F, context.Entity, random);
    if (random) return *random;
    thread_local QRandom t_temporary;
    return t_temporary = QRandom::SeedFor(context.F, context.Entity);
}

} // namespace sim::nodes
