#pragma once
#include <array>

#include "common/record.h"
#include "lockstep/frame/collections.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/quaternion.h"

// What the records of the data model are made of. Fields stand in one order, which is that of memory, of snapshots and
// of checksums: by size, collections last within a size, then by type and name. Ticks are frame numbers, per-mille
// values parts of 1000; a record starts as all zero.
namespace lockstep {
template <class FrameT>
class FrameView;
}
namespace sim {

using namespace lockstep;

class Frame;
using ThreadFrameView = lockstep::FrameView<Frame>;

} // namespace sim
