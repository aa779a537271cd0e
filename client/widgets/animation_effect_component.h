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

// One step of a chain: what changes side by side, each with its end, seconds and easing.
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

    std::function<void()> Complete; // when its longest change has ended

    static TweenAnimationProperty GetTextJumpProperty(int32_t endValue, float duration, engine::Curve easeType,
                                                      std::function<void()> complete);
    static TweenAnimationProperty GetImageProgressProperty(float endValue, float duration, engine::Curve easeType,
                                                           std::function<void()> complete);
};

struct TweenEffectProperty {                          // an effect, and when it begins
    engine::Ref<ParticleController> effectController; // to be copied
    int32_t triggerAnimationIndex = 0;                // the step
    float triggerAnimationProgress = 0;               // the part of its longest change
    RECORD(TweenEffectProperty, 0, effectController, triggerAnimationIndex, triggerAnimationProgress)
};

// Plays a chain of steps on an object of the interface, with effects along the way. A bar may fill several times over.
class AnimationEffectComponent : public engine::Component {
  public:
    enum Kind { Move, Scale, Rotate, Fade, TextJump, ImageProgress };

    // Stored.
    bool isHideAtEnd = true;
    engine::Ref<engine::Object> targetTransform; // none: its own object
    glm::vec3 startPosition{0}, startScale{1}, startRotation{0};
    float startAlpha = 1;
    int32_t startTextValue = 0;
    float startImageProgress = 0;
    glm::vec3 endPosition{0}; // of the last move, the last count and the bar
    int32_t endTextValue = 100;
    float endImageProgress = 1;
    std::vector<TweenAnimationProperty> animationList;
    std::vector<TweenEffectProperty> effectList;

    // Zero, 0 and -1 keep what is set.
    void PlayAnimationAndEffect(glm::vec3 endPosition, int32_t endValue, float endProgress, bool isPreview);
    void SetOnCompleteCallback(std::function<void()> action) { m_onCompleteCallback = std::move(action); }
    void SetOnCompleteCallbackByProgressFill(std::function<void()> action); // after each time that the bar is full
    void SetStartTextNumber(int32_t number) { m_startTextNumber = number; }
    void SetTargetStartValue();
    void UpdateImageProgressAnimation();
    int GetLastMoveIndex() const; // -1: none
    int GetLastTextJumpIndex() const;
    static int GetMaxDurationIndex(const TweenAnimationProperty& step); // a Kind

    void OnAwake() override;

  private:
    bool m_hasEndProgress = false; // the caller says how full the bar gets
    struct Effect {                // of this play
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
