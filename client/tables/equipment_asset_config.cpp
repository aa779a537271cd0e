#include "client/tables/equipment_asset_config.h"

#include "client/tables/table_load.h"
#include "sim/tables/arguments.h"

namespace client {
CLIENT_TABLE(EquipmentAssetConfig)

namespace {
struct Equipments {
    RowIndex<int32_t, EquipmentAssetData> ById;
    std::vector<int32_t> Ids;
    void Build(EquipmentAssetConfig& table) {
        for (EquipmentAssetData& each : table.equipments) {
            each.AppendixIds = sim::CombatUtils::ParseIntArguments(each.appendixIds);
            each.TopValues = sim::CombatUtils::ParseIntArguments(each.topValue);
            ById.Add(each.id, each, "EquipmentAssetConfig.equipments.id");
            Ids.push_back(each.id);
        }
    }
};
struct Appendices {
    RowIndex<int32_t, EquipmentAppendixAssetData> ById;
    void Build(EquipmentAssetConfig& table) {
        for (EquipmentAppendixAssetData& each : table.appendixList) {
            each.Parse(each.numDesc);
            ById.Add(each.id, each, "EquipmentAssetConfig.appendixList.id");
        }
    }
};
} // namespace

void LevelSteps::Parse(std::string_view numDesc) {
    std::vector<float> numbers;
    sim::CombatUtils::ParseArguments<float>(numDesc, &numbers);
    NumList.clear();
    for (size_t i = 0; i < numbers.size(); ++i) NumList.push_back(int32_t(i % 2 == 0 ? numbers[i] : numbers[i] * 1000));
}
int32_t LevelSteps::Value(int32_t level) const {
    int32_t sum = 0;
    for (size_t i = 0; i < NumList.size(); i += 2) {
        if (NumList[i] > level) continue;
        if (i + 1 == NumList.size()) throw common::ArgumentOutOfRangeError("index"); // a level without its value
        sum += NumList[i + 1];
    }
    return sum;
}

int32_t EquipmentAssetData::TopValue(int32_t level) const {
    return level >= 1 && level <= MaxLevel() ? TopValues[size_t(level - 1)] : 1000;
}

const EquipmentAssetData& EquipmentAssetConfig::GetData(int32_t id) {
    return IndexOf<Equipments, EquipmentAssetConfig>().ById.GetOrEmpty(id);
}
const std::vector<int32_t>& EquipmentAssetConfig::GetIds() { return IndexOf<Equipments, EquipmentAssetConfig>().Ids; }
const EquipmentAppendixAssetData& EquipmentAssetConfig::GetAppendixData(int32_t id) {
    return IndexOf<Appendices, EquipmentAssetConfig>().ById.GetOrEmpty(id);
}

} // namespace client
