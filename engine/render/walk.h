#pragma once
#include <array>

#include "engine/render/model.h"

namespace engine {

// A walk computed from the way: legs and arms swing against each other, the body bobs twice a step and leans.
std::array<glm::mat4, JointCount> WalkPose(float phase, float speed, bool armed, float recoil);
inline std::array<glm::mat4, JointCount> RestPose() { return WalkPose(0, 0, false, 0); }

} // namespace engine
