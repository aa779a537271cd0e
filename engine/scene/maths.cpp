#include "engine/scene/maths.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/quaternion.hpp>
#include <limits>

namespace engine {

constexpr float MinLength = 1e-5f;

glm::vec3 Normalized(glm::vec3 v) {
    float length = glm::length(v);
    return length > MinLength ? v / length : glm::vec3(0);
}
glm::vec2 Normalized(glm::vec2 v) {
    float length = glm::length(v);
    return length > MinLength ? v / length : glm::vec2(0);
}

bool IsSame(glm::vec3 a, glm::vec3 b) { return glm::dot(a - b, a - b) < MinLength * MinLength; }
bool IsSame(glm::vec2 a, glm::vec2 b) { return glm::dot(a - b, a - b) < MinLength * MinLength; }
bool IsSame(float a, float b) {
    float larger = std::max(std::abs(a), std::abs(b));
    return std::abs(a - b) < std::max(1e-6f * larger, 8 * std::numeric_limits<float>::denorm_min());
}

float Clamp01(float value) { return std::clamp(value, 0.f, 1.f); }
float Lerp(float from, float to, float share) { return from + (to - from) * Clamp01(share); }
glm::vec3 Lerp(glm::vec3 from, glm::vec3 to, float share) { return from + (to - from) * Clamp01(share); }

glm::vec3 Slerp(glm::vec3 from, glm::vec3 to, float share) {
    float fromLength = glm::length(from), toLength = glm::length(to);
    if (fromLength <= MinLength || toLength <= MinLength) return Lerp(from, to, share);
    glm::vec3 a = from / fromLength, b = to / toLength;
    float cosine = std::clamp(glm::dot(a, b), -1.f, 1.f);
    if (cosine > 0.9999f) return Lerp(from, to, share);
    glm::vec3 across = b - a * cosine; // perpendicular to a, towards b
    // Opposite directions: any axis will do.
    if (cosine < -0.9999f) across = glm::cross(a, std::abs(a.y) < 0.9f ? WorldUp : WorldRight);
    float angle = std::acos(cosine) * Clamp01(share);
    return (a * std::cos(angle) + glm::normalize(across) * std::sin(angle)) * Lerp(fromLength, toLength, share);
}

float LerpAngle(float from, float to, float share) { return from + std::remainder(to - from, 360.f) * Clamp01(share); }

float AngleBetween(glm::vec3 a, glm::vec3 b) {
    float lengths = std::sqrt(glm::dot(a, a) * glm::dot(b, b));
    if (lengths < 1e-15f) return 0;
    return glm::degrees(std::acos(std::clamp(glm::dot(a, b) / lengths, -1.f, 1.f)));
}

float SignedAngle(glm::vec2 from, glm::vec2 to) {
    float angle = AngleBetween({from, 0}, {to, 0});
    return from.x * to.y - from.y * to.x < 0 ? -angle : angle;
}

float SmoothDamp(float value, float target, float& speed, float time, float seconds) {
    if (seconds <= 0) return value;
    float rate = 2 / std::max(time, 0.0001f);
    float x = rate * seconds;
    float fade = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x); // approximates e to the power of -x
    float offset = value - target;
    float push = (speed + rate * offset) * seconds;
    speed = (speed - rate * push) * fade;
    float next = target + (offset + push) * fade;
    if ((target > value) != (next > target)) return next;
    speed = 0; // would overshoot: stay at the target
    return target;
}

glm::vec3 SmoothDamp(glm::vec3 value, glm::vec3 target, glm::vec3& speed, float time, float seconds) {
    for (int axis = 0; axis < 3; ++axis)
        value[axis] = SmoothDamp(value[axis], target[axis], speed[axis], time, seconds);
    return value;
}

glm::quat FromAngles(glm::vec3 degrees) {
    glm::vec3 radians = glm::radians(degrees);
    return glm::angleAxis(radians.y, WorldUp) * glm::angleAxis(radians.x, WorldRight) *
           glm::angleAxis(radians.z, WorldForward);
}

static float Within360(float degrees) {
    float angle = std::fmod(degrees, 360.f);
    return angle < 0 ? angle + 360 : angle;
}

glm::vec3 ToAngles(glm::quat q) {
    glm::mat3 m = glm::mat3_cast(glm::normalize(q)); // columns first: m[column][row]
    float sine = std::clamp(-m[2][1], -1.f, 1.f);
    glm::vec3 radians(std::asin(sine), 0, 0);
    if (std::abs(sine) < 0.99999f) {
        radians.y = std::atan2(m[2][0], m[2][2]);
        radians.z = std::atan2(m[0][1], m[1][1]);
    } else { // looking straight up or down: y and z turn about the same axis (gimbal lock)
        radians.y = std::atan2(-m[0][2], m[0][0]);
    }
    glm::vec3 degrees = glm::degrees(radians);
    return {Within360(degrees.x), Within360(degrees.y), Within360(degrees.z)};
}

glm::quat LookAlong(glm::vec3 forward, glm::vec3 up) {
    glm::vec3 z = Normalized(forward);
    if (z == glm::vec3(0)) return {1, 0, 0, 0};
    glm::vec3 x = Normalized(glm::cross(up, z));
    if (x == glm::vec3(0)) x = Normalized(glm::cross(std::abs(z.y) > 0.9f ? WorldForward * -z.y : WorldUp, z));
    return glm::quat_cast(glm::mat3(x, glm::cross(z, x), z));
}

glm::quat Slerp(glm::quat from, glm::quat to, float share) { return glm::slerp(from, to, Clamp01(share)); }

} // namespace engine
