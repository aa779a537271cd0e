#pragma once
#include <vector>

#include "lockstep/physics/body.h"

// The broad phase for the map's colliders: a grid on the ground with the colliders of each cell. Queries read the cells
// that they cross; positions beyond the grid belong to the cells at its border.
namespace lockstep::physics {

// A collider's footprint on the ground, as a centre and two half sides, and its vertical range (Q16).
struct Outline {
    int32_t X, Z;
    int32_t AX, AZ, BX, BZ;
    int32_t Low, High;
};

class Grid {
  public:
    // The lists of a cell. Whole: all its colliders. The others are for lines that enter the cell in that direction
    // (Right: towards higher X, Up: towards higher Z), without the colliders that the previous cell has, too. So a line
    // tests nearly all colliders only once.
    enum List { Whole, Right, Left, Up, Down, ListCount };
    static constexpr int Padding = 8;   // ids that may be read past the end of a list
    static constexpr int64_t Slack = 4; // Q16; outlines are enlarged by it, so that rounding loses no contact

    // low, high: ground that the grid covers even without colliders.
    void Build(std::vector<Body> bodies, const int64_t low[2], const int64_t high[2]);

    int Columns() const { return m_columns; }
    int Rows() const { return m_rows; }
    int Shift() const { return m_shift; } // a cell's side is 1 << Shift (Q16)
    int64_t MinX() const { return m_minX; }
    int64_t MinZ() const { return m_minZ; }
    int ColumnOf(int64_t x) const { return int(std::clamp<int64_t>((x - m_minX) >> m_shift, 0, m_columns - 1)); }
    int RowOf(int64_t z) const { return int(std::clamp<int64_t>((z - m_minZ) >> m_shift, 0, m_rows - 1)); }

    const std::vector<Body>& Bodies() const { return m_bodies; }
    const Outline* Outlines() const { return m_outlines.data(); }
    const uint16_t* Ids() const { return m_ids.data(); }
    // The starts of a cell's lists in Ids(), Whole first; each list ends where the next starts.
    const uint32_t* Lists(int column, int row) const { return &m_starts[size_t(row * m_columns + column) * ListCount]; }

  private:
    int m_columns = 1, m_rows = 1, m_shift = 18; // cells of 4 units
    int64_t m_minX = 0, m_minZ = 0;
    std::vector<Body> m_bodies;
    std::vector<Outline> m_outlines;
    std::vector<uint32_t> m_starts;
    std::vector<uint16_t> m_ids;
};

} // namespace lockstep::physics
