#pragma once
#include "common/pools/typed_pools.h"
#include "lockstep/frame/system.h"
#include "lockstep/math/fixed_math.h"

// What every file of the simulation stands on: the framework's names, the game's frame and the kinds of systems.
namespace sim {

using namespace lockstep;
using common::OrderedMap;
using common::PooledDictionary;
using common::PooledList;
using common::ProfilerScope;
namespace SimLog = common::SimLog;

class Frame; // sim/model/frame.h

// What helpers take: made from a Frame& or handed to a worker slice. view->Get<Avatar>(entity); *view is the Frame&.
using ThreadFrameView = lockstep::FrameView<Frame>;

} // namespace sim
