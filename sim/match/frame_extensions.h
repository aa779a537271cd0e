#pragma once
#include "sim/model/frame.h"

// What the match keeps in the frame's globals, and in which phase it is.
namespace sim::FrameExtensions {

// Each is true in exactly one phase.
inline bool UnInit(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::UnInit; }
inline bool InMatching(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Matching; }
inline bool InWaiting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Waiting; }
inline bool InBanInteracting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::BanInteracting; }
// Since the players may look around.
inline int32_t BanTicks(const Frame& frame) { return frame.Number() - frame.Global()->GameBanInteractTick; }
inline bool InGaming(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Gaming; }
inline bool InEnd(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::End; }

// In each of the phases before it: nobody is hurt.
inline bool BeforeFight(ThreadFrameView frame) {
    return InMatching(frame) || InWaiting(frame) || InBanInteracting(frame);
}

// Make the collections of the map's interactables, once per match; interaction_utils.h fills them.
void InitTeleport(Frame& frame);
void InitBooster(Frame& frame);
void InitPropSpawner(Frame& frame);
void InitMachine(Frame& frame);
void InitCasting(Frame& frame);
void InitScout(Frame& frame);
void InitDeleteFlyer(Frame& frame);

// Null: no such id, or it is used up.
const int32_t* TryGetTeleportTick(ThreadFrameView frame, int32_t id); // when it fires; 0: nobody waits for it
const int32_t* TryGetBoosterTick(ThreadFrameView frame, int32_t id);  // ready from here
const int32_t* TryGetPropSpawnerTick(ThreadFrameView frame, int32_t id);
const MachineC* TryGetMachine(ThreadFrameView frame, int32_t id);

} // namespace sim::FrameExtensions
