#pragma once
#include "lockstep/physics/physics.h"
#include "sim/model/env_info.h"
#include "tools/training/sensor_entity.h"

// Angles in degrees, seen from above with X to the right and Z up: the polar angle counts from X towards Z. Sectors are
// 30 degrees wide and count the normalised angle, which begins at -Z.
namespace training {

// The kinds of obstacles that a ray stops at.
enum class RayHitType : uint8_t { Default = 0, Damageable = 1, Role = 2, Wall = 4, Npc = 8, All = 255 };
ENUM_NAMES(RayHitType, Default, Damageable, Role, Wall, Npc, All)

namespace TrainingUtils {

constexpr float Normalized = 100;        // divides distances, positions and health
constexpr float PropNormalized = 100000; // divides ids
constexpr float SectorDegrees = 30;
constexpr int SectorCount = 12;

Vec2 PolarToCartesian2D(float radius, float angle);
Vec2 Cartesian2DToPolar(Vec2 pos);      // length, angle
float NormalizeAngle(float angle);      // in 0 to 360, of at most one turn more or less
float NormalizePolarAngle(float polar); // polar + 90, the same way
int SectorOf(Vec2 direction);
Vec2 BuildAxisByAngle(float value, int index); // value: -1 to 1 within the sector
Vec2 BuildAxisByAngle(float value);            // -1 to 1 all around

void UpdateSensorEntity(sim::Frame& frame, const Body& body, const sim::EnvEntity& seen, bool isSelf,
                        SensorEntity& record);
// The first hit that counts, of hits in order; -1: none. Static colliders always count.
int GetHitObstacleIndex(sim::Frame& frame, const sim::HitList3D& hits, RayHitType hitType);

} // namespace TrainingUtils
} // namespace training
