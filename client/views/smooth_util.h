#pragma once
#include "engine/scene/object.h"
#include "sim/runtime/simple_frame.h"

namespace client {

// The smoothing of an entity view for whoever keeps its state elsewhere.
struct SmoothParam {
    float Factor = 0;   // how far through the window
    int FrameCount = 3; // longest window
    int FrameDelay = 0; // newest poses left out
    int FrameCache = 2; // poses that always stay
    float SpeedScale = 1;
    float HardSyncThreshold = 2; // a longer step is a jump
    int LastSmoothCount = 0, LastDataNumber = 0;
    float MoveSpeed = 0; // out: units a second
    bool Debug = false;
};

namespace SmoothUtil {
// frameCount: ticks a second. False: nothing to show yet.
bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, const engine::Object& transform,
                SmoothParam& param, int frameCount, lockstep::EntityHandle entity);
} // namespace SmoothUtil

} // namespace client
