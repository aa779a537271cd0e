#include <map>

#include "lockstep/assets/map.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/graphs/sd_var_filter_config.h"
#include "sim/setup/references.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/airdrop_config.h"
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
#include "sim/tables/static_collider_config.h"
#include "sim/tables/table_load.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/var_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "sim/tables/weapon_filter_config.h"

// Loads the tables, each once and in a fixed order, and checks that they fit together.
namespace sim {
namespace {

// What is loaded. Not a table's own: it counts only when all of the tables are, and fit together.
bool s_isLoaded = false;
std::string s_tempSceneGuid;
// The tables of every scene and map so far: sessions on different maps change them at each tick.
std::map<std::string, std::vector<TableStatics::Restore>> s_scenes;
TableStatics s_statics(TableStatics::Of::Process, s_isLoaded, s_tempSceneGuid, s_scenes);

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

void ConfigUtils::EnterScene(FrameCore& f) {
    if (s_isLoaded && f.Map()) InitSceneConfig(f);
}

void ConfigUtils::InitSceneConfig(FrameCore& f) {
    const SimMap& map = MapOf(f);
    const std::string& guid = map.SceneGuid.empty() ? map.SceneName : map.SceneGuid;
    bool sameScene = guid == s_tempSceneGuid;
    if (sameScene && BirthConfig::IsLoadedFor(f)) return;
    const std::string key = guid + "\n" + (f.Settings() ? f.Settings()->MapName : std::string());
    if (auto known = s_scenes.find(key); s_isLoaded && known != s_scenes.end()) {
        for (const auto& restore : known->second) restore();
        s_tempSceneGuid = guid;
        return;
    }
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
    if (s_isLoaded) s_scenes[key] = TableStatics::Keep(TableStatics::Of::Scene);
}

} // namespace sim
