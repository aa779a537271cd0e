#pragma once
#include <glm/vec3.hpp>

#include "engine/scene/object.h"
#include "sim/runtime/simple_frame.h"

// Interpolates the poses recorded for each tick to one for each rendered frame. The entity's ring is a jitter buffer:
// the view moves evenly through its oldest poses, faster when they pile up, and jumps when the entity does.
namespace client {

struct SmoothParam {
    float Factor = 0;            // position in the window: 0 is its oldest pose, 1 its last
    int FrameCount = 3;          // most poses in the window
    int FrameDelay = 0;          // number of newest poses that are held back
    int FrameCache = 2;          // number of poses that are always kept
    float SpeedScale = 1;        // above 1: faster
    float HardSyncThreshold = 2; // longer steps are jumps, which aren't interpolated
    int LastSmoothCount = 0, LastDataNumber = 0;
    float MoveSpeed = 0; // output: units per second
    bool Debug = false;
};

namespace SmoothUtil {

// frameCount: ticks per second. False: there is nothing to show yet.
bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, const engine::Object& transform,
                SmoothParam& param, int frameCount, lockstep::EntityHandle entity);

// Settings that differ for entity views.
struct ViewRules {
    float TickSeconds = 1 / 30.f;
    bool HasPredictions = false; // some poses may be predictions, which can turn out wrong
    int FullCount = 20;          // with this many poses, jump to the newest
    const char* FactorName = "param.Factor";
    glm::vec3 Position{0}; // the object's position before this update, without corrections
};
struct ShownBetween { // the poses around the shown moment; Part: the fraction between them
    sim::SimpleFrame From, To;
    float Part = 0;
};
bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, SmoothParam& param, const ViewRules& rules,
                lockstep::EntityHandle entity, ShownBetween* between);

} // namespace SmoothUtil
} // namespace client
