#pragma once
#include <vector>

#include "lockstep/frame/components.h"
#include "lockstep/math/fixed_math.h"

// The internal data of a navigation mesh: flat arrays in raw fixed-point units (16 fractional bits). Coordinates stay
// below 2^27, so that cross products of differences are exact in 64 bits.
namespace lockstep {

struct NavPoint {
    int64_t X, Y;
    bool operator==(const NavPoint&) const = default;
};

constexpr int64_t NavLimit = int64_t(1) << 27;

inline NavPoint ToNavPoint(FixedVector3 p) { return {p.X.Raw, p.Z.Raw}; }
inline FixedVector3 FromNavPoint(NavPoint p) { return {FixedNum::FromRaw(p.X), 0, FixedNum::FromRaw(p.Y)}; }
inline bool InNavLimits(NavPoint p) { return p.X > -NavLimit && p.X < NavLimit && p.Y > -NavLimit && p.Y < NavLimit; }
// Cross product; above 0: c is to the left of the line from a to b.
inline int64_t Side(NavPoint a, NavPoint b, NavPoint c) {
    return (b.X - a.X) * (c.Y - a.Y) - (b.Y - a.Y) * (c.X - a.X);
}
// Dot product of the vectors from a to b and from a to c.
inline int64_t Along(NavPoint a, NavPoint b, NavPoint c) {
    return (b.X - a.X) * (c.X - a.X) + (b.Y - a.Y) * (c.Y - a.Y);
}
inline int64_t NavDistance(NavPoint a, NavPoint b) {
    int64_t x = b.X - a.X, y = b.Y - a.Y;
    return int64_t(FixedMath::SqrtRaw(uint64_t(x * x + y * y)));
}
// The point at part / whole of the way from a to b, clamped to 0..1.
NavPoint NavBetween(NavPoint a, NavPoint b, int64_t part, int64_t whole);

struct NavMeshData {
    // The edges of a polygon are in counter-clockwise order, so its inside is to the left of each edge.
    struct Edge {
        int32_t AX, AY, BX, BY;
        int32_t Twin;    // the neighbouring polygon's edge; -1: none, a wall
        int32_t Polygon; // that the edge belongs to
        int32_t VertexA, VertexB;
        bool CornerA = false, CornerB = false; // the walls form a corner there, round which a path may turn
        bool BorderA = false, BorderB = false; // polygons of different regions meet there
        NavPoint A() const { return {AX, AY}; }
        NavPoint B() const { return {BX, BY}; }
    };
    struct Polygon {
        int32_t First, End; // indices of its edges
        int32_t Region;
        int32_t Exits;        // number of edges that aren't walls
        int32_t Island;       // connected component of the mesh, regardless of regions
        int32_t CellX, CellY; // lowest column and row of its cells
        int64_t Area;         // twice the area
    };
    static constexpr int MaxCorners = 32; // of a polygon
    std::vector<Edge> Edges;
    std::vector<Polygon> Polygons;
    size_t VertexCount = 0;
    uint64_t Regions = 0; // mask of all regions in the mesh

    // A grid over the ground that lists the polygons of each cell.
    static constexpr int CellBits = 18; // a cell is 4 units wide
    int32_t MinCellX = 0, MinCellY = 0, Columns = 0, Rows = 0;
    std::vector<int32_t> CellStart, CellPolygons;

    bool IsAllowed(int polygon, uint64_t regions) const { return regions >> Polygons[size_t(polygon)].Region & 1; }
    bool IsInside(int polygon, NavPoint p) const;
    int Find(NavPoint p, uint64_t regions) const; // the polygon at p; -1: none
    // The polygon nearest to p within the distance; -1: none. Moves p onto it. island: the only one to search; -1: all.
    int FindNearest(NavPoint& p, int64_t distance, uint64_t regions, int island = -1) const;

    struct CellRange {
        int X0, Y0, X1, Y1; // inclusive
    };
    CellRange CellsAround(NavPoint p, int64_t distance) const;
    int CellAt(int x, int y) const { return (y - MinCellY) * Columns + x - MinCellX; }
};

} // namespace lockstep
