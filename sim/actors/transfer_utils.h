#pragma once
#include "sim/model/core.h"

// Transfer moves an entity in a straight line to a point over several ticks, through any obstacle. Until it arrives, it
// can't move by itself.
namespace sim {

struct Transfer;

namespace TransferUtils {

// Speed in distance per tick; 0 or too high: the table's. Returns false if a transfer can't start now. Simulation
// thread only.
bool TransferTarget(Frame& frame, EntityHandle entity, FixedVector3 point, int32_t type, FixedNum speed);
// The position after one tick. Also used by the client's prediction.
FixedVector3 ExecuteTransfer(FixedVector3 position, const Transfer& transfer);
void StopTransfer(Frame& frame, EntityHandle entity); // moves it to the end point at once
void StopTransfer(Frame& frame, EntityHandle entity, Pose3D& pose, Transfer& transfer);
bool InTransfer(ThreadFrameView frame, EntityHandle entity);

} // namespace TransferUtils
} // namespace sim
