#pragma once
#include "sim/model/record.h"

namespace sim {

// A player's character. "Property" values come from the avatar table and the avatar filters.
struct Avatar {
    int32_t AvatarId = 0;               // AvatarConfig
    int32_t BattleTick = 0;             // property: ticks that a fight keeps it in battle
    int32_t BirthId = 0;                // spawn group
    int32_t BirthIndex = 0;             // point of that group; -1: not chosen yet
    int32_t FallHealth = 0;             // while knocked down; 0 kills
    int32_t ForbiddenSurrenderTick = 0; // no surrender before it
    int32_t GhostHealth = 0;            // above 0, a kill makes a ghost as long as revivals are left
    int32_t HeadFrame = 0;
    int32_t HeadIcon = 0;
    int32_t Level = 0;
    int32_t MaxVigor = 0;
    int32_t RescuedTime = 0; // how often it was rescued
    int32_t ReviveTime = 0;  // how often it was revived
    int32_t SkinId = 0;
    int32_t SpawnNpcWeight = 0; // its doings attract NPCs
    int32_t UserId = 0;
    int32_t Vigor = 0; // spent by running
    Bool32 CanBeingScout;
    Bool32 IsInstantiated; // a client reported its view; never taken back
    FrameListRef<int32_t> EquipmentIds;
    FrameListRef<int32_t> GraphIDs;
    FrameListRef<int32_t> RewardProps;
    EntityHandle Leader;     // of its squad
    FixedNum RangeThreshold; // properties from here to ViewRadius
    FixedNum RunSpeed;
    FixedNum ScoutDistance;
    FixedNum SeparationDistance;
    FixedNum ViewBlockRadius;
    FixedNum ViewHeight;
    FixedNum ViewRadius;
    FixedNum extraBuildingRange;
    FixedVector2 Act; // where it aims
    RECORD(Avatar, 691, AvatarId, BattleTick, BirthId, BirthIndex, FallHealth, ForbiddenSurrenderTick, GhostHealth,
           HeadFrame, HeadIcon, Level, MaxVigor, RescuedTime, ReviveTime, SkinId, SpawnNpcWeight, UserId, Vigor,
           CanBeingScout, IsInstantiated, EquipmentIds, GraphIDs, RewardProps, Leader, RangeThreshold, RunSpeed,
           ScoutDistance, SeparationDistance, ViewBlockRadius, ViewHeight, ViewRadius, extraBuildingRange, Act)
};

struct ExtraAvatar {
    Bool32 BeFound; // revealed; the HUD shows it
    RECORD(ExtraAvatar, 701, BeFound)
};

} // namespace sim
