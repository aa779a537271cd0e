#pragma once
#include "sim/bots/ai_action.h"
#include "sim/bots/bot.h"
#include "sim/model/ai_agent.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/goap_agent.h"
#include "sim/model/log_utils.h"

// Base classes of AI actions. An action is a class in a .cpp file that content refers to by name:
//     struct WeaponReload : BotAction<Condition, InputLink> { // the components that it needs besides the blackboard
//         AI_ACTION(WeaponReload)
//         void Act(const Bot& bot, InputLink&) const override { if (bot(Excute)) ... }
//     };
namespace sim {

class AILogAction : public AIAction {
  public:
    bool ShowLog = false;
    AI_FIELDS(AILogAction, AIAction, ShowLog)
    bool IsShowLog() const { return ShowLog && LogUtils::EnableAIInfo(); }
};

// An action that runs only while Excute is true.
class Condition : public AILogAction {
  public:
    AIValueParam<bool> Excute = true;
    AI_FIELDS(Condition, AILogAction, Excute)
};

template <class Base, class... Needs>
class BotAction : public Base {
  public:
    void Update(ThreadFrameView frame, EntityHandle entity, sim::AIContext& context) const final {
        Bot bot(frame, entity, context);
        if (!bot.Blackboard || !(bot.TryGet<Needs>() && ...)) return;
        std::optional<ProfilerScope> scope;
        if (std::string_view name = ScopeName(); !name.empty()) scope.emplace(name);
        Act(bot, *bot.TryGet<Needs>()...);
    }

  protected:
    virtual void Act(const Bot& bot, Needs&... components) const = 0;
    virtual std::string_view ScopeName() const { return {}; } // for the profiler; empty: none
};

} // namespace sim

// Like AI_ASSET (fields and registration), plus a profiler scope.
#define AI_ACTION_OF(Type, Base, ...)               \
    AI_ASSET(Type, Base __VA_OPT__(, ) __VA_ARGS__) \
    std::string_view ScopeName() const override { return #Type " Update"; }
#define AI_ACTION(Type, ...) AI_ACTION_OF(Type, BotAction __VA_OPT__(, ) __VA_ARGS__)
