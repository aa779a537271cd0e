#include "sim/tables/tactical_prop_config.h"

#include "sim/model/frame.h"
#include "sim/model/qrandom.h"
#include "sim/tables/table_load.h"

namespace sim {
namespace {

TableIndex<TacticalPropData> s_dic;
std::vector<std::string> s_modelKeys; // index 0 holds model 1
std::vector<Kv> s_modelKeys2;
int32_t s_shieldTime = 0;
int32_t s_useInterval = -1;
TableStatics s_tacticalPropStatics(s_dic, s_modelKeys, s_modelKeys2, s_shieldTime, s_useInterval);

} // namespace

TABLE_ASSET(TacticalPropConfig)

void TacticalPropConfig::InitConfig(FrameCore& f) {
    if (s_dic) return;
    auto table = FindInvariantTable<TacticalPropConfig>(f, "Prop/TacticalPropConfig");
    TableIndex<TacticalPropData> props = BuildIndex(table, table->TacticalProps, &TacticalPropData::Id);
    BuildIndex(table, table->ModelKeyNames2, &Kv::key); // checks that the model numbers are unique
    s_dic = std::move(props);
    s_modelKeys = table->ModelKeyNames;
    s_modelKeys2 = table->ModelKeyNames2;
    s_useInterval = table->UseInterval;
    s_shieldTime = table->ShieldTime;
}

int32_t TacticalPropConfig::GetShieldTime() { return s_shieldTime; }
int32_t TacticalPropConfig::GetUseInterval() { return s_useInterval; }

const TacticalPropData& TacticalPropConfig::GetData(int32_t tacId) {
    return s_dic.Get(tacId, "TacticalPropConfig__GetData__error__");
}

int32_t TacticalPropConfig::GetRandomModelIndex(Frame& f, EntityHandle entity) {
    QRandom* random = nullptr;
    QRandom::Check(f, entity, random);
    return (random ? random->Next(0, int32_t(s_modelKeys.size())) : 0) + 1;
}

const std::string& TacticalPropConfig::GetModelKeyName(int32_t index) {
    if (index >= 1 && index <= int32_t(s_modelKeys.size())) return s_modelKeys[size_t(index - 1)];
    for (const Kv& each : s_modelKeys2)
        if (each.key == index) return each.value;
    FailWithKey("TacticalPropConfig__GetModelKeyName__error__", KeyText(index));
}

int32_t TacticalPropConfig::GetModelIndexByName(std::string_view name) {
    for (size_t i = 0; i < s_modelKeys.size(); ++i)
        if (s_modelKeys[i] == name) return int32_t(i) + 1;
    for (const Kv& each : s_modelKeys2)
        if (each.value == name) return each.key;
    return 0;
}

} // namespace sim
