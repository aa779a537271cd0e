#pragma once
#include <algorithm>
#include <bit>
#include <cstdint>

#include "lockstep/physics/physics.h"

// One collider as it stands in the world, and the exact tests against it. All in whole numbers; the comments say how
// many bits stand behind the point. Products are summed first and shifted once: the order of operations is what keeps
// the error of a hit point below 1/65536, so don't rearrange it.
namespace lockstep::physics {

// Colliders, shapes and lines count within this distance of the origin on each axis. It keeps every product in 64 bits.
constexpr int64_t WorldReach = int64_t(WorldSize) << 16;

struct Body {
    int32_t Center[3];  // 16
    int32_t Half[3];    // 16; box: half its size; sphere: radius; capsule: radius, half the length of its axis
    int32_t Axes[3][3]; // 30; box and capsule: its own X, Y and Z in the world
    uint8_t Shape;      // ColliderShape
    uint8_t Layer;
    uint16_t Reserved;

    bool IsSound() const; // for what comes from outside: holds nothing that a test couldn't take
};
static_assert(sizeof(Body) == 64);

// False: the collider has no extent that can be hit, or lies out of reach.
bool Place(Body& body, ColliderShape shape, int layer, FixedVector3 position, const FixedQuaternion& rotation,
           FixedVector3 center, FixedVector3 halfExtents, FixedNum radius, FixedNum height);

// Half the size of the box along the world's axes that holds the body; 16, rounded up.
void Extent(const Body& body, int64_t extent[3]);

struct Line {
    int64_t Start[3], Way[3]; // 16
    int64_t Unit[3];          // 30; valid once Length is
    int64_t Length = -1;      // 20

    void Measure();
};

// Where a line enters a body.
enum Entry : int { FaceX, FaceX2, FaceY, FaceY2, FaceZ, FaceZ2, Inside, Round };
struct LineHit {
    int64_t Part; // of the way, 31; never more than the whole
    int Entry;
};

inline bool HitBox(const Body& b, const Line& line, LineHit& hit) {
    int64_t r[3], near[3], far[3], way[3];
    bool back[3];
    for (int i = 0; i < 3; ++i) r[i] = line.Start[i] - b.Center[i];
    for (int i = 0; i < 3; ++i) {
        const int32_t* axis = b.Axes[i];
        int64_t p = (axis[0] * r[0] + axis[1] * r[1] + axis[2] * r[2]) >> 26;
        int64_t w = (axis[0] * line.Way[0] + axis[1] * line.Way[1] + axis[2] * line.Way[2]) >> 26;
        int64_t sign = w >> 63, half = int64_t(b.Half[i]) << 4;
        back[i] = sign != 0;
        way[i] = (w ^ sign) - sign;
        p = (p ^ sign) - sign;
        near[i] = -half - p;
        far[i] = half - p;
    }
    if ((far[0] | far[1] | far[2] | (way[0] - near[0]) | (way[1] - near[1]) | (way[2] - near[2])) < 0) return false;
    // Held to the line, so that the products below fit.
    int64_t in[3], out[3];
    for (int i = 0; i < 3; ++i) in[i] = std::max<int64_t>(near[i], 0), out[i] = std::min(far[i], way[i]);
    // All at once: none of these alone can be guessed.
    bool past = (in[0] * way[1] > out[1] * way[0]) | (in[0] * way[2] > out[2] * way[0]) |
                (in[1] * way[0] > out[0] * way[1]) | (in[1] * way[2] > out[2] * way[1]) |
                (in[2] * way[0] > out[0] * way[2]) | (in[2] * way[1] > out[1] * way[2]);
    if (past) return false;
    hit = {0, Inside};
    int64_t top = 0, bottom = 0;
    for (int i = 0; i < 3; ++i) {
        if (near[i] < 0 || way[i] == 0 || (bottom && near[i] * bottom <= top * way[i])) continue;
        top = near[i], bottom = way[i];
        hit.Entry = i * 2 + back[i];
    }
    if (top) hit.Part = (top << 31) / bottom;
    return true;
}

// Sphere and capsule.
bool HitRound(const Body& b, Line& line, LineHit& hit);

inline bool HitBody(const Body& b, Line& line, LineHit& hit) {
    return b.Shape == uint8_t(ColliderShape::Box) ? HitBox(b, line, hit) : HitRound(b, line, hit);
}

// Point, normal and distance of a hit.
void Describe(const Body& b, Line& line, LineHit hit, HitRecord3D& record);

constexpr uint64_t AnyDistance = 0xFFFFFFFF;
// Whether the body comes as close to a point (16) as reach (20). Fills in point and normal where a record is given.
bool Near(const Body& b, const int64_t point[3], uint64_t reach, HitRecord3D* record);
// Whether a box touches the body.
bool Touches(const Body& box, const Body& b);

} // namespace lockstep::physics
