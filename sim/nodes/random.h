#pragma once
#include "sim/graphs/sd_core.h"
#include "sim/model/frame.h"
#include "sim/model/qrandom.h"

namespace sim::nodes {

// The generator that a graph draws from: its entity's. A chain may go on when its entity has gone; it draws from one
// that place and tick give then.
inline QRandom& RandomOf(const SdContext& context) {
    QRandom* random = nullptr;
    QRandom::Check(context.F, context.Entity, random);
    if (random) return *random;
    thread_local QRandom t_ofTheGone;
    return t_ofTheGone = QRandom::SeedFor(context.F, context.Entity);
}

} // namespace sim::nodes
