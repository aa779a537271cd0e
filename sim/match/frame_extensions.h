#pragma once
#include "sim/model/frame.h"

// What the match keeps in the frame's globals, and in which phase it is.
namespace sim::FrameExtensions {

// Each is true in exactly one phase.
inline bool UnInit(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::UnInit; }
inline bool InMatching(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Matching; }
inline bool InWaiting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Waiting; }
inline bool InBanInteracting(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::BanInteracting; }
inline bool InGaming(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::Gaming; }
inline bool InEnd(ThreadFrameView frame) { return frame->GameStatus() == GameStatus::End; }

} // namespace sim::FrameExtensions
