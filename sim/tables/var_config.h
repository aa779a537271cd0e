#pragma once
#include "sim/tables/table.h"

// Ids that a skin replaces by its own.
namespace sim {

struct VarTempData {
    int32_t skinId = 0;
    int32_t value = 0;
    RECORD(VarTempData, 0, skinId, value)
};

struct VarData {
    std::string Name;
    int32_t Id = 0; // what is replaced
    std::vector<VarTempData> VarList;
    RECORD(VarData, 0, Name, Id, VarList)
};

class VarConfig : public SimAsset {
  public:
    std::vector<VarData> Vars;
    TABLE(VarConfig, Vars)

    static void InitConfig(FrameCore& f);
    static int32_t GetVar(int32_t id, int32_t skinId); // the id itself when the skin has none
};

} // namespace sim
