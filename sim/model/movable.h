#pragma once
#include "common/enum_names.h"
#include "sim/model/record.h"

namespace sim {

enum class ControlType : int32_t { None, Repel, ForcedMove };
ENUM_NAMES(ControlType, None, Repel, ForcedMove)

// How a character or NPC moves.
struct Movable {
    sim::ControlType ControlType{}; // forced movement
    int32_t CanBeingRepel = 0;      // a counter, never below 0
    int32_t ControlTime = 0;        // tick at which the forced movement ends
    int32_t Mass = 0;
    int32_t MoveId = 0;             // MovableConfig
    int32_t StartStillnessTick = 0; // when it last came to a stop
    int32_t UseAcc2Tick = 0;        // until then the second acceleration holds
    Bool32 CanInRunning;            // both must be on to run
    Bool32 CanInRunning2;
    Bool32 InRunning;
    Bool32 IsOnlyMoveFace;             // faces where it goes, not where it aims
    EntityHandle RopeControlledPlayer; // who pulls it
    FixedNum ControlSpeed;             // of the forced movement
    FixedNum CurrMaxMoveSpeed;         // steps towards MaxMoveSpeed
    FixedNum Distance;                 // moved on the ground in the last step
    FixedNum ExtraMoveSpeed;
    FixedNum ForcedAcc; // what ControlSpeed gains per tick
    FixedNum LastSpeed;
    FixedNum MaxMoveSpeed;
    FixedNum MaxRotateSpeed;
    FixedNum MinControlDistance; // shortest length of the rope
    FixedNum MoveSpeed;          // now; 0: standing
    FixedVector2 AddVelocity;    // for one tick
    FixedVector2 Forward;
    FixedVector2 Move;          // wanted direction
    FixedVector3 FastDirection; // of the forced movement, Y 0
    FixedVector3 LastMove;      // what the last step really moved
    FixedVector3 LastVelocity;
    FixedVector3 MoveDirection; // as handed to the character controller
    FixedVector3 Velocity;      // the controller's, from step to step
    RECORD(Movable, 719, ControlType, CanBeingRepel, ControlTime, Mass, MoveId, StartStillnessTick, UseAcc2Tick,
           CanInRunning, CanInRunning2, InRunning, IsOnlyMoveFace, RopeControlledPlayer, ControlSpeed, CurrMaxMoveSpeed,
           Distance, ExtraMoveSpeed, ForcedAcc, LastSpeed, MaxMoveSpeed, MaxRotateSpeed, MinControlDistance, MoveSpeed,
           AddVelocity, Forward, Move, FastDirection, LastMove, LastVelocity, MoveDirection, Velocity)
};

// A channelled move to another place.
struct Transfer {
    int32_t Tick = 0; // ticks left; 0: none runs
    int32_t Total = 0;
    int32_t Type = 0; // told to the state graphs
    FixedVector3 EndPoint;
    RECORD(Transfer, 727, Tick, Total, Type, EndPoint)
};

} // namespace sim
