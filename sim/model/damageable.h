#pragma once
#include "sim/model/record.h"

namespace sim {

// Health of any entity that can be damaged. Damage reduces armour first, then reply health, then health.
struct Damageable {
    int32_t Armor = 0;
    int32_t Health = 0;
    int32_t Id = 0;             // id in DamageableConfig
    int32_t InvincibleTime = 0; // ticks left of invincibility
    int32_t LockHealth = 0;     // damage never reduces Health below this
    int32_t MaxArmor = 0;
    int32_t MaxHealth = 0;
    int32_t MaxReplyHealth = 0;
    int32_t MinHarmVal = 0;           // damage threshold that state graphs read
    int32_t NextReplyHealthTick = 0;  // tick of the next regeneration step; it runs on exactly this tick
    int32_t ReplyHealth = 0;          // part of the health that regenerates
    int32_t ReplyHealthSingleVal = 0; // regenerated per step, in per mille of MaxReplyHealth
    Bool32 IsResistDamage;            // damage affects only armour and reply health
    Bool32 WithoutKda;                // damage to this entity is left out of the statistics
    RECORD(Damageable, 761, Armor, Health, Id, InvincibleTime, LockHealth, MaxArmor, MaxHealth, MaxReplyHealth,
           MinHarmVal, NextReplyHealthTick, ReplyHealth, ReplyHealthSingleVal, IsResistDamage, WithoutKda)
};

// A tag on damageable objects, read by state graphs.
struct DamageableMark {
    int32_t Mark = 0;
    int32_t Value1 = 0;
    RECORD(DamageableMark, 541, Mark, Value1)
};

// A character's healing bottle.
struct ReplenishBlood {
    int32_t BloodMaxVal = 0;
    int32_t BloodVolume = 0; // health points left in the bottle
    int32_t LastUseTick = 0;
    Bool32 IsInterrupted;
    RECORD(ReplenishBlood, 557, BloodMaxVal, BloodVolume, LastUseTick, IsInterrupted)
};

} // namespace sim
