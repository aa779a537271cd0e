#pragma once
#include "sim/model/record.h"

namespace sim {

// The health of anything that can be harmed. Harm takes armour, then reply health, then health.
struct Damageable {
    int32_t Armor = 0;
    int32_t Health = 0;
    int32_t Id = 0;             // DamageableConfig
    int32_t InvincibleTime = 0; // ticks left without harm
    int32_t LockHealth = 0;     // harm never takes Health below it
    int32_t MaxArmor = 0;
    int32_t MaxHealth = 0;
    int32_t MaxReplyHealth = 0;
    int32_t MinHarmVal = 0;           // threshold that state graphs read
    int32_t NextReplyHealthTick = 0;  // regeneration runs on exactly this tick
    int32_t ReplyHealth = 0;          // grows back by itself
    int32_t ReplyHealthSingleVal = 0; // per mille of MaxReplyHealth for each step
    Bool32 IsResistDamage;            // harm stops after armour and reply health
    Bool32 WithoutKda;                // harm here doesn't count in the statistics
    RECORD(Damageable, 761, Armor, Health, Id, InvincibleTime, LockHealth, MaxArmor, MaxHealth, MaxReplyHealth,
           MinHarmVal, NextReplyHealthTick, ReplyHealth, ReplyHealthSingleVal, IsResistDamage, WithoutKda)
};

// A tag of damageable objects, for state graphs.
struct DamageableMark {
    int32_t Mark = 0;
    int32_t Value1 = 0;
    RECORD(DamageableMark, 541, Mark, Value1)
};

// A character's healing bottle.
struct ReplenishBlood {
    int32_t BloodMaxVal = 0;
    int32_t BloodVolume = 0; // health points left in it
    int32_t LastUseTick = 0;
    Bool32 IsInterrupted;
    RECORD(ReplenishBlood, 557, BloodMaxVal, BloodVolume, LastUseTick, IsInterrupted)
};

} // namespace sim
