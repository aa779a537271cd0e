#pragma once
#include "common/enum_names.h"
#include "lockstep/frame/component.h"

// The framework's own components.
namespace lockstep {

class EntityViewAsset;
class NavAgentSettings;

struct Pose3D {
    FixedVector3 Position;
    FixedQuaternion Rotation;
    RECORD(Pose3D, 311, Position, Rotation)

    FixedVector3 Forward() const { return Rotation.Forward(); }
    FixedVector3 EulerAngles() const { return Rotation.EulerAngles(); }
    FixedVector3 TransformPoint(FixedVector3 local) const { return Position + Rotation * local; }
};

enum class ColliderShape : int32_t { None, Sphere, Capsule, Box };
ENUM_NAMES(ColliderShape, None, Sphere, Capsule, Box)

// A collider that moves with its entity. It is found by physics queries, but physics never moves it.
struct PhysicsCollider3D {
    ColliderShape Shape = ColliderShape::None;
    int32_t Layer = 0;
    FixedNum Radius;          // sphere, capsule
    FixedNum Height;          // capsule: from end to end
    FixedVector3 Center;      // in the entity's space
    FixedVector3 HalfExtents; // box
    RECORD(PhysicsCollider3D, 313, Shape, Layer, Radius, Height, Center, HalfExtents)
};

// The asset that displays the entity on the client.
struct EntityView {
    AssetRef<EntityViewAsset> Asset;
    RECORD(EntityView, 317, Asset)
};

// The map entity that this entity was created from: index + 1 in SimMap::Entities.
struct MapEntityLink {
    int32_t Index = 0;
    RECORD(MapEntityLink, 331, Index)
};

struct NavRegionMask {
    uint64_t Bits = 0;
    constexpr bool operator==(const NavRegionMask&) const = default;
    static constexpr NavRegionMask Default() { return {~uint64_t(0)}; } // every region
    RECORD(NavRegionMask, 337, Bits)
};

struct NavWaypoint {
    FixedVector3 Position;
    RECORD(NavWaypoint, 347, Position)
};

// Idle: no target, or no path to it. Searching: the next navigation step searches for a path. Arrived: the path is
// kept. Failed: the search in the current navigation step found no path.
enum class PathState : int32_t { Idle, Searching, Following, Arrived, Failed };

// Follows a path over the navigation mesh. The framework never moves the entity, but signals the direction to move in.
struct PathfinderComponent {
    static constexpr int MaxWaypoints = 32;
    int32_t Count = 0;   // waypoints of the current path
    int32_t Current = 0; // index of the next waypoint
    PathState State = PathState::Idle;
    int32_t SearchTick = 0; // tick of the last search
    int32_t Mesh = 0;       // index of the map's navigation mesh
    int32_t EndFlags = 0;   // WaypointFlags of the last waypoint; 0: the path was cut off there
    AssetRef<NavAgentSettings> Agent;
    lockstep::NavRegionMask RegionMask = lockstep::NavRegionMask::Default();
    FixedVector3 Target;
    std::array<FixedVector3, MaxWaypoints> Waypoints;
    RECORD(PathfinderComponent, 349, Count, Current, State, SearchTick, Mesh, EndFlags, Agent, RegionMask, Target,
           Waypoints)

    bool IsWithinLimits() const {
        bool hasPath = State == PathState::Following || State == PathState::Arrived;
        return Count >= (hasPath ? 1 : 0) && Count <= MaxWaypoints && Current >= 0 && Current < MaxWaypoints;
    }
};
// Games may add it to their agents. The framework doesn't use it.
struct SteeringComponent {
    FixedVector2 Velocity;
    FixedNum MaxSpeed;
    RECORD(SteeringComponent, 353, Velocity, MaxSpeed)
};
// Games may add it to their agents. The framework doesn't use it.
struct AvoidanceComponent {
    FixedNum Radius;
    int32_t Priority = 0;
    int32_t Reserved = 0;
    RECORD(AvoidanceComponent, 359, Radius, Priority, Reserved)
};

template <>
inline constexpr int ComponentId<Pose3D> = 1;
template <>
inline constexpr int ComponentId<PhysicsCollider3D> = 2;
template <>
inline constexpr int ComponentId<EntityView> = 3;
template <>
inline constexpr int ComponentId<MapEntityLink> = 4;
template <>
inline constexpr int ComponentId<PathfinderComponent> = 5;
template <>
inline constexpr int ComponentId<SteeringComponent> = 6;
template <>
inline constexpr int ComponentId<AvoidanceComponent> = 7;

} // namespace lockstep
