#pragma once
#include "sim/model/core.h"

// Carries an entity in a straight line to a point, over some ticks, whatever stands between; it can't move by itself
// meanwhile.
namespace sim {

struct Transfer;

namespace TransferUtils {

// Speed in distance per tick; 0 and too much: the table's. False when it can't be carried now. Simulation thread only.
bool TransferTarget(Frame& frame, EntityHandle entity, FixedVector3 point, int32_t type, FixedNum speed);
FixedVector3 ExecuteTransfer(FixedVector3 position, const Transfer& transfer); // after one step; also for prediction
void StopTransfer(Frame& frame, EntityHandle entity); // a running one ends at its end point at once
void StopTransfer(Frame& frame, EntityHandle entity, Pose3D& pose, Transfer& transfer);
bool InTransfer(ThreadFrameView frame, EntityHandle entity);

} // namespace TransferUtils
} // namespace sim
