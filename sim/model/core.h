#pragma once
#include "common/pools/typed_pools.h"
#include "lockstep/frame/system.h"
#include "lockstep/math/fixed_math.h"

// Base include of the simulation: names from the framework, the game's frame and the kinds of systems.
namespace sim {

using namespace lockstep;
using common::OrderedMap;
using common::PooledDictionary;
using common::PooledList;
using common::ProfilerScope;
namespace SimLog = common::SimLog;

class Frame; // defined in sim/model/frame.h

// Frame parameter of helper functions. Converts from Frame&, and worker slices receive one. view->Get<Avatar>(entity);
// *view is the Frame&.
using ThreadFrameView = lockstep::FrameView<Frame>;

} // namespace sim
