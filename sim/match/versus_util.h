#pragma once
#include <span>

#include "common/enum_names.h"
#include "sim/model/core.h"

// Queries about fruit in the versus mode, for bots. Generators are ranked by price when a ban on picking begins; the
// frame stores the ranking.
namespace sim {

struct FruitGeneratorWeight;
struct FruitRanking;
struct VersusSettleData;

enum class FruitPriceType : uint8_t { High = 0, Middle = 1, Low = 2, Random = 255 };
ENUM_NAMES(FruitPriceType, High, Middle, Low, Random)

namespace VersusUtil {

VersusSettleData GetVersusSettleData(ThreadFrameView frame, int32_t areaId); // areaId: 0 or 1
// In descending order of price; empty before the first phase.
std::span<const FruitGeneratorWeight> FruitGenerators(ThreadFrameView frame);
FruitRanking RankFruitGenerators(ThreadFrameView frame); // by current prices; doesn't store the result
void UpdateFruitGenerators(Frame& frame);
// Random: weighted by price, with the entity's generator. Null handle: no ranking yet.
EntityHandle GetFruitGenerator(ThreadFrameView frame, EntityHandle entity, FruitPriceType priceType);

} // namespace VersusUtil
} // namespace sim
