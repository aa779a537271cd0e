#pragma once
#include <algorithm>

#include "sim/model/bullet.h"

// Which lines a bullet tests on its way, the same for the system that asks for them and the one that reads the answers:
// one in the middle, then RayNum pairs, from the inside out, each first left, then right.
namespace sim {

struct BulletFlight {
    static constexpr FixedNum Behind = FixedNum::FromRaw(26214);
    FixedVector3 Direction;
    FixedNum Move;      // in this tick
    FixedVector3 Start; // of the middle line: a little behind the bullet, or it would miss what it touches

    BulletFlight(const Bullet& bullet, FixedVector3 position)
        : Direction(FromXZ(bullet.MoveDirection).Normalized()),
          Move(Min(Direction.Length() * bullet.Speed, bullet.Range)),
          Start(position - Direction * Behind) {}
};

// Calls fn(offset from the middle line) for each line beside it.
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
