#include "engine/animation/animator_controller.h"

#include <algorithm>

#include "common/errors.h"
#include "common/log.h"
#include "engine/animation/read_once.h"
#include "engine/reflect/register.h"
#include "engine/scene/template.h"

namespace engine {

using common::Format;

bool CompiledController::Condition::Holds(float value) const {
    switch (Is) {
    case ParameterTest::True:
        return value != 0;
    case ParameterTest::False:
        return value == 0;
    case ParameterTest::Greater:
        return value > Value;
    case ParameterTest::Less:
        return value < Value;
    case ParameterTest::Equal:
        return value == Value;
    case ParameterTest::Differs:
        return value != Value;
    }
    return false;
}

int CompiledController::Layer::Find(ParameterId state) const {
    auto it = std::ranges::find(States, state, &State::Id);
    return it == States.end() ? -1 : int(it - States.begin());
}

int CompiledController::FindParameter(ParameterId id) const {
    auto it = std::ranges::find(Ids, id);
    return it == Ids.end() ? -1 : int(it - Ids.begin());
}

CompiledController::CompiledController(AnimatorController text) : Text(std::move(text)) {
    for (const AnimatorParameter& parameter : Text.parameters) {
        ParameterId id = IdOfParameter(parameter.name);
        if (FindParameter(id) >= 0) throw common::DataError(Format("duplicate parameter {0}", parameter.name));
        Ids.push_back(id);
    }
    auto parameter = [&](const std::string& name) {
        int index = FindParameter(IdOfParameter(name));
        if (index < 0) throw common::DataError(Format("no parameter {0}", name));
        return index;
    };
    for (const AnimatorLayer& from : Text.layers) {
        Layer& layer = Layers.emplace_back();
        layer.Weight = from.weight;
        layer.IsAdded = from.isAdded;
        if (from.states.empty()) throw common::DataError(Format("layer {0} has no states", from.name));
        for (const AnimatorState& state : from.states)
            layer.States.push_back({state.name, IdOfParameter(state.name), FindClip(state.clip.Path), state.speed,
                                    state.speedParameter.empty() ? -1 : parameter(state.speedParameter)});
        auto find = [&](const std::string& name) {
            int index = layer.Find(IdOfParameter(name));
            if (index < 0) throw common::DataError(Format("no state {0} in layer {1}", name, from.name));
            return index;
        };
        for (const AnimatorTransition& each : from.transitions) {
            Transition& made = layer.Transitions.emplace_back();
            made.From = each.from.empty() ? -1 : find(each.from);
            made.To = find(each.to);
            made.ExitTime = each.exitTime;
            made.Seconds = each.time;
            made.HasTrigger = false;
            for (const AnimatorCondition& condition : each.conditions) {
                int index = parameter(condition.parameter);
                made.Conditions.push_back({size_t(index), condition.is, condition.value});
                if (Text.parameters[size_t(index)].type == ParameterType::Trigger) made.HasTrigger = true;
            }
        }
    }
}

static AnimatorController ReadController(std::string_view path) {
    AnimatorController read = ReadData<AnimatorController>(path);
    if (read.base.empty()) return read;
    AnimatorController made = ReadController(read.base);
    for (const AnimatorChange& change : read.changes) {
        bool isThere = false;
        for (AnimatorLayer& layer : made.layers)
            for (AnimatorState& state : layer.states) {
                if (state.name != change.state) continue;
                isThere = true;
                if (!change.clip.Path.empty()) state.clip = change.clip;
                if (change.speed > 0) state.speed = change.speed;
            }
        if (!isThere) throw common::DataError(Format("no state {0} to change", change.state));
    }
    return made;
}

std::shared_ptr<const CompiledController> FindController(std::string_view path) {
    static ReadOnce<const CompiledController> controllers(
        "Animator controller {0} is left out: {1}",
        [](const std::string& each) { return std::make_shared<CompiledController>(ReadController(each)); });
    return controllers.Find(path);
}

} // namespace engine
