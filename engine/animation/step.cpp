#include "engine/animation/step.h"

#include <algorithm>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/scene/animate.h"

namespace engine {

static std::vector<Animated*> All; // null: removed during the step

void AnimationSteps::Add(Animated& each) { All.push_back(&each); }
void AnimationSteps::Remove(Animated& each) { std::ranges::replace(All, &each, nullptr); }

static void Step(float seconds, float unscaled) {
    StepTweens(seconds);
    for (size_t i = 0, count = All.size(); i < count; ++i)
        if (All[i]) All[i]->Advance(seconds, unscaled);
    std::erase(All, nullptr);
}
[[maybe_unused]] static const bool IsStepped = AddAnimateStep(Step);

} // namespace engine
