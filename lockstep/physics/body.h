#pragma once
#include <algorithm>
#include <bit>
#include <cstdint>

#include "lockstep/physics/physics.h"

// A collider in world space, and the exact tests against it, in integers. Qn in a comment means n fractional bits.
// Products are summed first and shifted once: this order keeps the error of hit points below 1/65536, so don't
// rearrange it.
namespace lockstep::physics {

// Largest coordinate of colliders, shapes and lines (Q16). It keeps all products within 64 bits.
constexpr int64_t WorldReach = int64_t(WorldSize) << 16;

struct Body {
    int32_t Center[3];  // Q16
    int32_t Half[3];    // Q16; box: half extents; sphere: radius; capsule: radius, half the length of its axis
    int32_t Axes[3][3]; // Q30; box and capsule: local X, Y and Z axes in world space
    uint8_t Shape;      // ColliderShape
    uint8_t Layer;
    uint16_t Reserved;

    bool IsWithinLimits() const; // validates snapshots: all values are in the range of the tests
};
static_assert(sizeof(Body) == 64);

// Places a collider in the world. False: it has no shape, or is out of the world's reach.
bool Place(Body& body, ColliderShape shape, int layer, FixedVector3 position, const FixedQuaternion& rotation,
           FixedVector3 center, FixedVector3 halfExtents, FixedNum radius, FixedNum height);

// Half extents of the body's bounding box (Q16), rounded up.
void Extent(const Body& body, int64_t extent[3]);

struct Line {
    int64_t Start[3], Delta[3]; // Q16
    int64_t Unit[3];            // Q30; set by Measure
    int64_t Length = -1;        // Q20; -1: not measured yet

    void Measure();
};

// The face by which a line enters a body; Inside: it starts there; Round: a sphere or capsule.
enum Entry : int { FaceX, FaceX2, FaceY, FaceY2, FaceZ, FaceZ2, Inside, Round };
struct LineHit {
    int64_t Fraction; // position along the line, 0 to 1 (Q31)
    int Entry;
};

inline bool HitBox(const Body& b, const Line& line, LineHit& hit) {
    int64_t r[3], near[3], far[3], length[3];
    bool back[3];
    for (int i = 0; i < 3; ++i) r[i] = line.Start[i] - b.Center[i];
    for (int i = 0; i < 3; ++i) {
        const int32_t* axis = b.Axes[i];
        int64_t p = (axis[0] * r[0] + axis[1] * r[1] + axis[2] * r[2]) >> 26;
        int64_t w = (axis[0] * line.Delta[0] + axis[1] * line.Delta[1] + axis[2] * line.Delta[2]) >> 26;
        int64_t sign = w >> 63, half = int64_t(b.Half[i]) << 4;
        back[i] = sign != 0;
        length[i] = (w ^ sign) - sign;
        p = (p ^ sign) - sign;
        near[i] = -half - p;
        far[i] = half - p;
    }
    if ((far[0] | far[1] | far[2] | (length[0] - near[0]) | (length[1] - near[1]) | (length[2] - near[2])) < 0)
        return false;
    // Clamped to the line, so that the products below don't overflow.
    int64_t in[3], out[3];
    for (int i = 0; i < 3; ++i) {
        in[i] = std::max<int64_t>(near[i], 0);
        out[i] = std::min(far[i], length[i]);
    }
    // Without short-circuiting: each comparison alone would be an unpredictable branch.
    bool past = (in[0] * length[1] > out[1] * length[0]) | (in[0] * length[2] > out[2] * length[0]) |
                (in[1] * length[0] > out[0] * length[1]) | (in[1] * length[2] > out[2] * length[1]) |
                (in[2] * length[0] > out[0] * length[2]) | (in[2] * length[1] > out[1] * length[2]);
    if (past) return false;
    hit = {0, Inside};
    int64_t top = 0, bottom = 0;
    for (int i = 0; i < 3; ++i) {
        if (near[i] < 0 || length[i] == 0 || (bottom && near[i] * bottom <= top * length[i])) continue;
        top = near[i];
        bottom = length[i];
        hit.Entry = i * 2 + back[i];
    }
    if (top) hit.Fraction = (top << 31) / bottom;
    return true;
}

// Sphere and capsule.
bool HitRound(const Body& b, Line& line, LineHit& hit);

inline bool HitBody(const Body& b, Line& line, LineHit& hit) {
    return b.Shape == uint8_t(ColliderShape::Box) ? HitBox(b, line, hit) : HitRound(b, line, hit);
}

// Fills in the point, normal and distance of a hit.
void Describe(const Body& b, Line& line, LineHit hit, HitRecord3D& record);

constexpr uint64_t AnyDistance = 0xFFFFFFFF;
// Whether the body is within `reach` (Q20) of a point (Q16). Fills in the nearest point and normal if a record is
// given.
bool Near(const Body& b, const int64_t point[3], uint64_t reach, HitRecord3D* record);
// Whether a box overlaps a body.
bool Touches(const Body& box, const Body& b);

} // namespace lockstep::physics
