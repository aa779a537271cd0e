#pragma once
#include <glm/ext/quaternion_float.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

// What the game computes with places and directions, with the limits that its rules count on. The world is left-handed:
// x to the right, y up, z forward; a positive turn about y goes from forward to the right. Angles are degrees.
namespace engine {

constexpr glm::vec3 WorldForward{0, 0, 1}, WorldRight{1, 0, 0}, WorldUp{0, 1, 0};

glm::vec3 Normalized(glm::vec3 v); // zero for one not longer than 1e-5
glm::vec2 Normalized(glm::vec2 v);
bool IsSame(glm::vec3 a, glm::vec3 b); // nearer than 1e-5
bool IsSame(glm::vec2 a, glm::vec2 b);
bool IsSame(float a, float b); // but for the last digits

float Clamp01(float value);
float Lerp(float from, float to, float share); // the share is kept within 0 to 1
glm::vec3 Lerp(glm::vec3 from, glm::vec3 to, float share);
glm::vec3 Slerp(glm::vec3 from, glm::vec3 to, float share); // turns the direction and changes the length evenly
float LerpAngle(float from, float to, float share);         // the shorter way round
float AngleBetween(glm::vec3 a, glm::vec3 b);               // 0 to 180; 0 when one is zero
float SignedAngle(glm::vec2 from, glm::vec2 to);            // counter-clockwise positive

// A value that follows its target like a damped spring and never overshoots; the speed is kept by the caller.
float SmoothDamp(float value, float target, float& speed, float time, float seconds);
glm::vec3 SmoothDamp(glm::vec3 value, glm::vec3 target, glm::vec3& speed, float time, float seconds);

// About z first, then x, then y.
glm::quat FromAngles(glm::vec3 degrees);
glm::vec3 ToAngles(glm::quat rotation);                         // each from 0 to 360
glm::quat LookAlong(glm::vec3 forward, glm::vec3 up = WorldUp); // no turn for one shorter than 1e-5
glm::quat Slerp(glm::quat from, glm::quat to, float share);

} // namespace engine
