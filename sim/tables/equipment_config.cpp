#include "sim/tables/equipment_config.h"

#include "common/log.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<EquipmentData> s_equipmentDict;
std::unordered_map<int32_t, std::vector<const EquipmentData*>> s_equipDict; // by item id, in table order
TableStatics s_equipmentStatics(s_equipmentDict, s_equipDict);

} // namespace

TABLE_ASSET(EquipmentConfig)

void EquipmentConfig::InitConfig(FrameCore& f) {
    if (s_equipmentDict) return;
    auto table = FindInvariantTable<EquipmentConfig>(f, "EquipmentConfig");
    std::unordered_map<int32_t, std::vector<const EquipmentData*>> items;
    s_equipmentDict = BuildIndex(table, table->Equipments, &EquipmentData::Id, [&](EquipmentData& data) {
        data.Parse();
        items[data.EquipId].push_back(&data);
    });
    s_equipDict = std::move(items);
}

const EquipmentData& EquipmentConfig::GetData(int32_t id) {
    if (!s_equipmentDict.Find(id)) common::SimLog::Error("EquipmentConfig__GetEquipmentData__error__ {0}", id);
    return s_equipmentDict.GetOrEmpty(id);
}

std::optional<std::vector<const EquipmentData*>> EquipmentConfig::GetEquipment(int32_t equipId, int32_t level) {
    auto found = s_equipDict.find(equipId);
    if (found == s_equipDict.end()) return std::nullopt;
    std::vector<const EquipmentData*> list;
    for (const EquipmentData* data : found->second)
        if (data->Level <= level) list.push_back(data);
    return list;
}

} // namespace sim
