#include "sim/actors/avatar_utils.h"
#include "sim/combat/filter_system.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar.h"
#include "sim/model/frame.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/equipment_config.h"

// Modifiers and state graphs that an avatar's level and equipment grant.
namespace sim::AvatarUtils {
namespace {

void Grant(Frame& frame, EntityHandle entity, const LevelGrants& grants) {
    const std::pair<FilterType, const std::vector<int32_t>&> filters[] = {
        {FilterType::Harm, grants.HarmIds},        {FilterType::Recover, grants.RecoverIds},
        {FilterType::Avatar, grants.AvatarIds},    {FilterType::Weapon, grants.WeaponIds},
        {FilterType::SdVar, grants.SdVarIds},      {FilterType::Tac, grants.TacIds},
        {FilterType::PickCost, grants.PickCostIds}};
    for (const auto& [type, ids] : filters)
        for (int32_t id : ids) FilterSystem::ChangeFilter(frame, entity, type, id, true);
    for (int32_t id : grants.GIds) StateDevSystem::AddStateDev(frame, entity, id, 0);
}

} // namespace

void InitAvatarLevelData(Frame& frame, EntityHandle entity) {
    const Avatar& avatar = frame.Get<Avatar>(entity);
    std::vector<const AvatarLevelData*> levels;
    AvatarLevelConfig::GetAvatarLevelData(levels, avatar.AvatarId, avatar.Level);
    for (const AvatarLevelData* level : levels) SetAvatarLevelItemData(frame, entity, *level);
}

void SetAvatarLevelItemData(Frame& frame, EntityHandle entity, const AvatarLevelData& data) {
    Grant(frame, entity, data);
}

void InitEquipment(Frame& frame, EntityHandle entity, std::span<const int32_t> equipmentIds) {
    for (size_t i = 0; i + 1 < equipmentIds.size(); i += 2) {
        auto list = frame.Resolve(frame.Get<Avatar>(entity).EquipmentIds);
        list.Add(equipmentIds[i]);
        list.Add(equipmentIds[i + 1]);
        SetEquipmentItemData(frame, entity, equipmentIds[i], equipmentIds[i + 1]);
    }
}

void SetEquipmentItemData(Frame& frame, EntityHandle entity, int32_t equipmentId, int32_t level) {
    if (auto items = EquipmentConfig::GetEquipment(equipmentId, level))
        for (const EquipmentData* item : *items) Grant(frame, entity, *item);
}

} // namespace sim::AvatarUtils
