#include "lockstep/physics/physics.h"

#include <array>
#include <cstring>

#include "common/format.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/frame.h"
#include "lockstep/physics/body.h"

namespace lockstep {

using physics::Body;
using physics::Line;
using physics::LineHit;

namespace {

// The entities' colliders as the last step placed them, by entity index: bodies, then their entities.
struct Movers {
    int32_t Count;
    int32_t Reserved[15];

    Body* Bodies() { return reinterpret_cast<Body*>(this + 1); }
    EntityHandle* Entities() { return reinterpret_cast<EntityHandle*>(Bodies() + Count); }
    static uint32_t Bytes(int count) {
        return uint32_t(sizeof(Movers) + size_t(count) * (sizeof(Body) + sizeof(EntityHandle)));
    }
};
static_assert(sizeof(Movers) == 64);

Movers& MoversOf(const FrameCore& frame) { return *reinterpret_cast<Movers*>(frame.Store().Block(2)); }

bool Wants(QueryHitOptions options, QueryHitOptions kind) { return int(options) & int(kind); }

} // namespace

struct PhysicsEngine3D::World {
    struct Query {
        bool IsLine, FirstOnly;
        Shape3D Shape;
        FixedVector3 Start, End; // or position
        FixedQuaternion Rotation;
        int LayerMask;
        QueryHitOptions Options;
        int Thread;
        size_t First, Count;
    };
    std::vector<Body> Statics;
    std::vector<Query> Queries;
    bool Answered = false;
    int32_t Tick = 0;
    std::array<HitList3D, MaxSliceThreads> Answers; // by thread
    int EntityCapacity = 0;

    int Add(FrameCore& frame, const Query& query) {
        if (Answered || Tick != frame.Number()) Queries.clear();
        Answered = false;
        Tick = frame.Number();
        Queries.push_back(query);
        return int(Queries.size()) - 1;
    }
};

PhysicsEngine3D::PhysicsEngine3D(const SimMap* map, int, int entityCapacity) : m_world(std::make_unique<World>()) {
    m_world->EntityCapacity = (entityCapacity + 63) / 64 * 64;
    if (!map) return;
    for (const StaticCollider3D& c : map->StaticColliders) {
        Body body;
        if (!Place(body, c.Shape, c.LayerIndex, c.Position, c.Orientation, {}, c.HalfExtents, c.Radius, c.Height))
            throw common::DataError(
                common::Format("the map's collider \"{0}\" has no shape or reaches too far out", c.Name));
        m_world->Statics.push_back(body);
    }
}
PhysicsEngine3D::~PhysicsEngine3D() = default;

uint32_t PhysicsEngine3D::FrameBytes() const { return Movers::Bytes(m_world->EntityCapacity); }

void PhysicsEngine3D::Initialize(FrameCore& frame) {
    MoversOf(frame) = {};
    frame.Store().SetLastBlockUsed(Movers::Bytes(0));
}

void PhysicsEngine3D::Serialize(FrameCore& frame, StateSerializer& s) {
    Movers& movers = MoversOf(frame);
    movers.Count = s.Count(movers.Count, (sizeof(Body) + sizeof(EntityHandle)) * 8);
    if (movers.Count < 0 || movers.Count > m_world->EntityCapacity) {
        movers.Count = 0;
        throw common::DataError("a snapshot is damaged");
    }
    s.Raw(movers.Bodies(), size_t(movers.Count) * sizeof(Body));
    s.Raw(movers.Entities(), size_t(movers.Count) * sizeof(EntityHandle));
    if (s.Reading()) frame.Store().SetLastBlockUsed(Movers::Bytes(movers.Count));
}

void PhysicsEngine3D::Step(FrameCore& frame) {
    Movers& movers = MoversOf(frame);
    std::vector<EntityHandle> entities;
    int count = 0;
    for (auto [entity, collider] : frame.All<PhysicsCollider3D>()) {
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        if (!pose) continue;
        if (!Place(movers.Bodies()[count], collider->Shape, collider->Layer, pose->Position, pose->Rotation,
                   collider->Center, collider->HalfExtents, collider->Radius, collider->Height))
            continue;
        entities.push_back(entity);
        ++count;
    }
    movers.Count = count;
    std::copy(entities.begin(), entities.end(), movers.Entities());
    frame.Store().SetLastBlockUsed(Movers::Bytes(count));

    World& world = *m_world;
    if (world.Answered || world.Tick != frame.Number()) world.Queries.clear();
    world.Answered = true;
    for (HitList3D& answers : world.Answers) answers.Reset();
    for (World::Query& query : world.Queries) {
        query.Thread = ThreadIndex();
        HitList3D& hits = world.Answers[size_t(query.Thread)];
        query.First = size_t(hits.Count());
        if (HitRecord3D hit; query.IsLine && query.FirstOnly) {
            if (LineCastFirst(frame, query.Start, query.End, hit, query.LayerMask, query.Options)) hits.Add(hit);
        } else if (query.IsLine) {
            LineCast(frame, query.Start, query.End, hits, query.LayerMask, query.Options);
        } else {
            Overlap(frame, query.Shape, query.Start, query.Rotation, hits, query.LayerMask, query.Options);
        }
        query.Count = size_t(hits.Count()) - query.First;
    }
}

void PhysicsEngine3D::LineCast(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitList3D& hits,
                               int layerMask, QueryHitOptions options) {
    FixedVector3 way = end - start;
    Line line{{start.X.Raw, start.Y.Raw, start.Z.Raw}, {way.X.Raw, way.Y.Raw, way.Z.Raw}, {}};
    HitList3D found;
    auto test = [&](const Body& body, EntityHandle entity, int index) {
        LineHit hit;
        if (!(uint32_t(layerMask) >> body.Layer & 1) || !HitBody(body, line, hit)) return;
        HitRecord3D record{entity, index, 0, {}, {}, {}};
        Describe(body, line, hit, record);
        found.Add(record);
    };
    if (Wants(options, QueryHitOptions::Statics))
        for (size_t i = 0; i < m_world->Statics.size(); ++i) test(m_world->Statics[i], {}, int(i));
    Movers& movers = MoversOf(frame);
    if (Wants(options, QueryHitOptions::Kinematics))
        for (int i = 0; i < movers.Count; ++i) test(movers.Bodies()[i], movers.Entities()[i], -1);
    found.SortByCastDistance();
    for (const HitRecord3D& hit : found) hits.Add(hit);
}

bool PhysicsEngine3D::LineCastFirst(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitRecord3D& hit,
                                    int layerMask, QueryHitOptions options) {
    HitList3D hits;
    LineCast(frame, start, end, hits, layerMask, options);
    if (hits.Count()) hit = hits[0];
    return hits.Count() > 0;
}

void PhysicsEngine3D::Overlap(const FrameCore& frame, const Shape3D& shape, FixedVector3 position,
                              const FixedQuaternion& rotation, HitList3D& hits, int layerMask,
                              QueryHitOptions options) {
    Body around;
    if (!Place(around, shape.Kind, 0, position, rotation, {}, shape.HalfExtents, shape.Radius, {})) return;
    bool box = shape.Kind == ColliderShape::Box;
    int64_t center[3] = {around.Center[0], around.Center[1], around.Center[2]};
    uint64_t reach = box ? physics::AnyDistance : uint64_t(around.Half[0]) << 4;
    auto test = [&](const Body& body, EntityHandle entity, int index) {
        if (!(uint32_t(layerMask) >> body.Layer & 1) || (box && !Touches(around, body))) return;
        HitRecord3D record{entity, index, 0, {}, {}, {}};
        if (Near(body, center, reach, &record)) hits.Add(record);
    };
    if (Wants(options, QueryHitOptions::Statics))
        for (size_t i = 0; i < m_world->Statics.size(); ++i) test(m_world->Statics[i], {}, int(i));
    Movers& movers = MoversOf(frame);
    if (Wants(options, QueryHitOptions::Kinematics))
        for (int i = 0; i < movers.Count; ++i) test(movers.Bodies()[i], movers.Entities()[i], -1);
}

int PhysicsEngine3D::AddLineQuery(FrameCore& frame, FixedVector3 start, FixedVector3 end, bool firstOnly, int layerMask,
                                  QueryHitOptions options) {
    return m_world->Add(frame, {true, firstOnly, {}, start, end, {}, layerMask, options, 0, 0, 0});
}

int PhysicsEngine3D::AddOverlapQuery(FrameCore& frame, const Shape3D& shape, FixedVector3 position,
                                     const FixedQuaternion& rotation, int layerMask, QueryHitOptions options) {
    return m_world->Add(frame, {false, false, shape, position, {}, rotation, layerMask, options, 0, 0, 0});
}

std::span<const HitRecord3D> PhysicsEngine3D::Hits(int query) const {
    const World& world = *m_world;
    if (!world.Answered || query < 0 || size_t(query) >= world.Queries.size()) return {};
    const World::Query& q = world.Queries[size_t(query)];
    return {world.Answers[size_t(q.Thread)].begin() + q.First, q.Count};
}

} // namespace lockstep
