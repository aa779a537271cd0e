#pragma once
#include "sim/tables/enums.h"
#include "sim/tables/table.h"

// Buffs that abilities, props and state graphs put on entities.
namespace sim {

struct BuffData {
    int32_t Id = 0;
    std::string Name;
    int32_t Duration = 0; // ticks
    int32_t Priority = 0;
    BuffReplaceType ReplaceType{}; // how a second one of the kind joins the first
    int32_t MaxLayerVal = 1;
    int32_t GraphId = 0;
    int32_t Tag = 0;
    int32_t Level = 0;
    RECORD(BuffData, 0, Id, Name, Duration, Priority, ReplaceType, MaxLayerVal, GraphId, Tag, Level)
};

class BuffConfig : public SimAsset {
  public:
    std::vector<BuffData> Buffs;
    TABLE(BuffConfig, Buffs)

    static void InitConfig(FrameCore& f);
    static const BuffData& GetBuffDataById(int32_t buffId);
};

} // namespace sim
