#include "lockstep/physics/grid.h"

#include <cstdlib>
#include <iterator>

namespace lockstep::physics {
namespace {

Outline OutlineOf(const Body& b) {
    int64_t extent[3];
    Extent(b, extent);
    Outline o{b.Center[0], b.Center[2], int32_t(extent[0]), 0, 0, int32_t(extent[2]), 0, 0};
    o.Low = int32_t(b.Center[1] - extent[1] - Grid::Slack);
    o.High = int32_t(b.Center[1] + extent[1] + Grid::Slack);
    // An upright box: its footprint is exact.
    if (b.Shape == uint8_t(ColliderShape::Box) && b.Axes[1][0] == 0 && b.Axes[1][2] == 0) {
        auto part = [&](int axis, int i) { return int32_t((int64_t(b.Axes[axis][i]) * b.Half[axis]) >> 30); };
        o.AX = part(0, 0);
        o.AZ = part(0, 2);
        o.BX = part(2, 0);
        o.BZ = part(2, 2);
    }
    return o;
}

// Whether an outline overlaps a cell within its bounding box: no side of the outline separates them.
bool Overlaps(const Outline& o, int64_t x, int64_t z, int64_t half) {
    auto apart = [&](int64_t sx, int64_t sz, int64_t tx, int64_t tz) {
        int64_t distance = std::abs((x - o.X) * sz - (z - o.Z) * sx);
        return distance > std::abs(tx * sz - tz * sx) + (half + 2 * Grid::Slack) * (std::abs(sx) + std::abs(sz));
    };
    return !apart(o.AX, o.AZ, o.BX, o.BZ) && !apart(o.BX, o.BZ, o.AX, o.AZ);
}

} // namespace

void Grid::Build(std::vector<Body> bodies, const int64_t low[2], const int64_t high[2]) {
    m_bodies = std::move(bodies);
    m_minX = low[0];
    m_minZ = low[1];
    int64_t maxX = high[0], maxZ = high[1];
    std::vector<int64_t> sizes; // half the size of each collider's bounding box, x and z
    for (const Body& body : m_bodies) {
        int64_t extent[3];
        Extent(body, extent);
        int64_t x = extent[0] + 2 * Slack, z = extent[2] + 2 * Slack;
        m_minX = std::min(m_minX, body.Center[0] - x);
        maxX = std::max(maxX, body.Center[0] + x);
        m_minZ = std::min(m_minZ, body.Center[2] - z);
        maxZ = std::max(maxZ, body.Center[2] + z);
        sizes.push_back(x);
        sizes.push_back(z);
        m_outlines.push_back(OutlineOf(body));
    }
    constexpr int64_t MaxCells = 128; // in each direction; large maps have larger cells
    while ((std::max(maxX - m_minX, maxZ - m_minZ) >> m_shift) >= MaxCells) ++m_shift;
    m_columns = int((maxX - m_minX) >> m_shift) + 1;
    m_rows = int((maxZ - m_minZ) >> m_shift) + 1;

    std::vector<std::vector<uint16_t>> cells(size_t(m_columns) * size_t(m_rows));
    int64_t half = int64_t(1) << (m_shift - 1);
    for (size_t i = 0; i < m_bodies.size(); ++i) {
        const Outline& o = m_outlines[i];
        for (int row = RowOf(o.Z - sizes[i * 2 + 1]); row <= RowOf(o.Z + sizes[i * 2 + 1]); ++row)
            for (int column = ColumnOf(o.X - sizes[i * 2]); column <= ColumnOf(o.X + sizes[i * 2]); ++column)
                if (Overlaps(o, m_minX + (int64_t(column) << m_shift) + half, m_minZ + (int64_t(row) << m_shift) + half,
                             half))
                    cells[size_t(row * m_columns + column)].push_back(uint16_t(i));
    }
    for (int row = 0; row < m_rows; ++row)
        for (int column = 0; column < m_columns; ++column) {
            const auto& all = cells[size_t(row * m_columns + column)];
            m_starts.push_back(uint32_t(m_ids.size()));
            m_ids.insert(m_ids.end(), all.begin(), all.end());
            constexpr int From[ListCount][2] = {{}, {-1, 0}, {1, 0}, {0, -1}, {0, 1}};
            for (int list = Right; list < ListCount; ++list) {
                m_starts.push_back(uint32_t(m_ids.size()));
                int c = column + From[list][0], r = row + From[list][1];
                if (c < 0 || c >= m_columns || r < 0 || r >= m_rows) continue;
                const auto& before = cells[size_t(r * m_columns + c)];
                std::set_difference(all.begin(), all.end(), before.begin(), before.end(), std::back_inserter(m_ids));
            }
        }
    m_starts.push_back(uint32_t(m_ids.size()));
    m_ids.insert(m_ids.end(), Padding, 0);
}

} // namespace lockstep::physics
