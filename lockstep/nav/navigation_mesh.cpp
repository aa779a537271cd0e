#include <algorithm>
#include <map>

#include "common/errors.h"
#include "common/format.h"
#include "lockstep/assets/read.h"
#include "lockstep/nav/mesh_data.h"
#include "lockstep/nav/navigation.h"

namespace lockstep {

REGISTER_ASSET(NavigationMesh);
REGISTER_ASSET(NavAgentSettings);

namespace {

struct NavMeshFile {
    std::vector<FixedVector2> Vertices; // x and z
    std::vector<std::vector<int32_t>> Polygons;
    std::vector<int32_t> Regions; // one for each polygon; empty: all 0
    RECORD(NavMeshFile, 0, Vertices, Polygons, Regions)
};

// Raw units by which polygons are enlarged, so that rounded points on an edge are inside.
constexpr int64_t Slack = 4;

int32_t CellOf(int64_t raw) { return int32_t(raw >> NavMeshData::CellBits); }

[[noreturn]] void Fail(size_t polygon, std::string_view what) {
    throw common::DataError(common::Format("polygon {0}: {1}", int64_t(polygon), what));
}

// Marks the corners round which paths can turn, and counts the exits of each polygon.
void MarkCorners(NavMeshData& data) {
    std::vector<char> corner(data.VertexCount), border(data.VertexCount);
    auto next = [&](int edge) { // the next edge of its polygon
        const NavMeshData::Polygon& polygon = data.Polygons[size_t(data.Edges[size_t(edge)].Polygon)];
        return edge + 1 == polygon.End ? polygon.First : edge + 1;
    };
    for (size_t e = 0; e < data.Edges.size(); ++e) {
        const NavMeshData::Edge& edge = data.Edges[e];
        if (edge.Twin >= 0) {
            ++data.Polygons[size_t(edge.Polygon)].Exits;
            if (data.Polygons[size_t(edge.Polygon)].Region !=
                data.Polygons[size_t(data.Edges[size_t(edge.Twin)].Polygon)].Region)
                border[size_t(edge.VertexA)] = border[size_t(edge.VertexB)] = 1;
            continue;
        }
        int wall = next(int(e)); // the next wall around the end vertex of this one
        while (data.Edges[size_t(wall)].Twin >= 0) wall = next(data.Edges[size_t(wall)].Twin);
        NavPoint a = edge.A(), b = edge.B(), c = data.Edges[size_t(wall)].B();
        int64_t side = Side(a, b, c);
        if (side < 0 || (side == 0 && Along(b, a, c) > 0)) corner[size_t(edge.VertexB)] = 1;
    }
    for (NavMeshData::Edge& edge : data.Edges) {
        edge.CornerA = corner[size_t(edge.VertexA)];
        edge.CornerB = corner[size_t(edge.VertexB)];
        edge.BorderA = border[size_t(edge.VertexA)];
        edge.BorderB = border[size_t(edge.VertexB)];
    }
}

} // namespace

NavPoint NavBetween(NavPoint a, NavPoint b, int64_t part, int64_t whole) {
    if (part <= 0 || whole <= 0) return a;
    if (part >= whole) return b;
    // Reduces both to 31 bits, or the products overflow.
    if (int spare = 33 - std::countl_zero(uint64_t(whole)); spare > 0) {
        part >>= spare;
        whole >>= spare;
    }
    return {a.X + (b.X - a.X) * part / whole, a.Y + (b.Y - a.Y) * part / whole};
}

bool NavMeshData::IsInside(int polygon, NavPoint p) const {
    const Polygon& poly = Polygons[size_t(polygon)];
    for (int e = poly.First; e < poly.End; ++e) {
        const Edge& edge = Edges[size_t(e)];
        int64_t x = edge.BX - edge.AX, y = edge.BY - edge.AY;
        if (x * (p.Y - edge.AY) - y * (p.X - edge.AX) < -Slack * (std::abs(x) + std::abs(y))) return false;
    }
    return true;
}

NavMeshData::CellRange NavMeshData::CellsAround(NavPoint p, int64_t distance) const {
    return {std::max(CellOf(p.X - distance), MinCellX), std::max(CellOf(p.Y - distance), MinCellY),
            std::min(CellOf(p.X + distance), MinCellX + Columns - 1),
            std::min(CellOf(p.Y + distance), MinCellY + Rows - 1)};
}

int NavMeshData::Find(NavPoint p, uint64_t regions) const {
    int x = CellOf(p.X), y = CellOf(p.Y);
    if (x < MinCellX || y < MinCellY || x >= MinCellX + Columns || y >= MinCellY + Rows) return -1;
    int cell = CellAt(x, y);
    for (int i = CellStart[size_t(cell)]; i < CellStart[size_t(cell) + 1]; ++i) {
        int polygon = CellPolygons[size_t(i)];
        if (IsAllowed(polygon, regions) && IsInside(polygon, p)) return polygon;
    }
    return -1;
}

int NavMeshData::FindNearest(NavPoint& p, int64_t distance, uint64_t regions, int island) const {
    int found = Find(p, regions);
    if (found >= 0 && (island < 0 || Polygons[size_t(found)].Island == island)) return found;
    // Searches a growing square, until the best distance is smaller than the square.
    for (int64_t reach = std::min(distance, int64_t(1) << CellBits);; reach = std::min(distance, reach * 4)) {
        CellRange cells = CellsAround(p, reach);
        int64_t best = reach;
        NavPoint nearest = p;
        found = -1;
        for (int y = cells.Y0; y <= cells.Y1; ++y)
            for (int x = cells.X0; x <= cells.X1; ++x)
                for (int i = CellStart[size_t(CellAt(x, y))]; i < CellStart[size_t(CellAt(x, y)) + 1]; ++i) {
                    const Polygon& polygon = Polygons[size_t(CellPolygons[size_t(i)])];
                    if (!IsAllowed(CellPolygons[size_t(i)], regions) || (island >= 0 && polygon.Island != island))
                        continue;
                    for (int e = polygon.First; e < polygon.End; ++e) {
                        NavPoint a = Edges[size_t(e)].A(), b = Edges[size_t(e)].B();
                        NavPoint q = NavBetween(a, b, Along(a, b, p), Along(a, b, b));
                        int64_t d = NavDistance(p, q);
                        if (d > best || (d == best && found >= 0)) continue;
                        best = d;
                        nearest = q;
                        found = CellPolygons[size_t(i)];
                    }
                }
        if (found >= 0) {
            p = nearest;
            return found;
        }
        if (reach >= distance) return -1;
    }
}

namespace {

// Adds the polygons counter-clockwise, and links the edges that two of them share.
void AddPolygons(NavMeshData& data, const std::vector<NavPoint>& points, const std::vector<NavPolygon>& polygons) {
    std::map<std::pair<int32_t, int32_t>, int32_t> open; // edges without a neighbour yet, by their vertices
    for (size_t p = 0; p < polygons.size(); ++p) {
        std::vector<int32_t> loop = polygons[p].Vertices;
        if (loop.size() < 3 || loop.size() > NavMeshData::MaxCorners) Fail(p, "has too few or too many vertices");
        if (polygons[p].Region < 0 || polygons[p].Region > 63) Fail(p, "no such region");
        for (int32_t v : loop)
            if (v < 0 || size_t(v) >= points.size()) Fail(p, "no such vertex");
        int64_t area = 0;
        NavPoint corner = points[size_t(loop[0])];
        for (size_t i = 2; i < loop.size(); ++i)
            area += Side(corner, points[size_t(loop[i - 1])], points[size_t(loop[i])]);
        if (area < 0) std::reverse(loop.begin(), loop.end());
        if (area == 0) Fail(p, "no area");
        int32_t first = int32_t(data.Edges.size());
        int turns = 0; // changes between upward and downward edges: a convex polygon has 2, a star more
        for (size_t i = 0; i < loop.size(); ++i) {
            int32_t v = loop[i], w = loop[(i + 1) % loop.size()], x = loop[(i + 2) % loop.size()];
            NavPoint a = points[size_t(v)], b = points[size_t(w)], c = points[size_t(x)];
            if (a == b || Side(a, b, c) < 0) Fail(p, "not convex");
            auto upwards = [](NavPoint from, NavPoint to) {
                return to.Y > from.Y || (to.Y == from.Y && to.X > from.X);
            };
            turns += upwards(a, b) != upwards(b, c);
            int32_t edge = int32_t(data.Edges.size());
            int32_t twin = -1;
            if (auto other = open.find({w, v}); other != open.end()) {
                twin = other->second;
                data.Edges[size_t(twin)].Twin = edge;
                open.erase(other);
            } else if (!open.emplace(std::pair(v, w), edge).second) {
                Fail(p, "overlaps another polygon");
            }
            data.Edges.push_back({int32_t(a.X), int32_t(a.Y), int32_t(b.X), int32_t(b.Y), twin, int32_t(p), v, w});
        }
        if (turns != 2) Fail(p, "not convex");
        data.Polygons.push_back({first, int32_t(data.Edges.size()), polygons[p].Region, 0, -1, 0, 0, std::abs(area)});
        data.Regions |= uint64_t(1) << polygons[p].Region;
    }
}

// Numbers the connected components of the mesh.
void FindIslands(NavMeshData& data) {
    std::vector<int32_t> next;
    for (size_t p = 0, islands = 0; p < data.Polygons.size(); ++p) {
        if (data.Polygons[p].Island >= 0) continue;
        data.Polygons[p].Island = int32_t(islands);
        next = {int32_t(p)};
        while (!next.empty()) {
            const NavMeshData::Polygon polygon = data.Polygons[size_t(next.back())];
            next.pop_back();
            for (int e = polygon.First; e < polygon.End; ++e) {
                if (data.Edges[size_t(e)].Twin < 0) continue;
                int32_t other = data.Edges[size_t(data.Edges[size_t(e)].Twin)].Polygon;
                if (data.Polygons[size_t(other)].Island >= 0) continue;
                data.Polygons[size_t(other)].Island = int32_t(islands);
                next.push_back(other);
            }
        }
        ++islands;
    }
}

// Builds the grid that lists the polygons of each cell.
void FillCells(NavMeshData& data) {
    std::vector<NavMeshData::CellRange> ranges;
    NavMeshData::CellRange all{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
    for (NavMeshData::Polygon& polygon : data.Polygons) {
        NavMeshData::CellRange r{INT32_MAX, INT32_MAX, INT32_MIN, INT32_MIN};
        for (int e = polygon.First; e < polygon.End; ++e) {
            NavPoint a = data.Edges[size_t(e)].A();
            r = {std::min(r.X0, CellOf(a.X - Slack * 2)), std::min(r.Y0, CellOf(a.Y - Slack * 2)),
                 std::max(r.X1, CellOf(a.X + Slack * 2)), std::max(r.Y1, CellOf(a.Y + Slack * 2))};
        }
        polygon.CellX = r.X0;
        polygon.CellY = r.Y0;
        ranges.push_back(r);
        all = {std::min(all.X0, r.X0), std::min(all.Y0, r.Y0), std::max(all.X1, r.X1), std::max(all.Y1, r.Y1)};
    }
    if (!ranges.empty()) {
        data.MinCellX = all.X0;
        data.MinCellY = all.Y0;
        data.Columns = all.X1 - all.X0 + 1;
        data.Rows = all.Y1 - all.Y0 + 1;
    }
    data.CellStart.assign(size_t(data.Columns) * size_t(data.Rows) + 1, 0);
    auto eachCell = [&](auto&& f) {
        for (size_t p = 0; p < ranges.size(); ++p)
            for (int y = ranges[p].Y0; y <= ranges[p].Y1; ++y)
                for (int x = ranges[p].X0; x <= ranges[p].X1; ++x) f(size_t(data.CellAt(x, y)), int32_t(p));
    };
    // Two passes: count, then fill in the order of the polygons.
    eachCell([&](size_t cell, int32_t) { ++data.CellStart[cell + 1]; });
    for (size_t i = 1; i < data.CellStart.size(); ++i) data.CellStart[i] += data.CellStart[i - 1];
    data.CellPolygons.resize(size_t(data.CellStart.back()));
    std::vector<int32_t> at = data.CellStart;
    eachCell([&](size_t cell, int32_t polygon) { data.CellPolygons[size_t(at[cell]++)] = polygon; });
}

} // namespace

NavigationMesh::NavigationMesh() : m_data(std::make_unique<NavMeshData>()) { m_data->CellStart = {0}; }
NavigationMesh::~NavigationMesh() = default;

void NavigationMesh::Build(const std::vector<FixedVector2>& vertices, const std::vector<NavPolygon>& polygons) {
    auto data = std::make_unique<NavMeshData>();
    std::vector<NavPoint> points;
    for (FixedVector2 v : vertices) {
        points.push_back({v.X.Raw, v.Y.Raw});
        if (!InNavLimits(points.back())) throw common::DataError("vertex " + ToText(v) + ": too far out");
    }
    AddPolygons(*data, points, polygons);
    data->VertexCount = points.size();
    MarkCorners(*data);
    FindIslands(*data);
    FillCells(*data);
    m_data = std::move(data);
}

void NavigationMesh::Read(const common::JsonValue& json) {
    NavMeshFile file;
    ReadValue(json, file);
    std::vector<NavPolygon> polygons;
    for (std::vector<int32_t>& corners : file.Polygons) polygons.push_back({std::move(corners)});
    if (!file.Regions.empty() && file.Regions.size() != polygons.size())
        json.At("Regions").Fail("one number for each polygon is wanted");
    for (size_t i = 0; i < file.Regions.size(); ++i) polygons[i].Region = file.Regions[i];
    try {
        Build(file.Vertices, polygons);
    } catch (const common::DataError& error) {
        json.Fail(error.what());
    }
}

void NavAgentSettings::Read(const common::JsonValue& json) { ReadValue(json, *this); }

bool NavigationMesh::Contains(FixedVector3 point, NavRegionMask regions) const {
    NavPoint p = ToNavPoint(point);
    return InNavLimits(p) && m_data->Find(p, regions.Bits) >= 0;
}

bool NavigationMesh::FindNearest(FixedVector3 point, FixedNum distance, NavRegionMask regions,
                                 FixedVector3* nearest) const {
    NavPoint p = ToNavPoint(point);
    if (!InNavLimits(p) || distance < 0 || m_data->FindNearest(p, std::min(distance.Raw, NavLimit), regions.Bits) < 0)
        return false;
    *nearest = FromNavPoint(p);
    return true;
}

} // namespace lockstep
