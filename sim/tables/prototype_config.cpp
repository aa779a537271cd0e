#include "sim/tables/prototype_config.h"

#include "lockstep/assets/entity_template.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

struct Keyed {
    std::string Key;
    const EntityTemplate* Template;
};
std::shared_ptr<PrototypeConfig> s_prototypeTable;
std::vector<Keyed> s_keyed; // in table order
std::unordered_map<std::string_view, int32_t> s_prototypeIdDict;
FixedNum s_modelLimitY;
FixedNum s_maxSpeed;
int32_t s_updateFps = 60;
int32_t s_delayChangeFsm = 5;
TableStatics s_prototypeStatics(s_prototypeTable, s_keyed, s_prototypeIdDict, s_modelLimitY, s_maxSpeed, s_updateFps,
                                s_delayChangeFsm, PrototypeConfig::UpdateResultInterval, PrototypeConfig::OpenLogAI1,
                                PrototypeConfig::DisengageBattleTime1, PrototypeConfig::BattleDistance1,
                                PrototypeConfig::FallingPropTime1, PrototypeConfig::GeneralPrototype,
                                PrototypeConfig::BulletPrototype, PrototypeConfig::StateDevBulletPrototype,
                                PrototypeConfig::AvatarPrototype, PrototypeConfig::NpcPrototype,
                                PrototypeConfig::BossPrototype, PrototypeConfig::PoisonCirclePrototype,
                                PrototypeConfig::MissilePrototype, PrototypeConfig::TurretPrototype);

} // namespace

TABLE_ASSET(PrototypeConfig)

void PrototypeConfig::InitConfig(FrameCore& f) {
    if (s_prototypeTable) return;
    auto table = FindInvariantTable<PrototypeConfig>(f, "PrototypeConfig");
    auto find = [&](const std::string& path) -> const EntityTemplate* {
        try {
            AssetPath(path);
        } catch (const common::DataError& error) {
            throw common::DataError(LocationOf(*table, &path) + ": " + error.what());
        }
        return f.Assets().Find<EntityTemplate>(path);
    };
    const std::string* paths[] = {&table->GeneralPath,      &table->BulletPath,  &table->StateDevBulletPath,
                                  &table->AvatarPath,       &table->NpcPath,     &table->BossPath,
                                  &table->PoisonCirclePath, &table->MissilePath, &table->TurretPath};
    const EntityTemplate* found[std::size(paths)];
    for (size_t i = 0; i < std::size(paths); ++i) found[i] = find(*paths[i]);

    std::vector<Keyed> keyed;
    std::unordered_map<std::string_view, int32_t> ids;
    for (const ProtoTypeData& data : table->ProtoTypes) {
        if (!ids.emplace(data.key, int32_t(keyed.size())).second)
            throw common::ArgumentError(LocationOf(*table, &data.key) + ": another template has this key");
        keyed.push_back({data.key, find(data.Path)});
    }

    const EntityTemplate** fixed[] = {&GeneralPrototype,      &BulletPrototype,  &StateDevBulletPrototype,
                                      &AvatarPrototype,       &NpcPrototype,     &BossPrototype,
                                      &PoisonCirclePrototype, &MissilePrototype, &TurretPrototype};
    for (size_t i = 0; i < std::size(fixed); ++i) *fixed[i] = found[i];
    s_keyed = std::move(keyed);
    s_prototypeIdDict = std::move(ids);
    s_prototypeTable = table;
    UpdateResultInterval = table->UpdateInterval;
    s_modelLimitY = table->ModelLimitY;
    s_maxSpeed = table->MaxSpeed;
    s_delayChangeFsm = table->DelayChangeFsm;
    s_updateFps = f.UpdateRate();
    OpenLogAI1 = table->OpenLogAI;
    DisengageBattleTime1 = table->DisengageBattleTime;
    BattleDistance1 = table->BattleDistance;
    FallingPropTime1 = std::max(1, table->FallingPropTime);
}

FixedNum PrototypeConfig::GetMaxSpeed(bool isSecond) { return isSecond ? s_maxSpeed * s_updateFps : s_maxSpeed; }
FixedNum PrototypeConfig::GetModelLimitY() { return s_modelLimitY; }
int32_t PrototypeConfig::UpdateFPS() { return s_updateFps; }
int32_t PrototypeConfig::GetDelayChangeFsm() { return s_delayChangeFsm; }

const EntityTemplate* PrototypeConfig::GetPrototype(std::string_view key) {
    auto found = s_prototypeIdDict.find(key);
    if (found == s_prototypeIdDict.end()) FailWithKey("PrototypeConfig__GetPrototype__NotFound__", key);
    return s_keyed[size_t(found->second)].Template;
}

const EntityTemplate* PrototypeConfig::GetPrototype(int32_t id) {
    if (id < 0 || id >= int32_t(s_keyed.size())) FailWithKey("PrototypeConfig__GetPrototype__NotFound__", KeyText(id));
    return s_keyed[size_t(id)].Template;
}

int32_t PrototypeConfig::GetPrototypeId(std::string_view key) {
    auto found = s_prototypeIdDict.find(key);
    if (found == s_prototypeIdDict.end()) FailWithKey("PrototypeConfig__GetPrototypeId__NotFound__", key);
    return found->second;
}

const EntityTemplate* PrototypeConfig::GetAgentPrototype(FrameCore& f, int32_t model) {
    int32_t index = model % 100;
    if (!s_prototypeTable || index < 0 || index >= int32_t(s_prototypeTable->m_AgentConfigs.size()))
        throw common::IndexOutOfRangeError("There is no training agent for the model " + std::to_string(model));
    AgentConfig& agent = s_prototypeTable->m_AgentConfigs[size_t(index)];
    if (!agent.Prototype) agent.Prototype = f.Assets().Find<EntityTemplate>(agent.Path);
    return agent.Prototype;
}

} // namespace sim
