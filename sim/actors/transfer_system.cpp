#include "sim/actors/transfer_utils.h"
#include "sim/graphs/sd_events.h"
#include "sim/model/entity_state.h"
#include "sim/model/movable.h"
#include "sim/model/systems.h"
#include "sim/runtime/simple_frame.h"

namespace sim {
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
        if (IsIn(frame, entity, CombatState::Death))
            return TransferUtils::StopTransfer(frame, entity, *pose, *transfer);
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
