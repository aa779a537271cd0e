#pragma once
#include "sim/model/frame.h"

// Access to the match's collections in the frame's globals, and tests of the match phase.
namespace sim::FrameExtensions {

// Exactly one of the phase tests is true at a time.
inline bool UnInit(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::UnInit; }
inline bool InMatching(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Matching; }
inline bool InWaiting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Waiting; }
inline bool InBanInteracting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::BanInteracting; }
// Ticks since the BanInteracting phase began.
inline int32_t BanTicks(const Frame& frame) { return frame.Number() - frame.Global()->GameBanInteractTick; }
inline bool InGaming(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Gaming; }
inline bool InEnd(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::End; }

// All phases before the fight, in which characters take no damage.
inline bool BeforeFight(ThreadFrameView frame) {
    return InMatching(frame) || InWaiting(frame) || InBanInteracting(frame);
}

// Allocate the collections of the map's interactables, once per match. interaction_utils.h fills them.
void InitTeleport(Frame& frame);
void InitBooster(Frame& frame);
void InitPropSpawner(Frame& frame);
void InitMachine(Frame& frame);
void InitCasting(Frame& frame);
void InitScout(Frame& frame);
void InitDeleteFlyer(Frame& frame);

// Null: unknown id, or used up.
const int32_t* TryGetTeleportTick(ThreadFrameView frame, int32_t id); // tick at which it teleports; 0: not triggered
const int32_t* TryGetBoosterTick(ThreadFrameView frame, int32_t id);  // tick from which it can be used
const int32_t* TryGetPropSpawnerTick(ThreadFrameView frame, int32_t id);
const MachineC* TryGetMachine(ThreadFrameView frame, int32_t id);

} // namespace sim::FrameExtensions
