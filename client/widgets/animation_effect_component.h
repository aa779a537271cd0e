#pragma once
#include <functional>
#include <glm/vec3.hpp>
#include <vector>

#include "common/record.h"
#include "engine/animation/curve.h"
#include "engine/animation/tween.h"
#include "engine/scene/object.h"

namespace client {

class ParticleController;

// A step of the animation: changes that run in parallel, each with its target value, duration in seconds and easing.
struct TweenAnimationProperty {
    static inline const engine::Curve Even = engine::Curve::Linear(0, 0, 1, 1);

    bool isMove = false;
    glm::vec3 endPosition{0};
    float moveDuration = 0;
    engine::Curve moveEaseType = Even;
    bool isScale = false;
    glm::vec3 endScale{1};
    float scaleDuration = 0;
    engine::Curve scaleEaseType = Even;
    bool isRotate = false;
    glm::vec3 endRotation{0};
    float rotationDuration = 0;
    engine::Curve rotationEaseType = Even;
    bool isFade = false;
    float endAlpha = 1;
    float alphaDuration = 0;
    engine::Curve alphaEaseType = Even;
    bool isTextJump = false;
    int32_t textJumpEndValue = 0;
    float textJumpDuration = 0;
    engine::Curve textJumpEaseType = Even;
    bool isImageProgress = false;
    float imageProgressEndValue = 0;
    float imageProgressDuration = 0;
    engine::Curve imageProgressEaseType = Even;
    RECORD(TweenAnimationProperty, 0, isMove, endPosition, moveDuration, moveEaseType, isScale, endScale, scaleDuration,
           scaleEaseType, isRotate, endRotation, rotationDuration, rotationEaseType, isFade, endAlpha, alphaDuration,
           alphaEaseType, isTextJump, textJumpEndValue, textJumpDuration, textJumpEaseType, isImageProgress,
           imageProgressEndValue, imageProgressDuration, imageProgressEaseType)

    std::function<void()> Complete; // called when the longest change of the step has ended

    static TweenAnimationProperty GetTextJumpProperty(int32_t endValue, float duration, engine::Curve easeType,
                                                      std::function<void()> complete);
    static TweenAnimationProperty GetImageProgressProperty(float endValue, float duration, engine::Curve easeType,
                                                           std::function<void()> complete);
};

struct TweenEffectProperty {                          // an effect and its start time
    engine::Ref<ParticleController> effectController; // template to instantiate
    int32_t triggerAnimationIndex = 0;                // index of the step at which it starts
    float triggerAnimationProgress = 0;               // progress of that step's longest change, 0 to 1
    RECORD(TweenEffectProperty, 0, effectController, triggerAnimationIndex, triggerAnimationProgress)
};

// Plays a list of animation steps on an interface object, with particle effects at given times. Progress bars can fill
// up several times.
class AnimationEffectComponent : public engine::Component {
  public:
    enum Kind { Move, Scale, Rotate, Fade, TextJump, ImageProgress };

    // Stored fields.
    bool isHideAtEnd = true;
    engine::Ref<engine::Object> targetTransform; // unset: its own object
    glm::vec3 startPosition{0}, startScale{1}, startRotation{0};
    float startAlpha = 1;
    int32_t startTextValue = 0;
    float startImageProgress = 0;
    // Final value of the last move; endTextValue and endImageProgress are those of the text and the bar.
    glm::vec3 endPosition{0};
    int32_t endTextValue = 100;
    float endImageProgress = 1;
    std::vector<TweenAnimationProperty> animationList;
    std::vector<TweenEffectProperty> effectList;

    // A zero vector, value 0 and progress -1 keep the stored end values.
    void PlayAnimationAndEffect(glm::vec3 endPosition, int32_t endValue, float endProgress, bool isPreview);
    void SetOnCompleteCallback(std::function<void()> action) { m_onCompleteCallback = std::move(action); }
    void SetOnCompleteCallbackByProgressFill(std::function<void()> action); // action: called each time the bar is full
    void SetStartTextNumber(int32_t number) { m_startTextNumber = number; }
    void SetTargetStartValue();
    void UpdateImageProgressAnimation();
    int GetLastMoveIndex() const; // -1: none
    int GetLastTextJumpIndex() const;
    static int GetMaxDurationIndex(const TweenAnimationProperty& step); // returns a Kind

    void OnAwake() override;

  private:
    bool m_hasEndProgress = false; // PlayAnimationAndEffect was called with a progress
    struct Effect {                // an effect of the current playback
        engine::Ref<ParticleController> Shown;
        bool IsPlayed = false;
    };
    engine::Object& Target();
    std::vector<std::pair<int, engine::Tween>> MakeTweens(size_t index);
    engine::Tween CountText(int32_t to, float seconds);
    engine::Tween FillImage(float to, float seconds);
    void SetTweenOnUpdate(engine::Tween& tween, size_t step);

    std::vector<Effect> m_effects;
    engine::Sequence m_sequence;
    std::function<void()> m_onCompleteCallback, m_onCompleteCallbackByProgressFill;
    int32_t m_startTextNumber = 0;
};

} // namespace client
