#pragma once
#include "sim/model/record.h"

namespace sim {

// A player's character. "Property" values are computed from the avatar table and the avatar filters.
struct Avatar {
    int32_t AvatarId = 0;               // id in AvatarConfig
    int32_t BattleTick = 0;             // property: ticks that the character stays in battle after a fight
    int32_t BirthId = 0;                // id of the spawn group
    int32_t BirthIndex = 0;             // spawn point within the group; -1: not chosen yet
    int32_t FallHealth = 0;             // health while knocked down; the character dies at 0
    int32_t ForbiddenSurrenderTick = 0; // surrender is refused before this tick
    int32_t GhostHealth = 0;            // above 0, a killed character becomes a ghost while revivals are left
    int32_t HeadFrame = 0;
    int32_t HeadIcon = 0;
    int32_t Level = 0;
    int32_t MaxVigor = 0;
    int32_t RescuedTime = 0; // number of times rescued
    int32_t ReviveTime = 0;  // number of times revived
    int32_t SkinId = 0;
    int32_t SpawnNpcWeight = 0; // weight of the character's recent actions in the chance that NPCs spawn
    int32_t UserId = 0;
    int32_t Vigor = 0; // stamina, spent by running
    Bool32 CanBeingScout;
    Bool32 IsInstantiated; // a client has reported that it created the view; never reset
    FrameListRef<int32_t> EquipmentIds;
    FrameListRef<int32_t> GraphIDs;
    FrameListRef<int32_t> RewardProps;
    EntityHandle Leader;     // leader of the squad
    FixedNum RangeThreshold; // RangeThreshold to ViewRadius are properties
    FixedNum RunSpeed;
    FixedNum ScoutDistance;
    FixedNum SeparationDistance;
    FixedNum ViewBlockRadius;
    FixedNum ViewHeight;
    FixedNum ViewRadius;
    FixedNum extraBuildingRange;
    FixedVector2 Act; // aim direction
    RECORD(Avatar, 691, AvatarId, BattleTick, BirthId, BirthIndex, FallHealth, ForbiddenSurrenderTick, GhostHealth,
           HeadFrame, HeadIcon, Level, MaxVigor, RescuedTime, ReviveTime, SkinId, SpawnNpcWeight, UserId, Vigor,
           CanBeingScout, IsInstantiated, EquipmentIds, GraphIDs, RewardProps, Leader, RangeThreshold, RunSpeed,
           ScoutDistance, SeparationDistance, ViewBlockRadius, ViewHeight, ViewRadius, extraBuildingRange, Act)
};

struct ExtraAvatar {
    Bool32 BeFound; // the character is revealed, which the HUD shows
    RECORD(ExtraAvatar, 701, BeFound)
};

} // namespace sim
