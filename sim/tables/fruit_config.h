#pragma once
#include "sim/tables/table.h"

// Fruit of the versus mode.
namespace sim {

struct FruitDataInternal {
    int32_t ID = 0;
    std::string PrototypeKey; // key of the entity template
    RECORD(FruitDataInternal, 0, ID, PrototypeKey)
};

class FruitConfig : public SimAsset {
  public:
    std::vector<FruitDataInternal> Fruits;
    TABLE(FruitConfig, Fruits)

    static void InitConfig(FrameCore& f);
    static const FruitDataInternal& GetData(int32_t id); // empty if not found
};

} // namespace sim
