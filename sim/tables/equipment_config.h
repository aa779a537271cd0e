#pragma once
#include <optional>

#include "sim/tables/level_grants.h"
#include "sim/tables/table.h"

// Equipment: the modifiers and state graphs that each item grants, by level.
namespace sim {

struct EquipmentData : LevelGrants {
    std::string Name;
    int32_t Id = 0;
    int32_t EquipId = 0;
    int32_t Level = 0;
    RECORD(EquipmentData, 0, Name, Id, EquipId, Level, HarmFilterIds, RecoverFilterIds, AvatarFilterIds,
           WeaponFilterIds, SdVarFilterIds, TacFilterIds, PickCostFilterIds, GraphIds)

    bool IsNull() const { return Id == 0; }
};

class EquipmentConfig : public SimAsset {
  public:
    std::vector<EquipmentData> Equipments;
    TABLE(EquipmentConfig, Equipments)

    static void InitConfig(FrameCore& f);
    static const EquipmentData& GetData(int32_t id); // logs an error and returns an empty row if not found
    // Rows of an item up to a level, in table order; nullopt if the item isn't in the table.
    static std::optional<std::vector<const EquipmentData*>> GetEquipment(int32_t equipId, int32_t level);
};

} // namespace sim
