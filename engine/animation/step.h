#pragma once

// Updates tweens, animations and other animated objects each frame, after the components' OnFrame and before
// OnLateFrame.
namespace engine {

struct Animated {
    virtual void Advance(float seconds, float unscaledSeconds) = 0;

  protected:
    ~Animated() = default;
};
namespace AnimationSteps { // called in the order of their addition
void Add(Animated& each);
void Remove(Animated& each); // allowed during a step
} // namespace AnimationSteps

} // namespace engine
