#pragma once
#include <glm/vec3.hpp>

#include "engine/scene/object.h"
#include "sim/runtime/simple_frame.h"

// From one pose for each tick to one for each picture: goes evenly through the oldest poses of an entity's ring,
// hurries when they pile up, and jumps when the entity does.
namespace client {

struct SmoothParam {
    float Factor = 0;            // how far through the window: 0 is its oldest pose, 1 its last
    int FrameCount = 3;          // longest window
    int FrameDelay = 0;          // newest poses left out
    int FrameCache = 2;          // poses that always stay
    float SpeedScale = 1;        // above 1: hurries
    float HardSyncThreshold = 2; // a longer step is a jump
    int LastSmoothCount = 0, LastDataNumber = 0;
    float MoveSpeed = 0; // out: units a second
    bool Debug = false;
};

namespace SmoothUtil {

// frameCount: ticks a second. False: there is nothing to show yet.
bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, const engine::Object& transform,
                SmoothParam& param, int frameCount, lockstep::EntityHandle entity);

// What entity views do otherwise, and what they want to know of it.
struct ViewRules {
    float TickSeconds = 1 / 30.f;
    bool HasGuesses = false; // some poses may be guesses that turn out wrong
    int FullCount = 20;      // so many poses are too many: jump to the newest
    const char* FactorName = "param.Factor";
    glm::vec3 Position{0}; // of the object
};
struct ShownBetween { // what was shown lies between two poses, so far from the first
    sim::SimpleFrame From, To;
    float Part = 0;
};
bool SmoothView(sim::SimpleFrame& shown, sim::SimpleFrameBuffer& ring, SmoothParam& param, const ViewRules& rules,
                lockstep::EntityHandle entity, ShownBetween* between);

} // namespace SmoothUtil
} // namespace client
