#include "client/tables/equipment_asset_config.h"

#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(EquipmentAssetConfig)

namespace {
struct Equipments {
    RowIndex<int32_t, EquipmentAssetData> ById;
    std::vector<int32_t> Ids;
    void Build(EquipmentAssetConfig& table) {
        for (const EquipmentAssetData& each : table.equipments) {
            ById.Add(each.id, each, "EquipmentAssetConfig.equipments.id");
            Ids.push_back(each.id);
        }
    }
};
struct EquipmentAppendices {
    RowIndex<int32_t, EquipmentAppendixAssetData> ById;
    void Build(EquipmentAssetConfig& table) {
        ById.Fill(table.appendixList, &EquipmentAppendixAssetData::id, "EquipmentAssetConfig.appendixList.id");
    }
};
} // namespace

int32_t LevelSteps::Value(int32_t level) const {
    int32_t sum = 0;
    for (size_t i = 0; i < numDesc.size(); i += 2) {
        if (numDesc[i] > float(level)) continue;
        if (i + 1 == numDesc.size()) throw common::ArgumentOutOfRangeError("index"); // a level without a value
        sum += int32_t(numDesc[i + 1] * 1000);
    }
    return sum;
}

int32_t EquipmentAssetData::TopValue(int32_t level) const {
    return level >= 1 && level <= MaxLevel() ? topValue[size_t(level - 1)] : 1000;
}

const EquipmentAssetData& EquipmentAssetConfig::GetData(int32_t id) {
    return IndexOf<Equipments, EquipmentAssetConfig>().ById.GetOrEmpty(id);
}
const std::vector<int32_t>& EquipmentAssetConfig::GetIds() { return IndexOf<Equipments, EquipmentAssetConfig>().Ids; }
const EquipmentAppendixAssetData& EquipmentAssetConfig::GetAppendixData(int32_t id) {
    return IndexOf<EquipmentAppendices, EquipmentAssetConfig>().ById.GetOrEmpty(id);
}

} // namespace client
