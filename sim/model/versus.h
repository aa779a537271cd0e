#pragma once
#include <array>

#include "sim/model/record.h"

namespace sim {

// State of the versus mode, in which players collect fruit and settle it for points. A component of the poison-circle
// entity.
struct VersusInfo {
    int32_t curPhase = 0;                             // -1: not started
    FrameDictionaryRef<int32_t, int32_t> FruitsPrice; // price by fruit id
    RECORD(VersusInfo, 1049, curPhase, FruitsPrice)
};

struct VersusSettle {
    int32_t AreaId = 0;
    FixedNum Radius;
    RECORD(VersusSettle, 1051, AreaId, Radius)
};

struct VersusSettleData {
    int32_t AreaId = 0;
    FixedNum Radius;
    FixedVector3 Pos;
    RECORD(VersusSettleData, 1061, AreaId, Radius, Pos)
};

struct Fruit {
    int32_t FruitID = 0;
    RECORD(Fruit, 1063, FruitID)
};

struct FruitGenerator {
    int32_t FruitID = 0;
    RECORD(FruitGenerator, 1069, FruitID)
};

struct FruitGeneratorWeight {
    int32_t Price = 0; // price of the generator's fruit at the time of the ranking
    EntityHandle Generator;
    RECORD(FruitGeneratorWeight, 1409, Price, Generator)
};

// Fruit generators in descending order of price.
struct FruitRanking {
    int32_t Count = 0; // 0: not ranked yet
    std::array<FruitGeneratorWeight, 3> Generators;
    RECORD(FruitRanking, 1423, Count, Generators)

    bool IsWithinLimits() const { return size_t(Count) <= Generators.size(); }
};

} // namespace sim
