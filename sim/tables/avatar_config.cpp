#include "sim/tables/avatar_config.h"

#include "sim/tables/table_load.h"
#include "sim/tables/weapon_config.h"

namespace sim {
namespace {

std::shared_ptr<const AvatarConfig> s_avatarTable;
TableIndex<AvatarData> s_roleDict;
std::vector<int32_t> s_avatarIds;
int32_t s_repelTime = 3;
int32_t s_graphId = 0;
FixedNum s_rotateSpeed;
bool s_signalRotate = true;
bool s_forceAIManaged = false;
TableStatics s_avatarStatics(s_avatarTable, s_roleDict, s_avatarIds, s_repelTime, s_graphId, s_rotateSpeed,
                             s_signalRotate, s_forceAIManaged, AvatarConfig::MoveData1, AvatarConfig::MaxSpeed1,
                             AvatarConfig::RescuedDistance1, AvatarConfig::CueInterval1, AvatarConfig::CueShowTime1,
                             AvatarConfig::HeadIconMaxCount1, AvatarConfig::HeadFrameMaxCount1,
                             AvatarConfig::HarmKeepTick1);

std::vector<ArgumentValue> ParseValues(const std::string& field) {
    LoadingField = &field;
    std::string text = field;
    std::replace(text.begin(), text.end(), '|', ',');
    return CombatUtils::ParseArguments(text);
}

} // namespace

TABLE_ASSET(AvatarConfig)

void AvatarConfig::InitConfig(FrameCore& f) {
    if (!s_avatarTable) InitConfig(FindInvariantTable<AvatarConfig>(f, "AvatarConfig"));
}

void AvatarConfig::InitConfig(const std::shared_ptr<AvatarConfig>& table) {
    if (s_avatarTable) return;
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
    s_avatarTable = table;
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
int32_t AvatarConfig::GetGraphId() { return s_graphId; }
FixedNum AvatarConfig::RotateSpeed2() { return s_rotateSpeed; }
bool AvatarConfig::SignalRotate2() { return s_signalRotate; }
bool AvatarConfig::ForceAIManaged() { return s_forceAIManaged; }
const std::vector<AvatarData>& AvatarConfig::RoleDict() { return RecordsOf(s_avatarTable, &AvatarConfig::Avatars); }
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

} // namespace sim
