#pragma once
#include "sim/bots/ai_asset.h"
#include "sim/model/log_utils.h"

// AI functions compute a value for one bot: a condition, a number, a target, a place. They run in the worker slice that
// updates the bot, write nothing but that bot's own components, and raise no error for what is missing.
namespace sim {

class AIFunction : public AIAsset {
  public:
    // DataError for functions that need each other in a circle.
    void Loaded(AssetRegistry& assets) override;

  private:
    bool m_isLoaded = false;
};

template <class T>
class AIValueFunction : public AIFunction {
  public:
    AI_FIELDS(AIValueFunction, AIFunction)
    virtual T Execute(ThreadFrameView frame, EntityHandle entity, AIContext& context) const = 0;
};

template <class T>
class AILogFunction : public AIValueFunction<T> {
  public:
    bool ShowLog = false;
    AI_FIELDS(AILogFunction, AIValueFunction<T>, ShowLog)
    bool IsShowLog() const { return ShowLog && LogUtils::EnableAIInfo(); }
};

// Computes only when ExecuteFunction holds, else gives its default result; that test is the function's own first step.
template <class T>
class AIConditionFunction : public AILogFunction<T> {
  public:
    AIValueParam<bool> ExecuteFunction = true;
    AI_FIELDS(AIConditionFunction, AILogFunction<T>, ExecuteFunction)
};

} // namespace sim
