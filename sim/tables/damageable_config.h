#pragma once
#include "sim/tables/table.h"

// Health values of avatars, and the regeneration of health.
namespace sim {

struct DamageableData {
    int32_t Id = 0;
    int32_t Health = 0;
    int32_t BloodHealthSingleVal = 0; // restored per step by the healing bottle, in per mille of the total health
    int32_t ReplyHealth = 0;
    int32_t ReplyHealthSingleVal = 0; // reply health regenerated per step, in per mille of the maximum
    int32_t BloodHealthVal = 0;       // capacity of the healing bottle, in per mille of the total health
    int32_t Armor = 0;
    RECORD(DamageableData, 0, Id, Health, BloodHealthSingleVal, ReplyHealth, ReplyHealthSingleVal, BloodHealthVal,
           Armor)
};

class DamageableConfig : public SimAsset {
  public:
    int32_t ReplyHealthInterval = 3; // in ticks
    int32_t ReplyHealthDelay = 60;   // in ticks
    int32_t BloodHealthTime = 30;    // ticks between two steps of the healing bottle
    std::vector<DamageableData> Damageables;
    TABLE(DamageableConfig, ReplyHealthInterval, ReplyHealthDelay, BloodHealthTime, Damageables)

    // Values in use; at least 1 each.
    static inline int32_t ReplyHealthInterval1 = 3;
    static inline int32_t ReplyHealthDelay1 = 60;
    static inline int32_t BloodHealthTime1 = 30;

    static void InitConfig(FrameCore& f);
    static const DamageableData& GetData(int32_t id); // all zero if not found
};

} // namespace sim
