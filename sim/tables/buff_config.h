#pragma once
#include "common/enum_names.h"
#include "sim/tables/table.h"

namespace sim {

// How a buff combines with an existing one of the same kind from the same source.
enum class BuffReplaceType : uint8_t { Refresh, Parallel, Superposition, Forbidden };
ENUM_NAMES(BuffReplaceType, Refresh, Parallel, Superposition, Forbidden)

struct BuffData {
    int32_t Id = 0;
    std::string Name;
    int32_t Duration = 0; // in ticks
    int32_t Priority = 0;
    BuffReplaceType ReplaceType{};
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
