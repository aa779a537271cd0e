#pragma once
#include "sim/model/core.h"

// What blackboards know of behaviour trees. The game's bots plan instead; whoever brings trees along derives from
// these.
namespace sim {

struct AIContext;

// Guards a part of a tree by a condition on blackboard entries.
class BTDecorator : public SimAsset {
  public:
    int32_t AbortType = 0; // what a change of the condition breaks off; the trees' own values
};

// An agent's tree while it is being updated.
class BTParams {
  public:
    explicit BTParams(ThreadFrameView frame) : Frame(frame) {}
    virtual ~BTParams() = default;
    // True: the agent broke off what it was doing.
    virtual bool React(const BTDecorator& decorator, int32_t abortType, AIContext& context) = 0;
    ThreadFrameView Frame;
};

} // namespace sim
