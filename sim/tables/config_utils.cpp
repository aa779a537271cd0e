#include "sim/tables/config_utils.h"

#include "lockstep/assets/map.h"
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
#include "sim/tables/damageable_config.h"
#include "sim/tables/equipment_config.h"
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
#include "sim/tables/references.h"
#include "sim/tables/resource_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/sd_graph_config.h"
#include "sim/tables/sd_var_filter_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/var_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"

namespace sim {
namespace {

// What is loaded. Not a table's own: it counts only when all of the tables are, and fit together.
bool s_isLoaded = false;
std::string s_tempSceneGuid;
TableStatics s_statics(TableStatics::Of::Process, s_isLoaded, s_tempSceneGuid);

struct KeptStatics {
    TableStatics::Of Of;
    std::function<TableStatics::Restore()> Keep;
    TableStatics::Restore Reset;
};
std::vector<KeptStatics>& AllStatics() {
    static std::vector<KeptStatics> all;
    return all;
}

const SimMap& MapOf(FrameCore& f) {
    if (!f.Map()) throw common::InvalidOperationError("The tables of a scene need a map");
    return *f.Map();
}

void LoadInvariant(FrameCore& f) {
    AvatarFilterConfig::InitConfig(f);
    HarmFilterConfig::InitConfig(f);
    RecoverFilterConfig::InitConfig(f);
    SdVarFilterConfig::InitConfig(f);
    WeaponFilterConfig::InitConfig(f);
    TacFilterConfig::InitConfig(f);
    PickCostFilterConfig::InitConfig(f);
    PropConfig::InitConfig(f);
    TacticalPropConfig::InitConfig(f);
    WeaponConfig::InitConfig(f);
    AvatarLevelConfig::InitConfig(f);
    AbilityConfig::InitConfig(f);
    AvatarConfig::InitConfig(f);
    MovableConfig::InitConfig(f);
    DamageableConfig::InitConfig(f);
    AILevelConfig::InitConfig(f);
    NpcConfig::InitConfig(f);
    BuffConfig::InitConfig(f);
    IndicatorConfig::InitConfig(f);
    PropBoxConfig::InitConfig(f);
    PrototypeConfig::InitConfig(f);
    QualityConfig::InitConfig(f);
    ResourceConfig::InitConfig(f);
    SdGraphConfig::InitConfig(f);
    ConditionConfig::InitConfig(f);
    VarConfig::InitConfig(f);
    FruitConfig::InitConfig(f);
    EquipmentConfig::InitConfig(f);
}

} // namespace

void ConfigUtils::InitConfig(FrameCore& f) {
    if (!s_isLoaded) {
        std::vector<TableStatics::Restore> kept = TableStatics::Keep(TableStatics::Of::Process);
        try {
            LoadInvariant(f);
            TableReferences::CheckInvariant(f);
        } catch (...) {
            for (const auto& restore : kept) restore();
            throw;
        }
        s_isLoaded = true;
    }
    InitSceneConfig(f);
}

void ConfigUtils::InitSceneConfig(FrameCore& f) {
    const SimMap& map = MapOf(f);
    const std::string& guid = map.SceneGuid.empty() ? map.SceneName : map.SceneGuid;
    bool sameScene = guid == s_tempSceneGuid;
    if (sameScene && BirthConfig::IsLoadedFor(f)) return;
    std::vector<TableStatics::Restore> kept = TableStatics::Keep(TableStatics::Of::Scene);
    try {
        if (!sameScene) {
            AirdropConfig::InitConfig(f);
            PoisonCircleConfig::InitConfig(f);
            PropDotConfig::InitConfig(f);
            StaticColliderConfig::InitConfig(f);
            InteractionConfig::InitConfig(f);
        }
        BirthConfig::InitConfig(f); // one scene may serve several maps, each with its own mode
        if (!sameScene) {
            NpcSpawnConfig::InitConfig(f);
            WayPointConfig::InitConfig(f);
        }
        RewardGameConfig::InitConfig(f);
        VersusGameConfig::InitConfig(f);
        ChallengeConfig::InitConfig(f);
        if (s_isLoaded) TableReferences::CheckScene(f);
    } catch (...) {
        for (const auto& restore : kept) restore();
        throw;
    }
    s_tempSceneGuid = guid;
}

std::string ConfigUtils::GetVariableResPath(std::string_view scene, std::string_view name) {
    return std::string(VariableResPath).append(scene).append("/").append(name);
}

void ConfigUtils::Reset() { TableStatics::ResetAll(); }

std::string ScenePath(FrameCore& f, std::string_view name) {
    return ConfigUtils::GetVariableResPath(MapOf(f).SceneName, name);
}

void FailWithoutTable(FrameCore& f, const std::string& path, std::string_view className) {
    if (const SimAsset* other = f.Assets().Find(path))
        throw common::DataError(PlaceOf(*other, "Class") + ": a " + std::string(className) + " belongs here");
    throw common::DataError("There is no table " + path);
}

std::vector<int32_t> ParseInts(const std::string& field) {
    LoadingField = &field;
    return CombatUtils::ParseIntArguments(field);
}
std::vector<int32_t> ParseBarred(const std::string& field) {
    LoadingField = &field;
    std::string text = field;
    std::replace(text.begin(), text.end(), '|', ',');
    return CombatUtils::ParseIntArguments(text);
}

void FailAt(const std::string& place) {
    auto text = [&](const std::exception& error) { return place + ": " + error.what(); };
    try {
        throw;
    } catch (const common::FormatError& error) {
        throw common::FormatError(text(error));
    } catch (const common::OverflowError& error) {
        throw common::OverflowError(text(error));
    } catch (const common::KeyNotFoundError& error) {
        throw common::KeyNotFoundError(text(error));
    } catch (const common::ArgumentError& error) {
        throw common::ArgumentError(text(error));
    } catch (const common::IndexOutOfRangeError& error) {
        throw common::IndexOutOfRangeError(text(error));
    }
}

void FailWithKey(std::string_view message, std::string_view key) {
    throw common::KeyNotFoundError(std::string(message).append(key));
}

void TableStatics::Enter(Of of, std::function<Restore()> keep) {
    Restore reset = keep();
    AllStatics().push_back({of, std::move(keep), std::move(reset)});
}
std::vector<TableStatics::Restore> TableStatics::Keep(Of of) {
    std::vector<Restore> kept;
    for (const KeptStatics& each : AllStatics())
        if (each.Of == of) kept.push_back(each.Keep());
    return kept;
}
void TableStatics::ResetAll() {
    for (const KeptStatics& each : AllStatics()) each.Reset();
}

} // namespace sim
