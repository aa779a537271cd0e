#include "client/widgets/animation_effect_component.h"

#include <algorithm>
#include <cctype>
#include <cmath>

#include "client/effects/particle_controller.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/maths.h"
#include "engine/ui/group.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"

namespace client {

using engine::Tween;

COMPONENT(AnimationEffectComponent, engine::Component, isHideAtEnd, targetTransform, startPosition, startScale,
          startRotation, startAlpha, startTextValue, startImageProgress, endPosition, endTextValue, endImageProgress,
          animationList, effectList, PlayAnimationAndEffect, SetOnCompleteCallback, SetStartTextNumber,
          SetTargetStartValue)

// --- Steps

TweenAnimationProperty TweenAnimationProperty::GetTextJumpProperty(int32_t endValue, float duration,
                                                                   engine::Curve easeType,
                                                                   std::function<void()> complete) {
    TweenAnimationProperty step;
    step.isTextJump = true;
    step.textJumpEndValue = endValue;
    step.textJumpDuration = duration;
    step.textJumpEaseType = std::move(easeType);
    step.Complete = std::move(complete);
    return step;
}
TweenAnimationProperty TweenAnimationProperty::GetImageProgressProperty(float endValue, float duration,
                                                                        engine::Curve easeType,
                                                                        std::function<void()> complete) {
    TweenAnimationProperty step;
    step.isImageProgress = true;
    step.imageProgressEndValue = endValue;
    step.imageProgressDuration = duration;
    step.imageProgressEaseType = std::move(easeType);
    step.Complete = std::move(complete);
    return step;
}

int AnimationEffectComponent::GetMaxDurationIndex(const TweenAnimationProperty& step) {
    const std::pair<bool, float> kinds[] = {
        {step.isMove, step.moveDuration},         {step.isScale, step.scaleDuration},
        {step.isRotate, step.rotationDuration},   {step.isFade, step.alphaDuration},
        {step.isTextJump, step.textJumpDuration}, {step.isImageProgress, step.imageProgressDuration}};
    int longest = Move;
    float maxSeconds = 0;
    for (int kind = Move; kind <= ImageProgress; ++kind) {
        const auto& [isOn, seconds] = kinds[kind];
        const bool isFirst = kind != Move && !kinds[Move].first && longest == Move; // no earlier kind was enabled
        if (!isOn || (seconds <= maxSeconds && !isFirst)) continue;
        longest = kind;
        maxSeconds = seconds;
    }
    return longest;
}

static int Last(const std::vector<TweenAnimationProperty>& steps, bool TweenAnimationProperty::* isOn) {
    for (size_t i = steps.size(); i-- > 0;)
        if (steps[i].*isOn) return int(i);
    return -1;
}
int AnimationEffectComponent::GetLastMoveIndex() const { return Last(animationList, &TweenAnimationProperty::isMove); }
int AnimationEffectComponent::GetLastTextJumpIndex() const {
    return Last(animationList, &TweenAnimationProperty::isTextJump);
}

// --- Initial values

void AnimationEffectComponent::OnAwake() { Target(); }
engine::Object& AnimationEffectComponent::Target() {
    if (!targetTransform) targetTransform = &Owner();
    return *targetTransform;
}
static engine::Group& GroupOf(engine::Object& object) {
    auto* group = object.Get<engine::Group>();
    return group ? *group : object.Add<engine::Group>();
}
static engine::Image* Filled(engine::Object& object) {
    auto* image = object.Get<engine::Image>();
    return image && image->fillMethod != engine::Fill::All ? image : nullptr;
}

void AnimationEffectComponent::SetTargetStartValue() {
    engine::Object& target = Target();
    engine::SetLocalPosition(target, startPosition);
    target.Scale = startScale;
    target.SetAngles(startRotation);
    GroupOf(target).alpha = startAlpha;
    if (auto* text = target.Get<engine::Text>()) text->text = std::to_string(startTextValue);
    if (engine::Image* image = Filled(target)) image->fillAmount = startImageProgress;
}

static int32_t NumberIn(const std::string& text) { // the first number in the text
    size_t at = std::min(text.find_first_of("0123456789"), text.size());
    if (at > 0 && text[at - 1] == '-') --at;
    return int32_t(std::strtol(text.c_str() + at, nullptr, 10));
}
Tween AnimationEffectComponent::CountText(int32_t to, float seconds) {
    engine::Ref<engine::Text> text = Target().Get<engine::Text>();
    if (!text || text->text.find_first_of("0123456789") == std::string::npos) return {};
    m_startTextNumber = NumberIn(text->text);
    auto read = [this, text] { return float(m_startTextNumber = NumberIn(text->text)); };
    auto write = [this, text](float value) {
        m_startTextNumber = int32_t(std::lround(value));
        if (text) text->text = std::to_string(m_startTextNumber);
    };
    return engine::TweenValue(read, float(to), seconds, write).EndWith(*this);
}
Tween AnimationEffectComponent::FillImage(float to, float seconds) {
    engine::Ref<engine::Image> image = Filled(Target());
    if (!image) return {};
    auto emptied = [image] { // a full bar starts again at 0
        if (image && std::abs(image->fillAmount - 1) < 1e-6f) image->fillAmount = 0;
        return image ? image->fillAmount : 0;
    };
    return engine::TweenValue(emptied, to, seconds,
                              [image, to, emptied](float value) {
                                  if (!image) return;
                                  image->fillAmount = value;
                                  if (value == to) emptied();
                              })
        .EndWith(*this);
}

// --- Playing

std::vector<std::pair<int, Tween>> AnimationEffectComponent::MakeTweens(size_t index) {
    const TweenAnimationProperty& step = animationList[index];
    engine::Object& target = Target();
    const bool isLastFill = std::none_of(animationList.begin() + ptrdiff_t(index) + 1, animationList.end(),
                                         [](const auto& later) { return later.isImageProgress; });
    std::vector<std::pair<int, Tween>> tweens;
    auto add = [&](int kind, Tween tween, const engine::Curve& ease) {
        if (tween.IsAlive()) tweens.emplace_back(kind, tween.Ease(ease));
    };
    if (step.isMove)
        add(Move,
            TweenLocalPosition(target, int(index) == GetLastMoveIndex() ? endPosition : step.endPosition,
                               step.moveDuration),
            step.moveEaseType);
    if (step.isScale) add(Scale, engine::TweenScale(target, step.endScale, step.scaleDuration), step.scaleEaseType);
    if (step.isRotate)
        add(Rotate, engine::TweenAngles(target, step.endRotation, step.rotationDuration), step.rotationEaseType);
    if (step.isFade) {
        GroupOf(target);
        add(Fade, engine::TweenAlpha(target, step.endAlpha, step.alphaDuration), step.alphaEaseType);
    }
    if (step.isTextJump)
        add(TextJump,
            CountText(int(index) == GetLastTextJumpIndex() ? endTextValue : step.textJumpEndValue,
                      step.textJumpDuration),
            step.textJumpEaseType);
    if (step.isImageProgress)
        add(ImageProgress,
            FillImage(isLastFill && m_hasEndProgress ? endImageProgress : step.imageProgressEndValue,
                      step.imageProgressDuration),
            step.imageProgressEaseType);
    return tweens;
}

void AnimationEffectComponent::PlayAnimationAndEffect(glm::vec3 toPosition, int32_t toValue, float toProgress,
                                                      bool isPreview) {
    engine::Object& target = Target();
    target.SetActive(true);
    if (glm::dot(toPosition, toPosition) >= 1e-10f) endPosition = toPosition;
    if (toValue != 0) endTextValue = toValue;
    m_hasEndProgress = std::abs(toProgress + 1) > 0.01f;
    if (m_hasEndProgress) endImageProgress = toProgress;
    if (isPreview) SetTargetStartValue();
    UpdateImageProgressAnimation();

    for (const Effect& effect : m_effects)
        if (effect.Shown) effect.Shown->Owner().Destroy();
    m_effects.clear();
    std::erase_if(effectList, [](const TweenEffectProperty& each) { return !each.effectController; });
    for (const TweenEffectProperty& each : effectList) {
        engine::Object& made = engine::Instantiate(each.effectController->Owner(), &target);
        m_effects.push_back({made.Get<ParticleController>()});
    }

    m_sequence.Kill(); // two sequences would animate the same object
    m_sequence = engine::Sequence();
    for (size_t i = 0; i < animationList.size(); ++i) {
        const int main = GetMaxDurationIndex(animationList[i]);
        for (auto& [kind, tween] : MakeTweens(i)) {
            if (kind != main) {
                m_sequence.Join(tween);
                continue;
            }
            SetTweenOnUpdate(tween, i);
            tween.OnComplete([complete = animationList[i].Complete] {
                if (complete) complete();
            });
            m_sequence.Append(tween);
        }
    }
    m_sequence.EndWith(*this);
    m_sequence.OnComplete([this] {
        if (isHideAtEnd) Target().SetActive(false);
        if (auto complete = m_onCompleteCallback) complete();
    });
}

void AnimationEffectComponent::SetTweenOnUpdate(Tween& tween, size_t step) {
    auto found = std::ranges::find(effectList, int32_t(step), &TweenEffectProperty::triggerAnimationIndex);
    if (found == effectList.end()) return;
    const size_t index = size_t(found - effectList.begin());
    tween.OnUpdate([this, index, from = found->triggerAnimationProgress](float elapsed) {
        if (elapsed < from || index >= m_effects.size() || m_effects[index].IsPlayed || !m_effects[index].Shown) return;
        m_effects[index].IsPlayed = true;
        m_effects[index].Shown->PlayWithAction([shown = m_effects[index].Shown] {
            if (shown) shown->Owner().SetActive(false);
        });
    });
}

// Splits a progress above 1 into several steps: full bars, and one for the remainder.
void AnimationEffectComponent::UpdateImageProgressAnimation() {
    if (endImageProgress <= 1) return;
    auto found = std::ranges::find(animationList, true, &TweenAnimationProperty::isImageProgress);
    if (found == animationList.end()) return;
    const TweenAnimationProperty original = *found;
    const auto index = int32_t(found - animationList.begin());
    auto effect = std::ranges::find(effectList, index, &TweenEffectProperty::triggerAnimationIndex);
    const TweenEffectProperty flash = effect == effectList.end() ? TweenEffectProperty() : *effect;
    animationList.clear();
    effectList.clear();

    const int whole = int(endImageProgress);
    const float end = original.imageProgressEndValue, seconds = original.imageProgressDuration;
    auto length = [&](float part) { return end > 0 && seconds > 0 ? part / end / seconds : 0; };
    for (int i = 0; i < whole; ++i) {
        animationList.push_back(TweenAnimationProperty::GetImageProgressProperty(
            1, length(1), original.imageProgressEaseType, m_onCompleteCallbackByProgressFill));
        if (flash.effectController) effectList.push_back({flash.effectController, i, flash.triggerAnimationProgress});
    }
    const float rest = endImageProgress - float(whole);
    animationList.push_back(
        TweenAnimationProperty::GetImageProgressProperty(rest, length(rest), original.imageProgressEaseType, {}));
    endImageProgress = rest; // the full bars are now separate steps
}

void AnimationEffectComponent::SetOnCompleteCallbackByProgressFill(std::function<void()> action) {
    m_onCompleteCallbackByProgressFill = std::move(action);
}

} // namespace client
