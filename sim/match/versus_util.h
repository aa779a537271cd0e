#pragma once
#include <span>

#include "common/enum_names.h"
#include "sim/model/core.h"

// What bots ask about fruit in the versus mode. Generators are ranked by price as each ban on picking begins, and the
// ranking is kept in the frame.
namespace sim {

struct FruitGeneratorWeight;
struct FruitRanking;
struct VersusSettleData;

enum class FruitPriceType : uint8_t { High = 0, Middle = 1, Low = 2, Random = 255 };
ENUM_NAMES(FruitPriceType, High, Middle, Low, Random)

namespace VersusUtil {

VersusSettleData GetVersusSettleData(ThreadFrameView frame, int32_t areaId); // 0 or 1
// The best price first; empty before the first phase.
std::span<const FruitGeneratorWeight> FruitGenerators(ThreadFrameView frame);
FruitRanking RankFruitGenerators(ThreadFrameView frame); // by the prices now; stores nothing
void UpdateFruitGenerators(Frame& frame);
// Random: by price, with the entity's generator. None: there is no ranking yet.
EntityHandle GetFruitGenerator(ThreadFrameView frame, EntityHandle entity, FruitPriceType priceType);

} // namespace VersusUtil
} // namespace sim
