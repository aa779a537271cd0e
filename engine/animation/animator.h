#pragma once
#include <string>
#include <vector>

#include "common/event.h"
#include "engine/animation/clip.h"
#include "engine/animation/step.h"
#include "engine/scene/component.h"

// Plays the states of a controller, which its parameters switch:
//     static const ParameterId Speed = IdOfParameter("Speed");
//     animator->Set(Speed, 3.5f);
//     animator->Trigger(IdOfParameter("Attack"));
// The controller is text:
//     { "parameters": [{"name": "Speed", "type": "Float"}, {"name": "Attack", "type": "Trigger"}],
//       "layers": [{"states": [{"name": "Idle", "clip": "Animations/Hero|Idle"}, {"name": "Run", "clip": "..."}],
//                   "transitions": [{"from": "Idle", "to": "Run", "time": 0.1,
//                                    "conditions": [{"parameter": "Speed", "is": "Greater", "value": 0.1}]}]}] }
namespace engine {

using ParameterId = int32_t; // the same in every run
constexpr ParameterId IdOfParameter(std::string_view name) {
    uint32_t hash = 2166136261;
    for (char letter : name) hash = (hash ^ uint8_t(letter)) * 16777619;
    return ParameterId(hash);
}

enum class ParameterType : uint8_t { Float, Int, Bool, Trigger };
ENUM_NAMES(ParameterType, Float, Int, Bool, Trigger)
enum class ParameterTest : uint8_t { True, False, Greater, Less, Equal, Differs };
ENUM_NAMES(ParameterTest, True, False, Greater, Less, Equal, Differs)

struct AnimatorParameter {
    std::string name;
    ParameterType type = ParameterType::Float;
    float value = 0; // at first
    RECORD(AnimatorParameter, 1, name, type, value)
};
struct AnimatorCondition {
    std::string parameter;
    ParameterTest is = ParameterTest::True;
    float value = 0;
    RECORD(AnimatorCondition, 1, parameter, is, value)
};
struct AnimatorTransition { // the first that fits is taken
    std::string from;       // empty: from every state
    std::string to;
    std::vector<AnimatorCondition> conditions; // all of them
    float exitTime = -1;                       // not before the state has played so many times; below 0: at any time
    float time = 0.1f;                         // seconds of cross fading
    RECORD(AnimatorTransition, 1, from, to, conditions, exitTime, time)
};
struct AnimatorState {
    std::string name;
    Asset<AnimationClip> clip;
    float speed = 1;
    std::string speedParameter; // a float that multiplies it
    RECORD(AnimatorState, 1, name, clip, speed, speedParameter)
};
struct AnimatorLayer { // later layers lie over earlier ones
    std::string name;
    float weight = 1;
    bool isAdded = false;              // adds what its clips change since their first moment
    std::vector<AnimatorState> states; // the first is where it begins
    std::vector<AnimatorTransition> transitions;
    RECORD(AnimatorLayer, 1, name, weight, isAdded, states, transitions)
};
struct AnimatorChange { // of a state
    std::string state;
    Asset<AnimationClip> clip; // none: it stays
    float speed = 0;           // 0: it stays
    RECORD(AnimatorChange, 1, state, clip, speed)
};
struct AnimatorController {
    std::string base; // another controller that this one is but for some clips
    std::vector<AnimatorChange> changes;
    std::vector<AnimatorParameter> parameters;
    std::vector<AnimatorLayer> layers;
    RECORD(AnimatorController, 1, base, changes, parameters, layers)
};

struct AnimatorStateInfo {
    ParameterId Name = 0;
    float NormalizedTime = 0; // 1.5: halfway through the second round
    float Length = 0;
    bool IsLooping = false;
    bool IsName(std::string_view name) const { return Name == IdOfParameter(name); }
};

class Animator : public Component, public Animated {
  public:
    Asset<AnimatorController> controller;
    float speed = 1;
    bool isUnscaled = false; // goes on at its pace while the game stands still

    Animator();
    ~Animator() override;

    // A parameter that the controller lacks is left alone.
    void Set(ParameterId id, float value);
    void Set(ParameterId id, int value) { Set(id, float(value)); }
    void Set(ParameterId id, bool value) { Set(id, float(value)); }
    void Trigger(ParameterId id); // until a transition has used it
    void ResetTrigger(ParameterId id);
    float Get(ParameterId id) const; // 0: none of that name
    int ParameterCount();
    const AnimatorParameter& Parameter(int index); // ArgumentOutOfRangeError

    void SetController(std::string_view path); // parameters and states begin anew; a wrong one is logged: nothing plays
    void Play(std::string_view state, int layer = 0, float normalizedTime = 0); // at once
    void Rebind(); // everything as at the start, also what the clips have changed
    void SetLayerWeight(int layer, float weight);
    AnimatorStateInfo State(int layer = 0) const;     // while it fades: the one that it comes from
    AnimatorStateInfo NextState(int layer = 0) const; // while it fades; else without a name
    bool IsInTransition(int layer = 0) const;
    std::vector<ClipRef> Clips(); // of all states

    common::Event<std::string_view> StateEntered, StateLeft;

    void OnEnable() override;
    void OnDisable() override;
    void Advance(float seconds, float unscaledSeconds) override;

  private:
    struct Machine;     // the controller on this object
    Machine* Running(); // null: no controller, or a wrong one
    void TellChanges();
    AnimatorStateInfo Info(int layer, bool isNext) const;
    std::unique_ptr<Machine> m_machine;
    std::string m_shown; // the controller that it was made from
};

} // namespace engine
