#pragma once
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

// A projectile that follows its target. It has health too, and blasts when that is gone.
struct Missile {
    int32_t CreateTime = 0;
    int32_t FindTargetTick = 0; // first search; later ones need AutoFindTarget
    int32_t Interval = 0;       // ticks between two steering steps
    int32_t InvincibleTime = 0; // flies straight before this tick
    int32_t Lifetime = 0;       // ticks; then it blasts
    Bool32 AutoFindTarget;
    Bool32 IsBeingDeleted;
    Bool32 IsBlast;
    Bool32 WallPenetrate;
    EntityHandle FindTarget; // found by the last search
    EntityHandle Initiator;
    EntityHandle LostTarget;
    EntityHandle Target;
    FixedNum Acc;   // per tick
    FixedNum Angle; // largest turn of a steering step
    FixedNum CurrSpeed;
    FixedNum Distance; // of the search
    FixedNum InitialSpeed;
    FixedNum MaxSpeed;
    FixedNum Radius;
    FixedNum Range; // 0 after a hit
    FixedVector2 Direction;
    FixedVector3 TempPoint; // where this tick's step leads, or the blast
    sim::HarmInfo HarmInfo;
    RECORD(Missile, 613, CreateTime, FindTargetTick, Interval, InvincibleTime, Lifetime, AutoFindTarget, IsBeingDeleted,
           IsBlast, WallPenetrate, FindTarget, Initiator, LostTarget, Target, Acc, Angle, CurrSpeed, Distance,
           InitialSpeed, MaxSpeed, Radius, Range, Direction, TempPoint, HarmInfo)
};

} // namespace sim
