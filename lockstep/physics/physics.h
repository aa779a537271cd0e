#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/components.h"

// Queries against the map's static colliders and the entities' colliders, in fixed point. A query reads only the frame
// it is asked on: entities stand where the last physics step of that frame put them. Nothing here moves or pushes.
// The world reaches 1,024 units from the origin on each axis: a map with more is refused, an entity beyond isn't there.
namespace lockstep {

class FrameCore;
class SimMap;

constexpr int32_t WorldSize = 1024; // units from the origin, on each axis

enum class QueryHitOptions : int32_t {
    Statics = 1,
    Kinematics = 2, // entities' colliders
    Dynamics = 4,
    Triggers = 8,
    All = 15,
    Detailed = 1 << 15, // overlaps: fill in point and normal; without it the point is the collider's centre
};
constexpr QueryHitOptions operator|(QueryHitOptions a, QueryHitOptions b) { return QueryHitOptions(int(a) | int(b)); }

struct HitRecord3D {
    EntityHandle Entity;      // none: a static collider
    int32_t StaticIndex = -1; // -1: an entity
    int32_t Reserved = 0;
    FixedVector3 Point;    // line: where it enters; overlap: the collider's point nearest to the shape's centre
    FixedVector3 Normal;   // outward
    FixedNum CastDistance; // line: how far along, 0 to 1; 0 for a start inside
    bool operator==(const HitRecord3D&) const = default;
};

// Lives outside the frame. Hits at equal distance are in order of static index, then entity index.
class HitList3D {
  public:
    HitList3D() { m_hits.reserve(64); }
    int Count() const { return int(m_hits.size()); }
    void Reset() { m_hits.clear(); }
    void Add(const HitRecord3D& hit) { m_hits.push_back(hit); }
    HitRecord3D& Add() { return m_hits.emplace_back(); }
    HitRecord3D& operator[](int i) { return m_hits[size_t(i)]; }
    const HitRecord3D& operator[](int i) const { return m_hits[size_t(i)]; }
    HitRecord3D* begin() { return m_hits.data(); }
    HitRecord3D* end() { return m_hits.data() + m_hits.size(); }
    const HitRecord3D* begin() const { return m_hits.data(); }
    const HitRecord3D* end() const { return m_hits.data() + m_hits.size(); }
    HitRecord3D* Data() { return m_hits.data(); }
    // Ascending; ties by static index, then entity index, so every peer gets one order.
    void SortByCastDistance();
    void SortByDistanceTo(FixedVector3 point);
    bool operator==(const HitList3D&) const = default;

  private:
    std::vector<HitRecord3D> m_hits;
};
std::string ToText(const HitList3D& hits);
int32_t HashValue(const HitList3D& hits);

struct Shape3D {
    ColliderShape Kind = ColliderShape::None; // None: touches nothing
    FixedNum Radius;
    FixedVector3 HalfExtents;
    static Shape3D Sphere(FixedNum radius) { return {ColliderShape::Sphere, radius, {}}; }
    static Shape3D Box(FixedVector3 halfExtents) { return {ColliderShape::Box, {}, halfExtents}; }
};

// One per session: the map's colliders, scratch memory per thread, and the queries of the tick in hand.
class PhysicsEngine3D {
  public:
    PhysicsEngine3D(const SimMap* map, int threads, int entityCapacity);
    ~PhysicsEngine3D();

    // The engine's part of the frame: a block of this size whose used part it sets with FrameStore::SetLastBlockUsed.
    uint32_t FrameBytes() const;
    void Initialize(FrameCore& frame);
    void Serialize(FrameCore& frame, StateSerializer& s);

    // The physics step: places the entities' colliders, then answers the registered queries.
    void Step(FrameCore& frame);

    // At once, from any thread. Hits are appended, sorted by distance for lines and by index for overlaps.
    void LineCast(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitList3D& hits, int layerMask = -1,
                  QueryHitOptions options = QueryHitOptions::All);
    // Only the nearest; false: none.
    bool LineCastFirst(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitRecord3D& hit,
                       int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);
    void Overlap(const FrameCore& frame, const Shape3D& shape, FixedVector3 position, const FixedQuaternion& rotation,
                 HitList3D& hits, int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);

    // Registered before the step of a tick, answered by it, readable by any thread until the next tick registers its
    // first. Numbers go up by one. Simulation thread, or one slice at a time under the caller's lock.
    int AddLineQuery(FrameCore& frame, FixedVector3 start, FixedVector3 end, bool firstOnly = false, int layerMask = -1,
                     QueryHitOptions options = QueryHitOptions::All);
    int AddOverlapQuery(FrameCore& frame, const Shape3D& shape, FixedVector3 position, const FixedQuaternion& rotation,
                        int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);
    std::span<const HitRecord3D> Hits(int query) const; // an unknown number: no hits

  private:
    struct World;
    std::unique_ptr<World> m_world;
};

} // namespace lockstep
