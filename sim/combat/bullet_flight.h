#pragma once
#include <algorithm>

#include "sim/model/bullet.h"

// The raycasts of a bullet in one tick. The system that registers them and the one that reads their hits use the same
// order: the middle line, then RayNum pairs from the inside out, left before right.
namespace sim {

struct BulletFlight {
    static constexpr FixedNum Behind = FixedNum(2) / 5;
    FixedVector3 Direction;
    FixedNum Move;      // distance in this tick
    FixedVector3 Start; // of the middle line: slightly behind the bullet, to hit colliders that it touches already

    BulletFlight(const Bullet& bullet, FixedVector3 position)
        : Direction(FromXZ(bullet.MoveDirection).Normalized()),
          Move(Min(Direction.Length() * bullet.Speed, bullet.Range)),
          Start(position - Direction * Behind) {}
};

// Calls fn with the offset of each side line from the middle line.
template <class Fn>
void ForEachSideRay(const Bullet& bullet, FixedVector3 direction, Fn&& fn) {
    int32_t pairs = std::max(1, bullet.RayNum);
    FixedNum gap = bullet.Width / 2 / pairs;
    FixedVector3 left = FixedVector3{-direction.Z, 0, direction.X}.Normalized();
    for (int32_t i = 1; i <= pairs; ++i) {
        fn(left * (gap * i));
        fn(-left * (gap * i));
    }
}

} // namespace sim
