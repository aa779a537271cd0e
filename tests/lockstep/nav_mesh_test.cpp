#include <gtest/gtest.h>

#include <cmath>

#include "common/errors.h"
#include "common/json.h"
#include "tests/lockstep/nav_grid.h"

namespace {

using namespace lockstep;
using lockstep::tests::NavGrid;

FixedVector3 At(double x, double z) {
    return {FixedNum::FromRaw(std::llround(x * 65536)), 0, FixedNum::FromRaw(std::llround(z * 65536))};
}

std::string PathText(const NavigationMesh& mesh, FixedVector3 from, FixedVector3 to,
                     NavRegionMask regions = NavRegionMask::Default(), int max = 99) {
    std::vector<FixedVector3> corners;
    mesh.FindPath(from, to, regions, corners, max);
    std::string text;
    for (FixedVector3 c : corners) text += ToText(c.XZ());
    return text;
}

const NavGrid MeshRooms{{
    ".....#..", //
    ".###.#..", //
    ".###1#..", //
    ".....###", //
}};

TEST(NavigationMesh, PathsTurnAtTheCornersOfWalls) {
    NavigationMesh mesh;
    MeshRooms.Build(mesh);
    struct {
        FixedVector3 From, To;
        std::string Corners;
    } cases[] = {
        {At(0.5, 0.5), At(4.5, 0.25), "(0.5, 0.5)(4.5, 0.25)"},
        {At(0.5, 1), At(4.5, 3.5), "(0.5, 1)(1, 3)(4.5, 3.5)"},
        {At(0.75, 1.5), At(4.25, 1.5), "(0.75, 1.5)(1, 1)(4, 1)(4.25, 1.5)"},
        {At(0, 1), At(4, 1), "(0, 1)(4, 1)"},              // along a wall
        {At(2, 2.25), At(4.5, 2), "(2, 3)(4, 3)(4.5, 2)"}, // starts inside a wall: moved to its nearest side
        {At(0.5, 0.5), At(0.5, 0.5), "(0.5, 0.5)(0.5, 0.5)"},
        {At(0.5, 0.5), At(7, 1), ""},  // not connected
        {At(0.5, 0.5), At(40, 1), ""}, // far from the mesh
        {At(0.5, 0.5), FixedVector3::MaxValue(), ""},
    };
    for (const auto& c : cases) EXPECT_EQ(PathText(mesh, c.From, c.To), c.Corners);
    EXPECT_EQ(PathText(mesh, At(0.75, 1.5), At(4.25, 1.5), NavRegionMask::Default(), 2), "(0.75, 1.5)(1, 1)");
}

// A point slightly inside a wall counts as on the mesh, but isn't visible along the wall.
TEST(NavigationMesh, TargetsAtWallsAreReachable) {
    NavigationMesh mesh;
    NavGrid{{std::string(30, '.')}}.Build(mesh);
    constexpr FixedNum Hair = FixedNum::FromRaw(1);
    for (const FixedNum z : {-Hair, FixedNum(0), 1 + Hair})
        for (int x = 0; x <= 30; ++x) EXPECT_NE(PathText(mesh, At(0, z < 1 ? 0 : 1), {x, 0, z}), "") << x;
}

TEST(NavigationMesh, ExcludedRegionsAreLikeWalls) {
    NavigationMesh mesh;
    MeshRooms.Build(mesh);
    const NavRegionMask without{~uint64_t(2)};
    EXPECT_EQ(PathText(mesh, At(4.5, 1.5), At(4.5, 3.5)), "(4.5, 1.5)(4.5, 3.5)");
    EXPECT_EQ(PathText(mesh, At(4.5, 1.5), At(4.5, 3.5), without), "(4.5, 1.5)(4, 1)(1, 1)(1, 3)(4.5, 3.5)");
    EXPECT_TRUE(mesh.Contains(At(4.5, 2.5)));
    EXPECT_FALSE(mesh.Contains(At(4.5, 2.5), without));

    // On open ground, paths turn at the corners of the region itself.
    NavGrid{{"...", ".1.", "..."}}.Build(mesh);
    EXPECT_EQ(PathText(mesh, At(0.5, 1.25), At(2.5, 1.25), without), "(0.5, 1.25)(1, 1)(2, 1)(2.5, 1.25)");
    NavGrid{{".1."}}.Build(mesh);
    EXPECT_EQ(PathText(mesh, At(0.5, 0.5), At(2.5, 0.5), without), "");
}

// A reference implementation: shortest paths consist of straight lines between corners of walls, so it searches all
// pairs of corners that see each other.
class Reference {
  public:
    explicit Reference(const NavGrid& grid) : m_grid(grid) {
        for (int y = 0; y <= grid.Height(); ++y)
            for (int x = 0; x <= grid.Width(); ++x)
                if (grid.IsWall(x, y) + grid.IsWall(x - 1, y) + grid.IsWall(x, y - 1) + grid.IsWall(x - 1, y - 1) == 1)
                    m_corners.push_back({double(x), double(y)});
    }
    struct Point {
        double X, Y;
    };
    static double Distance(Point a, Point b) { return std::hypot(a.X - b.X, a.Y - b.Y); }
    bool Sees(Point a, Point b) const {
        std::vector<double> cuts{0, 1}; // positions at which the line enters another square
        for (int i = 0; i <= std::max(m_grid.Width(), m_grid.Height()); ++i) {
            if (a.X != b.X) cuts.push_back((i - a.X) / (b.X - a.X));
            if (a.Y != b.Y) cuts.push_back((i - a.Y) / (b.Y - a.Y));
        }
        std::sort(cuts.begin(), cuts.end());
        for (size_t i = 1; i < cuts.size(); ++i) {
            if (cuts[i - 1] < 0 || cuts[i] > 1 || cuts[i] - cuts[i - 1] < 1e-9) continue;
            double t = (cuts[i] + cuts[i - 1]) / 2, x = a.X + (b.X - a.X) * t, y = a.Y + (b.Y - a.Y) * t;
            // Between two squares, one free square is enough.
            bool wall = true;
            for (double dx : {-1e-7, 1e-7})
                for (double dy : {-1e-7, 1e-7}) wall &= m_grid.IsWall(int(std::floor(x + dx)), int(std::floor(y + dy)));
            if (wall) return false;
        }
        return true;
    }
    double Length(Point from, Point to) const { // infinity: no path
        std::vector<Point> points = m_corners;
        points.push_back(to);
        points.push_back(from);
        std::vector<double> length(points.size(), INFINITY);
        std::vector<bool> done(points.size());
        length.back() = 0;
        for (;;) {
            size_t next = points.size();
            for (size_t i = 0; i < points.size(); ++i)
                if (!done[i] && length[i] < INFINITY && (next == points.size() || length[i] < length[next])) next = i;
            if (next == points.size() || next == points.size() - 2) return length[points.size() - 2];
            done[next] = true;
            for (size_t i = 0; i < points.size(); ++i)
                if (!done[i] && length[next] + Distance(points[next], points[i]) < length[i] &&
                    Sees(points[next], points[i]))
                    length[i] = length[next] + Distance(points[next], points[i]);
        }
    }

  private:
    const NavGrid& m_grid;
    std::vector<Point> m_corners;
};

TEST(NavigationMesh, PathsAreTheShortest) {
    for (uint32_t seed = 1; seed <= 40; ++seed) {
        NavGrid grid = NavGrid::Random(seed, 20, 4 + int(seed) % 25);
        Reference reference(grid);
        NavigationMesh mesh;
        NavGrid ground = grid;
        if (seed % 2) // half of the map has excluded regions instead of walls
            for (std::string& row : ground.Rows) std::replace(row.begin(), row.begin() + 10, '#', '1');
        ground.Build(mesh, 3);
        std::mt19937 draw(seed);
        auto place = [&]() -> Reference::Point {
            for (;;) { // multiples of 1/4, so that many points are on edges and in line with corners
                double x = double(draw() % 80) / 4, y = double(draw() % 80) / 4;
                if (!grid.IsWall(int(x), int(y))) return {x, y};
            }
        };
        for (int i = 0; i < 12; ++i) {
            const Reference::Point from = place(), to = place();
            std::vector<FixedVector3> corners;
            mesh.FindPath(At(from.X * 3, from.Y * 3), At(to.X * 3, to.Y * 3), NavRegionMask{1}, corners, 999);
            const double best = reference.Length(from, to);
            ASSERT_EQ(corners.empty(), std::isinf(best))
                << seed << ": " << from.X << ", " << from.Y << " to " << to.X << ", " << to.Y;
            double length = 0;
            auto real = [](FixedVector3 p) {
                return Reference::Point{double(p.X.Raw) / 65536 / 3, double(p.Z.Raw) / 65536 / 3};
            };
            for (size_t c = 1; c < corners.size(); ++c) {
                length += Reference::Distance(real(corners[c - 1]), real(corners[c]));
                ASSERT_TRUE(reference.Sees(real(corners[c - 1]), real(corners[c]))) << seed;
            }
            if (!corners.empty()) {
                ASSERT_NEAR(length, best, 0.001)
                    << seed << ": " << from.X << ", " << from.Y << " to " << to.X << ", " << to.Y;
            }
        }
    }
}

TEST(NavigationMesh, NearestPoint) {
    NavigationMesh mesh;
    MeshRooms.Build(mesh);
    struct {
        FixedVector3 Point;
        FixedNum Distance;
        std::string Nearest;
    } cases[] = {
        {At(0.5, 0.5), 0, "(0.5, 0.5)"},
        {At(1.25, 2), 1, "(1, 2)"},
        {At(-3, 1), 3, "(0, 1)"},
        {At(-3, 1), 2, ""},
        {At(-300, 1), 1000, "(0, 1)"},
        {At(5.75, 0), 1, "(6, 0)"},
        {At(2, 2), -1, ""},
        {FixedVector3::MinValue(), FixedNum::Max(), ""},
    };
    for (const auto& c : cases) {
        FixedVector3 nearest;
        const bool found = mesh.FindNearest(c.Point, c.Distance, NavRegionMask::Default(), &nearest);
        EXPECT_EQ(found ? ToText(nearest.XZ()) : "", c.Nearest) << ToText(c.Point);
    }
    EXPECT_FALSE(mesh.Contains(FixedVector3::MaxValue()));
    EXPECT_FALSE(NavigationMesh().Contains({}));
}

TEST(NavigationMesh, RandomPointsAreUniformAndReachable) {
    const NavGrid grid{{
        "......#...", //
        "......#...", //
        "..##..#...", //
        "..##..#...", //
        "......#...", //
        "...1..#...", //
    }};
    NavigationMesh mesh;
    grid.Build(mesh);
    SessionRandom random = SessionRandom::FromSeed(3);
    const FixedVector3 centre = At(3, 3.5); // in the wall
    int perSquare[6][6] = {};
    for (int i = 0; i < 30000; ++i) {
        FixedVector3 p;
        SessionRandom expected = random;
        ASSERT_TRUE(mesh.FindRandomPoint(centre, 9, random, NavRegionMask{1}, &p));
        ASSERT_TRUE(mesh.Contains(p, NavRegionMask{1}) && p.X <= 6);
        for (int draw = 0; draw < 3; ++draw) expected.Next();
        ASSERT_EQ(random.State, expected.State);
        ++perSquare[std::min(p.Z.ToInt(), 5)][std::min(p.X.ToInt(), 5)];
    }
    for (int y = 0; y < 6; ++y)
        for (int x = 0; x < 6; ++x)
            if (grid.At(x, y) == '.') {
                EXPECT_NEAR(perSquare[y][x], 30000 / 31, 150) << x << ", " << y;
            }

    for (FixedNum radius : {FixedNum::FromRaw(1), FixedNum::FromRaw(66), FixedNum::Half(), FixedNum(2), FixedNum(3)}) {
        FixedVector3 low = FixedVector3::MaxValue(), high = FixedVector3::MinValue();
        for (int i = 0; i < 500; ++i) {
            FixedVector3 p;
            ASSERT_TRUE(mesh.FindRandomPoint(At(1, 1), radius, random, NavRegionMask::Default(), &p));
            ASSERT_LE(Distance(p, At(1, 1)), radius);
            ASSERT_TRUE(mesh.Contains(p));
            low = {Min(low.X, p.X), 0, Min(low.Z, p.Z)};
            high = {Max(high.X, p.X), 0, Max(high.Z, p.Z)};
        }
        if (radius > FixedNum::FromRaw(66) && radius < 1) {
            EXPECT_GT(high.X - low.X, radius * 3 / 2);
            EXPECT_GT(high.Z - low.Z, radius * 3 / 2);
        }
    }
    FixedVector3 p;
    SessionRandom before = random;
    EXPECT_FALSE(mesh.FindRandomPoint(At(-20, 1), 5, random, NavRegionMask::Default(), &p));
    EXPECT_EQ(p, At(-20, 1));
    EXPECT_NE(random.State, before.State);
}

TEST(NavigationMesh, InvalidFilesAreRejected) {
    auto read = [](std::string lists) -> std::string {
        NavigationMesh mesh;
        try {
            mesh.Read(common::JsonDocument::Parse("{" + lists + "}", "Nav").Root());
        } catch (const common::DataError& error) {
            return error.what();
        }
        return PathText(mesh, At(0.5, 0.5), At(1.5, 0.5));
    };
    const std::string vertices = R"("Vertices": [[0, 0], [1, 0], [1, 1], [0, 1], [2, 0], [2, 1], [0.5, 0.25]], )";
    EXPECT_EQ(read(vertices + R"("Polygons": [[0, 1, 2, 3], [5, 4, 1, 2]], "Regions": [0, 5])"),
              "(0.5, 0.5)(1.5, 0.5)");
    const std::string wrong[] = {
        R"("Polygons": [[0, 1, 9]])",                    // no such vertex
        R"("Polygons": [[0, 1]])",                       //
        R"("Polygons": [[0, 1, 4]])",                    // no area
        R"("Polygons": [[0, 6, 1, 2, 3]])",              // concave
        R"("Polygons": [[0, 1, 2, 3, 0, 1, 2, 3]])",     // goes around twice
        R"("Polygons": [[0, 1, 2, 3], [0, 1, 2]])",      // overlapping
        R"("Polygons": [[0, 1, 2]], "Regions": [64])",   //
        R"("Polygons": [[0, 1, 2]], "Regions": [0, 0])", //
    };
    for (const std::string& lists : wrong) EXPECT_TRUE(read(vertices + lists).starts_with("Nav:1:")) << lists;
    EXPECT_TRUE(read(R"("Vertices": [[0, 0], [3000, 0], [0, 1]], "Polygons": [[0, 1, 2]])").starts_with("Nav:1:"));
}

} // namespace
