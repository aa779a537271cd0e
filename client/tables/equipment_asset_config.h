#pragma once
#include "client/tables/table.h"

namespace client {

// A bonus that grows with the level. numDesc holds pairs of level and increase: 1, 0.5, 3, 0.25 means 0.5 from level 1
// on, and 0.25 more from level 3 on. Values are returned multiplied by 1000.
struct LevelSteps {
    std::vector<float> numDesc;
    int32_t Value(int32_t level) const;
    int32_t ChangeValue(int32_t level, int32_t nextLevel) const { return Value(nextLevel) - Value(level); }
};

struct EquipmentAssetData {
    int32_t notes = 0;
    int32_t id = 0;
    std::string nameKey, descKey;
    int32_t qualityLevel = 0;
    std::vector<int32_t> appendixIds;
    std::vector<int32_t> topValue; // by level
    int32_t costItemId = 0;
    RECORD(EquipmentAssetData, 0, notes, id, nameKey, descKey, qualityLevel, appendixIds, topValue, costItemId)
    bool IsNull() const { return id == 0; }
    int32_t MaxLevel() const { return int32_t(topValue.size()); }
    int32_t TopValue(int32_t level) const; // 1000 beyond the last level
};
struct EquipmentAppendixAssetData : LevelSteps {
    std::string notes;
    int32_t id = 0;
    std::string name, numKey, num2Key;
    RECORD(EquipmentAppendixAssetData, 0, notes, id, name, numKey, num2Key, numDesc)
};

class EquipmentAssetConfig : public ClientTable<EquipmentAssetConfig> {
  public:
    std::vector<EquipmentAssetData> equipments;
    std::vector<EquipmentAppendixAssetData> appendixList;
    RECORD(EquipmentAssetConfig, 0, equipments, appendixList)
    static constexpr const char* Path = "Assets/Packages/Configs/EquipmentAssetConfig.asset";

    static const EquipmentAssetData& GetData(int32_t id); // returns an empty record if not found
    static const std::vector<int32_t>& GetIds();
    static const EquipmentAppendixAssetData& GetAppendixData(int32_t id); // returns an empty record if not found
};

} // namespace client
