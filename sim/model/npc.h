#pragma once
#include "sim/model/npc_spell.h"
#include "sim/model/record.h"

namespace sim {

struct NpcInfo {
    int32_t BulletCount = 0;
    int32_t ReloadTime = 0;
    FixedVector3 CreatePos;
    RECORD(NpcInfo, 883, BulletCount, ReloadTime, CreatePos)
};

struct Npc {
    int32_t Id = 0; // id in NpcConfig
    int32_t Level = 0;
    int32_t LiveFrame = 0; // ticks left to live; INT32_MAX: unlimited
    int32_t SpawnId = 0;
    Bool32 IsElite;
    sim::NpcInfo NpcInfo;
    RECORD(Npc, 907, Id, Level, LiveFrame, SpawnId, IsElite, NpcInfo)
};

struct NpcThreat {
    int32_t Valid = 0; // ticks left until the threat expires
    EntityHandle Target;
    RECORD(NpcThreat, 911, Valid, Target)
};

struct ThreatInfo {
    int32_t Count = 0;                      // number of active threats
    int32_t Last = 0;                       // Count in the previous tick
    std::array<NpcThreat, 3> ThreatArray{}; // slots; an active threat keeps its slot
    RECORD(ThreatInfo, 919, Count, Last, ThreatArray)
};

struct NpcElite {
    sim::ThreatInfo ThreatInfo;
    sim::SpellInfo SpellInfo;
    RECORD(NpcElite, 929, ThreatInfo, SpellInfo)
};

} // namespace sim
