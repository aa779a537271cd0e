#pragma once
#include "sim/tables/table.h"

// Static colliders of a scene that block nothing.
namespace sim {

class StaticColliderConfig : public SimAsset {
  public:
    std::vector<int32_t> StaticColliders; // their indexes in the map
    TABLE(StaticColliderConfig, StaticColliders)

    static void InitConfig(FrameCore& f);
    static bool IsNotResist(int32_t index);
    static bool IsResist(int32_t index) { return !IsNotResist(index); }
};

} // namespace sim
