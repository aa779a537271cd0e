#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "lockstep/math/conversions.h"
#include "lockstep/math/quaternion.h"
#include "lockstep/math/vector.h"

// All conversions between the simulation's fixed-point numbers and the scene's floats.
namespace client {

using lockstep::ToFloat, lockstep::FromFloat;
inline glm::vec2 ToScene(lockstep::FixedVector2 v) { return {ToFloat(v.X), ToFloat(v.Y)}; }
inline glm::vec3 ToScene(lockstep::FixedVector3 v) { return {ToFloat(v.X), ToFloat(v.Y), ToFloat(v.Z)}; }
inline glm::quat ToScene(const lockstep::FixedQuaternion& q) {
    return {ToFloat(q.W), ToFloat(q.X), ToFloat(q.Y), ToFloat(q.Z)};
}
// For inputs and commands only: nothing else may carry the scene's values into the simulation.
inline lockstep::FixedVector2 ToSim(glm::vec2 v) { return {FromFloat(v.x), FromFloat(v.y)}; }
inline lockstep::FixedVector3 ToSim(glm::vec3 v) { return {FromFloat(v.x), FromFloat(v.y), FromFloat(v.z)}; }

} // namespace client
