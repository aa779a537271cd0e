#pragma once

// What moves by itself in every frame, between the components' frame steps and their late ones.
namespace engine {

struct Animated {
    virtual void Advance(float seconds, float unscaledSeconds) = 0;

  protected:
    ~Animated() = default;
};
namespace AnimationSteps { // in the order in which they were added
void Add(Animated& each);
void Remove(Animated& each); // also from inside a step
} // namespace AnimationSteps

} // namespace engine
