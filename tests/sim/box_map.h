#pragma once
#include "lockstep/assets/map.h"

namespace sim::tests {

// Boxes 3 units high on a level floor, placed by centre and half sizes, as a map for a Battle:
//     SimMap map = BoxMap({{0, 4, 5, 0.25}});
struct GroundBox {
    double X, Z, HalfX, HalfZ, Degrees = 0;
};

inline FixedNum Fixed(double value) { return FixedNum::FromRaw(int64_t(value * 65536)); }

inline SimMap BoxMap(const std::vector<GroundBox>& boxes, int32_t reach = 32) {
    SimMap map;
    map.SceneName = "Small"; // the map whose tables are used
    map.Min = {-reach, -2, -reach};
    map.Max = {reach, 10, reach};
    map.StaticColliders.resize(1 + boxes.size());
    map.StaticColliders[0].Position = {0, -1, 0};
    map.StaticColliders[0].HalfExtents = {reach, 1, reach};
    map.StaticColliders[0].Orientation = FixedQuaternion::Identity();
    for (size_t i = 0; i < boxes.size(); ++i) {
        StaticCollider3D& c = map.StaticColliders[1 + i];
        c.Position = {Fixed(boxes[i].X), Fixed(1.5), Fixed(boxes[i].Z)};
        c.HalfExtents = {Fixed(boxes[i].HalfX), Fixed(1.5), Fixed(boxes[i].HalfZ)};
        c.Orientation = FixedQuaternion::Euler({0, Fixed(boxes[i].Degrees), 0});
    }
    return map;
}

} // namespace sim::tests
