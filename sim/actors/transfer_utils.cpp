#include "sim/actors/transfer_utils.h"

#include "sim/graphs/sd_events.h"
#include "sim/model/entity_state.h"
#include "sim/model/frame.h"
#include "sim/model/movable.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/interaction_config.h"

namespace sim::TransferUtils {

bool TransferTarget(Frame& frame, EntityHandle entity, FixedVector3 point, int32_t type, FixedNum speed) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    Transfer* transfer = frame.TryGet<Transfer>(entity);
    if (!pose || !transfer || transfer->Tick > 0 || IsIn(frame, entity, CombatState::Death)) return false;
    const FixedNum fastest = InteractionConfig::TransferSpeed1;
    speed = speed.Raw < 1 ? fastest : Min(speed, fastest);
    transfer->Type = type;
    transfer->EndPoint = point;
    transfer->Total = (Distance(point, pose->Position) / speed).ToInt();
    transfer->Tick = std::max(1, transfer->Total);
    SdTransferStartEvent::ExecuteEvent(frame, entity, type);
    return true;
}

FixedVector3 ExecuteTransfer(FixedVector3 position, const Transfer& transfer) {
    if (transfer.Tick < 1) return transfer.EndPoint;
    auto step = [&](FixedNum from, FixedNum to) { return from + (to - from) / transfer.Tick; };
    return {step(position.X, transfer.EndPoint.X), step(position.Y, transfer.EndPoint.Y),
            step(position.Z, transfer.EndPoint.Z)};
}

void StopTransfer(Frame& frame, EntityHandle entity) {
    Pose3D* pose = frame.TryGet<Pose3D>(entity);
    Transfer* transfer = frame.TryGet<Transfer>(entity);
    if (pose && transfer) StopTransfer(frame, entity, *pose, *transfer);
}

void StopTransfer(Frame& frame, EntityHandle entity, Pose3D& pose, Transfer& transfer) {
    if (transfer.Tick < 1) return;
    pose.Position = transfer.EndPoint;
    transfer.Tick = transfer.Total = 0;
    SdTransferStopEvent::ExecuteEvent(frame, entity, transfer.Type);
    SimpleFrameUtils::InsertPose(frame, entity);
}

bool InTransfer(ThreadFrameView frame, EntityHandle entity) {
    const Transfer* transfer = frame->TryGet<Transfer>(entity);
    return transfer && transfer->Tick >= 1 && !IsIn(frame, entity, CombatState::Death);
}

} // namespace sim::TransferUtils
