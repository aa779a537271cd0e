#include "engine/animation/animator.h"

#include <algorithm>
#include <glm/gtc/quaternion.hpp>
#include <utility>

#include "common/errors.h"
#include "common/log.h"
#include "engine/animation/animator_controller.h"
#include "engine/reflect/register.h"
#include "engine/scene/guard.h"
#include "engine/scene/object.h"

namespace engine {

COMPONENT(Animator, Component, controller, speed, isUnscaled)

using glm::vec4;

static glm::quat Turn(vec4 value) { return {value.w, value.x, value.y, value.z}; }
static vec4 Value(glm::quat turn) { return {turn.x, turn.y, turn.z, turn.w}; }
// Blends two values. A quaternion and its negative are the same rotation, so their signs must match first.
static vec4 Between(vec4 from, vec4 to, float part, bool isTurn) {
    if (isTurn && glm::dot(from, to) < 0) to = -to;
    vec4 value = from + (to - from) * part;
    return isTurn ? glm::normalize(value) : value;
}
static vec4 Since(vec4 start, vec4 value, bool isTurn) {
    return isTurn ? Value(glm::inverse(Turn(start)) * Turn(value)) : value - start;
}
static vec4 Plus(vec4 below, vec4 change, float part, bool isTurn) {
    if (!isTurn) return below + change * part;
    return Value(Turn(below) * Turn(Between(vec4(0, 0, 0, 1), change, part, true)));
}

struct Animator::Machine {
    struct Slot { // an animated value, shared by all clips that use it
        AnimatedValue Value;
        vec4 Base; // value before the animation
        vec4 Result{0}, Sum{0};
        float Weight = 0;
        bool IsPlayed = false, IsChanged = false; // IsPlayed: in this frame; IsChanged: in the previous frame
    };
    struct Track {
        size_t Track, Slot;
    };
    struct Playing {
        int State;
        float Time = 0; // seconds of its clip, counting on over all loops
        float Weight = 1;
        bool IsNew = true;
    };
    struct Layer {
        std::vector<Playing> States; // the last one is the current state, the others fade out
        float FadeLeft = 0;
        float Weight = 1;
        std::vector<std::vector<Track>> Tracks; // by state
    };

    Machine(std::shared_ptr<const CompiledController> controller, Object& object) : Controller(std::move(controller)) {
        for (const auto& from : Controller->Layers) {
            Layer& layer = Layers.emplace_back();
            layer.States.reserve(MaxAtOnce);
            for (const auto& state : from.States) layer.Tracks.push_back(Bind(state.Clip, object));
        }
        Restart();
    }
    std::vector<Track> Bind(const ClipRef& clip, Object& object);
    void Restart();
    void Enter(size_t layer, int state, float seconds, float time);
    void Advance(Object& owner, size_t layer, float seconds);
    const CompiledController::Transition* NextTransition(size_t layer) const;
    void Blend();
    void Add(const Layer& layer, const CompiledController::Layer& made);

    static constexpr size_t MaxAtOnce = 6;
    std::shared_ptr<const CompiledController> Controller;
    std::vector<float> Values; // current parameter values
    std::vector<Layer> Layers;
    std::vector<Slot> Slots;
    // Names of states left and entered, for events still to be raised.
    std::vector<std::pair<std::string_view, std::string_view>> Changes;
};

std::vector<Animator::Machine::Track> Animator::Machine::Bind(const ClipRef& clip, Object& object) {
    std::vector<Track> tracks;
    if (!clip) return tracks;
    ClipBinding binding(clip, object);
    for (const ClipBinding::Bound& bound : binding.Values()) {
        auto it = std::ranges::find(Slots, bound.Value, &Slot::Value);
        if (it == Slots.end()) it = Slots.insert(it, {bound.Value, bound.Value.Get()});
        tracks.push_back({bound.Track, size_t(it - Slots.begin())});
    }
    return tracks;
}

void Animator::Machine::Restart() {
    Values.clear();
    for (const AnimatorParameter& parameter : Controller->Text.parameters) Values.push_back(parameter.value);
    for (size_t i = 0; i < Layers.size(); ++i) {
        Layers[i].States.assign(1, {0});
        Layers[i].FadeLeft = 0;
        Layers[i].Weight = Controller->Layers[i].Weight;
    }
}

void Animator::Machine::Enter(size_t at, int state, float seconds, float time) {
    Layer& layer = Layers[at];
    const auto& states = Controller->Layers[at].States;
    Changes.emplace_back(states[size_t(layer.States.back().State)].Name, states[size_t(state)].Name);
    layer.FadeLeft = std::max(seconds, 0.f);
    if (layer.FadeLeft <= 0) layer.States.clear();
    if (layer.States.size() == MaxAtOnce) layer.States.erase(layer.States.begin());
    layer.States.push_back({state, time, layer.States.empty() ? 1.f : 0.f});
}

const CompiledController::Transition* Animator::Machine::NextTransition(size_t at) const {
    const Playing& now = Layers[at].States.back();
    const auto& made = Controller->Layers[at];
    float rounds = now.Time / made.States[size_t(now.State)].Length();
    for (const auto& transition : made.Transitions) {
        if (transition.From >= 0 && transition.From != now.State) continue;
        if (transition.From < 0 && transition.To == now.State && !transition.HasTrigger) continue;
        if (transition.ExitTime >= 0 && rounds < transition.ExitTime) continue;
        bool holds = std::ranges::all_of(
            transition.Conditions, [&](const auto& condition) { return condition.Holds(Values[condition.Parameter]); });
        if (holds && (transition.ExitTime >= 0 || !transition.Conditions.empty())) return &transition;
    }
    return nullptr;
}

void Animator::Machine::Advance(Object& owner, size_t at, float seconds) {
    Layer& layer = Layers[at];
    const auto& made = Controller->Layers[at];
    if (const auto* transition = NextTransition(at)) {
        for (const auto& condition : transition->Conditions)
            if (Controller->Text.parameters[condition.Parameter].type == ParameterType::Trigger)
                Values[condition.Parameter] = 0;
        Enter(at, transition->To, transition->Seconds, 0);
    }
    // The current state's weight grows to 1 while the others shrink in proportion, so interrupted fades cause no jumps.
    float part = layer.FadeLeft > seconds ? seconds / layer.FadeLeft : 1;
    layer.FadeLeft = std::max(layer.FadeLeft - seconds, 0.f);
    for (Playing& each : layer.States) each.Weight *= 1 - part;
    layer.States.back().Weight += part;
    if (part >= 1 && layer.States.size() > 1) layer.States.erase(layer.States.begin(), layer.States.end() - 1);
    for (Playing& each : layer.States) {
        const auto& state = made.States[size_t(each.State)];
        float pace = state.Speed * (state.SpeedParameter < 0 ? 1 : Values[size_t(state.SpeedParameter)]);
        float before = each.Time;
        each.Time = std::max(each.Time + seconds * pace, 0.f);
        if (&each != &layer.States.back() || !state.Clip || state.Clip->events.empty()) continue;
        bool isStart = std::exchange(each.IsNew, false);
        float length = state.Length();
        float last = state.IsLooping() ? each.Time : std::min(each.Time, length);
        if (last > before || isStart) CallEvents(owner, state.Clip, state.IsLooping(), before, last, isStart);
        return; // only the current state raises events, and its handlers may have changed anything
    }
}

void Animator::Machine::Add(const Layer& layer, const CompiledController::Layer& made) {
    for (const Playing& each : layer.States) {
        const ClipRef& clip = made.States[size_t(each.State)].Clip;
        if (!clip || each.Weight <= 0) continue;
        WrapMode wrap = clip->wrap == WrapMode::Once ? WrapMode::Hold : clip->wrap;
        float time = WrappedTime(*clip, wrap, each.Time);
        for (const Track& track : layer.Tracks[size_t(each.State)]) {
            Slot& slot = Slots[track.Slot];
            const AnimationTrack& from = clip->tracks[track.Track];
            vec4 value = from.At(time, slot.Value);
            if (made.IsAdded) value = Since(from.At(0, slot.Value), value, slot.Value.IsTurn());
            if (slot.Value.IsTurn() && slot.Weight > 0 && glm::dot(slot.Sum, value) < 0) value = -value;
            slot.Sum += value * each.Weight;
            slot.Weight += each.Weight;
        }
    }
}

void Animator::Machine::Blend() {
    for (Slot& slot : Slots) {
        slot.Result = slot.Base;
        slot.IsPlayed = false;
    }
    for (size_t i = 0; i < Layers.size(); ++i) {
        if (Layers[i].Weight <= 0) continue;
        Add(Layers[i], Controller->Layers[i]);
        for (Slot& slot : Slots) {
            if (slot.Weight <= 0) continue;
            float weight = std::min(slot.Weight, 1.f) * Layers[i].Weight;
            vec4 value = slot.Sum / slot.Weight;
            if (Controller->Layers[i].IsAdded)
                slot.Result = Plus(slot.Result, value, weight, slot.Value.IsTurn());
            else
                slot.Result = Between(slot.Result, value, weight, slot.Value.IsTurn());
            slot.Sum = vec4(0);
            slot.Weight = 0;
            slot.IsPlayed = true;
        }
    }
    for (Slot& slot : Slots) {
        if (slot.IsPlayed || slot.IsChanged)
            slot.Value.Set(slot.Result); // a value that is no longer animated is reset once
        slot.IsChanged = slot.IsPlayed;
    }
}

// --- The component

Animator::Animator() = default;
Animator::~Animator() = default;

Animator::Machine* Animator::Running() {
    if (m_shown == controller.Path) return m_machine.get();
    if (m_machine) Rebind(); // resets the object, so that the next controller starts from its original values
    m_shown = controller.Path;
    m_machine.reset();
    if (auto made = FindController(m_shown)) m_machine = std::make_unique<Machine>(made, Owner());
    return m_machine.get();
}

void Animator::OnEnable() { AnimationSteps::Add(*this); }
void Animator::OnDisable() {
    AnimationSteps::Remove(*this);
    if (m_machine) m_machine->Restart();
}

void Animator::Advance(float seconds, float unscaledSeconds) {
    if (!Running()) return;
    float passed = (isUnscaled ? unscaledSeconds : seconds) * speed;
    // An event handler may change or remove the controller.
    for (size_t i = 0; m_machine && i < m_machine->Layers.size(); ++i) m_machine->Advance(Owner(), i, passed);
    if (m_machine) m_machine->Blend();
    RaiseStateEvents();
}

void Animator::RaiseStateEvents() {
    if (!m_machine || m_machine->Changes.empty()) return;
    auto changes = std::exchange(m_machine->Changes, {});
    for (auto [left, entered] : changes) {
        Guarded("An animator's state left", [&] { StateLeft.Raise(left); });
        Guarded("An animator's state entered", [&] { StateEntered.Raise(entered); });
    }
}

void Animator::Set(ParameterId id, float value) {
    if (!Running()) return;
    int index = m_machine->Controller->FindParameter(id);
    if (index >= 0) m_machine->Values[size_t(index)] = value;
}
void Animator::Trigger(ParameterId id) { Set(id, 1.f); }
void Animator::ResetTrigger(ParameterId id) { Set(id, 0.f); }
float Animator::Get(ParameterId id) const {
    int index = m_machine ? m_machine->Controller->FindParameter(id) : -1;
    return index < 0 ? 0 : m_machine->Values[size_t(index)];
}

int Animator::ParameterCount() { return Running() ? int(m_machine->Values.size()) : 0; }
const AnimatorParameter& Animator::Parameter(int index) {
    if (index < 0 || index >= ParameterCount()) throw common::ArgumentOutOfRangeError("index");
    return m_machine->Controller->Text.parameters[size_t(index)];
}

void Animator::SetController(std::string_view path) {
    if (m_machine && m_shown == path) Rebind();
    controller.Path = path;
    Running();
}

void Animator::Play(std::string_view state, int layer, float normalizedTime) {
    if (!Running() || layer < 0 || size_t(layer) >= m_machine->Layers.size()) return;
    const auto& made = m_machine->Controller->Layers[size_t(layer)];
    int index = made.Find(IdOfParameter(state));
    if (index < 0) return common::SimLog::Warn("Animator of {0}: no state {1}", Owner().Name, state);
    m_machine->Enter(size_t(layer), index, 0, normalizedTime * made.States[size_t(index)].Length());
    RaiseStateEvents();
}

void Animator::Rebind() {
    if (!m_machine) return;
    for (Machine::Slot& slot : m_machine->Slots) {
        if (slot.IsChanged) slot.Value.Set(slot.Base);
        slot.IsChanged = false;
    }
    m_machine->Restart();
}

void Animator::SetLayerWeight(int layer, float weight) {
    if (Running() && layer >= 0 && size_t(layer) < m_machine->Layers.size())
        m_machine->Layers[size_t(layer)].Weight = weight;
}

AnimatorStateInfo Animator::Info(int layer, bool isNext) const {
    if (!m_machine || layer < 0 || size_t(layer) >= m_machine->Layers.size()) return {};
    const auto& playing = m_machine->Layers[size_t(layer)].States;
    if (isNext && playing.size() < 2) return {};
    const Machine::Playing& shown = playing[isNext || playing.size() < 2 ? playing.size() - 1 : playing.size() - 2];
    const auto& state = m_machine->Controller->Layers[size_t(layer)].States[size_t(shown.State)];
    return {state.Id, shown.Time / state.Length(), state.Length(), state.IsLooping()};
}
AnimatorStateInfo Animator::State(int layer) const { return Info(layer, false); }
AnimatorStateInfo Animator::NextState(int layer) const { return Info(layer, true); }
bool Animator::IsInTransition(int layer) const { return NextState(layer).Name != 0; }

std::vector<ClipRef> Animator::Clips() {
    std::vector<ClipRef> clips;
    if (!Running()) return clips;
    for (const auto& layer : m_machine->Controller->Layers)
        for (const auto& state : layer.States)
            if (state.Clip) clips.push_back(state.Clip);
    return clips;
}

} // namespace engine
