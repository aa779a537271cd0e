#pragma once
#include <string>
#include <vector>

#include "common/event.h"
#include "engine/animation/clip.h"
#include "engine/animation/step.h"
#include "engine/scene/component.h"

// Plays the states of a controller. Parameters control the transitions between them:
//     static const ParameterId Speed = IdOfParameter("Speed");
//     animator->Set(Speed, 3.5f);
//     animator->Trigger(IdOfParameter("Attack"));
// The controller is a JSON file:
//     { "parameters": [{"name": "Speed", "type": "Float"}, {"name": "Attack", "type": "Trigger"}],
//       "layers": [{"states": [{"name": "Idle", "clip": "Animations/Hero|Idle"}, {"name": "Run", "clip": "..."}],
//                   "transitions": [{"from": "Idle", "to": "Run", "time": 0.1,
//                                    "conditions": [{"parameter": "Speed", "is": "Greater", "value": 0.1}]}]}] }
namespace engine {

using ParameterId = int32_t; // hash of the name, the same in every run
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
    float value = 0; // initial value
    RECORD(AnimatorParameter, 1, name, type, value)
};
struct AnimatorCondition {
    std::string parameter;
    ParameterTest is = ParameterTest::True;
    float value = 0;
    RECORD(AnimatorCondition, 1, parameter, is, value)
};
struct AnimatorTransition { // the first transition whose conditions hold is taken
    std::string from;       // empty: any state
    std::string to;
    std::vector<AnimatorCondition> conditions; // all must hold
    float exitTime = -1; // earliest time, as a number of completed loops of the state; negative: any time
    float time = 0.1f;   // duration of the cross-fade in seconds
    RECORD(AnimatorTransition, 1, from, to, conditions, exitTime, time)
};
struct AnimatorState {
    std::string name;
    Asset<AnimationClip> clip;
    float speed = 1;
    std::string speedParameter; // name of a float parameter that multiplies the speed
    RECORD(AnimatorState, 1, name, clip, speed, speedParameter)
};
struct AnimatorLayer { // later layers override earlier ones
    std::string name;
    float weight = 1;
    bool isAdded = false;              // additive: adds the difference between the clip and its first frame
    std::vector<AnimatorState> states; // starts in the first state
    std::vector<AnimatorTransition> transitions;
    RECORD(AnimatorLayer, 1, name, weight, isAdded, states, transitions)
};
struct AnimatorChange { // override of a state in a derived controller
    std::string state;
    Asset<AnimationClip> clip; // unset: unchanged
    float speed = 0;           // 0: unchanged
    RECORD(AnimatorChange, 1, state, clip, speed)
};
struct AnimatorController {
    std::string base; // controller to inherit from; `changes` override its states
    std::vector<AnimatorChange> changes;
    std::vector<AnimatorParameter> parameters;
    std::vector<AnimatorLayer> layers;
    RECORD(AnimatorController, 1, base, changes, parameters, layers)
};

struct AnimatorStateInfo {
    ParameterId Name = 0;
    float NormalizedTime = 0; // in loops: 1.5 is the middle of the second loop
    float Length = 0;         // in seconds
    bool IsLooping = false;
    bool IsName(std::string_view name) const { return Name == IdOfParameter(name); }
};

class Animator : public Component, public Animated {
  public:
    Asset<AnimatorController> controller;
    float speed = 1;
    bool isUnscaled = false; // runs in real time, unaffected by Time::Scale()

    Animator();
    ~Animator() override;

    // Parameters that the controller doesn't have are ignored.
    void Set(ParameterId id, float value);
    void Set(ParameterId id, int value) { Set(id, float(value)); }
    void Set(ParameterId id, bool value) { Set(id, float(value)); }
    void Trigger(ParameterId id); // stays set until a transition uses it
    void ResetTrigger(ParameterId id);
    float Get(ParameterId id) const; // 0 if there is no such parameter
    int ParameterCount();
    const AnimatorParameter& Parameter(int index); // throws ArgumentOutOfRangeError

    // Resets parameters and states. An invalid controller is logged, and nothing plays.
    void SetController(std::string_view path);
    void Play(std::string_view state, int layer = 0, float normalizedTime = 0); // without a cross-fade
    void Rebind(); // resets parameters, states and all animated values
    void SetLayerWeight(int layer, float weight);
    AnimatorStateInfo State(int layer = 0) const;     // during a cross-fade: the previous state
    AnimatorStateInfo NextState(int layer = 0) const; // during a cross-fade: the new state; otherwise without a name
    bool IsInTransition(int layer = 0) const;
    std::vector<ClipRef> Clips(); // of all states

    common::Event<std::string_view> StateEntered, StateLeft;

    void OnEnable() override;
    void OnDisable() override;
    void Advance(float seconds, float unscaledSeconds) override;

  private:
    struct Machine;     // runtime state of the controller on this object
    Machine* Running(); // null: no controller, or an invalid one
    void RaiseStateEvents();
    AnimatorStateInfo Info(int layer, bool isNext) const;
    std::unique_ptr<Machine> m_machine;
    std::string m_shown; // path of the controller that m_machine was created from
};

} // namespace engine
