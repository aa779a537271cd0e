#pragma once
#include <array>

#include "sim/model/record.h"

namespace sim {

// The versus mode: fruit is gathered and settled for points. On the poison-circle entity.
struct VersusInfo {
    int32_t curPhase = 0;                             // -1: not begun
    FrameDictionaryRef<int32_t, int32_t> FruitsPrice; // by fruit id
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
    int32_t Price = 0; // of its fruit, when it was ranked
    EntityHandle Generator;
    RECORD(FruitGeneratorWeight, 1409, Price, Generator)
};

// The generators, the best price first.
struct FruitRanking {
    int32_t Count = 0; // 0: not ranked yet
    std::array<FruitGeneratorWeight, 3> Generators;
    RECORD(FruitRanking, 1423, Count, Generators)

    bool IsSound() const { return size_t(Count) <= Generators.size(); }
};

} // namespace sim
