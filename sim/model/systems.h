#pragma once
#include "sim/model/frame.h"

// The framework's kinds of systems, bound to the game's frame. See lockstep/frame/system.h.
namespace sim {

using MainThreadSystem = lockstep::MainThreadSystemOf<Frame>;
template <class F>
using MainThreadFilterSystem = lockstep::MainThreadFilterSystemOf<Frame, F>;
template <class F>
using SlicedFilterSystem = lockstep::SlicedFilterSystemOf<Frame, F>;
using lockstep::SignalOnlySystem;

} // namespace sim
