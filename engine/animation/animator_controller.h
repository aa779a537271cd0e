#pragma once
#include "engine/animation/animator.h"

// A controller with resolved names, shared by all animators that use it.
namespace engine {

struct CompiledController {
    struct Condition {
        size_t Parameter;
        ParameterTest Is;
        float Value;
        bool Holds(float value) const;
    };
    struct Transition {
        int From, To; // indices of states; From -1: any state
        std::vector<Condition> Conditions;
        float ExitTime, Seconds;
        bool HasTrigger;
    };
    struct State {
        std::string Name;
        ParameterId Id;
        ClipRef Clip; // null: no animation
        float Speed;
        int SpeedParameter; // index; -1: none
        float Length() const { return Clip && Clip->length > 0 ? Clip->length : 1; }
        bool IsLooping() const { return Clip && Clip->IsLooping(); }
    };
    struct Layer {
        std::vector<State> States;
        std::vector<Transition> Transitions;
        float Weight;
        bool IsAdded;
        int Find(ParameterId state) const; // index; -1: not found
    };
    explicit CompiledController(AnimatorController text); // throws DataError

    int FindParameter(ParameterId id) const; // index; -1: not found
    AnimatorController Text;
    std::vector<ParameterId> Ids; // of the parameters
    std::vector<Layer> Layers;
};
// Cached. Null if it is missing or invalid, which is logged once.
std::shared_ptr<const CompiledController> FindController(std::string_view path);

} // namespace engine
