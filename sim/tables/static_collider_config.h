#pragma once
#include "sim/tables/table.h"

// Static colliders of a scene that don't block sight, shots or abilities.
namespace sim {

class StaticColliderConfig : public SimAsset {
  public:
    std::vector<int32_t> StaticColliders; // indices of the colliders in the map
    TABLE(StaticColliderConfig, StaticColliders)

    static void InitConfig(FrameCore& f);
    static bool IsNotResist(int32_t index);
    static bool IsResist(int32_t index) { return !IsNotResist(index); }
};

} // namespace sim
