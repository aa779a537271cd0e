#pragma once
#include "sim/bots/ai_function.h"
#include "sim/bots/bot.h"
#include "sim/model/ai_agent.h"
#include "sim/model/ai_blackboard.h"
#include "sim/model/goap_agent.h"

// Base class of AI functions. A function is a class in a .cpp file that content refers to by name:
//     struct CheckHitTarget : BotFunction<AIValueFunction<bool>, Board, GOAPAgent> { // requirements, tested in order
//         AIValueParam<EntityHandle> Target;
//         AI_ASSET(CheckHitTarget, BotFunction, Target)
//         bool Evaluate(const Bot& bot) const override { ... }
//     };
namespace sim {

using Board = AIBlackboardComponent;
struct Gate {};    // requires ExecuteFunction to be true
struct Started {}; // requires the first second of the match to be over

namespace detail {
template <class T>
T ResultOf(const AIValueFunction<T>&);
}

template <class Base, class... Needs>
class BotFunction : public Base {
  public:
    using Result = decltype(detail::ResultOf(std::declval<const Base&>()));

    Result Execute(ThreadFrameView frame, EntityHandle entity, sim::AIContext& context) const final {
        Bot bot(frame, entity, context);
        return (Meets<Needs>(bot) && ...) ? Evaluate(bot) : Default(bot);
    }

  protected:
    virtual Result Evaluate(const Bot& bot) const = 0;
    virtual Result Default(const Bot&) const { return {}; } // if a requirement isn't met

  private:
    template <class Need>
    bool Meets(const Bot& bot) const {
        if constexpr (std::is_same_v<Need, Gate>)
            return bot(this->ExecuteFunction);
        else if constexpr (std::is_same_v<Need, Started>)
            return bot.Tick() >= 30;
        else if constexpr (std::is_same_v<Need, Board>)
            return bot.Blackboard != nullptr;
        else
            return bot.TryGet<Need>() != nullptr;
    }
};

} // namespace sim
