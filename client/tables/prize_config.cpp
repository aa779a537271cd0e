#include "client/tables/prize_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(PrizeConfig)

namespace {
struct Money {
    common::OrderedMap<int32_t, int32_t> TypeOf;
    void Build(PrizeConfig& table) {
        int32_t type = 0;
        for (int32_t item : table.moneyList) AddUnique(TypeOf, item, type++, "PrizeConfig.moneyList");
    }
};
struct Prizes {
    RowIndex<int32_t, PrizeData> ById;
    void Build(PrizeConfig& table) { ById.Fill(table.prizeList, &PrizeData::id, "PrizeConfig.prizeList.id"); }
};
} // namespace

const PrizeData& PrizeConfig::GetData(int32_t id) { return IndexOf<Prizes, PrizeConfig>().ById.Get(id); }
int32_t PrizeConfig::GetMoneyType(int32_t moneyId) {
    const int32_t* type = IndexOf<Money, PrizeConfig>().TypeOf.TryGet(moneyId);
    return type ? *type : -1;
}
int32_t PrizeConfig::GetMoneyId(int32_t type) {
    const std::vector<int32_t>& money = Instance().moneyList;
    return type >= 0 && size_t(type) < money.size() ? money[size_t(type)] : -1;
}

} // namespace client
