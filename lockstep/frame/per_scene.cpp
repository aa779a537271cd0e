#include "lockstep/frame/per_scene.h"

#include <utility>

namespace lockstep {

std::vector<std::function<SceneValues::Value()>>& SceneValues::Declared() {
    // Created on first use, as static PerScene objects of other files may be initialized earlier.
    static auto& declared = *new std::vector<std::function<Value()>>;
    return declared;
}

SceneValues::SceneValues() {
    for (const auto& make : Declared()) m_values.push_back(make());
}

std::shared_ptr<SceneValues> SceneValues::Enter(std::shared_ptr<SceneValues> values) {
    static thread_local std::shared_ptr<SceneValues> t_kept;
    t_current = values ? values->m_values.data() : nullptr;
    return std::exchange(t_kept, std::move(values));
}

const SceneValues::Value* SceneValues::EnterNew() {
    Enter(std::make_shared<SceneValues>());
    return t_current;
}

} // namespace lockstep
