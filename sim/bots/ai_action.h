#pragma once
#include "sim/bots/ai_asset.h"

namespace sim {

// A small step of behaviour: the planner's goals and actions run lists of them when they start, go on and stop. Runs in
// the worker slice that updates the bot.
class AIAction : public AIAsset {
  public:
    static constexpr int32_t NEXT_ACTION_DEFAULT = -1; // go on with the following action

    std::string Label;
    int32_t StepInterval = 0; // ticks that a step action waits before it runs this one
    AI_FIELDS(AIAction, AIAsset, Label, StepInterval)

    virtual void Update(ThreadFrameView, EntityHandle, AIContext&) const {}
    // Where its list goes on.
    virtual int32_t NextAction(ThreadFrameView, EntityHandle) const { return NEXT_ACTION_DEFAULT; }
    // Resolves every parameter once, ahead of use.
    void Init(ThreadFrameView frame, EntityHandle entity, AIContext& context) const;
};

} // namespace sim
