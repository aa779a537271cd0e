#pragma once

// What moves by itself (tweens, animations) has its step after the components' frame steps and before their late ones.
namespace engine {

using AnimateStep = void (*)(float seconds, float unscaledSeconds);
bool AddAnimateStep(AnimateStep step);
void Animate(float seconds, float unscaledSeconds); // for the scene

} // namespace engine
