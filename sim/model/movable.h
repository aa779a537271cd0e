#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ControlType : int32_t { None, Repel, ForcedMove };
ENUM_NAMES(ControlType, None, Repel, ForcedMove)

// Movement state of a character or NPC.
struct Movable {
    sim::ControlType ControlType{}; // kind of forced movement; None: the character moves by itself
    int32_t CanBeingRepel = 0;      // number of active effects that prevent knock-back
    int32_t ControlTime = 0;        // tick at which the forced movement ends
    int32_t Mass = 0;
    int32_t MoveId = 0;             // id in MovableConfig
    int32_t StartStillnessTick = 0; // tick at which the character last came to a stop
    int32_t UseAcc2Tick = 0;        // Acceleration2 applies until this tick
    Bool32 CanInRunning;            // running needs both CanInRunning and CanInRunning2
    Bool32 CanInRunning2;
    Bool32 InRunning;
    Bool32 IsOnlyMoveFace;             // faces the move direction, not the aim direction
    EntityHandle RopeControlledPlayer; // player that this character pulls by a rope
    FixedNum ControlSpeed;             // speed of the forced movement
    FixedNum CurrMaxMoveSpeed;         // approaches MaxMoveSpeed step by step
    FixedNum Distance;                 // horizontal distance moved in the last step
    FixedNum ExtraMoveSpeed;
    FixedNum ForcedAcc; // acceleration of the forced movement, per tick
    FixedNum LastSpeed;
    FixedNum MaxMoveSpeed;
    FixedNum MaxRotateSpeed;
    FixedNum MinControlDistance; // minimum length of the rope
    FixedNum MoveSpeed;          // current speed; 0: standing
    FixedVector2 AddVelocity;    // extra velocity for one tick
    FixedVector2 Forward;
    FixedVector2 Move;          // requested move direction
    FixedVector3 FastDirection; // direction of the forced movement, with Y = 0
    FixedVector3 LastMove;      // actual displacement in the last step
    FixedVector3 LastVelocity;
    FixedVector3 MoveDirection; // as passed to the character controller
    FixedVector3 Velocity;      // velocity of the character controller, kept between steps
    RECORD(Movable, 719, ControlType, CanBeingRepel, ControlTime, Mass, MoveId, StartStillnessTick, UseAcc2Tick,
           CanInRunning, CanInRunning2, InRunning, IsOnlyMoveFace, RopeControlledPlayer, ControlSpeed, CurrMaxMoveSpeed,
           Distance, ExtraMoveSpeed, ForcedAcc, LastSpeed, MaxMoveSpeed, MaxRotateSpeed, MinControlDistance, MoveSpeed,
           AddVelocity, Forward, Move, FastDirection, LastMove, LastVelocity, MoveDirection, Velocity)
};

// A channelled teleport.
struct Transfer {
    int32_t Tick = 0; // ticks left; 0: no transfer is running
    int32_t Total = 0;
    int32_t Type = 0; // passed to the state graphs
    FixedVector3 EndPoint;
    RECORD(Transfer, 727, Tick, Total, Type, EndPoint)
};

} // namespace sim
