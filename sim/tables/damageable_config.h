#pragma once
#include "sim/tables/table.h"

// Health records of avatars, and how lost health comes back.
namespace sim {

struct DamageableData {
    int32_t Id = 0;
    int32_t Health = 0;
    int32_t BloodHealthSingleVal = 0; // what one step of the healing bottle gives
    int32_t ReplyHealth = 0;
    int32_t ReplyHealthSingleVal = 0; // per mille of the reserve that comes back per step
    int32_t BloodHealthVal = 0;       // capacity of the healing bottle in per mille of all health
    int32_t Armor = 0;
    RECORD(DamageableData, 0, Id, Health, BloodHealthSingleVal, ReplyHealth, ReplyHealthSingleVal, BloodHealthVal,
           Armor)
};

class DamageableConfig : public SimAsset {
  public:
    int32_t ReplyHealthInterval = 3; // ticks
    int32_t ReplyHealthDelay = 60;
    int32_t BloodHealthTime = 30;
    std::vector<DamageableData> Damageables;
    TABLE(DamageableConfig, ReplyHealthInterval, ReplyHealthDelay, BloodHealthTime, Damageables)

    // At least 1 each.
    static inline int32_t ReplyHealthInterval1 = 3;
    static inline int32_t ReplyHealthDelay1 = 60;
    static inline int32_t BloodHealthTime1 = 30;

    static void InitConfig(FrameCore& f);
    static const DamageableData& GetData(int32_t id); // all zero when there is none
};

} // namespace sim
