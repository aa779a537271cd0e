#include "lockstep/nav/mesh_data.h"
#include "lockstep/nav/navigation.h"

// Random points on the mesh, uniformly distributed in a circle: the circle is clipped to each polygon, and a polygon is
// chosen by the clipped area. So no point is ever rejected.
namespace lockstep {
namespace {

// The circle is approximated by an inscribed polygon with 16 corners.
constexpr int Corners = 16;
constexpr int64_t Cosines[Corners] = {65536,  60547,  46340,  25079,  0, -25079, -46340, -60547,
                                      -65536, -60547, -46340, -25079, 0, 25079,  46340,  60547};

struct Piece {
    static constexpr int MaxPoints = Corners + NavMeshData::MaxCorners; // each cut adds at most one point
    NavPoint Points[MaxPoints];
    int Count = 0;

    int64_t Area() const {
        int64_t area = 0;
        for (int i = 2; i < Count; ++i) area += std::max<int64_t>(Side(Points[0], Points[i - 1], Points[i]), 0);
        return area;
    }
    void CutBehind(NavPoint a, NavPoint b) {
        int64_t sides[MaxPoints], lowest = 0;
        for (int i = 0; i < Count; ++i) lowest = std::min(lowest, sides[i] = Side(a, b, Points[i]));
        if (lowest == 0) return;
        NavPoint rest[MaxPoints];
        int count = 0;
        for (int i = 0; i < Count; ++i) {
            const int next = i + 1 < Count ? i + 1 : 0;
            const int64_t here = sides[i], there = sides[next];
            if (here >= 0) rest[count++] = Points[i];
            if ((here > 0 && there < 0) || (here < 0 && there > 0))
                rest[count++] = NavBetween(Points[i], Points[next], std::abs(here), std::abs(here) + std::abs(there));
        }
        std::copy_n(rest, count, Points);
        Count = count;
    }
};

Piece CutToPolygon(const NavMeshData& mesh, const NavMeshData::Polygon& polygon, const Piece& circle) {
    Piece piece;
    piece.Count = circle.Count;
    std::copy_n(circle.Points, circle.Count, piece.Points);
    for (int e = polygon.First; e < polygon.End && piece.Count > 0; ++e)
        piece.CutBehind(mesh.Edges[size_t(e)].A(), mesh.Edges[size_t(e)].B());
    return piece;
}

// whole * part / 2^32
int64_t Share(int64_t whole, uint32_t part) {
    uint64_t w = uint64_t(whole);
    return int64_t((w >> 32) * part + ((w & 0xFFFFFFFF) * part >> 32));
}

// Marks the polygons that can be reached from a polygon through allowed regions.
void Flood(const NavMeshData& mesh, int from, uint64_t regions, std::vector<bool>& reached) {
    reached.assign(mesh.Polygons.size(), false);
    reached[size_t(from)] = true;
    std::vector<int> next{from};
    while (!next.empty()) {
        const NavMeshData::Polygon& polygon = mesh.Polygons[size_t(next.back())];
        next.pop_back();
        for (int e = polygon.First; e < polygon.End; ++e) {
            if (mesh.Edges[size_t(e)].Twin < 0) continue;
            int other = mesh.Edges[size_t(mesh.Edges[size_t(e)].Twin)].Polygon;
            if (reached[size_t(other)] || !mesh.IsAllowed(other, regions)) continue;
            reached[size_t(other)] = true;
            next.push_back(other);
        }
    }
}

} // namespace

bool NavigationMesh::FindRandomPoint(FixedVector3 centre, FixedNum radius, SessionRandom& random, NavRegionMask regions,
                                     FixedVector3* point) const {
    // Drawn first, so that the generator advances equally with and without a result.
    const uint32_t choice = random.Next(), u = random.Next(), v = random.Next();
    *point = centre;
    const NavMeshData& mesh = *m_data;
    const NavPoint middle = ToNavPoint(centre);
    if (radius < 0 || !InNavLimits(middle)) return false;
    const int64_t reach = std::min(radius.Raw, NavLimit);
    NavPoint start = middle;
    const int home = mesh.FindNearest(start, reach, regions.Bits);
    if (home < 0) return false;
    *point = FromNavPoint(start);

    Piece circle;
    for (int i = 0; i < Corners; ++i) {
        const int64_t inner = std::max<int64_t>(reach - 4, 0); // keeps rounded corners within the radius
        circle.Points[circle.Count++] = {middle.X + inner * Cosines[i] / 65536,
                                         middle.Y + inner * Cosines[(i + 12) % Corners] / 65536};
    }
    // A bit less than the distance from the centre to the sides of `circle`: polygons within it needn't be clipped.
    const int64_t inside = std::max<int64_t>(reach * 64000 / 65536 - 8, 0);
    const int64_t surelyInside = inside * inside;

    const bool everywhere = (mesh.Regions & ~regions.Bits) == 0;
    thread_local std::vector<bool> reached;
    if (!everywhere) Flood(mesh, home, regions.Bits, reached);

    struct Candidate {
        int Polygon;
        bool Whole;
        int64_t End; // of its range in the sum of areas
    };
    thread_local std::vector<Candidate> candidates;
    candidates.clear();
    int64_t sum = 0;
    const NavMeshData::CellRange cells = mesh.CellsAround(middle, reach);
    for (int y = cells.Y0; y <= cells.Y1; ++y)
        for (int x = cells.X0; x <= cells.X1; ++x)
            for (int i = mesh.CellStart[size_t(mesh.CellAt(x, y))]; i < mesh.CellStart[size_t(mesh.CellAt(x, y)) + 1];
                 ++i) {
                const int index = mesh.CellPolygons[size_t(i)];
                const NavMeshData::Polygon& polygon = mesh.Polygons[size_t(index)];
                // A polygon can be in several cells: only the first one counts.
                if (x != std::max(polygon.CellX, cells.X0) || y != std::max(polygon.CellY, cells.Y0)) continue;
                if (everywhere ? polygon.Island != mesh.Polygons[size_t(home)].Island : !reached[size_t(index)])
                    continue;
                bool whole = true;
                for (int e = polygon.First; e < polygon.End && whole; ++e)
                    whole = Along(middle, mesh.Edges[size_t(e)].A(), mesh.Edges[size_t(e)].A()) < surelyInside;
                int64_t area = whole ? polygon.Area : CutToPolygon(mesh, polygon, circle).Area();
                if (area <= 0) continue;
                sum += area;
                candidates.push_back({index, whole, sum});
            }
    if (sum == 0) return true; // the circle is too small to have an area: returns the point nearest to its centre

    const int64_t chosen = Share(sum, choice);
    size_t at = 0;
    while (candidates[at].End <= chosen) ++at;
    const NavMeshData::Polygon& polygon = mesh.Polygons[size_t(candidates[at].Polygon)];
    Piece piece{};
    if (candidates[at].Whole)
        for (int e = polygon.First; e < polygon.End; ++e) piece.Points[piece.Count++] = mesh.Edges[size_t(e)].A();
    else
        piece = CutToPolygon(mesh, polygon, circle);
    int64_t rest = chosen - (at ? candidates[at - 1].End : 0);
    int corner = 2;
    for (; corner < piece.Count - 1; ++corner) {
        rest -= std::max<int64_t>(Side(piece.Points[0], piece.Points[corner - 1], piece.Points[corner]), 0);
        if (rest < 0) break;
    }
    // A uniform point of a triangle: one of the parallelogram, mirrored if it is in the other half.
    constexpr int64_t One = int64_t(1) << 30;
    int64_t s = u >> 2, t = v >> 2;
    if (s + t > One) {
        s = One - s;
        t = One - t;
    }
    const NavPoint a = piece.Points[0], b = piece.Points[corner - 1], c = piece.Points[corner];
    *point = FromNavPoint(
        {a.X + ((b.X - a.X) * s + (c.X - a.X) * t) / One, a.Y + ((b.Y - a.Y) * s + (c.Y - a.Y) * t) / One});
    return true;
}

} // namespace lockstep
