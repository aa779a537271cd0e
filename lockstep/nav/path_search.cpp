#include <algorithm>
#include <functional>

#include "lockstep/nav/mesh_data.h"
#include "lockstep/nav/navigation.h"

// Any-angle search for the shortest path, directly on the polygons, by the Polyanya algorithm. A node is the cone
// that is visible from a root (the start, or a corner where the path turned) through one edge of the mesh. Nodes are
// expanded best first, as in A*: the polygon behind the edge splits the cone among its other edges, and a corner of
// an obstacle becomes a new root, which sees what is hidden from the old one. Exact cross products decide which
// edges a cone meets; only lengths are rounded.
namespace lockstep {
namespace {

using Edge = NavMeshData::Edge;
using Polygon = NavMeshData::Polygon;

struct ConeEnd {
    NavPoint Point;
    bool IsVertex; // the cone ends at the edge's vertex; false: before it
};

// The state of a search. Each thread keeps one, to reuse its memory.
class Search {
  public:
    bool Find(const NavMeshData& mesh, NavPoint from, int start, NavPoint to, int goal, uint64_t regions) {
        m_mesh = &mesh;
        m_goal = goal;
        m_to = to;
        m_seen = Inside(goal, to);
        m_regions = regions;
        m_everywhere = (mesh.Regions & ~regions) == 0;
        m_nodes.clear();
        m_roots.clear();
        m_open.clear();
        if (m_reached.size() < mesh.VertexCount) m_reached.resize(mesh.VertexCount);
        if (++m_round == 0) {
            std::fill(m_reached.begin(), m_reached.end(), Reached{});
            m_round = 1;
        }
        m_roots.push_back({from, 0, -1, -1, start});
        if (start == goal) {
            Finish(0);
            return true;
        }
        SeeAll(start, -1, 0);
        while (!m_open.empty()) {
            std::pop_heap(m_open.begin(), m_open.end(), std::greater<>());
            const Node node = m_nodes[m_open.back() & (MaxNodes - 1)];
            m_open.pop_back();
            const Root& root = m_roots[size_t(node.Root)];
            if (node.Edge < 0) {
                Finish(node.Root);
                return true;
            }
            if (root.Vertex < 0 || root.Cost <= m_reached[size_t(root.Vertex)].Cost) Expand(node);
        }
        return false;
    }
    std::vector<NavPoint> Corners;

  private:
    struct Root {
        NavPoint Point;
        int64_t Cost; // length of the path up to here
        int32_t Vertex;
        int32_t Parent;
        int32_t StartPolygon; // the polygon in which the search from this root began
    };
    struct Node {
        int32_t Edge; // edge of the polygon that is entered; -1: the goal is visible from the root
        int32_t Root;
        ConeEnd Left, Right;
    };
    struct Reached {
        uint32_t Round = 0;
        int32_t Root = 0;
        int64_t Cost = 0;
    };
    // Twice the number that the longest paths on large maps need.
    static constexpr uint64_t MaxNodes = 1 << 13;

    void Push(int64_t total, const Node& node) {
        if (m_nodes.size() == MaxNodes) return;
        // Sort key: the path's estimated length, then the order in which nodes were found.
        m_open.push_back(uint64_t(total) * MaxNodes | m_nodes.size());
        std::push_heap(m_open.begin(), m_open.end(), std::greater<>());
        m_nodes.push_back(node);
    }

    // Moves a point slightly inwards: rounded to outside the polygon, it would not be visible.
    NavPoint Inside(int polygon, NavPoint point) const {
        const Polygon& p = m_mesh->Polygons[size_t(polygon)];
        NavPoint sum{};
        for (int e = p.First; e < p.End; ++e) {
            sum.X += m_mesh->Edges[size_t(e)].A().X;
            sum.Y += m_mesh->Edges[size_t(e)].A().Y;
        }
        const int64_t count = p.End - p.First, hair = 256;
        return {point.X + (sum.X / count - point.X) / hair, point.Y + (sum.Y / count - point.Y) / hair};
    }

    bool IsCorner(const Edge& edge, bool end) const {
        return (end ? edge.CornerB : edge.CornerA) || (!m_everywhere && (end ? edge.BorderB : edge.BorderA));
    }

    // Adds a root at a vertex where the path turns; -1: there is a shorter path to it.
    int Turn(int root, int vertex, NavPoint at, int polygon) {
        const int64_t cost = m_roots[size_t(root)].Cost + NavDistance(m_roots[size_t(root)].Point, at);
        Reached& reached = m_reached[size_t(vertex)];
        if (reached.Round == m_round && reached.Cost <= cost) return reached.Cost == cost ? reached.Root : -1;
        reached = {m_round, int32_t(m_roots.size()), cost};
        m_roots.push_back({at, cost, vertex, root, polygon});
        return reached.Root;
    }

    void SeeGoal(int root) {
        const Root& r = m_roots[size_t(root)];
        Push(r.Cost + NavDistance(r.Point, m_to), {-1, root, {}, {}});
    }

    // Adds a node for what is visible through an edge of a polygon. left and right: the cone's ends as seen from the
    // root.
    void See(int out, int root, ConeEnd left, ConeEnd right) {
        const Edge& edge = m_mesh->Edges[size_t(out)];
        if (edge.Twin < 0) return;
        const int polygon = m_mesh->Edges[size_t(edge.Twin)].Polygon;
        if (!m_mesh->IsAllowed(polygon, m_regions)) return;
        if (polygon != m_goal && m_mesh->Polygons[size_t(polygon)].Exits < 2) return;
        const Root& r = m_roots[size_t(root)];
        auto onEdge = [&](const ConeEnd& end) {
            if (end.IsVertex) return end.Point;
            const int64_t a = std::abs(Side(r.Point, end.Point, edge.A())),
                          b = std::abs(Side(r.Point, end.Point, edge.B()));
            return NavBetween(edge.A(), edge.B(), a, a + b);
        };
        const NavPoint crossing = Crossing(onEdge(left), onEdge(right), r.Point);
        Push(r.Cost + NavDistance(r.Point, crossing) + NavDistance(crossing, m_to), {edge.Twin, root, left, right});
    }

    // Adds the other edges of a polygon that is fully visible from the root.
    void SeeAll(int polygon, int entered, int root) {
        if (polygon == m_goal) return SeeGoal(root);
        const Polygon& p = m_mesh->Polygons[size_t(polygon)];
        for (int e = p.First; e < p.End; ++e)
            if (e != entered) See(e, root, {m_mesh->Edges[size_t(e)].B(), true}, {m_mesh->Edges[size_t(e)].A(), true});
    }

    void Expand(const Node& node) {
        const Edge& entered = m_mesh->Edges[size_t(node.Edge)];
        const NavPoint a = entered.A(), b = entered.B(), root = m_roots[size_t(node.Root)].Point;
        if (Side(a, b, root) >= 0) { // the root is on the edge or on its line
            const int64_t along = Along(a, b, root), slack = 64 * (std::abs(b.X - a.X) + std::abs(b.Y - a.Y));
            int from = node.Root;
            if (along < -slack)
                from = node.Left.IsVertex && IsCorner(entered, false) ? Turn(from, entered.VertexA, a, entered.Polygon)
                                                                      : -1;
            else if (along > Along(a, b, b) + slack)
                from = node.Right.IsVertex && IsCorner(entered, true) ? Turn(from, entered.VertexB, b, entered.Polygon)
                                                                      : -1;
            else if (entered.Polygon == m_roots[size_t(from)].StartPolygon)
                from = -1; // the search went all the way around the root
            if (from >= 0) SeeAll(entered.Polygon, node.Edge, from);
            return;
        }
        // Roots at the corners at both ends of the edge, created when needed. -2: not yet, -1: no turn possible.
        int leftRoot = -2, rightRoot = -2;
        auto leftTurn = [&] {
            if (leftRoot == -2)
                leftRoot = node.Left.IsVertex && IsCorner(entered, false)
                               ? Turn(node.Root, entered.VertexA, a, entered.Polygon)
                               : -1;
            return leftRoot;
        };
        auto rightTurn = [&] {
            if (rightRoot == -2)
                rightRoot = node.Right.IsVertex && IsCorner(entered, true)
                                ? Turn(node.Root, entered.VertexB, b, entered.Polygon)
                                : -1;
            return rightRoot;
        };
        if (entered.Polygon == m_goal) {
            const int seen = Side(root, node.Right.Point, m_seen) < 0  ? rightTurn()
                             : Side(root, node.Left.Point, m_seen) > 0 ? leftTurn()
                                                                       : node.Root;
            if (seen >= 0) SeeGoal(seen);
            return;
        }
        // Goes through the polygon's edges from the right end of the entered edge to its left end. rightOf...,
        // leftOf...: above 0 if the point is to the left of that side of the cone.
        const Polygon& polygon = m_mesh->Polygons[size_t(entered.Polygon)];
        int64_t rightOfA = Side(root, node.Right.Point, b), leftOfA = Side(root, node.Left.Point, b);
        for (int e = node.Edge + 1;; ++e) {
            if (e == polygon.End) e = polygon.First;
            if (e == node.Edge) break;
            const Edge& edge = m_mesh->Edges[size_t(e)];
            const int64_t rightOfB = Side(root, node.Right.Point, edge.B()),
                          leftOfB = Side(root, node.Left.Point, edge.B());
            if (edge.Twin >= 0) {
                const ConeEnd left{edge.B(), true}, right{edge.A(), true};
                if ((rightOfA < 0 || rightOfB < 0) && rightTurn() >= 0)
                    See(e, rightRoot, rightOfB <= 0 ? left : ConeEnd{{2 * b.X - root.X, 2 * b.Y - root.Y}, false},
                        right);
                if (rightOfB > 0 && leftOfA < 0)
                    See(e, node.Root, leftOfB <= 0 ? left : ConeEnd{node.Left.Point, false},
                        rightOfA >= 0 ? right : ConeEnd{node.Right.Point, false});
                // The edge is in line with the root.
                else if ((rightOfA == 0 && rightOfB == 0) || (leftOfA == 0 && leftOfB == 0))
                    See(e, node.Root, left, right);
                if ((leftOfA > 0 || leftOfB > 0) && leftTurn() >= 0)
                    See(e, leftRoot, left, leftOfA >= 0 ? right : ConeEnd{{2 * a.X - root.X, 2 * a.Y - root.Y}, false});
            }
            rightOfA = rightOfB;
            leftOfA = leftOfB;
        }
    }

    // The point where the shortest path from p to the goal crosses the line from a to b. If p and the goal are on the
    // same side of it, one is mirrored.
    NavPoint Crossing(NavPoint a, NavPoint b, NavPoint p) const {
        int64_t part = std::abs(Side(a, b, p)), whole = part + std::abs(Side(a, b, m_to));
        if (int spare = 33 - std::countl_zero(uint64_t(whole | 1)); spare > 0) {
            part >>= spare;
            whole >>= spare;
        }
        int64_t along = Along(a, b, p);
        if (whole > 0) along += (Along(a, b, m_to) - along) / 65536 * (part * 65536 / whole);
        return NavBetween(a, b, along, Along(a, b, b));
    }

    void Finish(int root) {
        Corners = {m_to};
        for (; root >= 0; root = m_roots[size_t(root)].Parent)
            if (m_roots[size_t(root)].Point != Corners.back() || Corners.size() == 1)
                Corners.push_back(m_roots[size_t(root)].Point);
        std::reverse(Corners.begin(), Corners.end());
    }

    const NavMeshData* m_mesh = nullptr;
    int m_goal = 0;
    NavPoint m_to{}, m_seen{};
    uint64_t m_regions = 0;
    bool m_everywhere = true;
    uint32_t m_round = 0;
    std::vector<Node> m_nodes;
    std::vector<Root> m_roots;
    std::vector<uint64_t> m_open;
    std::vector<Reached> m_reached; // by vertex
};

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
    if (!search.Find(mesh, a, start, b, goal, regions.Bits)) return;
    for (size_t i = 0; i < search.Corners.size() && int(i) < max; ++i)
        corners.push_back(FromNavPoint(search.Corners[i]));
}

} // namespace lockstep
