#pragma once
#include <vector>

#include "lockstep/physics/body.h"

// The map's colliders by the ground cells that they stand in. A line or an area reads the cells it crosses; what lies
// beyond the grid belongs to the cells at its border.
namespace lockstep::physics {

// What a collider covers seen from above, as a centre and two half sides, and from where to where it reaches in
// height; 16.
struct Outline {
    int32_t X, Z;
    int32_t AX, AZ, BX, BZ;
    int32_t Low, High;
};

class Grid {
  public:
    // Each cell has five lists: all that stands in it, and for each way into it only what the cell before did not have.
    // So a walk meets a collider once, but for rare ones that it leaves and meets again.
    enum Way { Whole, Right, Left, Up, Down, Ways }; // Right: towards higher X; Up: towards higher Z
    static constexpr int Spare = 8;                  // ids that may be read past the end of a list
    static constexpr int64_t Slack = 4; // outlines are taken this much larger, so that no rounding loses a touch

    // Low and high: ground that the grid covers even if no collider stands there.
    void Build(std::vector<Body> bodies, const int64_t low[2], const int64_t high[2]);

    int Columns() const { return m_columns; }
    int Rows() const { return m_rows; }
    int Shift() const { return m_shift; } // a cell's side is 1 << Shift
    int64_t MinX() const { return m_minX; }
    int64_t MinZ() const { return m_minZ; }
    int ColumnOf(int64_t x) const { return int(std::clamp<int64_t>((x - m_minX) >> m_shift, 0, m_columns - 1)); }
    int RowOf(int64_t z) const { return int(std::clamp<int64_t>((z - m_minZ) >> m_shift, 0, m_rows - 1)); }

    const std::vector<Body>& Bodies() const { return m_bodies; }
    const Outline* Outlines() const { return m_outlines.data(); }
    const uint16_t* Ids() const { return m_ids.data(); }
    // Where the lists of a cell start, Whole first; each ends where the next starts.
    const uint32_t* Lists(int column, int row) const { return &m_starts[size_t(row * m_columns + column) * Ways]; }

  private:
    int m_columns = 1, m_rows = 1, m_shift = 18; // 4 units
    int64_t m_minX = 0, m_minZ = 0;
    std::vector<Body> m_bodies;
    std::vector<Outline> m_outlines;
    std::vector<uint32_t> m_starts;
    std::vector<uint16_t> m_ids;
};

} // namespace lockstep::physics
