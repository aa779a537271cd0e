#pragma once
#include "engine/animation/animator.h"

// A controller with its names looked up, shared by all animators that show it.
namespace engine {

struct MadeController {
    struct Condition {
        size_t Parameter;
        ParameterTest Is;
        float Value;
        bool Holds(float value) const;
    };
    struct Transition {
        int From, To; // states; From -1: any
        std::vector<Condition> Conditions;
        float ExitTime, Seconds;
        bool HasTrigger;
    };
    struct State {
        std::string Name;
        ParameterId Id;
        ClipRef Clip; // null: shows nothing
        float Speed;
        int SpeedParameter; // -1: none
        float Length() const { return Clip && Clip->length > 0 ? Clip->length : 1; }
        bool IsLooping() const { return Clip && Clip->IsLooping(); }
    };
    struct Layer {
        std::vector<State> States;
        std::vector<Transition> Transitions;
        float Weight;
        bool IsAdded;
        int Find(ParameterId state) const; // -1: none
    };
    explicit MadeController(AnimatorController text); // DataError

    int FindParameter(ParameterId id) const; // -1: none
    AnimatorController Text;
    std::vector<ParameterId> Ids; // of the parameters
    std::vector<Layer> Layers;
};
// Read once and kept; null: missing or wrong, which was logged.
std::shared_ptr<const MadeController> FindController(std::string_view path);

} // namespace engine
