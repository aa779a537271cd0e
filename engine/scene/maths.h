#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

// Vector and rotation maths with the tolerances that the game's rules rely on. The world is left-handed: x to the
// right, y up, z forward; a positive rotation about y turns from forward to the right. Angles are in degrees.
namespace engine {

constexpr glm::vec3 WorldForward{0, 0, 1}, WorldRight{1, 0, 0}, WorldUp{0, 1, 0};

glm::vec3 Normalized(glm::vec3 v); // zero if v is no longer than 1e-5
glm::vec2 Normalized(glm::vec2 v);
bool IsSame(glm::vec3 a, glm::vec3 b); // closer than 1e-5
bool IsSame(glm::vec2 a, glm::vec2 b);
bool IsSame(float a, float b); // equal up to rounding errors

float Clamp01(float value);
float Lerp(float from, float to, float share); // share is clamped to 0..1, here and below
glm::vec3 Lerp(glm::vec3 from, glm::vec3 to, float share);
glm::vec3 Slerp(glm::vec3 from, glm::vec3 to, float share); // interpolates direction and length
float LerpAngle(float from, float to, float share);         // the shorter way round
float AngleBetween(glm::vec3 a, glm::vec3 b);               // 0 to 180; 0 if either is zero
float SignedAngle(glm::vec2 from, glm::vec2 to);            // counter-clockwise positive

// Critically damped spring towards the target, without overshooting. The caller keeps the speed between calls. time:
// approximate duration of the movement; seconds: length of this step.
float SmoothDamp(float value, float target, float& speed, float time, float seconds);
glm::vec3 SmoothDamp(glm::vec3 value, glm::vec3 target, glm::vec3& speed, float time, float seconds);

// Euler angles, applied about z first, then x, then y.
glm::quat FromAngles(glm::vec3 degrees);
glm::vec3 ToAngles(glm::quat rotation);                         // each from 0 to 360
glm::quat LookAlong(glm::vec3 forward, glm::vec3 up = WorldUp); // identity if forward is shorter than 1e-5
glm::quat Slerp(glm::quat from, glm::quat to, float share);

} // namespace engine
