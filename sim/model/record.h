#pragma once
#include <array>

#include "common/record.h"
#include "lockstep/frame/collections.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/quaternion.h"

// Base include for the records of the data model. The field order is that of memory, snapshots and checksums: by size,
// collections last within a size, then by type and name. Ticks are frame numbers, integer durations and intervals are
// in ticks, per-mille values are parts of 1000, and every record starts as all zero.
namespace lockstep {
template <class FrameT>
class FrameView;
}
namespace sim {

using namespace lockstep;

class Frame;
using ThreadFrameView = lockstep::FrameView<Frame>;

} // namespace sim
