#pragma once
#include "sim/bots/ai_asset.h"
#include "sim/model/log_utils.h"

// AI functions compute a value for one bot: a condition, number, target or position. They run in the worker slice that
// updates the bot, write only to that bot's components, and return a default value if a component is missing, except
// for OperatorAND and OperatorOR, which throw.
namespace sim {

class AIFunction : public AIAsset {
  public:
    // Throws if functions depend on each other in a cycle.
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

// A function that can be switched off: it returns a default value if ExecuteFunction is false. Derived functions have
// to test that themselves, usually by the requirement Gate; those that don't are never off.
template <class T>
class AIConditionFunction : public AILogFunction<T> {
  public:
    AIValueParam<bool> ExecuteFunction = true;
    AI_FIELDS(AIConditionFunction, AILogFunction<T>, ExecuteFunction)
};

} // namespace sim
