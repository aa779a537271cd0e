#include "sim/match/frame_extensions.h"
#include "sim/model/casting.h"
#include "sim/model/delete_flyer.h"
#include "sim/model/machine.h"
#include "sim/model/scout.h"

// Storage of the interactables in the frame.
namespace sim {

void FrameExtensions::InitTeleport(Frame& frame) { frame.Allocate(frame.Global()->TeleportDict); }
void FrameExtensions::InitBooster(Frame& frame) { frame.Allocate(frame.Global()->BoosterDict); }
void FrameExtensions::InitPropSpawner(Frame& frame) {
    frame.Allocate(frame.Global()->PropSpawnerDict);
    frame.Allocate(frame.Global()->PropSpawnerNodeDict);
}
void FrameExtensions::InitMachine(Frame& frame) { frame.Allocate(frame.Global()->MachineDict); }
void FrameExtensions::InitCasting(Frame& frame) { frame.Allocate(frame.Global()->CastingDict); }
void FrameExtensions::InitScout(Frame& frame) { frame.Allocate(frame.Global()->ScoutDict); }
void FrameExtensions::InitDeleteFlyer(Frame& frame) { frame.Allocate(frame.Global()->DeleteFlyerDict); }

const int32_t* FrameExtensions::TryGetTeleportTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->TeleportDict).TryGet(id);
}
const int32_t* FrameExtensions::TryGetBoosterTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->BoosterDict).TryGet(id);
}
const int32_t* FrameExtensions::TryGetPropSpawnerTick(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->PropSpawnerDict).TryGet(id);
}
const MachineC* FrameExtensions::TryGetMachine(ThreadFrameView frame, int32_t id) {
    return frame->Resolve(frame->Global()->MachineDict).TryGet(id);
}

} // namespace sim
