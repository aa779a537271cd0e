#include <algorithm>

#include "lockstep/nav/mesh_data.h"
#include "lockstep/nav/navigation.h"

// The search for a way: A* from edge to edge of the mesh, then a string pulled tight through the edges that were
// crossed.
namespace lockstep {
namespace {

// Memory of the searches of one thread, used again and again. A node is the edge through which a polygon is entered.
struct Search {
    struct Node {
        uint32_t Round; // of the search that wrote it
        int32_t Parent; // the edge crossed before; -1: the start
        int64_t Cost;   // of the way here
        int64_t Total;  // with what is left at least
        int32_t X, Y;   // where the edge is crossed
    };
    std::vector<Node> Nodes;
    uint32_t Round = 0;
    // Total, then edge, in one number: equal totals are taken in the order of the edges.
    std::vector<uint64_t> Open;
    std::vector<int32_t> Crossed; // edges, entered polygons' side
    std::vector<NavPoint> Corners;

    static constexpr int EdgeBits = 22;
    static uint64_t Key(int64_t total, int32_t edge) { return uint64_t(total) << EdgeBits | uint32_t(edge); }
    void Push(uint64_t key) {
        Open.push_back(key);
        std::push_heap(Open.begin(), Open.end(), std::greater<>());
    }
    uint64_t Pop() {
        std::pop_heap(Open.begin(), Open.end(), std::greater<>());
        uint64_t key = Open.back();
        Open.pop_back();
        return key;
    }
    void Start(size_t edges) {
        if (Nodes.size() < edges) Nodes.resize(edges);
        if (++Round == 0) {
            std::fill(Nodes.begin(), Nodes.end(), Node{});
            Round = 1;
        }
        Open.clear();
    }
};

// Where to cross the edge on the shortest way from p to goal: the mirror image of the goal tells when both lie on one
// side.
NavPoint Crossing(const NavMeshData::Edge& edge, NavPoint p, NavPoint goal) {
    NavPoint a = edge.A(), b = edge.B();
    int64_t p0 = std::abs(Side(a, b, p)), g0 = std::abs(Side(a, b, goal));
    int64_t along = Along(a, b, p), goalAlong = Along(a, b, goal);
    // along + (goalAlong - along) * p0 / (p0 + g0)
    int64_t part = p0, whole = p0 + g0;
    if (int spare = 33 - std::countl_zero(uint64_t(whole | 1)); spare > 0) part >>= spare, whole >>= spare;
    if (whole > 0) along += (goalAlong - along) / 65536 * (part * 65536 / whole);
    return NavBetween(a, b, along, Along(a, b, b));
}

// Whether the straight line stays on the mesh. May miss lines that run exactly through a corner.
bool IsStraight(const NavMeshData& mesh, NavPoint from, int polygon, NavPoint to, int goal, uint64_t regions) {
    int entered = -1;
    for (size_t steps = 0; steps < mesh.Polygons.size(); ++steps) {
        if (polygon == goal) return true;
        int exit = -1;
        for (int e = mesh.Polygons[size_t(polygon)].First; e < mesh.Polygons[size_t(polygon)].End; ++e)
            if (e != entered && Side(from, to, mesh.Edges[size_t(e)].A()) <= 0 &&
                Side(from, to, mesh.Edges[size_t(e)].B()) > 0)
                exit = e;
        if (exit < 0 || mesh.Edges[size_t(exit)].Twin < 0) return false;
        entered = mesh.Edges[size_t(exit)].Twin;
        polygon = mesh.Edges[size_t(entered)].Polygon;
        if (!mesh.IsAllowed(polygon, regions)) return false;
    }
    return false;
}

// The edges to cross, in order; false: no way.
bool FindCorridor(const NavMeshData& mesh, Search& search, NavPoint from, int start, NavPoint to, int goal,
                  uint64_t regions) {
    search.Start(mesh.Edges.size());
    int best = -1; // the edge by which the goal's polygon is entered on the best way so far
    int64_t bestTotal = INT64_MAX;
    auto expand = [&](int polygon, int entered, NavPoint at, int64_t cost) {
        for (int e = mesh.Polygons[size_t(polygon)].First; e < mesh.Polygons[size_t(polygon)].End; ++e) {
            const NavMeshData::Edge& edge = mesh.Edges[size_t(e)];
            if (edge.Twin < 0 || e == entered) continue;
            int next = mesh.Edges[size_t(edge.Twin)].Polygon;
            if (!mesh.IsAllowed(next, regions)) continue;
            NavPoint crossing = Crossing(edge, at, to);
            int64_t costThere = cost + NavDistance(at, crossing);
            int64_t total = costThere + NavDistance(crossing, to);
            Search::Node& node = search.Nodes[size_t(edge.Twin)];
            if (total >= bestTotal || (node.Round == search.Round && node.Total <= total)) continue;
            node = {search.Round, entered, costThere, total, int32_t(crossing.X), int32_t(crossing.Y)};
            if (next == goal) {
                best = edge.Twin;
                bestTotal = total;
            } else {
                search.Push(Search::Key(total, edge.Twin));
            }
        }
    };
    expand(start, -1, from, 0);
    while (!search.Open.empty()) {
        uint64_t key = search.Pop();
        int64_t total = int64_t(key >> Search::EdgeBits);
        if (total >= bestTotal) break;
        int edge = int(key & ((1u << Search::EdgeBits) - 1));
        const Search::Node node = search.Nodes[size_t(edge)];
        if (node.Total == total) expand(mesh.Edges[size_t(edge)].Polygon, edge, {node.X, node.Y}, node.Cost);
    }
    search.Crossed.clear();
    for (int edge = best; edge >= 0; edge = search.Nodes[size_t(edge)].Parent) search.Crossed.push_back(edge);
    std::reverse(search.Crossed.begin(), search.Crossed.end());
    return best >= 0;
}

// Pulls the string tight: the funnel between the last corner and the edges ahead narrows until it closes at a new
// corner.
void PullTight(const NavMeshData& mesh, Search& search, NavPoint from, NavPoint to) {
    const std::vector<int32_t>& crossed = search.Crossed;
    search.Corners = {from};
    NavPoint apex = from, left = from, right = from;
    size_t leftAt = 0, rightAt = 0; // the edges that set the sides
    for (size_t i = 0; i <= crossed.size(); ++i) {
        // Seen from the entered polygon the edge runs from the left to the right.
        NavPoint l = i < crossed.size() ? mesh.Edges[size_t(crossed[i])].A() : to;
        NavPoint r = i < crossed.size() ? mesh.Edges[size_t(crossed[i])].B() : to;
        auto turn = [&](NavPoint corner, size_t at) {
            if (corner != search.Corners.back()) search.Corners.push_back(corner);
            apex = left = right = corner;
            i = leftAt = rightAt = at;
        };
        if (Side(apex, right, r) >= 0) {
            if (apex == right || Side(apex, left, r) < 0) {
                right = r;
                rightAt = i;
            } else {
                turn(left, leftAt);
                continue;
            }
        }
        if (Side(apex, left, l) <= 0) {
            if (apex == left || Side(apex, right, l) > 0) {
                left = l;
                leftAt = i;
            } else {
                turn(right, rightAt);
            }
        }
    }
    if (to != search.Corners.back() || search.Corners.size() == 1) search.Corners.push_back(to);
}

} // namespace

void NavigationMesh::FindPath(FixedVector3 from, FixedVector3 to, NavRegionMask regions,
                              std::vector<FixedVector3>& corners, int max) const {
    corners.clear();
    const NavMeshData& mesh = *m_data;
    NavPoint a = ToNavPoint(from), b = ToNavPoint(to);
    if (!InNavLimits(a) || !InNavLimits(b)) return;
    const int start = mesh.FindNearest(a, SnapDistance.Raw, regions.Bits);
    if (start < 0) return;
    int goal = mesh.Find(b, regions.Bits);
    if (goal < 0) goal = mesh.FindNearest(b, SnapDistance.Raw, regions.Bits, mesh.Polygons[size_t(start)].Island);
    if (goal < 0 || mesh.Polygons[size_t(start)].Island != mesh.Polygons[size_t(goal)].Island) return;

    thread_local Search search;
    if (IsStraight(mesh, a, start, b, goal, regions.Bits)) {
        search.Corners = {a, b};
    } else {
        if (!FindCorridor(mesh, search, a, start, b, goal, regions.Bits)) return;
        PullTight(mesh, search, a, b);
    }
    for (size_t i = 0; i < search.Corners.size() && int(i) < max; ++i)
        corners.push_back(FromNavPoint(search.Corners[i]));
}

} // namespace lockstep
