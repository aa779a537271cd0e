#pragma once
#include "sim/model/record.h"

namespace sim {

// Small states of a character, each updated by its own system.
struct AvatarBeTreated {
    int32_t CurrTreatedTick = 0; // ticks of rescue so far
    RECORD(AvatarBeTreated, 743, CurrTreatedTick)
};

struct AvatarDeath {
    Bool32 IsCreate;       // the death box was created
    FixedVector3 Position; // position of the death box
    RECORD(AvatarDeath, 751, IsCreate, Position)
};

struct AvatarInteraction {
    int32_t GrasslandId = 0; // grassland that the character stands in; 0: none
    int32_t LastTeleportTick = 0;
    Bool32 GrasslandIsPolygon; // GrasslandId is a polygon, not a circle
    Bool32 IsMove;             // the character has moved; read by teleporters
    RECORD(AvatarInteraction, 757, GrasslandId, LastTeleportTick, GrasslandIsPolygon, IsMove)
};

struct AvatarInvisible {
    int32_t GrassEffectId = 0;     // entry effect of the current grassland
    int32_t InvisibleDuration = 0; // tick until which a state graph makes the character invisible
    int32_t LastTick = 0;          // tick at which IsInvisible last changed
    int32_t ManifestDuration = 0;  // tick until which grassland doesn't hide the character
    int32_t TestTick = 0;
    int32_t TestTick2 = 0; // tick of the last update
    int32_t TestTick3 = 0;
    int32_t TestTick4 = 0;
    int32_t TestTick5 = 0;
    int32_t TestTick6 = 0;
    int32_t TestTick7 = 0;
    int32_t TestTick8 = 0;
    Bool32 GrassInvisibleChange; // IsGrassInvisible changed in this tick
    Bool32 InvisibleChange;
    Bool32 IsGrassInvisible;
    Bool32 IsInvisible;
    Bool32 IsManifest;       // visible despite IsInvisible
    FixedNum DetectDistance; // enemies within this distance see the character
    RECORD(AvatarInvisible, 769, GrassEffectId, InvisibleDuration, LastTick, ManifestDuration, TestTick, TestTick2,
           TestTick3, TestTick4, TestTick5, TestTick6, TestTick7, TestTick8, GrassInvisibleChange, InvisibleChange,
           IsGrassInvisible, IsInvisible, IsManifest, DetectDistance)
};

// Tick of the last recovery, by kind.
struct AvatarRecover {
    int32_t LastRecoverEnergyTic = 0;
    int32_t LastRecoverFallHealthTic = 0;
    int32_t LastRecoverRageTic = 0;
    int32_t LastRecoverVigorTic = 0;
    RECORD(AvatarRecover, 773, LastRecoverEnergyTic, LastRecoverFallHealthTic, LastRecoverRageTic, LastRecoverVigorTic)
};

struct AvatarTacticalProp {
    int32_t LastUseTick = 0;  // start tick of the cooldown
    int32_t LastUseTick2 = 0; // tick of the last throw; the character keeps its aim for a while after it
    Bool32 InCoolDown;
    FixedNum RangeThreshold;
    FixedVector2 Direction;
    FixedVector2 LastThrowingV2;
    FixedVector2 RangeCorrectV2;
    RECORD(AvatarTacticalProp, 787, LastUseTick, LastUseTick2, InCoolDown, RangeThreshold, Direction, LastThrowingV2,
           RangeCorrectV2)
};

} // namespace sim
