#include <mutex>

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

// Loads all tables once, in a fixed order, and checks the references between them.
namespace sim {
namespace {

bool s_isLoaded = false; // set when all tables are loaded and checked
TableStatics s_statics(s_isLoaded);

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

void LoadScene(FrameCore& f) {
    AirdropConfig::InitConfig(f);
    PoisonCircleConfig::InitConfig(f);
    PropDotConfig::InitConfig(f);
    StaticColliderConfig::InitConfig(f);
    InteractionConfig::InitConfig(f);
    BirthConfig::InitConfig(f);
    NpcSpawnConfig::InitConfig(f);
    WayPointConfig::InitConfig(f);
    RewardGameConfig::InitConfig(f);
    VersusGameConfig::InitConfig(f);
    ChallengeConfig::InitConfig(f);
}

} // namespace

void ConfigUtils::InitConfig(FrameCore& f) {
    static std::mutex s_loading; // sessions can start concurrently
    if (!f.Context().Scene) {
        std::lock_guard lock(s_loading);
        if (!s_isLoaded) try {
                LoadInvariant(f);
                TableReferences::CheckInvariant(f);
                s_isLoaded = true;
            } catch (...) {
                TableStatics::ResetAll();
                throw;
            }
    }
    InitSceneConfig(f);
}

void ConfigUtils::InitSceneConfig(FrameCore& f) {
    std::shared_ptr<SceneValues>& scene = f.Context().Scene;
    if (scene) {
        SceneValues::Enter(scene);
        return;
    }
    auto loaded = std::make_shared<SceneValues>();
    auto former = SceneValues::Enter(loaded);
    try {
        LoadScene(f);
        TableReferences::CheckScene(f);
    } catch (...) {
        SceneValues::Enter(former);
        throw;
    }
    scene = loaded;
}

} // namespace sim
