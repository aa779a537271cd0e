#pragma once
#include "lockstep/physics/physics.h"
#include "sim/model/env_info.h"
#include "tools/training/sensor_entity.h"

// Angles are in degrees on the ground plane. Polar angles go from +X towards +Z. Normalized angles start at -Z and
// divide into sectors of 30 degrees.
namespace training {

// Kinds of obstacles that stop a ray.
enum class RayHitType : uint8_t { Default = 0, Damageable = 1, Role = 2, Wall = 4, Npc = 8, All = 255 };
ENUM_NAMES(RayHitType, Default, Damageable, Role, Wall, Npc, All)

namespace TrainingUtils {

constexpr float Normalized = 100;        // divides distances, positions and health
constexpr float PropNormalized = 100000; // divides ids
constexpr float SectorDegrees = 30;
constexpr int SectorCount = 12;

Vec2 PolarToCartesian2D(float radius, float angle);
Vec2 Cartesian2DToPolar(Vec2 pos);      // length, angle
float NormalizeAngle(float angle);      // to [0, 360), from at most one turn outside
float NormalizePolarAngle(float polar); // polar + 90, normalized
int SectorOf(Vec2 direction);
Vec2 BuildAxisByAngle(float value, int index); // value: -1 to 1 within the sector
Vec2 BuildAxisByAngle(float value);            // value: -1 to 1 for the full circle

void UpdateSensorEntity(sim::Frame& frame, const Body& body, const sim::EnvEntity& seen, bool isSelf,
                        SensorEntity& record);
// Index of the first hit on a static collider or an obstacle that hitType includes; -1: none.
int GetHitObstacleIndex(sim::Frame& frame, const sim::HitList3D& hits, RayHitType hitType);

} // namespace TrainingUtils
} // namespace training
