#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "lockstep/math/conversions.h"
#include "lockstep/math/quaternion.h"
#include "lockstep/math/vector.h"

// The only place where the simulation's numbers become the scene's and back.
namespace client {

using lockstep::ToFloat, lockstep::FromFloat;
inline glm::vec2 ToScene(lockstep::FixedVector2 v) { return {ToFloat(v.X), ToFloat(v.Y)}; }
inline glm::vec3 ToScene(lockstep::FixedVector3 v) { return {ToFloat(v.X), ToFloat(v.Y), ToFloat(v.Z)}; }
inline glm::quat ToScene(const lockstep::FixedQuaternion& q) {
    return {ToFloat(q.W), ToFloat(q.X), ToFloat(q.Y), ToFloat(q.Z)};
}
// For inputs and commands only: what steers the simulation travels through them.
inline lockstep::FixedVector2 ToSim(glm::vec2 v) { return {FromFloat(v.x), FromFloat(v.y)}; }
inline lockstep::FixedVector3 ToSim(glm::vec3 v) { return {FromFloat(v.x), FromFloat(v.y), FromFloat(v.z)}; }

} // namespace client
