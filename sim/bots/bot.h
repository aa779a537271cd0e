#pragma once
#include "sim/bots/ai_param.h"
#include "sim/model/ai_agent.h"
#include "sim/model/frame.h"

namespace lockstep {
class NavigationMesh;
}

// The bot for which an AI action or function runs.
namespace sim {

struct Bot {
    ThreadFrameView View;
    EntityHandle Self;
    sim::AIContext& Context;
    AIBlackboardComponent* Blackboard; // null: none

    Bot(ThreadFrameView frame, EntityHandle entity, sim::AIContext& context)
        : View(frame), Self(entity), Context(context), Blackboard(frame->TryGet<AIBlackboardComponent>(entity)) {}

    // Resolves a parameter. That may draw random numbers or change stored values, so the order matters: never resolve
    // two of them in the arguments of one call, which are evaluated in any order.
    template <class T>
    T operator()(const AIValueParam<T>& input) const {
        return input.Resolve(View, Self, Context);
    }
    EntityHandle OrSelf(const AIValueParam<EntityHandle>& input) const {
        EntityHandle entity = (*this)(input);
        return entity ? entity : Self;
    }

    template <class T>
    T* TryGet() const {
        return View->TryGet<T>(Self);
    }
    int32_t Tick() const { return View->Number(); }

    // The value that an AI function has stored for the bot, which must have an AIAgent. Valid until the next call.
    template <class T>
    T& Remembered(FrameDictionaryRef<int64_t, T> AIFrameControlNode::* memory, AssetId function,
                  const T& initial) const {
        FrameDictionaryRef<int64_t, T>& ref = View->Get<AIAgent>(Self).FrameControlNodeData.*memory;
        if (!ref) View->Allocate(ref);
        FrameDictionary<int64_t, T> all = View->Resolve(ref);
        T* found = all.TryGet(int64_t(function.Value));
        return found ? *found : all.Add(int64_t(function.Value), initial);
    }
    const NavigationMesh* NavMesh() const; // null: the map has none
};

} // namespace sim
