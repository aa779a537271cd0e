#pragma once
#include <functional>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <memory>

#include "engine/animation/curve.h"
#include "engine/reflect/kind.h"
#include "engine/scene/component.h"

// Changes that run by themselves over some seconds, from the value that is there when they begin:
//     TweenScale(Owner(), vec3(1), 0.2f).Ease(Ease::OutBack).OnComplete([this] { ... });
//     Sequence().Append(TweenAlpha(icon, 0, 0.3f)).Join(TweenPosition(icon, up, 0.3f)).Loops(-1, true);
// Several may run on one target. When the target is destroyed its tween ends without any callback. All calls are also
// safe from inside the callbacks. Keep the Tween to end it early; dropping it lets it run.
namespace engine {

class Tween {
  public:
    Tween() = default; // none: every call does nothing
    Tween& Ease(engine::Ease way);
    Tween& Ease(const Curve& curve);                  // its value at progress 0 to 1
    Tween& Loops(int count, bool isPingPong = false); // -1: for ever
    Tween& Delay(float seconds);
    Tween& From();                          // runs from the given value to the one that is there
    Tween& EndWith(const Referable& owner); // ends, without callbacks, when that is destroyed
    Tween& OnStart(std::function<void()> call);
    Tween& OnUpdate(std::function<void(float elapsed)> call); // 0 to 1, over all loops
    Tween& OnComplete(std::function<void()> call);            // not after Kill
    Tween& OnKill(std::function<void()> call);                // whenever it goes: killed or completed

    void Pause();
    void Play();     // on; one runs as soon as it is made
    void Kill();     // stops where it is
    void Complete(); // jumps to its end; one that loops for ever to the end of this loop
    void Restart();
    bool IsAlive() const; // false once completed or killed

    struct State;
    explicit Tween(std::shared_ptr<State> state) : m_state(std::move(state)) {}

  protected:
    friend class Sequence;
    State& It() const;
    std::shared_ptr<State> m_state;
};

// Tweens one after another or side by side. What is added belongs to the sequence and runs by its time.
class Sequence : public Tween {
  public:
    Sequence();                    // runs as soon as it is made
    Sequence& Append(Tween tween); // after all before it
    Sequence& Join(Tween tween);   // together with the last one added
    Sequence& Wait(float seconds);
    Sequence& Call(std::function<void()> call); // at that moment
};

Tween TweenPosition(Object& target, glm::vec3 to, float seconds); // within its parent; of the interface's: its Rect's
Tween TweenWorldPosition(Object& target, glm::vec3 to, float seconds);
Tween TweenScale(Object& target, glm::vec3 to, float seconds);
Tween TweenAngles(Object& target, glm::vec3 toDegrees, float seconds); // the shorter way round
Tween TweenAlpha(Object& target, float to, float seconds);             // of its group, else of its picture or text
Tween TweenColor(Object& target, Color to, float seconds);
// Any value by its name: see AnimatedValue. "Position.x": the others stay free.
Tween TweenNamed(Object& target, std::string_view value, glm::vec4 to, float seconds);
// A number of one's own.
Tween TweenValue(float from, float to, float seconds, std::function<void(float)> set);
Tween TweenValue(std::function<float()> get, float to, float seconds, std::function<void(float)> set);
Tween TweenValue(std::function<glm::vec2()> get, glm::vec2 to, float seconds, std::function<void(glm::vec2)> set);

void KillTweens(const Referable& target); // all that run on it, and those that end with it
void StepTweens(float seconds);           // for the frame

} // namespace engine
