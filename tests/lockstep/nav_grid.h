#pragma once
#include <algorithm>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "lockstep/nav/navigation.h"

// Test maps as text, one character per square unit: "#" is a wall, a digit the region, "." region 0. The first row is
// at z = 0.
namespace lockstep::tests {

struct NavGrid {
    std::vector<std::string> Rows;

    int Width() const { return int(Rows[0].size()); }
    int Height() const { return int(Rows.size()); }
    char At(int x, int y) const {
        return x < 0 || y < 0 || x >= Width() || y >= Height() ? '#' : Rows[size_t(y)][size_t(x)];
    }
    bool IsWall(int x, int y) const { return At(x, y) == '#'; }

    static NavGrid Random(uint32_t seed, int size, int blocks) {
        std::mt19937 draw(seed);
        NavGrid grid{std::vector<std::string>(size_t(size), std::string(size_t(size), '.'))};
        auto below = [&](int n) { return int(draw() % uint32_t(n)); };
        for (int i = 0; i < blocks; ++i) {
            int x0 = below(size), y0 = below(size), x1 = std::min(size, x0 + 1 + below(5)),
                y1 = std::min(size, y0 + 1 + below(5));
            for (int y = y0; y < y1; ++y)
                for (int x = x0; x < x1; ++x) grid.Rows[size_t(y)][size_t(x)] = '#';
        }
        // No two walls touch only at a corner: whether a path may pass there isn't defined.
        for (bool again = true; again;) {
            again = false;
            for (int y = 1; y < size; ++y)
                for (int x = 1; x < size; ++x) {
                    if (grid.IsWall(x, y) != grid.IsWall(x - 1, y - 1) ||
                        grid.IsWall(x - 1, y) != grid.IsWall(x, y - 1) || grid.IsWall(x, y) == grid.IsWall(x - 1, y))
                        continue;
                    grid.Rows[size_t(y)][size_t(x)] = grid.Rows[size_t(y)][size_t(x - 1)] = '#';
                    again = true;
                }
        }
        return grid;
    }

    // Joins equal squares to rectangles, with a vertex wherever the corner of another one touches them.
    void Build(NavigationMesh& mesh, int unit = 1) const {
        struct Area {
            int X0, Y0, X1, Y1;
        };
        std::vector<Area> areas;
        std::vector<std::string> left = Rows;
        std::map<std::pair<int, int>, int32_t> vertices;
        for (int y = 0; y < Height(); ++y)
            for (int x = 0; x < Width(); ++x) {
                const char kind = left[size_t(y)][size_t(x)];
                if (kind == '#') continue;
                Area a{x, y, x, y + 1};
                while (a.X1 < std::min(Width(), x + 8) && left[size_t(y)][size_t(a.X1)] == kind) ++a.X1;
                const std::string row(size_t(a.X1 - x), kind), wall(row.size(), '#');
                while (a.Y1 < std::min(Height(), y + 8) && left[size_t(a.Y1)].compare(size_t(x), row.size(), row) == 0)
                    ++a.Y1;
                for (int i = y; i < a.Y1; ++i) left[size_t(i)].replace(size_t(x), row.size(), wall);
                areas.push_back(a);
                for (auto corner : {std::pair(a.X0, a.Y0), {a.X1, a.Y0}, {a.X1, a.Y1}, {a.X0, a.Y1}})
                    vertices[corner] = 0;
            }
        std::vector<FixedVector2> points;
        for (auto& [corner, index] : vertices) {
            index = int32_t(points.size());
            points.push_back({corner.first * unit, corner.second * unit});
        }
        std::vector<NavPolygon> polygons;
        for (const Area& a : areas) {
            NavPolygon polygon;
            auto add = [&](int x, int y) {
                if (auto found = vertices.find({x, y}); found != vertices.end())
                    polygon.Vertices.push_back(found->second);
            };
            for (int x = a.X0; x < a.X1; ++x) add(x, a.Y0);
            for (int y = a.Y0; y < a.Y1; ++y) add(a.X1, y);
            for (int x = a.X1; x > a.X0; --x) add(x, a.Y1);
            for (int y = a.Y1; y > a.Y0; --y) add(a.X0, y);
            const char kind = At(a.X0, a.Y0);
            polygon.Region = kind == '.' ? 0 : kind - '0';
            polygons.push_back(polygon);
        }
        mesh.Build(points, polygons);
    }
};

} // namespace lockstep::tests
