#pragma once
#include "sim/model/perception.h"
#include "sim/model/record.h"

namespace sim {

// Results of an entity's environment queries, cached by query key. A result is kept until 30 ticks after Valid.
struct EnvEntity {
    int32_t Inst = 0; // pending ray in the physics results; -1: none
    Bool32 HasHit;    // an obstacle is in the way
    Bool32 InFov;     // no obstacle blocks sight
    EntityHandle Entity;
    // Fraction of the distance that the found entity's weapon reaches. For widgets the raw value is an id: of the
    // teleporter, or of the kind of fruit.
    FixedNum Extra;
    FixedNum Ray; // fraction of the distance that the querying entity's weapon reaches
    RECORD(EnvEntity, 1193, Inst, HasHit, InFov, Entity, Extra, Ray)
};

struct EnvEntityInfo {
    uint8_t DamageableCount = 0;
    uint8_t NpcCount = 0;
    uint8_t PlayerCount = 0;
    int32_t Inst = 0;  // pending overlap query; -1: none
    int32_t Valid = 0; // the query is repeated from this tick on
    Bool32 Raycast;
    EntityHandle Entity;
    std::array<EnvEntity, 2> Damageables{};
    std::array<EnvEntity, 2> Npcs{};
    std::array<EnvEntity, 4> Players{};
    RECORD(EnvEntityInfo, 1201, DamageableCount, NpcCount, PlayerCount, Inst, Valid, Raycast, Entity, Damageables, Npcs,
           Players)

    bool IsWithinLimits() const {
        return DamageableCount <= Damageables.size() && NpcCount <= Npcs.size() && PlayerCount <= Players.size();
    }
};

struct EnvPropQuery {
    uint8_t Range = 0;       // in whole length units
    ECollectPropType Type{}; // None: any prop
    PropBoxState State{};
    EntityHandle Target;
    RECORD(EnvPropQuery, 1213, Range, Type, State, Target)
};

struct EnvPropInfo {
    int32_t Count = 0;
    std::array<int32_t, 8> Props{}; // ids of prop nodes, nearest first
    int32_t Valid = 0;
    std::array<Bool32, 8> Fovs{};   // no obstacle blocks sight to the node
    std::array<FixedNum, 8> Rays{}; // unobstructed fraction of the distance
    RECORD(EnvPropInfo, 1217, Count, Props, Valid, Fovs, Rays)

    bool IsWithinLimits() const { return size_t(Count) <= Props.size(); }
};

struct EnvWidgetInfo {
    int32_t Count = 0; // number in range; Entities holds the nearest of them
    int32_t Valid = 0;
    EntityHandle Entity;
    std::array<EnvEntity, 2> Entities{};
    RECORD(EnvWidgetInfo, 1223, Count, Valid, Entity, Entities)
};

struct FovObstacleInfo {
    std::array<int32_t, 32> Colliders{}; // indices of the map's static colliders
    int32_t Count = 0;
    int32_t Inst = 0; // pending overlap query; -1: none
    int32_t Valid = 0;
    RECORD(FovObstacleInfo, 1229, Colliders, Count, Inst, Valid)

    bool IsWithinLimits() const { return size_t(Count) <= Colliders.size(); }
};

struct EnvInfo {
    FrameDictionaryRef<int32_t, EnvEntityInfo> EnvEntityInfoDict;
    FrameDictionaryRef<int32_t, EnvPropInfo> EnvPropInfoDict;
    FrameDictionaryRef<int32_t, EnvPropQuery> EnvPropQueryDict; // queries requested in this tick
    FrameDictionaryRef<int32_t, EnvWidgetInfo> EnvWidgetInfoDict;
    FrameDictionaryRef<int32_t, FovObstacleInfo> FovObstacleInfoDict;
    RECORD(EnvInfo, 1231, EnvEntityInfoDict, EnvPropInfoDict, EnvPropQueryDict, EnvWidgetInfoDict, FovObstacleInfoDict)
};

} // namespace sim
