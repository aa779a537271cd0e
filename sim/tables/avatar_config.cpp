#include "sim/tables/avatar_config.h"

#include "sim/actors/avatar_utils.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/bots/ai_core_system.h"
#include "sim/graphs/state_dev_system.h"
#include "sim/model/avatar.h"
#include "sim/model/damageable.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/movable.h"
#include "sim/model/prop_picker.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/weapon_config.h"

namespace sim {
namespace {

std::shared_ptr<const AvatarConfig> s_table;
TableIndex<AvatarData> s_roleDict;
std::vector<int32_t> s_avatarIds;
int32_t s_repelTime = 3;
int32_t s_graphId = 0;
FixedNum s_rotateSpeed;
bool s_signalRotate = true;
bool s_forceAIManaged = false;
using Config = AvatarConfig;
TableStatics s_statics(TableStatics::Of::Process, s_table, s_roleDict, s_avatarIds, s_repelTime, s_graphId,
                       s_rotateSpeed, s_signalRotate, s_forceAIManaged, Config::MoveData1, Config::MaxSpeed1,
                       Config::RescuedDistance1, Config::CueInterval1, Config::CueShowTime1, Config::HeadIconMaxCount1,
                       Config::HeadFrameMaxCount1, Config::HarmKeepTick1);

std::vector<ArgumentValue> ParseValues(const std::string& field) {
    LoadingField = &field;
    std::string text = field;
    std::replace(text.begin(), text.end(), '|', ',');
    return CombatUtils::ParseArguments(text);
}

} // namespace

TABLE_ASSET(AvatarConfig)

void AvatarConfig::Loaded(AssetRegistry& assets) {
    for (const auto& data : Avatars) AICoreSystem::MergeBlackboards(assets, data);
}

void AvatarConfig::InitConfig(FrameCore& f) {
    if (!s_table) InitConfig(FindInvariantTable<AvatarConfig>(f, "AvatarConfig"));
}

void AvatarConfig::InitConfig(const std::shared_ptr<AvatarConfig>& table) {
    if (s_table) return;
    std::vector<int32_t> ids;
    s_roleDict = BuildIndex(table, table->Avatars, &AvatarData::Id, [&](AvatarData& data) {
        data._WeaponIds = ParseValues(data.WeaponIds);
        data._FallDeductHealths = ParseBarred(data.FallDeductHealths);
        data._PropIds = ParseValues(data.PropIds);
        data._ExtraProps = ParseValues(data.ExtraProps);
        data.GraphIds = ParseInts(data.GraphId);
        ids.push_back(data.Id);
    });
    s_avatarIds = std::move(ids);
    s_table = table;
    s_repelTime = table->RepelTime;
    s_graphId = table->GraphId;
    s_rotateSpeed = table->RotateSpeed;
    s_signalRotate = table->SignalRotate;
    s_forceAIManaged = table->m_ForceAIManaged;
    MoveData1 = table->MoveData;
    RescuedDistance1 = table->RescuedDistance;
    MaxSpeed1 = table->MaxSpeed;
    CueInterval1 = table->CueInterval;
    CueShowTime1 = table->CueShowTime;
    HeadIconMaxCount1 = table->HeadIconMaxCount;
    HeadFrameMaxCount1 = table->HeadFrameMaxCount;
    HarmKeepTick1 = table->HarmKeepTick;
}

int32_t AvatarConfig::GetRepelTime() { return s_repelTime; }
FixedNum AvatarConfig::RotateSpeed2() { return s_rotateSpeed; }
bool AvatarConfig::SignalRotate2() { return s_signalRotate; }
bool AvatarConfig::ForceAIManaged() { return s_forceAIManaged; }
const std::vector<AvatarData>& AvatarConfig::RoleDict() { return RecordsOf(s_table, &AvatarConfig::Avatars); }
const std::vector<int32_t>& AvatarConfig::AvatarIds() { return s_avatarIds; }

const AvatarData& AvatarConfig::GetAvatarData(int32_t id) {
    return s_roleDict.Get(id, "RoleConfig__GetRoleData__error__");
}

const FixedVector3& AvatarConfig::GetLaunchPoint(int32_t avatarId, int32_t weaponId) {
    const AvatarData& avatar = GetAvatarData(avatarId);
    WeaponType type = WeaponConfig::GetData(weaponId).WeaponType;
    for (const AvatarLaunchPointData& point : avatar.LaunchPoints)
        if (point.WeaponType == type) return point.LaunchPoint;
    return avatar.LaunchPoint;
}

void AvatarConfig::CreateAvatarInst(Frame& f, EntityHandle entity, const AvatarData& data, int32_t userId,
                                    int32_t level, int32_t skinId, int32_t deathBoxSkinId, int32_t killEffectId,
                                    std::span<const int32_t> propSkinIds, std::span<const int32_t> equipmentIds) {
    // Whatever the entity lacks ends the call there.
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
    StateDevSystem::AddStateDev(f, entity, s_graphId, 0);
    for (int32_t graphId : data.GraphIds) StateDevSystem::AddStateDev(f, entity, graphId, 0);
    AvatarUtils::InitEquipment(f, entity, equipmentIds);
}

} // namespace sim
