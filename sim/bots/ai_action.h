#pragma once
#include "sim/bots/ai_asset.h"

namespace sim {

// A single step of behaviour. The planner's goals and actions run lists of these on activation, update and
// deactivation, in the worker slice that updates the bot.
class AIAction : public AIAsset {
  public:
    static constexpr int32_t NEXT_ACTION_DEFAULT = -1; // continue with the next action of the list

    std::string Label;
    int32_t StepInterval = 0; // ticks that GOAPStepAction waits before it runs this action
    AI_FIELDS(AIAction, AIAsset, Label, StepInterval)

    virtual void Update(ThreadFrameView, EntityHandle, AIContext&) const {}
    // Index to jump to in the list. AIActionList::Run continues after it, GOAPStepAction with it.
    virtual int32_t NextAction(ThreadFrameView, EntityHandle) const { return NEXT_ACTION_DEFAULT; }
    // Resolves all parameters and discards the values, as a test.
    void Init(ThreadFrameView frame, EntityHandle entity, AIContext& context) const;
};

} // namespace sim
