#include "engine/animation/step.h"

#include <algorithm>
#include <vector>

#include "engine/animation/tween.h"
#include "engine/scene/animate.h"

namespace engine {

static std::vector<Animated*> AllAnimated; // null: removed during the current step

void AnimationSteps::Add(Animated& each) { AllAnimated.push_back(&each); }
void AnimationSteps::Remove(Animated& each) { std::ranges::replace(AllAnimated, &each, nullptr); }

static void Step(float seconds, float unscaled) {
    StepTweens(seconds);
    for (size_t i = 0, count = AllAnimated.size(); i < count; ++i)
        if (AllAnimated[i]) AllAnimated[i]->Advance(seconds, unscaled);
    std::erase(AllAnimated, nullptr);
}
[[maybe_unused]] static const bool IsStepped = AddAnimateStep(Step);

} // namespace engine
