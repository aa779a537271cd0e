#pragma once
#include "client/tables/table.h"
#include "engine/reflect/color.h"

namespace client {

struct PrizeData {
    int32_t id = 0, num = 0;
    int32_t type = 0; // 0 gold, 1 diamonds, 2 energy, 3 master coins, 4 core, 5 chest, 6 hero, 7 skin
    SpriteAsset sprite;
    int32_t chestId = 0, itemId = 0;
    std::vector<int32_t> testPrizeList;
    RECORD(PrizeData, 0, id, num, type, sprite, chestId, itemId, testPrizeList)
    bool IsNull() const { return id == 0; }
};

// Rewards that other tables refer to by id.
class PrizeConfig : public ClientTable<PrizeConfig> {
  public:
    std::vector<int32_t> moneyList; // item ids of the types 0, 1, …
    engine::Color ownedColor, unlockColor;
    std::vector<PrizeData> prizeList;
    RECORD(PrizeConfig, 0, moneyList, ownedColor, unlockColor, prizeList)
    static constexpr const char* Path = "Assets/Packages/Configs/PrizeConfig.asset";

    static const PrizeData& GetData(int32_t id);  // throws if the id is unknown
    static int32_t GetMoneyType(int32_t moneyId); // type of a currency's item; -1: not a currency
    static int32_t GetMoneyId(int32_t type);      // item of a currency; -1: unknown type
};

} // namespace client
