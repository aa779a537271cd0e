#include "lockstep/physics/physics.h"

#include <array>
#include <bit>
#include <cstring>
#include <utility>

#include "common/format.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/frame.h"
#include "lockstep/physics/grid.h"

namespace lockstep {

using physics::Body;
using physics::Grid;
using physics::Line;
using physics::LineHit;
using physics::WorldReach;

namespace {

bool HasOption(QueryHitOptions options, QueryHitOptions kind) { return int(options) & int(kind); }
bool OnLayers(const Body& body, int mask) { return uint32_t(mask) >> body.Layer & 1; }

// The entities' colliders as placed by the last physics step, stored in the frame. Each column and each row of the grid
// has a bit per collider, and a cell's colliders are the intersection. This is much less to copy with the frame than a
// set for each cell.
struct Movers {
    struct Head {
        int32_t Count, Words; // words of 64 colliders
    };
    Head* Header;
    uint64_t* Columns; // Words for each column
    uint64_t* Rows;
    Body* Bodies;
    EntityHandle* Entities;

    static size_t Bytes(const Grid& grid, int count) {
        size_t words = size_t(count + 63) / 64;
        return sizeof(Head) + size_t(grid.Columns() + grid.Rows()) * words * 8 +
               size_t(count) * (sizeof(Body) + sizeof(EntityHandle));
    }
    Movers(std::byte* block, const Grid& grid) : Header(reinterpret_cast<Head*>(block)) { Arrange(grid); }
    Movers(const FrameCore& frame, const Grid& grid) : Movers(frame.Store().Block(2), grid) {}

    int Count() const { return Header->Count; }
    int Words() const { return Header->Words; }
    void Resize(FrameStore& store, const Grid& grid, int count) {
        *Header = {count, (count + 63) / 64};
        Arrange(grid);
        store.SetLastBlockUsed(uint32_t(Bytes(grid, count)));
    }
    void EnterCells(const Grid& grid) {
        std::memset(Columns, 0, size_t(grid.Columns() + grid.Rows()) * size_t(Words()) * 8);
        for (int i = 0; i < Count(); ++i) {
            const Body& body = Bodies[i];
            int64_t extent[3];
            Extent(body, extent);
            uint64_t bit = uint64_t(1) << (i & 63);
            int last = grid.ColumnOf(body.Center[0] + extent[0] + Grid::Slack);
            for (int c = grid.ColumnOf(body.Center[0] - extent[0] - Grid::Slack); c <= last; ++c)
                Columns[c * Words() + i / 64] |= bit;
            last = grid.RowOf(body.Center[2] + extent[2] + Grid::Slack);
            for (int r = grid.RowOf(body.Center[2] - extent[2] - Grid::Slack); r <= last; ++r)
                Rows[r * Words() + i / 64] |= bit;
        }
    }

  private:
    void Arrange(const Grid& grid) {
        Columns = reinterpret_cast<uint64_t*>(Header + 1);
        Rows = Columns + size_t(grid.Columns()) * size_t(Words());
        Bodies = reinterpret_cast<Body*>(Rows + size_t(grid.Rows()) * size_t(Words()));
        Entities = reinterpret_cast<EntityHandle*>(Bodies + Count());
    }
};

// Temporary memory of a thread's queries.
struct Scratch {
    std::vector<uint16_t> Ids = std::vector<uint16_t>(1024);
    std::vector<uint64_t> Keys = std::vector<uint64_t>(256);
    std::vector<uint64_t> Movers;
    std::vector<uint64_t> Marks, MarkedWords; // one bit per static collider; one bit per word of Marks that isn't 0

    static Scratch& Get() {
        static thread_local Scratch t_scratch;
        return t_scratch;
    }
};
template <class T>
void Reserve(std::vector<T>& scratch, size_t size) {
    if (scratch.size() < size) [[unlikely]]
        scratch.resize(size * 2);
}

// A hit as a sort key: distance as in HitRecord3D (17 bits), collider (29), entry (3), rest of the distance (15). So
// colliders at equal distance are in order of their index.
uint64_t KeyOf(LineHit hit, uint32_t who) {
    uint64_t part = uint64_t(hit.Fraction) + (1 << 14);
    return part >> 15 << 47 | uint64_t(who) << 18 | uint64_t(hit.Entry) << 15 | (part & 0x7FFF);
}
uint32_t ColliderOf(uint64_t key) { return uint32_t(key >> 18) & 0x1FFFFFFF; }
LineHit HitOf(uint64_t key) { return {int64_t(key >> 47 << 15 | (key & 0x7FFF)) - (1 << 14), int(key >> 15 & 7)}; }

// Casts a line through the grid. It collects the collider ids of all cells, drops those whose outline the line misses,
// and tests the rest. Three plain loops, because mispredicted branches dominate the cost. Values used in the loops are
// copied to locals, as the compiler must reload members after each store.
struct Caster {
    const Grid& Static;
    const Movers& Moving;
    Line& Ray;
    int LayerMask;
    Scratch& Temp;
    size_t Hits = 0; // number of keys in Temp.Keys
    uint64_t Best = ~uint64_t(0);

    template <bool First>
    void Note(uint64_t key) {
        if constexpr (First)
            Best = std::min(Best, key);
        else
            Temp.Keys[Hits++] = key;
    }

    template <bool First>
    void TestStatics(uint16_t* ids, size_t count) {
        const int64_t x = Ray.Start[0], y = Ray.Start[1], z = Ray.Start[2], wx = Ray.Delta[0], wy = Ray.Delta[1],
                      wz = Ray.Delta[2];
        const int64_t low = std::min(y, y + wy), high = std::max(y, y + wy),
                      slack = Grid::Slack * (std::abs(wx) + std::abs(wz));
        const physics::Outline* outlines = Static.Outlines();
        size_t left = 0;
        for (size_t i = 0; i < count; ++i) {
            uint16_t id = ids[i];
            const physics::Outline& o = outlines[id];
            int64_t side = std::abs((o.X - x) * wz - (o.Z - z) * wx);
            int64_t reach = std::abs(o.AX * wz - o.AZ * wx) + std::abs(o.BX * wz - o.BZ * wx) + slack;
            ids[left] = id;
            left += size_t((side <= reach) & (o.Low <= high) & (o.High >= low));
        }
        if constexpr (!First) Reserve(Temp.Keys, Hits + left);
        const Body* bodies = Static.Bodies().data();
        for (size_t i = 0; i < left; ++i) {
            const Body& body = bodies[ids[i]];
            LineHit hit;
            if (HitBody(body, Ray, hit) && OnLayers(body, LayerMask)) Note<First>(KeyOf(hit, ids[i]));
        }
    }

    template <bool First>
    void TestMovers(int word, uint64_t bits) {
        if (!bits) return;
        if constexpr (!First) Reserve(Temp.Keys, Hits + 64);
        for (; bits; bits &= bits - 1) {
            int i = word * 64 + std::countr_zero(bits);
            LineHit hit;
            if (OnLayers(Moving.Bodies[i], LayerMask) && HitBody(Moving.Bodies[i], Ray, hit))
                Note<First>(KeyOf(hit, uint32_t(Static.Bodies().size()) + uint32_t(i)));
        }
    }

    template <bool First>
    void Run(bool statics, bool movers) {
        constexpr int64_t Never = std::numeric_limits<int64_t>::max();
        const int shift = Static.Shift(), words = movers ? Moving.Words() : 0;
        const int64_t x = Ray.Start[0], z = Ray.Start[2], wx = Ray.Delta[0], wz = Ray.Delta[2];
        const int column = Static.ColumnOf(x), row = Static.RowOf(z);
        // Cells left to cross in each direction.
        int columns = Static.ColumnOf(x + wx) - column, rows = Static.RowOf(z + wz) - row;
        const int stepX = columns < 0 ? -1 : 1, stepZ = rows < 0 ? -1 : 1;
        columns = std::abs(columns);
        rows = std::abs(rows);
        // Positions along the line of the next column and row border, scaled by both directions' lengths to avoid
        // divisions.
        const int64_t sideX = std::max<int64_t>(std::abs(wx), 1), sideZ = std::max<int64_t>(std::abs(wz), 1);
        const int64_t addX = sideZ << shift, addZ = sideX << shift;
        const int64_t borderX = Static.MinX() + (int64_t(column + (stepX > 0)) << shift) - x;
        const int64_t borderZ = Static.MinZ() + (int64_t(row + (stepZ > 0)) << shift) - z;
        int64_t nextX = columns ? borderX * stepX * sideZ : Never, nextZ = rows ? borderZ * stepZ * sideX : Never;

        // What a step to the next column or row adds to the pointers to the cell's lists and to the entities' bits.
        const uint32_t* list = Static.Lists(column, row);
        const int64_t listX = stepX * Grid::ListCount, listZ = int64_t(stepZ) * Static.Columns() * Grid::ListCount;
        const int intoX = stepX > 0 ? Grid::Right : Grid::Left, intoZ = stepZ > 0 ? Grid::Up : Grid::Down;
        int into = Grid::Whole;
        const uint64_t *inColumn = Moving.Columns + column * words, *inRow = Moving.Rows + row * words;
        const int64_t moversX = stepX * words, moversZ = stepZ * words;

        const uint16_t* all = Static.Ids();
        uint16_t* ids = Temp.Ids.data();
        size_t room = Temp.Ids.size() - Grid::Padding, count = 0;
        uint64_t near = 0; // bits of entity colliders found, for the first 64; there are rarely more
        if (words > 1) Temp.Movers.assign(size_t(words), 0);
        for (int left = columns + rows, cell = 1;; --left, ++cell) {
            if (statics) {
                uint32_t from = list[into], more = list[into + 1] - from;
                if (count + more > room) [[unlikely]] {
                    Reserve(Temp.Ids, count + more + Grid::Padding);
                    ids = Temp.Ids.data();
                    room = Temp.Ids.size() - Grid::Padding;
                }
                // A fixed size copies faster, and is nearly always enough.
                std::memcpy(ids + count, all + from, Grid::Padding * sizeof(uint16_t));
                if (more > Grid::Padding) [[unlikely]]
                    std::memcpy(ids + count, all + from, more * sizeof(uint16_t));
                count += more;
            }
            if (words) {
                near |= *inColumn & *inRow;
                for (int w = 1; w < words; ++w) Temp.Movers[size_t(w)] |= inColumn[w] & inRow[w];
            }
            if (left == 0) break;
            if constexpr (First) {
                if (cell % 4 == 0) {
                    TestStatics<true>(ids, count);
                    TestMovers<true>(0, near);
                    for (int w = 1; w < words; ++w) TestMovers<true>(w, std::exchange(Temp.Movers[size_t(w)], 0));
                    count = 0;
                    near = 0;
                    // Stops when the best hit is nearer than the next border, with a margin for the rounded distance.
                    int64_t limit = int64_t(Best >> 47) + 1;
                    if (Best != ~uint64_t(0) && limit * ((sideX * sideZ >> 16) + 1) < std::min(nextX, nextZ)) return;
                }
            }
            const bool alongX = nextX <= nextZ;
            columns -= alongX;
            rows -= !alongX;
            list += alongX ? listX : listZ;
            into = alongX ? intoX : intoZ;
            inColumn += alongX ? moversX : 0;
            inRow += alongX ? 0 : moversZ;
            const int64_t afterX = columns ? nextX + addX : Never, afterZ = rows ? nextZ + addZ : Never;
            nextX = alongX ? afterX : nextX;
            nextZ = alongX ? nextZ : afterZ;
        }
        TestStatics<First>(ids, count);
        TestMovers<First>(0, near);
        for (int w = 1; w < words; ++w) TestMovers<First>(w, Temp.Movers[size_t(w)]);
    }
};

void SortKeys(uint64_t* keys, size_t count) {
    if (count > 16) return std::sort(keys, keys + count);
    for (size_t i = 1; i < count; ++i) {
        uint64_t key = keys[i];
        size_t at = i;
        for (; at > 0 && keys[at - 1] > key; --at) keys[at] = keys[at - 1];
        keys[at] = key;
    }
}

bool InWorld(const FixedVector3& a, const FixedVector3& b) {
    auto part = [](FixedNum n) { return uint64_t(n.Raw) + uint64_t(WorldReach); };
    return (part(a.X) | part(a.Y) | part(a.Z) | part(b.X) | part(b.Y) | part(b.Z)) < uint64_t(2 * WorldReach);
}

// Clips a line to the world. from, to: the remaining part (Q40). False: the line is outside.
bool Clip(FixedVector3& start, FixedVector3& end, int64_t& from, int64_t& to) {
    using Wide = __int128;
    FixedNum* a[3] = {&start.X, &start.Y, &start.Z};
    FixedNum* b[3] = {&end.X, &end.Y, &end.Z};
    constexpr int64_t MaxCoordinate = WorldReach - 1;
    from = 0;
    to = int64_t(1) << 40;
    for (int i = 0; i < 3; ++i) {
        Wide delta = Wide(b[i]->Raw) - a[i]->Raw;
        if (delta == 0) {
            if (a[i]->Raw < -MaxCoordinate || a[i]->Raw > MaxCoordinate) return false;
            continue;
        }
        Wide in = ((Wide(delta > 0 ? -MaxCoordinate : MaxCoordinate) - a[i]->Raw) << 40) / delta,
             out = ((Wide(delta > 0 ? MaxCoordinate : -MaxCoordinate) - a[i]->Raw) << 40) / delta;
        if (in > to || out < from) return false;
        // Compared before narrowing: for a line almost parallel to the border they are far outside an int64_t.
        from = int64_t(std::max<Wide>(from, in));
        to = int64_t(std::min<Wide>(to, out));
    }
    for (int i = 0; i < 3; ++i) {
        Wide delta = Wide(b[i]->Raw) - a[i]->Raw, origin = a[i]->Raw;
        a[i]->Raw = int64_t(std::clamp<Wide>(origin + ((delta * from) >> 40), -MaxCoordinate, MaxCoordinate));
        b[i]->Raw = int64_t(std::clamp<Wide>(origin + ((delta * to) >> 40), -MaxCoordinate, MaxCoordinate));
    }
    return true;
}

} // namespace

struct PhysicsEngine3D::World {
    // Fits into one cache line, as the simulation thread writes it and others read it.
    struct Query {
        static constexpr int32_t AllHits = -1, FirstHit = -2;
        FixedVector3 Start, End; // Start: position of a shape
        int32_t LayerMask;
        QueryHitOptions Options;
        int32_t Kind; // AllHits, FirstHit or an index in Shapes
    };
    struct QueryShape {
        Shape3D Shape;
        FixedQuaternion Rotation;
    };
    struct Answer { // a range in the hit list of the thread that answered
        int32_t Thread, Count;
        size_t First;
    };
    Grid Static;
    int EntityCapacity = 0;
    std::vector<Body> Bodies; // temporary, for Step
    std::vector<EntityHandle> Entities;

    std::vector<Query> Queries; // of the current tick
    std::vector<QueryShape> Shapes;
    std::vector<Answer> Answers;
    struct alignas(128) ThreadHits { // aligned to avoid false sharing between threads
        HitList3D List;
    };
    std::array<ThreadHits, MaxSliceThreads> Hits;
    bool Answered = false;
    WorkCost QueryCost;
    int32_t Tick = 0;

    // Drops the queries of earlier ticks.
    void Open(const FrameCore& frame) {
        if (Answered || Tick != frame.Number()) {
            Queries.clear();
            Shapes.clear();
        }
        Answered = false;
        Tick = frame.Number();
    }
    int Add(const Query& query) {
        Queries.push_back(query);
        return int(Queries.size()) - 1;
    }

    void Describe(const Movers& movers, Line& line, uint64_t key, HitRecord3D& record) const {
        uint32_t who = ColliderOf(key), statics = uint32_t(Static.Bodies().size());
        record.StaticIndex = who < statics ? int32_t(who) : -1;
        record.Entity = who < statics ? EntityHandle{} : movers.Entities[who - statics];
        physics::Describe(who < statics ? Static.Bodies()[who] : movers.Bodies[who - statics], line, HitOf(key),
                          record);
    }

    template <bool First>
    int Cast(const FrameCore& frame, const FixedVector3& start, const FixedVector3& end, HitList3D& hits, int layerMask,
             QueryHitOptions options) const {
        if (!InWorld(start, end)) [[unlikely]]
            return CastClipped<First>(frame, start, end, hits, layerMask, options);
        Movers movers(frame, Static);
        Line line{{start.X.Raw, start.Y.Raw, start.Z.Raw},
                  {end.X.Raw - start.X.Raw, end.Y.Raw - start.Y.Raw, end.Z.Raw - start.Z.Raw},
                  {}};
        Scratch& scratch = Scratch::Get();
        Caster caster{Static, movers, line, layerMask, scratch};
        caster.Run<First>(HasOption(options, QueryHitOptions::Statics),
                          HasOption(options, QueryHitOptions::Kinematics));
        if constexpr (First) {
            if (caster.Best == ~uint64_t(0)) return 0;
            Describe(movers, line, caster.Best, hits.Add());
            return 1;
        }
        uint64_t* keys = scratch.Keys.data();
        SortKeys(keys, caster.Hits);
        int count = 0;
        for (size_t i = 0; i < caster.Hits; ++i) {
            if (i && keys[i] == keys[i - 1]) continue; // the line crossed the collider's cells twice
            Describe(movers, line, keys[i], hits.Add());
            ++count;
        }
        return count;
    }

    template <bool First>
    int CastClipped(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitList3D& hits, int layerMask,
                    QueryHitOptions options) const {
        int64_t from, to;
        HitList3D found;
        if (!Clip(start, end, from, to)) return 0;
        Cast<First>(frame, start, end, found, layerMask, options);
        for (HitRecord3D& hit : found)
            hit.CastDistance.Raw = (from + (((to - from) * hit.CastDistance.Raw) >> 16)) >> 24;
        found.SortByCastDistance();
        for (const HitRecord3D& hit : found) hits.Add(hit);
        return found.Count();
    }

    void AnswerQueries(const FrameCore& frame, size_t first, size_t last) {
        int thread = ThreadIndex();
        HitList3D& hits = Hits[size_t(thread)].List;
        for (size_t i = first; i < last; ++i) {
            const Query& q = Queries[i];
            size_t before = size_t(hits.Count());
            if (q.Kind == Query::AllHits)
                Cast<false>(frame, q.Start, q.End, hits, q.LayerMask, q.Options);
            else if (q.Kind == Query::FirstHit)
                Cast<true>(frame, q.Start, q.End, hits, q.LayerMask, q.Options);
            else
                Overlap(frame, Shapes[size_t(q.Kind)].Shape, q.Start, Shapes[size_t(q.Kind)].Rotation, hits,
                        q.LayerMask, q.Options);
            Answers[i] = {thread, int32_t(size_t(hits.Count()) - before), before};
        }
    }

    void Overlap(const FrameCore& frame, const Shape3D& shape, const FixedVector3& position,
                 const FixedQuaternion& rotation, HitList3D& hits, int layerMask, QueryHitOptions options) const;
};

void PhysicsEngine3D::World::Overlap(const FrameCore& frame, const Shape3D& shape, const FixedVector3& position,
                                     const FixedQuaternion& rotation, HitList3D& hits, int layerMask,
                                     QueryHitOptions options) const {
    Body around;
    if (!Place(around, shape.Kind, 0, position, rotation, {}, shape.HalfExtents, shape.Radius, {})) return;
    const bool box = shape.Kind == ColliderShape::Box, detailed = HasOption(options, QueryHitOptions::Detailed);
    const int64_t center[3] = {around.Center[0], around.Center[1], around.Center[2]};
    const uint64_t reach = box ? physics::AnyDistance : uint64_t(around.Half[0]) << 4;
    auto test = [&](const Body& body, EntityHandle entity, int index) {
        HitRecord3D hit;
        if (!OnLayers(body, layerMask) || (box && !Touches(around, body)) ||
            !Near(body, center, reach, detailed ? &hit : nullptr))
            return;
        hit.Entity = entity;
        hit.StaticIndex = index;
        if (!detailed)
            hit.Point = {FixedNum::FromRaw(body.Center[0]), FixedNum::FromRaw(body.Center[1]),
                         FixedNum::FromRaw(body.Center[2])};
        hits.Add(hit);
    };
    int64_t extent[3];
    Extent(around, extent);
    int left = Static.ColumnOf(center[0] - extent[0] - Grid::Slack),
        right = Static.ColumnOf(center[0] + extent[0] + Grid::Slack);
    int low = Static.RowOf(center[2] - extent[2] - Grid::Slack),
        high = Static.RowOf(center[2] + extent[2] + Grid::Slack);

    if (HasOption(options, QueryHitOptions::Statics)) {
        const uint16_t* ids = Static.Ids();
        if (left == right && low == high) {
            const uint32_t* list = Static.Lists(left, low);
            for (uint32_t i = list[0]; i < list[1]; ++i) test(Static.Bodies()[ids[i]], {}, ids[i]);
        } else {
            // Marks each collider with a bit, which sorts them and removes duplicates.
            Scratch& scratch = Scratch::Get();
            Reserve(scratch.Marks, Static.Bodies().size() / 64 + 1);
            Reserve(scratch.MarkedWords, scratch.Marks.size() / 64 + 1);
            for (int row = low; row <= high; ++row)
                for (int column = left; column <= right; ++column) {
                    const uint32_t* list = Static.Lists(column, row) + (row > low       ? Grid::Up
                                                                        : column > left ? Grid::Right
                                                                                        : Grid::Whole);
                    for (uint32_t i = list[0]; i < list[1]; ++i) {
                        uint32_t id = ids[i];
                        scratch.Marks[id / 64] |= uint64_t(1) << (id & 63);
                        scratch.MarkedWords[id / 4096] |= uint64_t(1) << (id / 64 & 63);
                    }
                }
            for (size_t w = 0; w * 4096 < Static.Bodies().size(); ++w)
                for (uint64_t& marked = scratch.MarkedWords[w]; marked; marked &= marked - 1) {
                    size_t word = w * 64 + size_t(std::countr_zero(marked));
                    for (uint64_t& bits = scratch.Marks[word]; bits; bits &= bits - 1) {
                        size_t id = word * 64 + size_t(std::countr_zero(bits));
                        test(Static.Bodies()[id], {}, int(id));
                    }
                }
        }
    }
    if (HasOption(options, QueryHitOptions::Kinematics)) {
        Movers movers(frame, Static);
        for (int w = 0; w < movers.Words(); ++w) {
            uint64_t columns = 0, rows = 0;
            for (int c = left; c <= right; ++c) columns |= movers.Columns[c * movers.Words() + w];
            for (int r = low; r <= high; ++r) rows |= movers.Rows[r * movers.Words() + w];
            for (uint64_t bits = columns & rows; bits; bits &= bits - 1) {
                int i = w * 64 + std::countr_zero(bits);
                test(movers.Bodies[i], movers.Entities[i], -1);
            }
        }
    }
}

PhysicsEngine3D::PhysicsEngine3D(const SimMap* map, int, int entityCapacity) : m_world(std::make_unique<World>()) {
    World& world = *m_world;
    world.EntityCapacity = (entityCapacity + 63) / 64 * 64;
    std::vector<Body> bodies;
    int64_t low[2] = {}, high[2] = {};
    if (map) {
        for (const StaticCollider3D& c : map->StaticColliders) {
            Body body;
            if (!Place(body, c.Shape, c.LayerIndex, c.Position, c.Orientation, {}, c.HalfExtents, c.Radius, c.Height))
                throw common::DataError(
                    common::Format("the map's collider \"{0}\" has no shape or reaches too far out", c.Name));
            bodies.push_back(body);
        }
        if (bodies.size() > 0xFFFF) throw common::DataError("the map has more than 65535 colliders");
        auto within = [](FixedNum n) { return std::clamp(n.Raw, -WorldReach, WorldReach); };
        low[0] = within(map->Min.X);
        low[1] = within(map->Min.Z);
        high[0] = std::max(low[0], within(map->Max.X));
        high[1] = std::max(low[1], within(map->Max.Z));
    }
    world.Static.Build(std::move(bodies), low, high);
}
PhysicsEngine3D::~PhysicsEngine3D() = default;

uint32_t PhysicsEngine3D::FrameBytes() const {
    return uint32_t(Movers::Bytes(m_world->Static, m_world->EntityCapacity));
}

void PhysicsEngine3D::Initialize(FrameCore& frame) {
    const Grid& grid = m_world->Static;
    Movers(frame, grid).Resize(frame.Store(), grid, 0);
}

void PhysicsEngine3D::Serialize(FrameCore& frame, StateSerializer& s) {
    const Grid& grid = m_world->Static;
    Movers movers(frame, grid);
    int32_t count = s.Count(movers.Count(), (sizeof(Body) + sizeof(EntityHandle)) * 8);
    if (s.Reading()) {
        if (count < 0 || count > m_world->EntityCapacity) throw common::DataError("a snapshot is damaged");
        movers.Resize(frame.Store(), grid, count);
    }
    s.Raw(movers.Bodies, size_t(count) * sizeof(Body));
    s.Raw(movers.Entities, size_t(count) * sizeof(EntityHandle));
    if (!s.Reading()) return;
    for (int i = 0; i < count; ++i)
        if (!movers.Bodies[i].IsWithinLimits() ||
            uint32_t(movers.Entities[i].Index) >= uint32_t(frame.EntityCapacity())) {
            movers.Resize(frame.Store(), grid, 0);
            throw common::DataError("a snapshot is damaged");
        }
    movers.EnterCells(grid);
}

void PhysicsEngine3D::Step(FrameCore& frame) {
    World& world = *m_world;
    world.Bodies.clear();
    world.Entities.clear();
    for (auto [entity, collider] : frame.All<PhysicsCollider3D>()) {
        const Pose3D* pose = frame.TryGet<Pose3D>(entity);
        Body body;
        if (!pose || !Place(body, collider->Shape, collider->Layer, pose->Position, pose->Rotation, collider->Center,
                            collider->HalfExtents, collider->Radius, collider->Height))
            continue;
        world.Bodies.push_back(body);
        world.Entities.push_back(entity);
    }
    Movers movers(frame, world.Static);
    movers.Resize(frame.Store(), world.Static, int(world.Bodies.size()));
    std::copy(world.Bodies.begin(), world.Bodies.end(), movers.Bodies);
    std::copy(world.Entities.begin(), world.Entities.end(), movers.Entities);
    movers.EnterCells(world.Static);

    world.Open(frame);
    world.Answered = true;
    world.Answers.resize(world.Queries.size());
    for (auto& hits : world.Hits) hits.List.Reset();
    struct Job {
        World& Engine;
        FrameCore& Frame;
    } job{world, frame};
    auto answer = [](void* context, int first, int last) {
        auto [engine, frame] = *static_cast<Job*>(context);
        engine.AnswerQueries(frame, size_t(first), size_t(last));
    };
    frame.Context().Slices().ForRanges(int(world.Queries.size()), 16, world.QueryCost, answer, &job);
}

void PhysicsEngine3D::LineCast(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitList3D& hits,
                               int layerMask, QueryHitOptions options) {
    m_world->Cast<false>(frame, start, end, hits, layerMask, options);
}

bool PhysicsEngine3D::LineCastFirst(const FrameCore& frame, FixedVector3 start, FixedVector3 end, HitRecord3D& hit,
                                    int layerMask, QueryHitOptions options) {
    static thread_local HitList3D t_hits;
    t_hits.Reset();
    if (!m_world->Cast<true>(frame, start, end, t_hits, layerMask, options)) return false;
    hit = t_hits[0];
    return true;
}

void PhysicsEngine3D::Overlap(const FrameCore& frame, const Shape3D& shape, FixedVector3 position,
                              const FixedQuaternion& rotation, HitList3D& hits, int layerMask,
                              QueryHitOptions options) {
    m_world->Overlap(frame, shape, position, rotation, hits, layerMask, options);
}

int PhysicsEngine3D::AddLineQuery(FrameCore& frame, FixedVector3 start, FixedVector3 end, bool firstOnly, int layerMask,
                                  QueryHitOptions options) {
    m_world->Open(frame);
    return m_world->Add({start, end, layerMask, options, firstOnly ? World::Query::FirstHit : World::Query::AllHits});
}

int PhysicsEngine3D::AddOverlapQuery(FrameCore& frame, const Shape3D& shape, FixedVector3 position,
                                     const FixedQuaternion& rotation, int layerMask, QueryHitOptions options) {
    m_world->Open(frame);
    m_world->Shapes.push_back({shape, rotation});
    return m_world->Add({position, {}, layerMask, options, int32_t(m_world->Shapes.size()) - 1});
}

std::span<const HitRecord3D> PhysicsEngine3D::Hits(int query) const {
    const World& world = *m_world;
    if (!world.Answered || query < 0 || size_t(query) >= world.Answers.size()) return {};
    const World::Answer& answer = world.Answers[size_t(query)];
    return {world.Hits[size_t(answer.Thread)].List.begin() + answer.First, size_t(answer.Count)};
}

} // namespace lockstep
