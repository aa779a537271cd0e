#include <recastnavigation/Recast.h>

#include <cmath>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <numbers>

#include "common/errors.h"
#include "common/json.h"
#include "lockstep/assets/map.h"
#include "lockstep/nav/navigation.h"

// navbake MAP.json: bakes the map's navigation mesh and writes it as a content file beside the map. The walkable area
// is the map's rectangle at height 0 without the static colliders in the way. Vertices lie on the cell grid, so their
// decimals are exact.
namespace {

using namespace lockstep;

constexpr int CellsPerUnit = 8;
constexpr float Cell = 1.0f / CellsPerUnit;
constexpr double AgentRadius = 0.5; // larger than the characters' radius, so that paths keep clear of walls
constexpr double AgentHeight = 2;
constexpr double Flat = 0.1;      // lower colliders don't block the way
constexpr double SmallIsland = 4; // square units; smaller separate areas are left out
constexpr double CornerError = 1; // cells that a simplified border may deviate
constexpr int CornersPerPolygon = 8;

struct Point {
    double X, Z;
};

double Real(FixedNum n) { return double(n.Raw) / 65536; }

class Log : public rcContext {
  protected:
    void doLog(const rcLogCategory category, const char* text, const int length) override {
        if (category != RC_LOG_PROGRESS) std::fprintf(stderr, "navbake: %.*s\n", length, text);
    }
};
void Check(bool done, const char* step) {
    if (!done) throw common::Error(std::string("baking failed: ") + step);
}

// The points whose convex hull, widened by the radius, is the collider: a box's corners, a capsule's two end centres.
std::vector<FixedVector3> CoreOf(const StaticCollider3D& c) {
    const FixedQuaternion turn = FixedQuaternion::Euler(c.Rotation);
    std::vector<FixedVector3> core;
    if (c.Shape == ColliderShape::Box) {
        for (int i = 0; i < 8; ++i)
            core.push_back(c.Position + turn * FixedVector3{i & 1 ? c.HalfExtents.X : -c.HalfExtents.X,
                                                            i & 2 ? c.HalfExtents.Y : -c.HalfExtents.Y,
                                                            i & 4 ? c.HalfExtents.Z : -c.HalfExtents.Z});
        return core;
    }
    const FixedNum half = c.Shape == ColliderShape::Capsule ? Max(c.Height / 2 - c.Radius, 0) : FixedNum(0);
    for (FixedNum y : {-half, half}) core.push_back(c.Position + turn * FixedVector3{0, y, 0});
    return core;
}

double Turn(Point a, Point b, Point c) { return (b.X - a.X) * (c.Z - a.Z) - (b.Z - a.Z) * (c.X - a.X); }

std::vector<Point> Hull(std::vector<Point> points) {
    std::sort(points.begin(), points.end(), [](Point a, Point b) { return a.X != b.X ? a.X < b.X : a.Z < b.Z; });
    std::vector<Point> hull;
    for (int side = 0; side < 2; ++side) {
        const size_t start = hull.size();
        for (Point p : points) {
            while (hull.size() >= start + 2 && Turn(hull[hull.size() - 2], hull.back(), p) <= 0) hull.pop_back();
            hull.push_back(p);
        }
        hull.pop_back();
        std::reverse(points.begin(), points.end());
    }
    return hull;
}

// The outline of the collider on the ground, widened by the agent's radius; empty: it doesn't block the way.
std::vector<Point> OutlineOf(const StaticCollider3D& c) {
    const double radius = c.Shape == ColliderShape::Box ? 0 : Real(c.Radius);
    const std::vector<FixedVector3> core = CoreOf(c);
    double low = INFINITY, high = -INFINITY;
    for (FixedVector3 p : core) {
        low = std::min(low, Real(p.Y) - radius);
        high = std::max(high, Real(p.Y) + radius);
    }
    if (high <= Flat || low >= AgentHeight) return {};
    constexpr int Sides = 16;
    const double away = (radius + AgentRadius) / std::cos(std::numbers::pi / Sides);
    std::vector<Point> points;
    for (FixedVector3 p : core)
        for (int i = 0; i < Sides; ++i) {
            const double angle = (i + 0.5) * 2 * std::numbers::pi / Sides;
            points.push_back({Real(p.X) + away * std::cos(angle), Real(p.Z) + away * std::sin(angle)});
        }
    return Hull(points);
}

struct Mesh {
    std::vector<FixedVector2> Vertices;
    std::vector<NavPolygon> Polygons;
};

Mesh Bake(const SimMap& map) {
    Log log;
    const float low[3] = {float(Real(map.Min.X)), -1, float(Real(map.Min.Z))},
                high[3] = {float(Real(map.Max.X)), 3, float(Real(map.Max.Z))};
    int width, depth;
    rcCalcGridSize(low, high, Cell, &width, &depth);
    const std::unique_ptr<rcHeightfield, void (*)(rcHeightfield*)> field(rcAllocHeightfield(), rcFreeHeightField);
    Check(rcCreateHeightfield(&log, *field, width, depth, low, high, Cell, Cell), "height field");
    // The ground as two triangles, smaller than the map by the agent's radius.
    const float r = float(AgentRadius), x0 = low[0] + r, z0 = low[2] + r, x1 = high[0] - r, z1 = high[2] - r;
    const float ground[] = {x0, 0, z0, x0, 0, z1, x1, 0, z1, x1, 0, z0};
    const int triangles[] = {0, 1, 2, 0, 2, 3};
    const unsigned char areas[] = {RC_WALKABLE_AREA, RC_WALKABLE_AREA};
    Check(rcRasterizeTriangles(&log, ground, 4, triangles, areas, 2, *field), "ground");

    const std::unique_ptr<rcCompactHeightfield, void (*)(rcCompactHeightfield*)> open(rcAllocCompactHeightfield(),
                                                                                      rcFreeCompactHeightfield);
    Check(rcBuildCompactHeightfield(&log, 1, 1, *field, *open), "compact height field");
    for (const StaticCollider3D& collider : map.StaticColliders) {
        std::vector<float> outline;
        for (Point p : OutlineOf(collider)) outline.insert(outline.end(), {float(p.X), 0, float(p.Z)});
        if (!outline.empty())
            rcMarkConvexPolyArea(&log, outline.data(), int(outline.size() / 3), low[1], high[1], RC_NULL_AREA, *open);
    }
    Check(rcBuildDistanceField(&log, *open), "distances");
    Check(rcBuildRegions(&log, *open, 0, int(SmallIsland * CellsPerUnit * CellsPerUnit),
                         20 * CellsPerUnit * CellsPerUnit),
          "regions");
    const std::unique_ptr<rcContourSet, void (*)(rcContourSet*)> contours(rcAllocContourSet(), rcFreeContourSet);
    Check(rcBuildContours(&log, *open, CornerError, 0, *contours), "contours");
    const std::unique_ptr<rcPolyMesh, void (*)(rcPolyMesh*)> baked(rcAllocPolyMesh(), rcFreePolyMesh);
    Check(rcBuildPolyMesh(&log, *contours, CornersPerPolygon, *baked), "polygons");

    Mesh mesh;
    for (int i = 0; i < baked->nverts; ++i)
        mesh.Vertices.push_back({map.Min.X + FixedNum(baked->verts[i * 3]) / CellsPerUnit,
                                 map.Min.Z + FixedNum(baked->verts[i * 3 + 2]) / CellsPerUnit});
    for (int i = 0; i < baked->npolys; ++i) {
        NavPolygon polygon;
        const unsigned short* corners = &baked->polys[i * baked->nvp * 2];
        for (int c = 0; c < baked->nvp && corners[c] != RC_MESH_NULL_IDX; ++c) polygon.Vertices.push_back(corners[c]);
        mesh.Polygons.push_back(polygon);
    }
    return mesh;
}

std::string ToJson(const Mesh& mesh) {
    common::JsonWriter json;
    json.Object().Name("Class").Value("NavigationMesh").Name("Vertices").List();
    for (FixedVector2 v : mesh.Vertices) json.List(true).Literal(ToText(v.X)).Literal(ToText(v.Y)).End();
    json.End().Name("Polygons").List();
    for (const NavPolygon& polygon : mesh.Polygons) {
        json.List(true);
        for (int32_t v : polygon.Vertices) json.Value(v);
        json.End();
    }
    json.End().End();
    return json.Text() + "\n";
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr,
                     "usage: navbake MAP.json\nWrites the map's navigation mesh beside it, under the name that the map "
                     "gives.\n");
        return 2;
    }
    try {
        const std::filesystem::path file = arguments[1];
        const common::JsonDocument document = common::JsonDocument::Load(file.string());
        document.Root().Take("Class");
        document.Root().Take("Id");
        SimMap map;
        map.Read(document.Root());
        std::filesystem::path to = file.parent_path() / (file.stem().string() + "Nav.json");
        for (const MapNavMesh& mesh : map.NavMeshes)
            if (mesh.Name == "NavMesh")
                to = file.parent_path() / (std::filesystem::path(mesh.Path).filename().string() + ".json");
        const Mesh mesh = Bake(map);
        NavigationMesh().Build(mesh.Vertices, mesh.Polygons); // throws if the game would reject the mesh
        std::ofstream out(to);
        out << ToJson(mesh);
        out.close();
        if (!out) throw common::Error("can't write " + to.string());
        std::printf("%s: %zu polygons\n", to.string().c_str(), mesh.Polygons.size());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "navbake: %s\n", error.what());
        return 1;
    }
}
