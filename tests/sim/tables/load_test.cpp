#include <gtest/gtest.h>

#include <functional>

#include "common/errors.h"
#include "common/json.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/ai_level_config.h"
#include "sim/tables/airdrop_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_controller_config.h"
#include "sim/tables/avatar_filter_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/challenge_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/equipment_config.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/interaction_config.h"
#include "sim/tables/movable_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/npc_spawn_config.h"
#include "sim/tables/poison_circle_config.h"
#include "sim/tables/prop_config.h"
#include "sim/tables/prop_dot_config.h"
#include "sim/tables/prototype_config.h"
#include "sim/tables/quality_config.h"
#include "sim/tables/reward_game_config.h"
#include "sim/tables/static_collider_config.h"
#include "sim/tables/tac_filter_config.h"
#include "sim/tables/tactical_prop_config.h"
#include "sim/tables/var_config.h"
#include "sim/tables/versus_game_config.h"
#include "sim/tables/way_point_config.h"
#include "sim/tables/weapon_config.h"
#include "tests/sim/tables/tables_frame.h"

namespace sim::tests {
namespace {

template <class Fn>
std::string ErrorOf(Fn&& fn) {
    try {
        fn();
    } catch (const common::Error& error) {
        return error.what();
    }
    return "no error";
}

// Includes every getter that doesn't just look up an index.
TEST(TablesLoad, UnknownIdsThrow) {
    TableFrame t;
    EXPECT_EQ(ErrorOf([] { WeaponConfig::GetData(7); }), "WeaponConfig__GetWeaponDataByWeaponId__NotFound__7");
    const std::function<void()> missing[] = {
        [] { AvatarFilterConfig::GetFilter(7); },
        [] { TacFilterConfig::GetFilterDIct(7); },
        [] { TacticalPropConfig::GetModelKeyName(7); },
        [] { AILevelConfig::GetAILevelDataById(7); },
        [] { NpcConfig::GetSpellConfig(3, 18); },
        [] { PrototypeConfig::GetPrototype("x"); },
        [] { PrototypeConfig::GetPrototype(7); },
        [] { PrototypeConfig::GetPrototypeId("x"); },
        [] { WayPointConfig::GetWayPoint(7); },
        [] { WayPointConfig::GetWayPointPosition(-1); },
        [] { WayPointConfig::GetWayPointPath(7); },
        [] { WayPointConfig::GetWayPointPath(0).GetWayPointId(9); },
        [] { WayPointConfig::GetWayPointPath(0).GetWayPointIndex(3); },
        [] { InteractionConfig::GetTeleportData(7); },
    };
    for (size_t i = 0; i < std::size(missing); ++i) EXPECT_NE(ErrorOf(missing[i]), "no error") << i;
}

TEST(TablesLoad, ControllerSettingsAreASeparateAsset) {
    auto json = common::JsonDocument::Parse(R"({"Radius": 0.75, "LayerMask": 3})", "test");
    auto asset = AssetClasses::Create("AvatarControllerConfig");
    ASSERT_NE(asset, nullptr);
    asset->Read(json.Root());
    const auto& settings = dynamic_cast<const AvatarControllerConfig&>(*asset);
    EXPECT_EQ(settings.Radius, FixedNum(3) / 4);
    EXPECT_EQ(settings.LayerMask, 3);
    EXPECT_EQ(settings.MaxContacts, 4);
    EXPECT_EQ(settings.Acceleration, 10);
}

TEST(TablesLoad, SomeLookupsReturnDefaults) {
    TableFrame t;
    EXPECT_TRUE(MovableConfig::GetData(7).IsNull());
    EXPECT_EQ(DamageableConfig::GetData(7).Health, 0);
    EXPECT_EQ(FruitConfig::GetData(7).ID, 0);
    EXPECT_TRUE(EquipmentConfig::GetData(7).IsNull());
    EXPECT_FALSE(EquipmentConfig::GetEquipment(7, 1).has_value());
    EXPECT_TRUE(BirthConfig::GetData(7).IsNull());
    EXPECT_EQ(NpcSpawnConfig::GetNpcSpawnData(7).Id, 0);
    EXPECT_TRUE(InteractionConfig::GetScoutData(7).IsNull());
    EXPECT_EQ(WeaponConfig::HasWeaponData(7), nullptr);
    EXPECT_EQ(NpcConfig::TryGetNpcData(7), nullptr);
    EXPECT_EQ(VarConfig::GetVar(7, 3), 7);
    EXPECT_EQ(VarConfig::GetVar(7, 2), 72);
    EXPECT_EQ(PoisonCircleConfig::GetPoisonCircleDataByIndex(2), nullptr);
}

// Values that loading computes or limits.
TEST(TablesLoad, LoadingComputesDerivedValues) {
    TableFrame t;
    EXPECT_EQ(WeaponConfig::GetData(1012).KId, 101);
    EXPECT_EQ(WeaponConfig::GetData(1012).KLevel, 2);
    EXPECT_EQ(WeaponConfig::AllWeaponIds(), (std::vector<int32_t>{1011, 1012, 1021}));
    EXPECT_EQ(PropConfig::GetPropDataById(1012).KId, 101);
    EXPECT_EQ(PropConfig::GetPropDataById(1012).Level, 2);
    EXPECT_EQ(PropConfig::GetBulletBagId(), 3001);
    EXPECT_EQ(PropConfig::GetTacVolumeId(), 3003);
    EXPECT_EQ(AvatarConfig::GetAvatarData(1)._FallDeductHealths, (std::vector<int32_t>{-10, -20}));
    EXPECT_EQ(AvatarConfig::GetAvatarData(1)._PropIds.size(), 6u);
    EXPECT_EQ(AvatarConfig::GetLaunchPoint(1, 1021).Z, FixedNum(1));
    EXPECT_EQ(AvatarConfig::GetLaunchPoint(1, 1011).Z, FixedNum::Half()); // there is no entry for pistols
    EXPECT_EQ(QualityConfig::GetQualityDataById(1)._weights.size(), 6u);
    EXPECT_EQ(PoisonCircleConfig::HarmInterval1, 1);
    EXPECT_EQ(PrototypeConfig::UpdateFPS(), 30);
    EXPECT_NE(PrototypeConfig::NpcPrototype, nullptr);
    EXPECT_EQ(PrototypeConfig::GetPrototypeId("Barrel"), 1);
    EXPECT_EQ(PrototypeConfig::GetPrototype(1), PrototypeConfig::GetPrototype("Barrel"));
    EXPECT_EQ(PrototypeConfig::GetAgentPrototype(t.Frame, 203), PrototypeConfig::GetAgentPrototype(t.Frame, 3));
    EXPECT_EQ(TacticalPropConfig::GetModelKeyName(2), "Crate"); // both lists have a model 2
    EXPECT_EQ(TacticalPropConfig::GetModelIndexByName("Hidden"), 2);
    EXPECT_EQ(TacticalPropConfig::GetModelIndexByName("Nothing"), 0);
    EXPECT_EQ(NpcConfig::GetPatrolSpeed(4), FixedNum(1));
    EXPECT_EQ(NpcConfig::GetPatrolSpeed(8), FixedNum(2)); // without a patrol speed, the move speed applies
    EXPECT_EQ(NpcConfig::GetSpellConfig(8, 18).EffectId, 7);
    EXPECT_EQ(AbilityConfig::GetCd(0, 10), 15);
    EXPECT_EQ(AbilityConfig::GetCd(0, 20), 20);
    EXPECT_EQ(AbilityConfig::GetCd(2, 20), 15);
    EXPECT_EQ(EquipmentConfig::GetEquipment(1, 2)->size(), 2u);
    EXPECT_TRUE(EquipmentConfig::GetEquipment(1, 0)->empty());
}

TEST(TablesLoad, GraphNamesBecomeKeys) {
    ConfigUtils::Reset();
    EXPECT_EQ(SdGraphConfig::GetVarKey("Power"), -1); // nothing is loaded
    EXPECT_EQ(SdGraphConfig::Count, 0);
    auto assets = TableFrame::NewAssets();
    auto table = std::make_unique<SdGraphConfig>();
    table->VarKeys = {"A", "B", "A", ""};
    table->NewbieKeys = {"First", ""};
    assets->Add(std::move(table), "DB/Combat/Invariant/SdGraphConfig");
    TableFrame t(assets, false);
    SdGraphConfig::InitConfig(t.Frame);
    EXPECT_EQ(SdGraphConfig::Count, 1);
    EXPECT_EQ(SdGraphConfig::GetVarKey("A"), 0);
    EXPECT_EQ(SdGraphConfig::GetVarKey("B"), 1);
    EXPECT_EQ(SdGraphConfig::GetVarKey(""), -1);
    EXPECT_EQ(SdGraphConfig::GetVarKey(2), "A");
    EXPECT_EQ(SdGraphConfig::GetVarKey(0), "");
    EXPECT_EQ(SdGraphConfig::GetNewbieKey(0), "First");
    EXPECT_EQ(SdGraphConfig::GetNewbieKey(""), 1);
    EXPECT_EQ(SdGraphConfig::GetEventKey("Vorlan.SdLoopEvent"), -1);
    ConfigUtils::Reset();
}

template <class T>
std::string ReadError(std::string text) {
    common::JsonDocument json = common::JsonDocument::Parse(std::move(text), "Table.json");
    return ErrorOf([&] { T().Read(json.Root()); });
}

TEST(TablesLoad, InvalidFilesAreReportedWithTheirLocation) {
    EXPECT_EQ(
        ReadError<BuffConfig>("{\n\"Buffs\": [\n{\"Id\": 1},\n{\"Id\": 2, \"Duration\": \"long\"}]}").substr(0, 32),
        "Table.json:4: Buffs[1].Duration:");
    EXPECT_EQ(ReadError<BuffConfig>("{\"Buffs\": [{\"Lenght\": 1}]}").substr(0, 30), "Table.json:1: Buffs[0].Lenght:");
    EXPECT_EQ(ReadError<WeaponConfig>("{\"Weapons\": [{\"WeaponType\": \"Bow\"}]}").substr(0, 36),
              "Table.json:1: Weapons[0].WeaponType:");
    EXPECT_NE(ReadError<PoisonCircleConfig>("{}"), "no error"); // the list of stages is required
    EXPECT_NE(ReadError<InteractionConfig>("{}"), "no error");
}

template <class T>
T& Invariant(AssetRegistry& assets, std::string_view name = T::TypeName) {
    return *assets.Find<T>("DB/Combat/Invariant/" + std::string(name));
}
template <class T>
T& OfSmall(AssetRegistry& assets) {
    return *assets.Find<T>(ConfigUtils::GetVariableResPath("Small", T::TypeName));
}

// Errors that would otherwise only be found during a battle.
TEST(TablesLoad, InvalidReferencesAreReportedWithTheirLocation) {
    ConfigUtils::Reset();
    auto load = [](const std::function<void(AssetRegistry&)>& edit) {
        auto assets = TableFrame::NewAssets();
        TableFrame t(assets, false);
        edit(*assets);
        std::string error = ErrorOf([&] { ConfigUtils::InitConfig(t.Frame); });
        // Either all tables are loaded or none.
        EXPECT_EQ(error == "no error", !AirdropConfig::AllPoints().empty()) << error;
        ConfigUtils::Reset();
        return error.starts_with(TestContentFolder) ? error.substr(error.rfind('/') + 1) : error;
    };
    const struct {
        std::function<void(AssetRegistry&)> Edit;
        const char* Error;
    } cases[] = {
        {[](AssetRegistry&) {}, "no error"},
        {[](AssetRegistry& a) { Invariant<AvatarConfig>(a).Avatars[0].AbilityId = 9; },
         "AvatarConfig.json:10: Avatars[0].AbilityId: there is no ability 9"},
        {[](AssetRegistry& a) { Invariant<AvatarConfig>(a).Avatars[0].PropIds = "3001,5|77,1"; },
         "AvatarConfig.json:9: Avatars[0].PropIds: there is no prop 77"},
        {[](AssetRegistry& a) { Invariant<AvatarConfig>(a).Avatars[0].PropIds = "3001,5o"; },
         "AvatarConfig.json:9: Avatars[0].PropIds: \"5o\" is not a number"},
        {[](AssetRegistry& a) { Invariant<AvatarConfig>(a).Avatars[1].GraphId = "1,12"; },
         // The file doesn't contain this field.
         "AvatarConfig.json:11: Avatars[1].GraphId: there is no state graph 12 in SdGraphConfig"},
        {[](AssetRegistry& a) { Invariant<AvatarLevelConfig>(a).Levels[2].HarmFilterIds = "99"; },
         "AvatarLevelConfig.json:7: Levels[2].HarmFilterIds: there is no modifier 99"},
        {[](AssetRegistry& a) { Invariant<BuffConfig>(a).Buffs[2].Id = 1; },
         "BuffConfig.json:6: Buffs[2].Id: An item with the same key has already been added. Key: 1"},
        {[](AssetRegistry& a) { Invariant<QualityConfig>(a).Qualities[1].Weights = "1021,10,0|3001,30"; },
         "QualityConfig.json:5: Qualities[1].Weights: the last group is too short"},
        {[](AssetRegistry& a) { OfSmall<BirthConfig>(a).Groups[1].Points.clear(); },
         "BirthConfig.json:10: Groups[1].Points: nobody can start here"},
        {[](AssetRegistry& a) { OfSmall<NpcSpawnConfig>(a).NpcSpawDatas[1].IdWeights[0].Value = 5; },
         "NpcSpawnConfig.json:8: NpcSpawDatas[1].IdWeights[0].Value: there is no NPC 5"},
        {[](AssetRegistry& a) { OfSmall<WayPointConfig>(a).WayPointDatas[2].Id = 1; },
         "WayPointConfig.json:7: WayPointDatas[2].Id: another record has this id"},
        {[](AssetRegistry& a) { OfSmall<WayPointConfig>(a).WayPointPaths[0].WayPoints[1] = 4; },
         "WayPointConfig.json:10: WayPointPaths[0].WayPoints[1]: WayPointConfig__GetWayPoint__NotFound__4"},
    };
    for (const auto& each : cases) EXPECT_EQ(load(each.Edit), each.Error);
}

TEST(TablesLoad, AFailedLoadIsRolledBack) {
    ConfigUtils::Reset();
    auto assets = TableFrame::NewAssets();
    auto table = std::make_unique<AbilityConfig>();
    table->Abilitys.resize(3);
    table->Abilitys[0].Id = 1;
    table->Abilitys[1].Id = 2;
    table->Abilitys[2].Id = 1;
    AbilityConfig* asset = table.get();
    assets->Add(std::move(table), "DB/Combat/Invariant/AbilityConfig");
    TableFrame t(assets, false);
    EXPECT_THROW(AbilityConfig::InitConfig(t.Frame), common::ArgumentError); // duplicate id
    EXPECT_THROW(AbilityConfig::GetAbilityDataById(1), common::KeyNotFoundError);
    EXPECT_EQ(AbilityConfig::GetGCd(), 0);

    asset->Abilitys[2].Id = 3;
    AbilityConfig::InitConfig(t.Frame); // loads again after the failure
    EXPECT_EQ(AbilityConfig::GetAbilityDataById(3).Id, 3);
    EXPECT_EQ(AbilityConfig::GetGCd(), 15);
    ConfigUtils::Reset();
}

template <class T>
void AddScene(AssetRegistry& assets, std::string_view scene, T table = {}) {
    assets.Add(std::make_unique<T>(std::move(table)), ConfigUtils::GetVariableResPath(scene, T::TypeName));
}
void AddMap(AssetRegistry& assets, std::string scene) {
    auto map = std::make_unique<SimMap>();
    map->SceneName = map->SceneGuid = scene;
    map->Max = {1, 1, 1};
    assets.Add(std::move(map), "Maps/" + scene);
}

TEST(TablesLoad, SceneTablesAreReplacedTogether) {
    TableFrame small;
    auto assets = TableFrame::NewAssets();
    AddMap(*assets, "Other");
    AirdropConfig airdrops;
    airdrops.Points.resize(1);
    AddScene(*assets, "Other", airdrops);
    AddScene<PoisonCircleConfig>(*assets, "Other");
    AddScene<PropDotConfig>(*assets, "Other");
    AddScene<StaticColliderConfig>(*assets, "Other");
    AddScene<InteractionConfig>(*assets, "Other");
    BirthConfig birth;
    birth.GameModel = GameModel::Reward;
    birth.Groups = {{1, "Corner", {}, {{1, 1}}, {}}};
    AddScene(*assets, "Other", birth);
    AddScene<NpcSpawnConfig>(*assets, "Other");
    AddScene<WayPointConfig>(*assets, "Other");
    TableFrame other(assets, false, "Maps/Other");

    for (int i = 0; i < 2; ++i) {                                              // the second attempt fails, too
        EXPECT_THROW(ConfigUtils::InitConfig(other.Frame), common::DataError); // the table of the game mode is missing
        EXPECT_EQ(AirdropConfig::AllPoints().size(), 4u);
        EXPECT_EQ(BirthConfig::GameModel1, GameModel::Battle);
        EXPECT_EQ(InteractionConfig::GetTeleportData(1).Id, 1);
    }
    RewardGameConfig reward;
    reward.bountyTargetScores = {10, 20};
    AddScene(*assets, "Other", reward);
    ConfigUtils::InitConfig(other.Frame);
    EXPECT_EQ(AirdropConfig::AllPoints().size(), 1u);
    EXPECT_EQ(BirthConfig::GameModel1, GameModel::Reward);
    EXPECT_EQ(RewardGameConfig::GetBountyTargetScore(1), 20);
    EXPECT_EQ(RewardGameConfig::GetBountyTargetScore(2), 0);
    EXPECT_EQ(RewardGameConfig::GetBountyTargetScore(-1), 0);

    for (int i = 0; i < 2; ++i) { // switches back and forth between both scenes
        ConfigUtils::InitConfig(small.Frame);
        EXPECT_EQ(AirdropConfig::AllPoints().size(), 4u);
        EXPECT_EQ(RewardGameConfig::GetBountyTargetScore(1), 0);
        ConfigUtils::InitConfig(other.Frame);
        EXPECT_EQ(AirdropConfig::AllPoints().size(), 1u);
        EXPECT_EQ(RewardGameConfig::GetBountyTargetScore(1), 20);
    }
    ConfigUtils::Reset();
}

TEST(TablesLoad, ScenesCanShareAMapWithOtherRules) {
    ConfigUtils::Reset();
    TableFrame t;
    EXPECT_EQ(BirthConfig::GameModel1, GameModel::Battle);
    BirthConfig birth;
    birth.GameModel = GameModel::Versus;
    birth.Groups = {{1, "Corner", {}, {{1, 1}}, {}}};
    AddScene(*t.Assets, "SmallVersus", birth);
    t.Assets->Find<SimulationSettings>("Settings")->MapName = "SmallVersus";
    t.Context.Scene = nullptr;
    ConfigUtils::InitConfig(t.Frame);
    EXPECT_EQ(BirthConfig::GameModel1, GameModel::Versus);
    EXPECT_EQ(VersusGameConfig::FruitLimit, 5); // found by the map's SceneName
    ConfigUtils::Reset();
}

TEST(TablesLoad, ModesHaveTheirOwnSettings) {
    ConfigUtils::Reset();
    TableFrame t;
    BirthConfig::GameModel1 = GameModel::Versus;
    VersusGameConfig::InitConfig(t.Frame);
    ASSERT_EQ(VersusGameConfig::VersusPhases->size(), 3u);
    EXPECT_EQ((*VersusGameConfig::VersusPhases)[1].StartFrame, 600);
    EXPECT_EQ((*VersusGameConfig::VersusPhases)[1].EndFrame, 1500);
    EXPECT_EQ((*VersusGameConfig::VersusPhases)[2].EndFrame, 1800);
    ChallengeConfig::InitConfig(t.Frame);
    EXPECT_EQ(ChallengeConfig::LevelId, 0);
    BirthConfig::GameModel1 = GameModel::Challenge;
    ChallengeConfig::InitConfig(t.Frame);
    EXPECT_EQ(ChallengeConfig::LevelId, 2);
    ConfigUtils::Reset();
}

} // namespace
} // namespace sim::tests
