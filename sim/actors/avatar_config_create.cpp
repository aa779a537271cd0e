#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/prop_picker.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/prop_config.h"

// Creates an avatar's components from its table row.
namespace sim {

void AvatarConfig::CreateAvatarInst(Frame& f, EntityHandle entity, const AvatarData& data, int32_t userId,
                                    int32_t level, int32_t skinId, int32_t deathBoxSkinId, int32_t killEffectId,
                                    std::span<const int32_t> propSkinIds, std::span<const int32_t> equipmentIds) {
    // A missing component ends the setup at that point.
    Avatar* avatar = f.TryGet<Avatar>(entity);
    if (!avatar) return;
    avatar->UserId = userId;
    avatar->AvatarId = data.Id;
    avatar->SkinId = skinId;
    avatar->Level = std::max(1, level);
    avatar->ViewRadius = data.ViewRadius;
    avatar->ViewBlockRadius = data.ViewBlockRadius;
    avatar->ViewHeight = data.ViewHeight;
    avatar->ScoutDistance = data.ScoutDistance;
    avatar->SeparationDistance = data.SeparationDistance;
    avatar->RangeThreshold = data.RangeThreshold;
    avatar->Vigor = data.Vigor;
    avatar->RunSpeed = data.RunSpeed;
    avatar->CanBeingScout = true;
    avatar->HeadIcon = f.RNGNext(0, HeadIconMaxCount1);
    avatar->HeadFrame = f.RNGNext(0, HeadFrameMaxCount1);

    Damageable* health = f.TryGet<Damageable>(entity);
    if (!health) return;
    const DamageableData& healthData = DamageableConfig::GetData(data.DamageableId);
    health->Id = data.DamageableId;
    health->MaxHealth = healthData.Health + AvatarLevelConfig::GetAvatarHealth(data.Id, level);
    health->MaxReplyHealth = healthData.ReplyHealth + AvatarLevelConfig::GetAvatarReplyHealth(data.Id, level);
    health->ReplyHealthSingleVal = healthData.ReplyHealthSingleVal;
    health->MaxArmor = healthData.Armor;

    Movable* movable = f.TryGet<Movable>(entity);
    if (!movable) return;
    const MovableData& moveData = MovableConfig::GetData(data.MoveId);
    movable->MoveId = data.MoveId;
    movable->MaxMoveSpeed = moveData.MoveSpeed;
    movable->MaxRotateSpeed = moveData.RotateSpeed;
    movable->Mass = moveData.Mass;
    movable->CanInRunning = true;

    Knapsack* knapsack = f.TryGet<Knapsack>(entity);
    if (!knapsack) return;
    AvatarUtils::InitPersonalize(f, entity, deathBoxSkinId, killEffectId, propSkinIds);
    knapsack->TacMaxVal =
        AvatarFilterConfig::GetVal(f, entity, PropConfig::GetPropDataById(PropConfig::GetTacVolumeId()).TopLimit,
                                   AvatarPropertyType::TacVolumeMax);

    KnapsackUtils::AddProp(f, entity, data.DefaultWeaponId, -1, 0, true);
    for (const ArgumentValue& id : data._WeaponIds) KnapsackUtils::AddProp(f, entity, ToInt(id), -1, 0, true);
    for (size_t j = 0; j + 1 < data._PropIds.size(); j += 2) {
        int32_t id = ToInt(data._PropIds[j]);
        PropType type = PropConfig::GetPropDataById(id).PropType;
        if (type != PropType::Weapon && type != PropType::Any)
            KnapsackUtils::AddProp(f, entity, id, ToInt(data._PropIds[j + 1]), 0, true);
    }
    if (PropNodePicker* picker = f.TryGet<PropNodePicker>(entity))
        picker->PickRange = PropConfig::GetCommonPropDistance();
    AvatarFilterConfig::UpdateAllFilter(f, entity);
    InitAvatar(f, entity, data, equipmentIds);
}

void AvatarConfig::InitAvatar(Frame& f, EntityHandle entity, const AvatarData& data,
                              std::span<const int32_t> equipmentIds) {
    Avatar* avatar = f.TryGet<Avatar>(entity);
    Damageable* health = f.TryGet<Damageable>(entity);
    if (!avatar || !health || !f.Has<Movable>(entity)) return;
    health->Health = health->MaxHealth;
    health->Armor = 0;
    health->ReplyHealth = health->MaxReplyHealth;
    avatar->FallHealth = data.FallHealth;
    avatar->GhostHealth = data.GhostHealth;
    avatar->Vigor = avatar->MaxVigor;
    avatar->Act = {};
    StateDevSystem::AddStateDev(f, entity, GetGraphId(), 0);
    for (int32_t graphId : data.GraphIds) StateDevSystem::AddStateDev(f, entity, graphId, 0);
    AvatarUtils::InitEquipment(f, entity, equipmentIds);
}

} // namespace sim
