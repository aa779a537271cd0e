#pragma once
#include "sim/model/harm.h"
#include "sim/model/record.h"

namespace sim {

// A homing projectile. It has health of its own, and explodes when that reaches 0.
struct Missile {
    int32_t CreateTime = 0;
    int32_t FindTargetTick = 0; // tick of the first target search; later searches need AutoFindTarget
    int32_t Interval = 0;       // ticks between steering steps
    int32_t InvincibleTime = 0; // flies straight until this tick
    int32_t Lifetime = 0;       // ticks until it explodes
    Bool32 AutoFindTarget;
    Bool32 IsBeingDeleted;
    Bool32 IsBlast;
    Bool32 WallPenetrate;
    EntityHandle FindTarget; // result of the last target search
    EntityHandle Initiator;
    EntityHandle LostTarget;
    EntityHandle Target;
    FixedNum Acc;   // acceleration per tick
    FixedNum Angle; // maximum turn per steering step
    FixedNum CurrSpeed;
    FixedNum Distance; // range of the target search
    FixedNum InitialSpeed;
    FixedNum MaxSpeed;
    FixedNum Radius;
    FixedNum Range; // set to 0 by a hit
    FixedVector2 Direction;
    FixedVector3 TempPoint; // position after this tick's step, or of the explosion
    sim::HarmInfo HarmInfo;
    RECORD(Missile, 613, CreateTime, FindTargetTick, Interval, InvincibleTime, Lifetime, AutoFindTarget, IsBeingDeleted,
           IsBlast, WallPenetrate, FindTarget, Initiator, LostTarget, Target, Acc, Angle, CurrSpeed, Distance,
           InitialSpeed, MaxSpeed, Radius, Range, Direction, TempPoint, HarmInfo)
};

} // namespace sim
