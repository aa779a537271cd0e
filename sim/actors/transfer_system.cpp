#include "sim/actors/transfer_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/combat_fsm.h"
#include "sim/model/movable.h"
#include "sim/model/systems.h"
#include "sim/runtime/simple_frame.h"
#include "sim/tables/interaction_config.h"

namespace sim {
namespace {

bool IsDead(ThreadFrameView frame, EntityHandle entity) {
    const CombatFsm* fsm = frame->TryGet<CombatFsm>(entity);
    return fsm && fsm->State == CombatState::Death;
}

} // namespace

namespace TransferUtils {

bool TransferTarget(Frame& frame, EntityHandle entity, FixedVector3 point, int32_t type, FixedNum speed) {
    const Pose3D* pose = frame.TryGet<Pose3D>(entity);
    Transfer* transfer = frame.TryGet<Transfer>(entity);
    if (!pose || !transfer || transfer->Tick > 0 || IsDead(frame, entity)) return false;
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
    return transfer && transfer->Tick >= 1 && !IsDead(frame, entity);
}

} // namespace TransferUtils

namespace TransferSystem {
namespace {

struct Filter {
    EntityHandle Entity;
    Pose3D* Pose;
    sim::Transfer* Transfer;
};

class System : public MainThreadFilterSystem<Filter> {
  public:
    System() : MainThreadFilterSystem<Filter>("TransferSystem") {}

    void Update(Frame& frame, Filter& filter) override {
        auto [entity, pose, transfer] = filter;
        if (transfer->Tick <= 0) return;
        if (IsDead(frame, entity)) return TransferUtils::StopTransfer(frame, entity, *pose, *transfer);
        pose->Position = TransferUtils::ExecuteTransfer(pose->Position, *transfer);
        --transfer->Tick;
        SimpleFrameUtils::InsertPose(frame, entity);
        if (transfer->Tick > 0) return;
        transfer->Total = 0;
        if (Movable* movable = frame.TryGet<Movable>(entity)) movable->MoveSpeed = 0;
        SdTransferEndEvent::ExecuteEvent(frame, entity, transfer->Type);
    }
};

} // namespace

std::unique_ptr<lockstep::SystemBase> Create() { return std::make_unique<System>(); }

} // namespace TransferSystem
} // namespace sim
