#pragma once
#include "sim/model/core.h"

// Interface between blackboards and behaviour trees. The game has none, since its bots use a planner: an implementation
// would derive from these classes.
namespace sim {

struct AIContext;

// A condition on blackboard entries that guards a part of a tree.
class BTDecorator : public SimAsset {
  public:
    int32_t AbortType = 0; // what to abort when the condition changes, in the values of the tree's implementation
};

// Context of the update of an agent's tree.
class BTParams {
  public:
    explicit BTParams(ThreadFrameView frame) : Frame(frame) {}
    virtual ~BTParams() = default;
    // Returns true if the agent aborted its current task.
    virtual bool React(const BTDecorator& decorator, int32_t abortType, AIContext& context) = 0;
    ThreadFrameView Frame;
};

} // namespace sim
