#pragma once
#include "sim/tables/table.h"

// Ids that a skin replaces with its own ones.
namespace sim {

struct VarTempData {
    int32_t skinId = 0;
    int32_t value = 0;
    RECORD(VarTempData, 0, skinId, value)
};

struct VarData {
    std::string Name;
    int32_t Id = 0; // the id to replace
    std::vector<VarTempData> VarList;
    RECORD(VarData, 0, Name, Id, VarList)
};

class VarConfig : public SimAsset {
  public:
    std::vector<VarData> Vars;
    TABLE(VarConfig, Vars)

    static void InitConfig(FrameCore& f);
    static int32_t GetVar(int32_t id, int32_t skinId); // the same id if the skin doesn't replace it
};

} // namespace sim
