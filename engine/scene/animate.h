#pragma once

// Animation systems (tweens, clips) update after the components' OnFrame and before OnLateFrame.
namespace engine {

using AnimateStep = void (*)(float seconds, float unscaledSeconds);
bool AddAnimateStep(AnimateStep step);
void Animate(float seconds, float unscaledSeconds); // called by Scene::Step

} // namespace engine
