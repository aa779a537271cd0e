#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <memory>

#include "engine/animation/curve.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component.h"

// Animations of a value over time, from its current value to a given one:
//     TweenScale(Owner(), vec3(1), 0.2f).Ease(Ease::OutBack).OnComplete([this] { ... });
//     Sequence().Append(TweenAlpha(icon, 0, 0.3f)).Join(TweenPosition(icon, up, 0.3f)).Loops(-1, true);
// Several can run on one target. If the target is destroyed, the tween ends without callbacks. All functions can be
// called from within callbacks. Keep the Tween only to control it; it runs on when the handle is destroyed.
namespace engine {

class Tween {
  public:
    Tween() = default; // an empty handle, on which all calls have no effect
    Tween& Ease(engine::Ease ease);
    Tween& Ease(const Curve& curve);                  // from progress to value, both 0 to 1
    Tween& Loops(int count, bool isPingPong = false); // count -1: endless
    Tween& Delay(float seconds);
    Tween& From();                          // runs from the given value to the current one
    Tween& EndWith(const Referable& owner); // also ends, without callbacks, when `owner` is destroyed
    Tween& OnStart(std::function<void()> call);
    Tween& OnUpdate(std::function<void(float elapsed)> call); // elapsed: 0 to 1 over all loops; if endless, over each
    Tween& OnComplete(std::function<void()> call);            // not called after Kill
    Tween& OnKill(std::function<void()> call);                // called whenever it ends, killed or completed

    void Pause();
    void Play();     // resumes; a new tween runs at once
    void Kill();     // stops at the current value
    void Complete(); // jumps to the end; an endless tween to the end of its current loop
    void Restart();
    bool IsAlive() const; // false once completed or killed

    struct State;
    explicit Tween(std::shared_ptr<State> state) : m_state(std::move(state)) {}

  protected:
    friend class Sequence;
    State& It() const;
    std::shared_ptr<State> m_state;
};

// Runs tweens one after another or in parallel. Added tweens belong to the sequence and follow its time.
class Sequence : public Tween {
  public:
    Sequence();                    // runs at once
    Sequence& Append(Tween tween); // starts after all previous ones
    Sequence& Join(Tween tween);   // starts together with the last added one
    Sequence& Wait(float seconds);
    Sequence& Call(std::function<void()> call); // at this position of the sequence
};

// Local position; of interface objects, Rect::Position.
Tween TweenPosition(Object& target, glm::vec3 to, float seconds);
Tween TweenWorldPosition(Object& target, glm::vec3 to, float seconds);
Tween TweenScale(Object& target, glm::vec3 to, float seconds);
Tween TweenAngles(Object& target, glm::vec3 toDegrees, float seconds); // takes the shorter way round
Tween TweenAlpha(Object& target, float to, float seconds);             // of its Group, otherwise of its image or text
Tween TweenColor(Object& target, Color to, float seconds);
// Animates any value that AnimatedValue can name. "Position.x" leaves the other axes free.
Tween TweenNamed(Object& target, std::string_view value, glm::vec4 to, float seconds);
// Animates a number through callbacks.
Tween TweenValue(float from, float to, float seconds, std::function<void(float)> set);
Tween TweenValue(std::function<float()> get, float to, float seconds, std::function<void(float)> set);
Tween TweenValue(std::function<glm::vec2()> get, glm::vec2 to, float seconds, std::function<void(glm::vec2)> set);

void KillTweens(const Referable& target); // kills all tweens on the target, and those with EndWith(target)
void StepTweens(float seconds);           // called once a frame

} // namespace engine
