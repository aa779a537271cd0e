#include "lockstep/nav/navigation.h"

namespace lockstep {

struct NavigationMesh::Data {};

NavigationMesh::NavigationMesh() : m_data(std::make_unique<Data>()) {}
NavigationMesh::~NavigationMesh() = default;
void NavigationMesh::Read(const common::JsonValue&) {}
void NavAgentSettings::Read(const common::JsonValue&) {}
bool NavigationMesh::FindRandomPoint(FixedVector3 centre, FixedNum, SessionRandom&, NavRegionMask,
                                     FixedVector3* point) const {
    *point = centre;
    return false;
}
bool NavigationMesh::Contains(FixedVector3, NavRegionMask) const { return false; }
bool NavigationMesh::FindNearest(FixedVector3, FixedNum, NavRegionMask, FixedVector3*) const { return false; }
void NavigationMesh::FindPath(FixedVector3, FixedVector3, NavRegionMask, std::vector<FixedVector3>& corners,
                              int) const {
    corners.clear();
}

} // namespace lockstep
