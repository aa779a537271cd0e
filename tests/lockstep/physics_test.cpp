#include "lockstep/physics/physics.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "lockstep/assets/map.h"
#include "lockstep/frame/frame.h"
#include "lockstep/physics/body.h"

// Compares every result with a reference implementation in doubles: the distance of a point to a shape. A line hits a
// convex shape where that distance, which has a single minimum along the line, becomes zero.
namespace {

using namespace lockstep;

struct Vector {
    double X = 0, Y = 0, Z = 0;
    Vector operator+(Vector b) const { return {X + b.X, Y + b.Y, Z + b.Z}; }
    Vector operator-(Vector b) const { return {X - b.X, Y - b.Y, Z - b.Z}; }
    Vector operator*(double s) const { return {X * s, Y * s, Z * s}; }
};
double Dot(Vector a, Vector b) { return a.X * b.X + a.Y * b.Y + a.Z * b.Z; }
double Length(Vector a) { return std::sqrt(Dot(a, a)); }
Vector Cross(Vector a, Vector b) { return {a.Y * b.Z - a.Z * b.Y, a.Z * b.X - a.X * b.Z, a.X * b.Y - a.Y * b.X}; }
double Real(FixedNum n) { return double(n.Raw) / 65536; }
Vector Real(FixedVector3 v) { return {Real(v.X), Real(v.Y), Real(v.Z)}; }

struct Solid {
    ColliderShape Shape;
    Vector Center, Half;
    double Radius, Axis; // capsule: half its axis
    double Turn[4];
    int Layer;

    Vector Rotate(Vector v, double sign) const {
        Vector q = Vector{Turn[0], Turn[1], Turn[2]} * sign;
        Vector t = Cross(q, v) * 2;
        return v + t * Turn[3] + Cross(q, t);
    }
    // The point nearest to p of the solid, enlarged by `more`; p itself if it is inside.
    Vector Nearest(Vector p, double more = 0) const {
        Vector v = Rotate(p - Center, -1);
        Vector core = Shape == ColliderShape::Box ? Vector{std::max(std::min(v.X, Half.X + more), -Half.X - more),
                                                           std::max(std::min(v.Y, Half.Y + more), -Half.Y - more),
                                                           std::max(std::min(v.Z, Half.Z + more), -Half.Z - more)}
                                                  : Vector{0, std::clamp(v.Y, -Axis, Axis), 0};
        double away = Length(v - core), radius = Shape == ColliderShape::Box ? 0 : Radius + more;
        if (away <= radius) return p;
        return Center + Rotate(core + (v - core) * (radius / away), 1);
    }
    double Distance(Vector p) const { // negative inside
        Vector v = Rotate(p - Center, -1);
        if (Shape != ColliderShape::Box) return Length(v - Vector{0, std::clamp(v.Y, -Axis, Axis), 0}) - Radius;
        Vector d{std::abs(v.X) - Half.X, std::abs(v.Y) - Half.Y, std::abs(v.Z) - Half.Z};
        return Length({std::max(d.X, 0.0), std::max(d.Y, 0.0), std::max(d.Z, 0.0)}) +
               std::min(std::max({d.X, d.Y, d.Z}), 0.0);
    }
    double Size() const { return Shape == ColliderShape::Box ? Length(Half) : Radius + Axis; }
    // The line's smallest distance to the solid, and the position along the line at which it enters.
    std::pair<double, double> Cast(Vector start, Vector delta) const {
        double low = 0, high = 1;
        for (int i = 0; i < 60; ++i) {
            double a = low + (high - low) / 3, b = high - (high - low) / 3;
            (Distance(start + delta * a) <= Distance(start + delta * b) ? high : low) =
                Distance(start + delta * a) <= Distance(start + delta * b) ? b : a;
        }
        double nearest = Distance(start + delta * low);
        if (Distance(start) <= 0) return {std::min(nearest, Distance(start)), 0};
        high = low;
        low = 0;
        for (int i = 0; i < 50; ++i) (Distance(start + delta * ((low + high) / 2)) > 0 ? low : high) = (low + high) / 2;
        return {nearest, high};
    }
};

class Ground {
  public:
    using Draw = std::mt19937;
    explicit Ground(int threads = 1) {
        ComponentRegistry::Initialize(nullptr);
        m_settings.Session.Threads = threads;
        m_settings.Session.MinParallelMicros = 0;
    }
    static int64_t Below(Draw& draw, int64_t limit) { return int64_t(draw() % uint64_t(limit)); }
    static FixedVector3 Place(Draw& draw, int64_t side, int64_t height) {
        int64_t x = Below(draw, side << 16) - (side << 15), y = Below(draw, height << 16),
                z = Below(draw, side << 16) - (side << 15);
        return {FixedNum::FromRaw(x), FixedNum::FromRaw(y), FixedNum::FromRaw(z)};
    }
    static FixedQuaternion Turn(Draw& draw, bool upright) {
        FixedQuaternion q;
        double length = 0;
        double part[4];
        do {
            for (double& p : part) p = double(Below(draw, 2001) - 1000);
            if (upright) part[0] = part[2] = 0;
            length = std::sqrt(part[0] * part[0] + part[1] * part[1] + part[2] * part[2] + part[3] * part[3]);
        } while (length < 100);
        int i = 0;
        for (FixedNum* to : {&q.X, &q.Y, &q.Z, &q.W}) *to = FixedNum::FromRaw(std::lround(part[i++] / length * 65536));
        return q;
    }

    void AddStatic(ColliderShape shape, FixedVector3 position, FixedQuaternion turn, FixedVector3 half,
                   FixedNum radius = 0, FixedNum height = 0, int layer = 0) {
        StaticCollider3D c;
        c.Shape = shape;
        c.Position = position;
        c.Orientation = turn;
        c.HalfExtents = half;
        c.Radius = radius;
        c.Height = height;
        c.LayerIndex = layer;
        Map.StaticColliders.push_back(c);
        Statics.push_back(MakeSolid(shape, position, turn, half, radius, height, layer));
    }
    EntityHandle AddMover(ColliderShape shape, FixedVector3 position, FixedQuaternion turn, FixedVector3 half,
                          FixedNum radius = 0, FixedNum height = 0, int layer = 0) {
        EntityHandle e = Frame().Create();
        Frame().Set(e, Pose3D{position, turn});
        Frame().Set(e, PhysicsCollider3D{shape, layer, radius, height, {}, half});
        Movers.push_back(MakeSolid(shape, position, turn, half, radius, height, layer));
        return e;
    }
    void AddRandom(Draw& draw, int statics, int movers, int side) {
        for (int i = 0; i < statics + movers; ++i) {
            auto shape = i >= statics || Below(draw, 4) == 0 ? ColliderShape(1 + Below(draw, 3)) : ColliderShape::Box;
            FixedVector3 place = Place(draw, side, 3), half = Place(draw, 1, 1);
            half = {Abs(half.X) * (1 + int(Below(draw, 12))), half.Y + FixedNum::Half(), Abs(half.Z) * 4};
            FixedNum radius = FixedNum::FromRaw(3000 + Below(draw, 80000)),
                     height = radius * 2 + FixedNum::FromRaw(Below(draw, 200000));
            FixedQuaternion turn = Turn(draw, Below(draw, 3) != 0);
            int layer = int(Below(draw, 3));
            if (i < statics)
                AddStatic(shape, place, turn, half, radius, height, layer);
            else
                AddMover(shape, place, turn, half, radius, height, layer);
        }
    }

    FrameSharedContext& Context() {
        if (!m_context) {
            m_settings.Map = &Map;
            m_context = std::make_unique<FrameSharedContext>(std::move(m_settings));
        }
        return *m_context;
    }
    FrameCore& Frame() {
        if (!m_frame) m_frame = std::make_unique<FrameCore>(Context());
        return *m_frame;
    }
    PhysicsEngine3D& Physics() { return Context().Physics(); }
    HitList3D Cast(FixedVector3 start, FixedVector3 end, int layers = -1,
                   QueryHitOptions options = QueryHitOptions::All) {
        HitList3D hits;
        Physics().LineCast(Frame(), start, end, hits, layers, options);
        return hits;
    }
    HitList3D Touch(const Shape3D& shape, FixedVector3 at, FixedQuaternion turn = {}) {
        HitList3D hits;
        Physics().Overlap(Frame(), shape, at, turn, hits, -1, QueryHitOptions::All | QueryHitOptions::Detailed);
        return hits;
    }

    SimMap Map;
    std::vector<Solid> Statics, Movers;

    static Solid MakeSolid(ColliderShape shape, FixedVector3 position, FixedQuaternion turn, FixedVector3 half,
                           FixedNum radius, FixedNum height, int layer) {
        Solid s{shape,
                Real(position),
                Real(half),
                Real(radius),
                shape == ColliderShape::Capsule ? std::max(Real(height) / 2 - Real(radius), 0.0) : 0.0,
                {0, 0, 0, 1},
                layer};
        double q[4] = {Real(turn.X), Real(turn.Y), Real(turn.Z), Real(turn.W)};
        double length = std::sqrt(q[0] * q[0] + q[1] * q[1] + q[2] * q[2] + q[3] * q[3]);
        if (length > 0)
            for (int i = 0; i < 4; ++i) s.Turn[i] = q[i] / length;
        return s;
    }

  private:
    FrameSharedContext::Settings m_settings;
    std::unique_ptr<FrameSharedContext> m_context;
    std::unique_ptr<FrameCore> m_frame;
};

// The hit on a collider; null: none.
const HitRecord3D* HitOn(const HitList3D& hits, int index, bool isStatic, FrameCore& frame) {
    for (const HitRecord3D& hit : hits)
        if (isStatic ? hit.StaticIndex == index : hit.StaticIndex < 0 && hit.Entity == frame.EntityAt(index))
            return &hit;
    return nullptr;
}

constexpr double Unclear = 0.0002; // distances from a surface below this may count as a hit or not

TEST(Physics, LineCastsAgreeWithTheReference) {
    for (int world = 0; world < 3; ++world) {
        Ground::Draw draw(uint32_t(world) + 1);
        Ground ground;
        ground.AddRandom(draw, 400, world == 2 ? 200 : 60, 60);
        ground.Physics().Step(ground.Frame());
        int found = 0;
        for (int i = 0; i < 400; ++i) {
            FixedVector3 start = Ground::Place(draw, 64, 4), end = Ground::Place(draw, 64, 4);
            if (i % 4 == 0) end.Y = start.Y;
            if (i % 8 == 0) end.X = start.X;
            if (i % 50 == 0) end = {start.X, -5, start.Z};
            if (i % 16 == 1) end = start + (end - start) * FixedNum::FromRaw(1000);
            HitList3D hits = ground.Cast(start, end);
            Vector from = Real(start), delta = Real(end) - from;
            for (bool isStatic : {true, false}) {
                auto& solids = isStatic ? ground.Statics : ground.Movers;
                for (size_t s = 0; s < solids.size(); ++s) {
                    const HitRecord3D* hit = HitOn(hits, int(s), isStatic, ground.Frame());
                    double t =
                        std::clamp(Dot(solids[s].Center - from, delta) / std::max(Dot(delta, delta), 1e-12), 0.0, 1.0);
                    if (Length(from + delta * t - solids[s].Center) > solids[s].Size() + 0.01) {
                        ASSERT_FALSE(hit);
                        continue;
                    }
                    auto [nearest, part] = solids[s].Cast(from, delta);
                    if (std::abs(nearest) < Unclear) continue;
                    ASSERT_EQ(nearest < 0, hit != nullptr) << "line " << i << " collider " << s << " " << nearest;
                    if (!hit) continue;
                    ++found;
                    Vector point = Real(hit->Point), normal = Real(hit->Normal);
                    bool inside = solids[s].Distance(from) < 0;
                    EXPECT_LT(Length(point - from - delta * Real(hit->CastDistance)), 0.002);
                    EXPECT_NEAR(Length(normal), 1, 0.0002);
                    EXPECT_LT(Dot(normal, delta) / Length(delta), 0.0001);
                    if (inside) {
                        EXPECT_EQ(hit->CastDistance.Raw, 0);
                        EXPECT_EQ(hit->Point, start);
                        continue;
                    }
                    EXPECT_NEAR(solids[s].Distance(point), 0, 0.00005);
                    EXPECT_NEAR(solids[s].Distance(point + normal * 0.01), 0.01, 0.0002);
                    EXPECT_LT(Length(point - from - delta * part), nearest < -0.01 ? 0.0005 : 0.01);
                }
            }
            HitRecord3D first;
            ASSERT_EQ(ground.Physics().LineCastFirst(ground.Frame(), start, end, first), hits.Count() > 0);
            if (hits.Count()) {
                EXPECT_EQ(first, hits[0]);
            }
            HitList3D sorted = hits;
            sorted.SortByCastDistance();
            EXPECT_EQ(sorted, hits);
        }
        EXPECT_GT(found, 500);
    }
}

TEST(Physics, OverlapsAgreeWithTheReference) {
    Ground::Draw draw(5);
    Ground ground;
    ground.AddRandom(draw, 400, 100, 60);
    ground.Physics().Step(ground.Frame());
    int found = 0, boxes = 0;
    for (int i = 0; i < 600; ++i) {
        FixedVector3 at = Ground::Place(draw, 64, 4);
        double reach = i % 10 == 0 ? 20 : i % 3 ? 0.4 : 3;
        FixedNum radius = FixedNum::FromRaw(std::lround(reach * 65536));
        bool isBox = i % 3 == 0;
        FixedVector3 half{radius, 1, radius / 3};
        FixedQuaternion turn = Ground::Turn(draw, i % 2);
        Solid box = Ground::MakeSolid(ColliderShape::Box, at, turn, half, 0, 0, 0);
        HitList3D hits = ground.Touch(isBox ? Shape3D::Box(half) : Shape3D::Sphere(radius), at, turn);
        for (bool isStatic : {true, false}) {
            auto& solids = isStatic ? ground.Statics : ground.Movers;
            for (size_t s = 0; s < solids.size(); ++s) {
                const HitRecord3D* hit = HitOn(hits, int(s), isStatic, ground.Frame());
                const Solid& solid = solids[s];
                double apart = solid.Distance(Real(at));
                if (isBox) {
                    if (Length(solid.Center - Real(at)) > solid.Size() + box.Size()) {
                        ASSERT_FALSE(hit);
                        continue;
                    }
                    // Alternating projections onto two convex shapes converge to their nearest points.
                    auto gap = [&](double more) {
                        Vector a = solid.Center, b;
                        double last = 1e9, now = 1e8;
                        for (int step = 0; step < 20000 && now > 1e-7 && last - now > 1e-8; ++step) {
                            b = box.Nearest(a, more);
                            a = solid.Nearest(b, more);
                            last = now;
                            now = Length(a - b);
                        }
                        return now;
                    };
                    double loose = gap(0.005), tight = gap(-0.005);
                    if (loose > 0.001) {
                        ASSERT_FALSE(hit) << i << " " << s << " " << loose;
                    }
                    if (tight < 1e-7) {
                        ASSERT_TRUE(hit) << i << " " << s;
                    }
                    boxes += tight < 1e-7;
                } else {
                    if (std::abs(apart - Real(radius)) < Unclear) continue;
                    ASSERT_EQ(apart < Real(radius), hit != nullptr) << i << " " << s << " " << apart;
                }
                if (!hit) continue;
                ++found;
                Vector point = Real(hit->Point), normal = Real(hit->Normal);
                EXPECT_NEAR(solid.Distance(point), 0, 0.00005);
                EXPECT_NEAR(Length(point - Real(at)), std::abs(apart), 0.00005);
                EXPECT_NEAR(Length(normal), 1, 0.0002);
                if (std::abs(apart) > 0.01) {
                    EXPECT_NEAR(Dot(normal, Real(at) - point) / apart, 1, 0.002);
                }
            }
        }
    }
    EXPECT_GT(found, 2000);
    EXPECT_GT(boxes, 200);
}

// The grid must not change results, especially for lines along the borders of cells and through their corners.
TEST(Physics, GridDoesntChangeResults) {
    Ground::Draw draw(11);
    Ground ground;
    auto whole = [&](int limit) { return int(Ground::Below(draw, 2 * limit + 1)) - limit; };
    for (int i = 0; i < 500; ++i) {
        FixedVector3 at{whole(60), 1, whole(60)},
            half{1 + int(Ground::Below(draw, 4)), 1, 1 + int(Ground::Below(draw, 3))};
        ground.AddStatic(ColliderShape::Box, at, i % 3 ? FixedQuaternion::Identity() : Ground::Turn(draw, i % 2), half);
    }
    for (int i = 0; i < 150; ++i) ground.AddMover(ColliderShape::Box, {whole(64), 1, whole(64)}, {}, {1, 1, 1});
    ground.Physics().Step(ground.Frame());
    std::vector<physics::Body> bodies;
    for (const StaticCollider3D& c : ground.Map.StaticColliders) {
        physics::Body body;
        ASSERT_TRUE(Place(body, c.Shape, 0, c.Position, c.Orientation, {}, c.HalfExtents, 0, 0));
        bodies.push_back(body);
    }
    ground.Frame().ForEachEntity([&](EntityHandle e) {
        physics::Body body;
        ASSERT_TRUE(
            Place(body, ColliderShape::Box, 0, ground.Frame().Get<Pose3D>(e).Position, {}, {}, {1, 1, 1}, 0, 0));
        bodies.push_back(body);
    });
    int found = 0;
    for (int i = 0; i < 6000; ++i) {
        FixedVector3 start{whole(70), 1, whole(70)}, end{whole(70), 1, whole(70)};
        if (i % 2) end = start + FixedVector3{whole(9), 0, whole(9)};
        if (i % 5 == 0) end.X = start.X;
        if (i % 7 == 0) end.Z = start.Z;
        if (i % 11 == 0) end = start + FixedVector3{FixedNum(whole(9)) / 8, whole(1), FixedNum::FromRaw(whole(2))};
        HitList3D expected, hits = ground.Cast(start, end);
        physics::Line line{{start.X.Raw, start.Y.Raw, start.Z.Raw},
                           {(end - start).X.Raw, (end - start).Y.Raw, (end - start).Z.Raw},
                           {}};
        for (size_t b = 0; b < bodies.size(); ++b)
            if (physics::LineHit hit; HitBody(bodies[b], line, hit)) {
                HitRecord3D& record = expected.Add();
                bool isStatic = b < ground.Statics.size();
                if (isStatic) record.StaticIndex = int(b);
                if (!isStatic) record.Entity = ground.Frame().EntityAt(int(b - ground.Statics.size()));
                Describe(bodies[b], line, hit, record);
            }
        expected.SortByCastDistance();
        ASSERT_EQ(hits, expected) << i << " from " << ToText(start) << " to " << ToText(end);
        found += hits.Count();
        HitRecord3D first;
        ASSERT_EQ(ground.Physics().LineCastFirst(ground.Frame(), start, end, first), hits.Count() > 0);
        if (hits.Count()) {
            ASSERT_EQ(first, hits[0]);
        }
    }
    EXPECT_GT(found, 10000);
}

TEST(Physics, OrderLayersAndOptions) {
    Ground ground;
    // Boxes with their fronts in one plane: the line hits all of them at the same distance.
    for (int i = 0; i < 6; ++i) ground.AddStatic(ColliderShape::Box, {0, 1, 5}, {}, {1 + i, 1, 1}, 0, 0, i % 2);
    ground.AddStatic(ColliderShape::Sphere, {0, 1, 20}, {}, {}, 2, 0, 3);
    EntityHandle low = ground.AddMover(ColliderShape::Box, {0, 1, 6}, {}, {1, 1, 2}, 0, 0, 0);
    EntityHandle high = ground.AddMover(ColliderShape::Capsule, {0, 1, 5}, {}, {}, 1, 3, 1);
    ground.Physics().Step(ground.Frame());

    auto text = [&](const HitList3D& hits) {
        std::string all;
        for (const HitRecord3D& hit : hits)
            all += hit.StaticIndex >= 0 ? std::to_string(hit.StaticIndex)
                   : hit.Entity == low  ? "L"
                   : hit.Entity == high ? "H"
                                        : "?";
        return all;
    };
    struct {
        int Layers;
        QueryHitOptions Options;
        const char* Hits;
        const char* Touched;
    } cases[] = {{-1, QueryHitOptions::All, "012345LH6", "012345LH"},
                 {-1, QueryHitOptions::Statics, "0123456", "012345"},
                 {-1, QueryHitOptions::Kinematics, "LH", "LH"},
                 {-1, QueryHitOptions::Dynamics | QueryHitOptions::Triggers, "", ""},
                 {1 << 1, QueryHitOptions::All, "135H", "135H"},
                 {1 << 3 | 1, QueryHitOptions::Statics, "0246", "024"},
                 {0, QueryHitOptions::All, "", ""}};
    for (auto& c : cases) {
        HitList3D line = ground.Cast({0, 1, 0}, {0, 1, 30}, c.Layers, c.Options), sphere, box;
        EXPECT_EQ(text(line), c.Hits);
        ground.Physics().Overlap(ground.Frame(), Shape3D::Sphere(1), {0, 1, 5}, {}, sphere, c.Layers, c.Options);
        ground.Physics().Overlap(ground.Frame(), Shape3D::Box({1, 1, 1}), {0, 1, 5}, {}, box, c.Layers, c.Options);
        EXPECT_EQ(text(sphere), c.Touched);
        EXPECT_EQ(text(box), c.Touched);
    }
    // Touching counts as overlapping; a shape of kind None overlaps nothing.
    EXPECT_EQ(text(ground.Touch(Shape3D::Sphere(2), {0, 1, 16})), "6");
    EXPECT_EQ(text(ground.Touch(Shape3D::Sphere(FixedNum(2) - FixedNum::Smallest()), {0, 1, 16})), "");
    EXPECT_EQ(text(ground.Touch({}, {0, 1, 5})), "");
    // A line of length 0 hits the colliders that it is in.
    EXPECT_EQ(text(ground.Cast({0, 1, 20}, {0, 1, 20})), "6");
    EXPECT_EQ(text(ground.Cast({0, 1, 25}, {0, 1, 25})), "");
}

TEST(Physics, LinesBeyondTheWorldAreClipped) {
    Ground ground;
    ground.AddStatic(ColliderShape::Box, {0, 1, 10}, {}, {2, 1, 1});
    // Outside the world, so never hit.
    ground.AddMover(ColliderShape::Sphere, FixedVector3::MaxValue(), {}, {}, 1);
    EntityHandle away = ground.AddMover(ColliderShape::Sphere, {500, 1, 9}, {}, {}, 1);
    ground.Physics().Step(ground.Frame());
    HitList3D hits = ground.Cast({0, 1, -100000}, {0, 1, 100000});
    ASSERT_EQ(hits.Count(), 1);
    EXPECT_NEAR(Real(hits[0].Point.Z), 9, 0.001);
    EXPECT_NEAR(Real(hits[0].CastDistance), 0.5, 0.0001);
    EXPECT_EQ(ground.Cast({0, 1, -100000}, {FixedNum::FromRaw(1), 1, 100000}).Count(), 1) << "almost parallel to z";
    hits = ground.Cast({-700, 1, 9}, {9999, 1, 9});
    ASSERT_EQ(hits.Count(), 2);
    EXPECT_EQ(hits[1].Entity, away);
    for (FixedVector3 far : {FixedVector3::MaxValue(), FixedVector3::MinValue()}) {
        EXPECT_EQ(ground.Cast(far, far).Count(), 0);
        ground.Cast(far, {});
        ground.Cast({}, far);
        ground.Cast(far, -far);
        EXPECT_EQ(ground.Touch(Shape3D::Sphere(5), far).Count(), 0);
        EXPECT_EQ(ground.Touch(Shape3D::Sphere(far.X), {}).Count(), 0);
    }
    PhysicsEngine3D none(nullptr, 1, 64);
    EXPECT_GT(none.FrameBytes(), 0u);
}

// Registered queries give the same answers with any number of threads, on a copy of the frame, and after joining by
// snapshot.
TEST(Physics, RegisteredQueriesAreDeterministic) {
    std::vector<std::vector<HitRecord3D>> first;
    for (int threads : {1, 4}) {
        Ground::Draw draw(3);
        Ground ground(threads);
        ground.AddRandom(draw, 300, 90, 60);
        FrameCore& frame = ground.Frame();
        PhysicsEngine3D& physics = ground.Physics();
        EXPECT_TRUE(physics.Hits(0).empty());
        std::vector<std::pair<FixedVector3, FixedVector3>> lines;
        for (int i = 0; i < 3000; ++i) {
            FixedVector3 start = Ground::Place(draw, 60, 3), end = Ground::Place(draw, 60, 3);
            lines.emplace_back(start, end);
            int number = i % 10 == 0 ? physics.AddOverlapQuery(frame, Shape3D::Sphere(5), start, {})
                                     : physics.AddLineQuery(frame, start, end, i % 10 == 1);
            ASSERT_EQ(number, i);
        }
        physics.Step(frame);
        std::vector<std::vector<HitRecord3D>> answers;
        for (int i = 0; i < 3000; ++i) answers.emplace_back(physics.Hits(i).begin(), physics.Hits(i).end());
        if (threads == 1) first = answers;
        EXPECT_TRUE(answers == first);
        for (int number : {-1, 3000, INT32_MAX}) EXPECT_TRUE(physics.Hits(number).empty());

        FrameCore copy(ground.Context()), joined(ground.Context());
        copy.CopyFrom(frame);
        joined.Deserialize(frame.Serialize());
        EXPECT_EQ(joined.Checksum(), frame.Checksum());
        // Changes after a step take effect with the next one: movement, creation and destruction.
        EntityHandle gone = frame.EntityAt(3), moved = frame.EntityAt(4);
        frame.Destroy(gone);
        frame.Get<Pose3D>(moved).Position = {0, 500, 0};
        frame.Set(frame.Create(), PhysicsCollider3D{});
        for (FrameCore* each : {&frame, &copy, &joined})
            for (int i = 0; i < 3000; ++i) {
                HitList3D hits;
                if (i % 10 == 0) {
                    physics.Overlap(*each, Shape3D::Sphere(5), lines[size_t(i)].first, {}, hits);
                } else {
                    physics.LineCast(*each, lines[size_t(i)].first, lines[size_t(i)].second, hits);
                }
                size_t count = i % 10 == 1 ? std::min(hits.Count(), 1) : size_t(hits.Count());
                ASSERT_TRUE(std::equal(hits.begin(), hits.begin() + count, answers[size_t(i)].begin(),
                                       answers[size_t(i)].end()))
                    << i;
            }
        physics.Step(frame);
        EXPECT_TRUE(physics.Hits(0).empty()); // no queries in this tick
        EXPECT_NE(joined.Checksum(), frame.Checksum());
        for (int i = 0; i < 3000; ++i)
            for (const HitRecord3D& hit : ground.Cast(lines[size_t(i)].first, lines[size_t(i)].second)) {
                EXPECT_NE(hit.Entity.Index, moved.Index);
                EXPECT_TRUE(hit.StaticIndex >= 0 || frame.Exists(hit.Entity));
            }
    }
}

// A hash of many results, which must be the same for every compiler, optimization level and processor.
TEST(Physics, ResultsAreTheSameOnAllPlatforms) {
    Ground::Draw draw(21);
    Ground ground;
    auto raw = [&](int64_t limit) { return FixedNum::FromRaw(Ground::Below(draw, 2 * limit + 1) - limit); };
    auto place = [&](int64_t side) {
        FixedNum x = raw(side << 16), y = raw(2 << 16), z = raw(side << 16);
        return FixedVector3{x, y, z};
    };
    auto turn = [&] {
        FixedNum x = raw(65536), y = raw(65536), z = raw(65536), w = raw(65536);
        return FixedQuaternion{x, y, z, w};
    };
    for (int i = 0; i < 400; ++i) {
        FixedVector3 at = place(30), half = place(2);
        half = {Abs(half.X), Abs(half.Y), Abs(half.Z)};
        FixedQuaternion q = turn();
        auto shape = ColliderShape(1 + i % 3);
        if (i < 300) {
            ground.AddStatic(shape, at, q, half, half.X, half.Y * 3);
        } else {
            ground.AddMover(shape, at, q, half, half.X, half.Y * 3);
        }
    }
    ground.Physics().Step(ground.Frame());
    uint64_t hash = 0;
    int count = 0;
    auto add = [&](const HitList3D& hits) {
        for (const HitRecord3D& hit : hits) {
            ++count;
            for (FixedNum part :
                 {hit.Point.X, hit.Point.Y, hit.Point.Z, hit.Normal.X, hit.Normal.Y, hit.Normal.Z, hit.CastDistance})
                hash = (hash ^ uint64_t(part.Raw)) * 0x9E3779B97F4A7C15ull;
            hash = (hash ^ hit.Entity.Raw() ^ uint64_t(hit.StaticIndex)) * 0x9E3779B97F4A7C15ull;
        }
    };
    for (int i = 0; i < 3000; ++i) {
        FixedVector3 start = place(32), end = place(32);
        add(ground.Cast(start, end));
        add(ground.Touch(i % 2 ? Shape3D::Sphere(Abs(end.Y)) : Shape3D::Box({Abs(end.Y), 1, Abs(end.Y)}), start,
                         turn()));
    }
    EXPECT_GT(count, 10000);
    EXPECT_EQ(hash, 5486723737079069120u);
}

} // namespace
