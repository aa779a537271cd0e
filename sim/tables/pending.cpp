#include "common/errors.h"
#include "sim/model/patrol.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/arguments.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/challenge_config.h"
#include "sim/tables/condition_config.h"
#include "sim/tables/config_utils.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/equipment_config.h"
#include "sim/tables/filter_terms.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/harm_filter_config.h"
#include "sim/tables/indicator_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/pick_cost_filter_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/recover_filter_config.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/sd_graph_config.h"
#include "sim/tables/sd_var_filter_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/var_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"
#include "sim/tables/weapon_shots.h"

// Functions that are not written yet: each gives way to the real one, wherever it stands.
namespace sim {
namespace {

[[noreturn]] void Pending(const char* name) {
    throw common::NotSupportedError(std::string(name) + " is not written yet");
}

} // namespace

#define WEAK __attribute__((weak))

WEAK void AbilityConfig::InitConfig(FrameCore&) { Pending("AbilityConfig::InitConfig"); }
WEAK const AbilityData& AbilityConfig::GetAbilityDataById(int32_t) { Pending("AbilityConfig::GetAbilityDataById"); }
WEAK int32_t AbilityConfig::GetGCd() { Pending("AbilityConfig::GetGCd"); }
WEAK int32_t AbilityConfig::GetCd(int32_t, int32_t) { Pending("AbilityConfig::GetCd"); }
WEAK void AbilityConfig::Read(const common::JsonValue&) { Pending("AbilityConfig::Read"); }
WEAK void AILevelConfig::InitConfig(FrameCore&) { Pending("AILevelConfig::InitConfig"); }
WEAK const AILevelData& AILevelConfig::GetAILevelDataById(int32_t) { Pending("AILevelConfig::GetAILevelDataById"); }
WEAK const AILevelData& AILevelConfig::GetAILevelDataByEntity(ThreadFrameView, EntityHandle) {
    Pending("AILevelConfig::GetAILevelDataByEntity");
}
WEAK FixedNum AILevelConfig::GetAIRandomProb(ThreadFrameView, EntityHandle, RandomProbType) {
    Pending("AILevelConfig::GetAIRandomProb");
}
WEAK void AILevelConfig::Read(const common::JsonValue&) { Pending("AILevelConfig::Read"); }
WEAK void AirdropConfig::InitConfig(FrameCore&) { Pending("AirdropConfig::InitConfig"); }
WEAK const std::vector<AirDropData>& AirdropConfig::GetAllAirdrop() { Pending("AirdropConfig::GetAllAirdrop"); }
WEAK const std::vector<AirdropPoint>& AirdropConfig::AllPoints() { Pending("AirdropConfig::AllPoints"); }
WEAK const AirDropData& AirdropConfig::GetAirdropDataById(int32_t) { Pending("AirdropConfig::GetAirdropDataById"); }
WEAK const AirdropPoint& AirdropConfig::GetAirdropPointById(int32_t) { Pending("AirdropConfig::GetAirdropPointById"); }
WEAK void AirdropConfig::GetAirDropPointsInCircleArea(FixedVector3, FixedNum, std::vector<AirdropPoint>&) {
    Pending("AirdropConfig::GetAirDropPointsInCircleArea");
}
WEAK void AirdropConfig::Read(const common::JsonValue&) { Pending("AirdropConfig::Read"); }
WEAK void CombatUtils::ParseIntArguments(std::string_view, std::vector<int32_t>*) {
    Pending("CombatUtils::ParseIntArguments");
}
WEAK std::vector<ArgumentValue> CombatUtils::ParseArguments(std::string_view) {
    Pending("CombatUtils::ParseArguments");
}
WEAK void CombatUtils::ParseAssetGuidArguments(std::string_view, std::span<AssetId>) {
    Pending("CombatUtils::ParseAssetGuidArguments");
}
WEAK std::string CombatUtils::IntArgumentsToString(std::span<const int32_t>) {
    Pending("CombatUtils::IntArgumentsToString");
}
WEAK std::string CombatUtils::ArgumentsToString(std::span<const ArgumentValue>) {
    Pending("CombatUtils::ArgumentsToString");
}
WEAK int32_t AvatarConfig::GetRepelTime() { Pending("AvatarConfig::GetRepelTime"); }
WEAK FixedNum AvatarConfig::RotateSpeed2() { Pending("AvatarConfig::RotateSpeed2"); }
WEAK bool AvatarConfig::SignalRotate2() { Pending("AvatarConfig::SignalRotate2"); }
WEAK bool AvatarConfig::ForceAIManaged() { Pending("AvatarConfig::ForceAIManaged"); }
WEAK void AvatarConfig::InitConfig(FrameCore&) { Pending("AvatarConfig::InitConfig"); }
WEAK void AvatarConfig::InitConfig(AvatarConfig&) { Pending("AvatarConfig::InitConfig"); }
WEAK const AvatarData& AvatarConfig::GetAvatarData(int32_t) { Pending("AvatarConfig::GetAvatarData"); }
WEAK const std::vector<AvatarData>& AvatarConfig::RoleDict() { Pending("AvatarConfig::RoleDict"); }
WEAK const std::vector<int32_t>& AvatarConfig::AvatarIds() { Pending("AvatarConfig::AvatarIds"); }
WEAK const FixedVector3& AvatarConfig::GetLaunchPoint(int32_t, int32_t) { Pending("AvatarConfig::GetLaunchPoint"); }
WEAK void AvatarConfig::CreateAvatarInst(Frame&, EntityHandle, const AvatarData&, int32_t, int32_t, int32_t, int32_t,
                                         int32_t, std::span<const int32_t>, std::span<const int32_t>) {
    Pending("AvatarConfig::CreateAvatarInst");
}
WEAK void AvatarConfig::InitAvatar(Frame&, EntityHandle, const AvatarData&, std::span<const int32_t>) {
    Pending("AvatarConfig::InitAvatar");
}
WEAK void AvatarConfig::Read(const common::JsonValue&) { Pending("AvatarConfig::Read"); }
WEAK void AvatarFilterConfig::InitConfig(FrameCore&) { Pending("AvatarFilterConfig::InitConfig"); }
WEAK void AvatarFilterConfig::InitConfig(const AvatarFilterConfig&) { Pending("AvatarFilterConfig::InitConfig"); }
WEAK const AvatarFilter& AvatarFilterConfig::GetFilter(int32_t) { Pending("AvatarFilterConfig::GetFilter"); }
WEAK void AvatarFilterConfig::AddFilter(int32_t, const AvatarFilter&) { Pending("AvatarFilterConfig::AddFilter"); }
WEAK void AvatarFilterConfig::UpdateAllFilter(ThreadFrameView, EntityHandle) {
    Pending("AvatarFilterConfig::UpdateAllFilter");
}
WEAK void AvatarFilterConfig::UpdateFilter(ThreadFrameView, EntityHandle, AvatarPropertyType) {
    Pending("AvatarFilterConfig::UpdateFilter");
}
WEAK FilterTerms AvatarFilterConfig::UpdateParams(const FrameDictionary<int32_t, int32_t>&, AvatarPropertyType) {
    Pending("AvatarFilterConfig::UpdateParams");
}
WEAK int32_t AvatarFilterConfig::GetVal(ThreadFrameView, EntityHandle, int32_t, AvatarPropertyType) {
    Pending("AvatarFilterConfig::GetVal");
}
WEAK void AvatarFilterConfig::Read(const common::JsonValue&) { Pending("AvatarFilterConfig::Read"); }
WEAK FixedNum AvatarLevelData::Ratio(WeaponIlk) const { Pending("AvatarLevelData::Ratio"); }
WEAK void AvatarLevelConfig::InitConfig(FrameCore&) { Pending("AvatarLevelConfig::InitConfig"); }
WEAK bool AvatarLevelConfig::GetAvatarLevelData(std::vector<const AvatarLevelData*>&, int32_t, int32_t) {
    Pending("AvatarLevelConfig::GetAvatarLevelData");
}
WEAK int32_t AvatarLevelConfig::GetAvatarHealth(int32_t, int32_t) { Pending("AvatarLevelConfig::GetAvatarHealth"); }
WEAK int32_t AvatarLevelConfig::GetAvatarReplyHealth(int32_t, int32_t) {
    Pending("AvatarLevelConfig::GetAvatarReplyHealth");
}
WEAK FixedNum AvatarLevelConfig::GetAvatarWeaponHarmVal(int32_t, int32_t, WeaponIlk) {
    Pending("AvatarLevelConfig::GetAvatarWeaponHarmVal");
}
WEAK void AvatarLevelConfig::Read(const common::JsonValue&) { Pending("AvatarLevelConfig::Read"); }
WEAK void BirthConfig::InitConfig(FrameCore&) { Pending("BirthConfig::InitConfig"); }
WEAK const std::vector<BirthGroupData>& BirthConfig::AllGroups() { Pending("BirthConfig::AllGroups"); }
WEAK const BirthGroupData& BirthConfig::GetData(int32_t) { Pending("BirthConfig::GetData"); }
WEAK FixedVector2 BirthConfig::GetPoint(int32_t, int32_t) { Pending("BirthConfig::GetPoint"); }
WEAK bool BirthConfig::GetGroups(Frame&, std::vector<const BirthGroupData*>&, bool) {
    Pending("BirthConfig::GetGroups");
}
WEAK int32_t BirthConfig::GetRandomGroupId(Frame&, std::vector<int32_t>&, const std::vector<const BirthGroupData*>*) {
    Pending("BirthConfig::GetRandomGroupId");
}
WEAK int32_t BirthConfig::GetRandomPointIndex(Frame&, std::vector<int32_t>&, int32_t) {
    Pending("BirthConfig::GetRandomPointIndex");
}
WEAK void BirthConfig::Read(const common::JsonValue&) { Pending("BirthConfig::Read"); }
WEAK void BuffConfig::InitConfig(FrameCore&) { Pending("BuffConfig::InitConfig"); }
WEAK const BuffData& BuffConfig::GetBuffDataById(int32_t) { Pending("BuffConfig::GetBuffDataById"); }
WEAK void BuffConfig::Read(const common::JsonValue&) { Pending("BuffConfig::Read"); }
WEAK void ChallengeConfig::InitConfig(FrameCore&) { Pending("ChallengeConfig::InitConfig"); }
WEAK void ChallengeConfig::Read(const common::JsonValue&) { Pending("ChallengeConfig::Read"); }
WEAK FixedNum ConditionConfig::GetRayHeight(bool) { Pending("ConditionConfig::GetRayHeight"); }
WEAK FixedNum ConditionConfig::GetCorrectRayHeight() { Pending("ConditionConfig::GetCorrectRayHeight"); }
WEAK void ConditionConfig::InitConfig(FrameCore&) { Pending("ConditionConfig::InitConfig"); }
WEAK const ConditionData& ConditionConfig::GetData(int32_t) { Pending("ConditionConfig::GetData"); }
WEAK AimResult ConditionConfig::GetConditionV2(ThreadFrameView, EntityHandle, int32_t, FixedVector2, FixedNum, bool) {
    Pending("ConditionConfig::GetConditionV2");
}
WEAK bool ConditionConfig::InConstraint(FixedVector2) { Pending("ConditionConfig::InConstraint"); }
WEAK FixedVector2 ConditionConfig::CorrectPoint(FixedVector2, FixedVector2, FixedNum, bool) {
    Pending("ConditionConfig::CorrectPoint");
}
WEAK bool ConditionConfig::PointCanUse(ThreadFrameView, FixedVector2, const ConditionData&, FixedVector3, int32_t) {
    Pending("ConditionConfig::PointCanUse");
}
WEAK void ConditionConfig::Read(const common::JsonValue&) { Pending("ConditionConfig::Read"); }
WEAK void ConfigUtils::InitConfig(FrameCore&) { Pending("ConfigUtils::InitConfig"); }
WEAK void ConfigUtils::InitSceneConfig(FrameCore&) { Pending("ConfigUtils::InitSceneConfig"); }
WEAK std::string ConfigUtils::GetVariableResPath(std::string_view, std::string_view) {
    Pending("ConfigUtils::GetVariableResPath");
}
WEAK void ConfigUtils::Reset() { Pending("ConfigUtils::Reset"); }
WEAK void DamageableConfig::InitConfig(FrameCore&) { Pending("DamageableConfig::InitConfig"); }
WEAK const DamageableData& DamageableConfig::GetData(int32_t) { Pending("DamageableConfig::GetData"); }
WEAK void DamageableConfig::Read(const common::JsonValue&) { Pending("DamageableConfig::Read"); }
WEAK void EquipmentConfig::InitConfig(FrameCore&) { Pending("EquipmentConfig::InitConfig"); }
WEAK const EquipmentData& EquipmentConfig::GetData(int32_t) { Pending("EquipmentConfig::GetData"); }
WEAK std::optional<std::vector<const EquipmentData*>> EquipmentConfig::GetEquipment(int32_t, int32_t) {
    Pending("EquipmentConfig::GetEquipment");
}
WEAK void EquipmentConfig::Read(const common::JsonValue&) { Pending("EquipmentConfig::Read"); }
WEAK FixedNum FilterTerms::Apply(FixedNum) const { Pending("FilterTerms::Apply"); }
WEAK int32_t FilterTerms::Apply(int32_t) const { Pending("FilterTerms::Apply"); }
WEAK FixedNum FilterTerms::ApplyFactor(FixedNum) const { Pending("FilterTerms::ApplyFactor"); }
WEAK void FruitConfig::InitConfig(FrameCore&) { Pending("FruitConfig::InitConfig"); }
WEAK const FruitDataInternal& FruitConfig::GetData(int32_t) { Pending("FruitConfig::GetData"); }
WEAK void FruitConfig::Read(const common::JsonValue&) { Pending("FruitConfig::Read"); }
WEAK void HarmFilterConfig::InitConfig(FrameCore&) { Pending("HarmFilterConfig::InitConfig"); }
WEAK const HarmFilter& HarmFilterConfig::GetFilter(int32_t) { Pending("HarmFilterConfig::GetFilter"); }
WEAK void HarmFilterConfig::Read(const common::JsonValue&) { Pending("HarmFilterConfig::Read"); }
WEAK FixedNum IndicatorData::GetCastRange(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetCastRange");
}
WEAK FixedNum IndicatorData::GetEffectRange(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetEffectRange");
}
WEAK FixedNum IndicatorData::GetEffectWidth(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetEffectWidth");
}
WEAK FixedNum IndicatorData::GetEffectAngle(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetEffectAngle");
}
WEAK FixedNum IndicatorData::GetLocusHeight(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetLocusHeight");
}
WEAK FixedNum IndicatorData::GetLocusVelocity(ThreadFrameView, EntityHandle) const {
    Pending("IndicatorData::GetLocusVelocity");
}
WEAK FixedVector3 IndicatorData::GetOffset(ThreadFrameView, EntityHandle) const { Pending("IndicatorData::GetOffset"); }
WEAK FixedVector3 IndicatorData::GetDisplay() const { Pending("IndicatorData::GetDisplay"); }
WEAK void IndicatorConfig::InitConfig(FrameCore&) { Pending("IndicatorConfig::InitConfig"); }
WEAK const IndicatorData& IndicatorConfig::GetIndicatorDataById(int32_t) {
    Pending("IndicatorConfig::GetIndicatorDataById");
}
WEAK void IndicatorConfig::Read(const common::JsonValue&) { Pending("IndicatorConfig::Read"); }
WEAK void InteractionConfig::InitConfig(FrameCore&) { Pending("InteractionConfig::InitConfig"); }
WEAK const std::vector<CircularGrasslandData>& InteractionConfig::GetCircularGrasslands() {
    Pending("InteractionConfig::GetCircularGrasslands");
}
WEAK const std::vector<PolygonGrasslandData>& InteractionConfig::GetPolygonGrasslands() {
    Pending("InteractionConfig::GetPolygonGrasslands");
}
WEAK const std::vector<TeleportData>& InteractionConfig::GetTeleporters() {
    Pending("InteractionConfig::GetTeleporters");
}
WEAK const std::vector<BoosterData>& InteractionConfig::GetBoosterDict() {
    Pending("InteractionConfig::GetBoosterDict");
}
WEAK const std::vector<PropSpawnerData>& InteractionConfig::GetPropSpawnerDict() {
    Pending("InteractionConfig::GetPropSpawnerDict");
}
WEAK const std::vector<MachineData>& InteractionConfig::GetMachineDict() {
    Pending("InteractionConfig::GetMachineDict");
}
WEAK const std::vector<ConstraintData>& InteractionConfig::GetConstraints() {
    Pending("InteractionConfig::GetConstraints");
}
WEAK int32_t InteractionConfig::GrasslandInterval1() { Pending("InteractionConfig::GrasslandInterval1"); }
WEAK const std::vector<const CircularGrasslandData*>* InteractionConfig::GetCGList(int32_t) {
    Pending("InteractionConfig::GetCGList");
}
WEAK const std::vector<const PolygonGrasslandData*>* InteractionConfig::GetPGList(int32_t) {
    Pending("InteractionConfig::GetPGList");
}
WEAK const CircularGrasslandData* InteractionConfig::TryGetCircularGrasslandData(int32_t) {
    Pending("InteractionConfig::TryGetCircularGrasslandData");
}
WEAK const PolygonGrasslandData* InteractionConfig::TryGetPolygonGrasslandData(int32_t) {
    Pending("InteractionConfig::TryGetPolygonGrasslandData");
}
WEAK const TeleportData& InteractionConfig::GetTeleportData(int32_t) { Pending("InteractionConfig::GetTeleportData"); }
WEAK const BoosterData& InteractionConfig::GetBoosterData(int32_t) { Pending("InteractionConfig::GetBoosterData"); }
WEAK const PropSpawnerData& InteractionConfig::GetPropSpawnerData(int32_t) {
    Pending("InteractionConfig::GetPropSpawnerData");
}
WEAK const MachineData& InteractionConfig::GetMachineData(int32_t) { Pending("InteractionConfig::GetMachineData"); }
WEAK const ScoutData& InteractionConfig::GetScoutData(int32_t) { Pending("InteractionConfig::GetScoutData"); }
WEAK bool InteractionConfig::CanTriggerTeleporter(const FrameCore&, int32_t, bool) {
    Pending("InteractionConfig::CanTriggerTeleporter");
}
WEAK bool InteractionConfig::GetTeleportOutPoints(Frame&, const std::vector<TeleportPointData>&,
                                                  std::vector<TeleportPointData>&, std::vector<FixedVector3>&,
                                                  int32_t) {
    Pending("InteractionConfig::GetTeleportOutPoints");
}
WEAK bool InteractionConfig::CheckIn(std::span<const FixedVector2>, FixedVector2) {
    Pending("InteractionConfig::CheckIn");
}
WEAK bool InteractionConfig::IntersectionIsSingular(std::span<const LineData>, FixedVector2) {
    Pending("InteractionConfig::IntersectionIsSingular");
}
WEAK int32_t InteractionConfig::GetIntersectionWithLines(std::span<const LineData>, FixedVector2) {
    Pending("InteractionConfig::GetIntersectionWithLines");
}
WEAK bool InteractionConfig::CheckCircularIn(FixedVector2, FixedVector2, FixedNum) {
    Pending("InteractionConfig::CheckCircularIn");
}
WEAK void InteractionConfig::Read(const common::JsonValue&) { Pending("InteractionConfig::Read"); }
WEAK void MovableConfig::InitConfig(FrameCore&) { Pending("MovableConfig::InitConfig"); }
WEAK const MovableData& MovableConfig::GetData(int32_t) { Pending("MovableConfig::GetData"); }
WEAK void MovableConfig::Read(const common::JsonValue&) { Pending("MovableConfig::Read"); }
WEAK void NpcConfig::InitConfig(FrameCore&) { Pending("NpcConfig::InitConfig"); }
WEAK const std::vector<NpcData>& NpcConfig::NpcLookup() { Pending("NpcConfig::NpcLookup"); }
WEAK const NpcData& NpcConfig::GetNpcData(int32_t) { Pending("NpcConfig::GetNpcData"); }
WEAK const NpcData* NpcConfig::TryGetNpcData(int32_t) { Pending("NpcConfig::TryGetNpcData"); }
WEAK const NpcData& NpcConfig::GetNpcData(ThreadFrameView, EntityHandle) { Pending("NpcConfig::GetNpcData"); }
WEAK const NpcData* NpcConfig::TryGetNpcData(ThreadFrameView, EntityHandle) { Pending("NpcConfig::TryGetNpcData"); }
WEAK const NpcSpell& NpcConfig::GetSpellConfig(int32_t, int32_t) { Pending("NpcConfig::GetSpellConfig"); }
WEAK FixedNum NpcConfig::GetPatrolSpeed(int32_t) { Pending("NpcConfig::GetPatrolSpeed"); }
WEAK FixedNum NpcConfig::GetPatrolSpeed(ThreadFrameView, EntityHandle) { Pending("NpcConfig::GetPatrolSpeed"); }
WEAK FixedVector3 NpcConfig::GetNpcObjectLaunchPoint(ThreadFrameView, EntityHandle, FixedVector3) {
    Pending("NpcConfig::GetNpcObjectLaunchPoint");
}
WEAK FixedVector3 NpcConfig::GetNpcWorldLaunchPoint(ThreadFrameView, EntityHandle, FixedVector3) {
    Pending("NpcConfig::GetNpcWorldLaunchPoint");
}
WEAK Patrol NpcConfig::CreatePatrol(Frame&, int32_t, int32_t) { Pending("NpcConfig::CreatePatrol"); }
WEAK EntityHandle NpcConfig::CreateNpc(Frame&, int32_t, int32_t, int32_t, int32_t, FixedVector3*, EntityHandle, int32_t,
                                       int32_t) {
    Pending("NpcConfig::CreateNpc");
}
WEAK void NpcConfig::Read(const common::JsonValue&) { Pending("NpcConfig::Read"); }
WEAK void NpcSpawnConfig::InitConfig(FrameCore&) { Pending("NpcSpawnConfig::InitConfig"); }
WEAK const NpcSpawnData& NpcSpawnConfig::GetNpcSpawnData(int32_t) { Pending("NpcSpawnConfig::GetNpcSpawnData"); }
WEAK void NpcSpawnConfig::GetNpcSpawnData(ESpawnType, std::vector<const NpcSpawnData*>&) {
    Pending("NpcSpawnConfig::GetNpcSpawnData");
}
WEAK int32_t NpcSpawnConfig::GetActionWeight(ActionType) { Pending("NpcSpawnConfig::GetActionWeight"); }
WEAK void NpcSpawnConfig::SpawnMapNpc(Frame&) { Pending("NpcSpawnConfig::SpawnMapNpc"); }
WEAK void NpcSpawnConfig::InitNpcSpawn(Frame&) { Pending("NpcSpawnConfig::InitNpcSpawn"); }
WEAK EntityHandle NpcSpawnConfig::SpawnNpc(Frame&, const GNpcSpawn&, FixedVector3*) {
    Pending("NpcSpawnConfig::SpawnNpc");
}
WEAK FixedVector3 NpcSpawnConfig::GetSpawnNpcPoint(Frame&, EntityHandle, int32_t*) {
    Pending("NpcSpawnConfig::GetSpawnNpcPoint");
}
WEAK int32_t NpcSpawnConfig::SortNpcSpawn(const GNpcSpawn&, const GNpcSpawn&) {
    Pending("NpcSpawnConfig::SortNpcSpawn");
}
WEAK void NpcSpawnConfig::Read(const common::JsonValue&) { Pending("NpcSpawnConfig::Read"); }
WEAK void PickCostFilterConfig::InitConfig(FrameCore&) { Pending("PickCostFilterConfig::InitConfig"); }
WEAK const PickCostFilter& PickCostFilterConfig::GetFilter(int32_t) { Pending("PickCostFilterConfig::GetFilter"); }
WEAK void PickCostFilterConfig::Read(const common::JsonValue&) { Pending("PickCostFilterConfig::Read"); }
WEAK FixedNum PoisonCircleConfig::GetFirstCircleRadius() { Pending("PoisonCircleConfig::GetFirstCircleRadius"); }
WEAK FixedNum PoisonCircleConfig::GetCoefficient() { Pending("PoisonCircleConfig::GetCoefficient"); }
WEAK FixedVector3 PoisonCircleConfig::GetCenterPosition() { Pending("PoisonCircleConfig::GetCenterPosition"); }
WEAK int32_t PoisonCircleConfig::GetGraphId() { Pending("PoisonCircleConfig::GetGraphId"); }
WEAK int32_t PoisonCircleConfig::GetFirstCircleDelayTime() { Pending("PoisonCircleConfig::GetFirstCircleDelayTime"); }
WEAK void PoisonCircleConfig::InitConfig(FrameCore&) { Pending("PoisonCircleConfig::InitConfig"); }
WEAK int32_t PoisonCircleConfig::GetMaxIndex() { Pending("PoisonCircleConfig::GetMaxIndex"); }
WEAK const PoisonCircleData* PoisonCircleConfig::GetPoisonCircleDataByIndex(int32_t) {
    Pending("PoisonCircleConfig::GetPoisonCircleDataByIndex");
}
WEAK FixedNum PoisonCircleConfig::GetFinalCircleRadius() { Pending("PoisonCircleConfig::GetFinalCircleRadius"); }
WEAK FixedVector3 PoisonCircleConfig::GetSafePoint(ThreadFrameView, EntityHandle, FixedVector3) {
    Pending("PoisonCircleConfig::GetSafePoint");
}
WEAK void PoisonCircleConfig::Read(const common::JsonValue&) { Pending("PoisonCircleConfig::Read"); }
WEAK void PropBoxConfig::InitConfig(FrameCore&) { Pending("PropBoxConfig::InitConfig"); }
WEAK const PropBoxData& PropBoxConfig::GetPropBoxData(int32_t) { Pending("PropBoxConfig::GetPropBoxData"); }
WEAK const PropBoxResourceData& PropBoxConfig::GetPropBoxResourceData(int32_t) {
    Pending("PropBoxConfig::GetPropBoxResourceData");
}
WEAK void PropBoxConfig::GetPropBoxRList(std::span<const int32_t>, std::vector<PropBoxRData>&) {
    Pending("PropBoxConfig::GetPropBoxRList");
}
WEAK PropBoxRData PropBoxConfig::GetPropBoxRData(std::span<const ArgumentValue>, int32_t) {
    Pending("PropBoxConfig::GetPropBoxRData");
}
WEAK void PropBoxConfig::GetPropBoxIdList(Frame&, int32_t, std::vector<int32_t>&, const std::vector<PropBoxRData>&) {
    Pending("PropBoxConfig::GetPropBoxIdList");
}
WEAK int32_t PropBoxConfig::GetCountById(const std::vector<int32_t>&, int32_t) {
    Pending("PropBoxConfig::GetCountById");
}
WEAK void PropBoxConfig::GetResourceByWeights(Frame&, int32_t, std::span<const ArgumentValue>, std::vector<int32_t>&) {
    Pending("PropBoxConfig::GetResourceByWeights");
}
WEAK void PropBoxConfig::Read(const common::JsonValue&) { Pending("PropBoxConfig::Read"); }
WEAK int32_t PropConfig::GetPickTime() { Pending("PropConfig::GetPickTime"); }
WEAK FixedNum PropConfig::GetCommonPropDistance() { Pending("PropConfig::GetCommonPropDistance"); }
WEAK int32_t PropConfig::GetBulletBagId() { Pending("PropConfig::GetBulletBagId"); }
WEAK int32_t PropConfig::GetTacVolumeId() { Pending("PropConfig::GetTacVolumeId"); }
WEAK int32_t PropConfig::GetBloodBottleVolumeId() { Pending("PropConfig::GetBloodBottleVolumeId"); }
WEAK void PropConfig::InitConfig(FrameCore&) { Pending("PropConfig::InitConfig"); }
WEAK const PropData& PropConfig::GetPropDataById(int32_t) { Pending("PropConfig::GetPropDataById"); }
WEAK const PropData* PropConfig::TryGet(int32_t) { Pending("PropConfig::TryGet"); }
WEAK FixedVector3 PropConfig::GetPoint(Frame&, EntityHandle, FixedNum, FixedNum) { Pending("PropConfig::GetPoint"); }
WEAK void PropConfig::Read(const common::JsonValue&) { Pending("PropConfig::Read"); }
WEAK void PropDotConfig::InitConfig(FrameCore&) { Pending("PropDotConfig::InitConfig"); }
WEAK const std::vector<PropDotData>& PropDotConfig::GetPropDots() { Pending("PropDotConfig::GetPropDots"); }
WEAK const std::vector<PropBoxDotData>& PropDotConfig::GetPropBoxDots() { Pending("PropDotConfig::GetPropBoxDots"); }
WEAK int32_t PropDotConfig::GetCount(Frame&, std::span<const int32_t>) { Pending("PropDotConfig::GetCount"); }
WEAK int32_t PropDotConfig::GetCount(Frame&, std::span<const ArgumentValue>) { Pending("PropDotConfig::GetCount"); }
WEAK void PropDotConfig::Read(const common::JsonValue&) { Pending("PropDotConfig::Read"); }
WEAK FixedNum PrototypeConfig::GetMaxSpeed(bool) { Pending("PrototypeConfig::GetMaxSpeed"); }
WEAK FixedNum PrototypeConfig::GetModelLimitY() { Pending("PrototypeConfig::GetModelLimitY"); }
WEAK int32_t PrototypeConfig::UpdateFPS() { Pending("PrototypeConfig::UpdateFPS"); }
WEAK int32_t PrototypeConfig::GetDelayChangeFsm() { Pending("PrototypeConfig::GetDelayChangeFsm"); }
WEAK void PrototypeConfig::InitConfig(FrameCore&) { Pending("PrototypeConfig::InitConfig"); }
WEAK const EntityTemplate* PrototypeConfig::GetPrototype(std::string_view) { Pending("PrototypeConfig::GetPrototype"); }
WEAK const EntityTemplate* PrototypeConfig::GetPrototype(int32_t) { Pending("PrototypeConfig::GetPrototype"); }
WEAK int32_t PrototypeConfig::GetPrototypeId(std::string_view) { Pending("PrototypeConfig::GetPrototypeId"); }
WEAK const EntityTemplate* PrototypeConfig::GetAgentPrototype(int32_t) {
    Pending("PrototypeConfig::GetAgentPrototype");
}
WEAK void PrototypeConfig::Read(const common::JsonValue&) { Pending("PrototypeConfig::Read"); }
WEAK void QualityConfig::InitConfig(FrameCore&) { Pending("QualityConfig::InitConfig"); }
WEAK const QualityData& QualityConfig::GetQualityDataById(int32_t) { Pending("QualityConfig::GetQualityDataById"); }
WEAK int32_t QualityConfig::GetQualityId(Frame&, std::span<const int32_t>) { Pending("QualityConfig::GetQualityId"); }
WEAK void QualityConfig::GetResourceByQuality(Frame&, int32_t, std::vector<int32_t>&, const QualityData&) {
    Pending("QualityConfig::GetResourceByQuality");
}
WEAK std::vector<int32_t> QualityConfig::GetResourceByQualityId(Frame&, int32_t, int32_t) {
    Pending("QualityConfig::GetResourceByQualityId");
}
WEAK void QualityConfig::GetNewResourceByQualityId(Frame&, int32_t, int32_t, std::vector<PropInfo>&) {
    Pending("QualityConfig::GetNewResourceByQualityId");
}
WEAK void QualityConfig::GetTempResourceByQualityId(Frame&, std::vector<PropInfo>&, int32_t, int32_t, int32_t) {
    Pending("QualityConfig::GetTempResourceByQualityId");
}
WEAK bool QualityConfig::InTempPropInfo(const std::vector<PropInfo>&, int32_t) {
    Pending("QualityConfig::InTempPropInfo");
}
WEAK void QualityConfig::Read(const common::JsonValue&) { Pending("QualityConfig::Read"); }
WEAK void RecoverFilterConfig::InitConfig(FrameCore&) { Pending("RecoverFilterConfig::InitConfig"); }
WEAK const RecoverFilter& RecoverFilterConfig::GetFilter(int32_t) { Pending("RecoverFilterConfig::GetFilter"); }
WEAK void RecoverFilterConfig::Read(const common::JsonValue&) { Pending("RecoverFilterConfig::Read"); }
WEAK void ResourceConfig::InitConfig(FrameCore&) { Pending("ResourceConfig::InitConfig"); }
WEAK const ResourceData& ResourceConfig::GetResourceDataById(int32_t) {
    Pending("ResourceConfig::GetResourceDataById");
}
WEAK void ResourceConfig::Read(const common::JsonValue&) { Pending("ResourceConfig::Read"); }
WEAK void RewardGameConfig::InitConfig(FrameCore&) { Pending("RewardGameConfig::InitConfig"); }
WEAK int32_t RewardGameConfig::GetBountyTargetScore(int32_t) { Pending("RewardGameConfig::GetBountyTargetScore"); }
WEAK void RewardGameConfig::Read(const common::JsonValue&) { Pending("RewardGameConfig::Read"); }
WEAK void SdGraphConfig::InitConfig(FrameCore&) { Pending("SdGraphConfig::InitConfig"); }
WEAK const SdGraph& SdGraphConfig::GetSdGraph(int32_t) { Pending("SdGraphConfig::GetSdGraph"); }
WEAK int32_t SdGraphConfig::GetVarKey(std::string_view) { Pending("SdGraphConfig::GetVarKey"); }
WEAK const std::string& SdGraphConfig::GetVarKey(int32_t) { Pending("SdGraphConfig::GetVarKey"); }
WEAK int32_t SdGraphConfig::GetEventKey(std::string_view) { Pending("SdGraphConfig::GetEventKey"); }
WEAK int32_t SdGraphConfig::GetNewbieKey(std::string_view) { Pending("SdGraphConfig::GetNewbieKey"); }
WEAK const std::string& SdGraphConfig::GetNewbieKey(int32_t) { Pending("SdGraphConfig::GetNewbieKey"); }
WEAK const std::vector<ExtraHarmKeyData>& SdGraphConfig::GetExtraHarmKeys() {
    Pending("SdGraphConfig::GetExtraHarmKeys");
}
WEAK void SdGraphConfig::Read(const common::JsonValue&) { Pending("SdGraphConfig::Read"); }
WEAK void SdVarFilterConfig::InitConfig(FrameCore&) { Pending("SdVarFilterConfig::InitConfig"); }
WEAK const SdVarFilter& SdVarFilterConfig::GetFilter(int32_t) { Pending("SdVarFilterConfig::GetFilter"); }
WEAK FixedNum SdVarFilterConfig::GetSdVar(Frame&, EntityHandle, int32_t, SdVarType, FixedNum) {
    Pending("SdVarFilterConfig::GetSdVar");
}
WEAK void SdVarFilterConfig::Read(const common::JsonValue&) { Pending("SdVarFilterConfig::Read"); }
WEAK void StaticColliderConfig::InitConfig(FrameCore&) { Pending("StaticColliderConfig::InitConfig"); }
WEAK bool StaticColliderConfig::IsNotResist(int32_t) { Pending("StaticColliderConfig::IsNotResist"); }
WEAK void StaticColliderConfig::Read(const common::JsonValue&) { Pending("StaticColliderConfig::Read"); }
WEAK void TacFilterConfig::InitConfig(FrameCore&) { Pending("TacFilterConfig::InitConfig"); }
WEAK const TacFilter& TacFilterConfig::GetFilter(int32_t) { Pending("TacFilterConfig::GetFilter"); }
WEAK const std::vector<const TacFilter*>& TacFilterConfig::GetFilterDIct(int32_t) {
    Pending("TacFilterConfig::GetFilterDIct");
}
WEAK void TacFilterConfig::UpdateAllFilter(ThreadFrameView, EntityHandle) {
    Pending("TacFilterConfig::UpdateAllFilter");
}
WEAK void TacFilterConfig::Read(const common::JsonValue&) { Pending("TacFilterConfig::Read"); }
WEAK int32_t TacticalPropConfig::GetShieldTime() { Pending("TacticalPropConfig::GetShieldTime"); }
WEAK int32_t TacticalPropConfig::GetUseInterval() { Pending("TacticalPropConfig::GetUseInterval"); }
WEAK void TacticalPropConfig::InitConfig(FrameCore&) { Pending("TacticalPropConfig::InitConfig"); }
WEAK const TacticalPropData& TacticalPropConfig::GetData(int32_t) { Pending("TacticalPropConfig::GetData"); }
WEAK int32_t TacticalPropConfig::GetRandomModelIndex(Frame&, EntityHandle) {
    Pending("TacticalPropConfig::GetRandomModelIndex");
}
WEAK const std::string& TacticalPropConfig::GetModelKeyName(int32_t) { Pending("TacticalPropConfig::GetModelKeyName"); }
WEAK int32_t TacticalPropConfig::GetModelIndexByName(std::string_view) {
    Pending("TacticalPropConfig::GetModelIndexByName");
}
WEAK void TacticalPropConfig::Read(const common::JsonValue&) { Pending("TacticalPropConfig::Read"); }
WEAK void VarConfig::InitConfig(FrameCore&) { Pending("VarConfig::InitConfig"); }
WEAK int32_t VarConfig::GetVar(int32_t, int32_t) { Pending("VarConfig::GetVar"); }
WEAK void VarConfig::Read(const common::JsonValue&) { Pending("VarConfig::Read"); }
WEAK void VersusGameConfig::InitConfig(FrameCore&) { Pending("VersusGameConfig::InitConfig"); }
WEAK void VersusGameConfig::Read(const common::JsonValue&) { Pending("VersusGameConfig::Read"); }
WEAK int32_t WayPointPath::GetWayPointId(int32_t) const { Pending("WayPointPath::GetWayPointId"); }
WEAK int32_t WayPointPath::GetWayPointIndex(int32_t) const { Pending("WayPointPath::GetWayPointIndex"); }
WEAK void WayPointConfig::InitConfig(FrameCore&) { Pending("WayPointConfig::InitConfig"); }
WEAK const WayPointData& WayPointConfig::GetWayPoint(int32_t) { Pending("WayPointConfig::GetWayPoint"); }
WEAK FixedVector3 WayPointConfig::GetWayPointPosition(int32_t) { Pending("WayPointConfig::GetWayPointPosition"); }
WEAK const WayPointPath& WayPointConfig::GetWayPointPath(int32_t) { Pending("WayPointConfig::GetWayPointPath"); }
WEAK bool WayPointConfig::CheckWayPointLink(const WayPointData&, const WayPointData&) {
    Pending("WayPointConfig::CheckWayPointLink");
}
WEAK void WayPointConfig::Read(const common::JsonValue&) { Pending("WayPointConfig::Read"); }
WEAK int32_t WeaponConfig::GetShowAttackIntervalThreshold() { Pending("WeaponConfig::GetShowAttackIntervalThreshold"); }
WEAK int32_t WeaponConfig::GetLockDirectionTic(bool) { Pending("WeaponConfig::GetLockDirectionTic"); }
WEAK int32_t WeaponConfig::GetLockAimDirectionTick() { Pending("WeaponConfig::GetLockAimDirectionTick"); }
WEAK bool WeaponConfig::IsSingleRay() { Pending("WeaponConfig::IsSingleRay"); }
WEAK void WeaponConfig::InitConfig(FrameCore&) { Pending("WeaponConfig::InitConfig"); }
WEAK const WeaponData& WeaponConfig::GetData(int32_t) { Pending("WeaponConfig::GetData"); }
WEAK const WeaponData* WeaponConfig::HasWeaponData(int32_t) { Pending("WeaponConfig::HasWeaponData"); }
WEAK const std::vector<int32_t>& WeaponConfig::AllWeaponIds() { Pending("WeaponConfig::AllWeaponIds"); }
WEAK int32_t WeaponConfig::GetExtraLevel(int32_t, int32_t) { Pending("WeaponConfig::GetExtraLevel"); }
WEAK int32_t WeaponConfig::GetNeedBulletCount(const WeaponInst&) { Pending("WeaponConfig::GetNeedBulletCount"); }
WEAK FixedNum WeaponConfig::GetAngle(ThreadFrameView, EntityHandle) { Pending("WeaponConfig::GetAngle"); }
WEAK FixedNum WeaponConfig::GetRange(ThreadFrameView, EntityHandle) { Pending("WeaponConfig::GetRange"); }
WEAK void WeaponConfig::Read(const common::JsonValue&) { Pending("WeaponConfig::Read"); }
WEAK void WeaponFilterConfig::InitConfig(FrameCore&) { Pending("WeaponFilterConfig::InitConfig"); }
WEAK const WeaponFilter& WeaponFilterConfig::GetFilter(int32_t) { Pending("WeaponFilterConfig::GetFilter"); }
WEAK void WeaponFilterConfig::UpdateAllFilter(ThreadFrameView, EntityHandle, WeaponInst&) {
    Pending("WeaponFilterConfig::UpdateAllFilter");
}
WEAK void WeaponFilterConfig::UpdateFilter(ThreadFrameView, EntityHandle, WeaponInst&, WeaponPropertyType) {
    Pending("WeaponFilterConfig::UpdateFilter");
}
WEAK void WeaponFilterConfig::Read(const common::JsonValue&) { Pending("WeaponFilterConfig::Read"); }
WEAK void WeaponShots::GenerateBullet(Frame&, const BulletRequest&) { Pending("WeaponShots::GenerateBullet"); }
WEAK FixedNum WeaponShots::GetRange(ThreadFrameView, int32_t, FixedVector3, FixedNum, FixedVector2, FixedNum) {
    Pending("WeaponShots::GetRange");
}
WEAK FixedVector2 WeaponShots::GetBulletPreV2(ThreadFrameView, EntityHandle) { Pending("WeaponShots::GetBulletPreV2"); }
WEAK FixedVector2 WeaponShots::ForecastAttack(ThreadFrameView, FixedVector2, EntityHandle, FixedNum, FixedVector2) {
    Pending("WeaponShots::ForecastAttack");
}
WEAK FixedVector2 WeaponShots::ForecastBulletAttack(ThreadFrameView, EntityHandle, EntityHandle, FixedVector2) {
    Pending("WeaponShots::ForecastBulletAttack");
}

} // namespace sim
