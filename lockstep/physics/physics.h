#pragma once
#include <memory>
#include <vector>

#include "lockstep/frame/components.h"

// Collision queries against the map's static colliders and the entities' colliders, in fixed point. Nothing is moved or
// pushed. A query depends only on its frame, where entities are at their positions in the last physics step.
// The world extends 1,024 units from the origin on each axis. Larger maps are refused; entities outside are never hit.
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
    Detailed = 1 << 15, // overlaps: fills in point and normal; otherwise the point is the collider's centre
};
constexpr QueryHitOptions operator|(QueryHitOptions a, QueryHitOptions b) { return QueryHitOptions(int(a) | int(b)); }

struct HitRecord3D {
    EntityHandle Entity;      // none: a static collider
    int32_t StaticIndex = -1; // -1: an entity
    int32_t Reserved = 0;
    FixedVector3 Point;    // line: where it enters; overlap: the collider's point nearest to the shape's centre
    FixedVector3 Normal;   // outward
    FixedNum CastDistance; // line: position along it, 0 to 1; 0: starts inside
    bool operator==(const HitRecord3D&) const = default;
};

// The hits of a query. Not part of the frame.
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
    // Ascending; ties are sorted by static index, then entity index, so the order is the same on every peer.
    void SortByCastDistance();
    void SortByDistanceTo(FixedVector3 point);
    bool operator==(const HitList3D&) const = default;

  private:
    std::vector<HitRecord3D> m_hits;
};
std::string ToText(const HitList3D& hits);
int32_t HashValue(const HitList3D& hits);

struct Shape3D {
    ColliderShape Kind = ColliderShape::None; // None: overlaps nothing
    FixedNum Radius;
    FixedVector3 HalfExtents;
    static Shape3D Sphere(FixedNum radius) { return {ColliderShape::Sphere, radius, {}}; }
    static Shape3D Box(FixedVector3 halfExtents) { return {ColliderShape::Box, {}, halfExtents}; }
};

// The collision queries of a session: the map's colliders, temporary memory for each thread, and the current tick's
// queries.
class PhysicsEngine3D {
  public:
    PhysicsEngine3D(const SimMap* map, int threads, int entityCapacity);
    ~PhysicsEngine3D();

    // Size of the engine's block in the frame. FrameStore::SetLastBlockUsed tells how much of it is used.
    uint32_t FrameBytes() const;
    void Initialize(FrameCore& frame);
    void Serialize(FrameCore& frame, StateSerializer& s);

    // The physics step: updates the entities' colliders, then answers the registered queries.
    void Step(FrameCore& frame);

    // These answer at once, on any thread. Hits are appended, sorted by distance for lines and by index for overlaps.
    void LineCast(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitList3D& hits, int layerMask = -1,
                  QueryHitOptions options = QueryHitOptions::All);
    // The nearest hit only; false: none.
    bool LineCastFirst(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitRecord3D& hit,
                       int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);
    void Overlap(const FrameCore& frame, const Shape3D& shape, FixedVector3 position, const FixedQuaternion& rotation,
                 HitList3D& hits, int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);

    // Registers a query, to be answered in this tick's physics step, and returns its number, counting up from 0. The
    // answers can be read by any thread until the next query is registered. Call on the simulation thread, or from one
    // slice at a time.
    int AddLineQuery(FrameCore& frame, FixedVector3 start, FixedVector3 end, bool firstOnly = false, int layerMask = -1,
                     QueryHitOptions options = QueryHitOptions::All);
    int AddOverlapQuery(FrameCore& frame, const Shape3D& shape, FixedVector3 position, const FixedQuaternion& rotation,
                        int layerMask = -1, QueryHitOptions options = QueryHitOptions::All);
    std::span<const HitRecord3D> Hits(int query) const; // empty for an unknown number

  private:
    struct World;
    std::unique_ptr<World> m_world;
};

} // namespace lockstep
