// Consistency of the game's tables: referenced assets exist, and texts exist in all languages.
#include "common/content.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <thread>

#include "client/framework/game_data.h"
#include "client/framework/lua_manager.h"
#include "client/net/battle_match_data.h"
#include "client/setup/config_manager.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/avatar_level_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/challenge_asset_config.h"
#include "client/tables/challenge_level_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/equipment_asset_config.h"
#include "client/tables/fruit_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/guide_asset_config.h"
#include "client/tables/head_asset_config.h"
#include "client/tables/icon_asset_config.h"
#include "client/tables/item_config.h"
#include "client/tables/item_display_asset_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/map_asset_config.h"
#include "client/tables/match_queue_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/tables/prize_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/resource_asset_config.h"
#include "client/tables/season_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/squad_asset_config.h"
#include "client/tables/store_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "client/tables/team_asset_config.h"
#include "common/file.h"
#include "common/json.h"
#include "common/task.h"
#include "engine/animation/clip.h"
#include "engine/app/settings.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/material.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/sprite.h"
#include "lockstep/assets/asset.h"
#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "sim/tables/ability_config.h"
#include "sim/tables/avatar_config.h"
#include "sim/tables/avatar_level_config.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/damageable_config.h"
#include "sim/tables/fruit_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/prop_box_config.h"
#include "sim/tables/prop_config.h"
#include "tools/battle/effect_names.h"

using namespace client;

namespace {

// Fields that contain text keys but aren't named so.
const std::set<std::string> TextFields = {"ItemConfig.items.name",
                                          "ItemConfig.items.desc",
                                          "TaskAssetConfig.tasks.desc",
                                          "GameModeAssetConfig.rules.items.key",
                                          "BattleAssetConfig.tipList.key",
                                          "SkinAssetConfig.skinTypeList.key",
                                          "StoreAssetConfig.tipKeyList.key",
                                          "AvatarLevelAssetConfig.skillList.name",
                                          "AvatarLevelAssetConfig.skillList.desc",
                                          "AvatarLevelAssetConfig.skillList.typeName",
                                          "ChallengeLevelConfig.levels.name",
                                          "ChallengeLevelConfig.levels.winCondition",
                                          "ChallengeLevelConfig.levels.loseCondition",
                                          "ChallengeLevelConfig.levels.inGameDescription"};
const std::set<std::string> OtherKeys = {"logKey", "rankKey", "languageKey", "battleModelKey", "defaultLanguageKey"};

bool HasText(const std::string& key) { // a key ending in "_" is a prefix
    return std::ranges::any_of(MultilingualAssetConfig::Instance().multilingual, [&](const auto& text) {
        return text.key == key || (key.ends_with('_') && text.key.starts_with(key));
    });
}

bool AssetExists(const engine::Kind& kind, const std::string& path) {
    if (&kind == &engine::KindOf<SpriteAsset>) return engine::TryLoad<engine::Sprite>(path);
    if (&kind == &engine::KindOf<ModelAsset>) return engine::TryLoad<engine::Object>(path);
    if (&kind == &engine::KindOf<ClipAsset>) return engine::TryLoad<engine::AnimationClip>(path);
    if (&kind == &engine::KindOf<SoundAsset>) return engine::TryLoad<engine::SoundClip>(path);
    if (&kind == &engine::KindOf<MaterialAsset>) return engine::TryLoad<engine::Material>(path);
    return engine::IsAsset(path);
}

// Describes a missing asset and where it belongs.
std::string Missing(const engine::Kind& kind, const std::string& path) {
    if (&kind != &engine::KindOf<SpriteAsset>) return path;
    return "picture " + path + ": an icon has a line in UI/Look.json, all else is a file";
}

void Check(const engine::Kind& kind, void* at, const std::string& place) {
    std::string field = place.substr(place.rfind('.') + 1);
    if (kind.Form == engine::Form::Record) {
        for (const engine::Member& member : kind.Members())
            Check(*member.Type, static_cast<std::byte*>(at) + member.Offset, place + "." + std::string(member.Name));
    } else if (kind.Form == engine::Form::List) {
        std::span<std::byte> items = kind.Items(at);
        for (size_t i = 0; i < items.size(); i += kind.Element->Size) Check(*kind.Element, &items[i], place);
    } else if (kind.Form == engine::Form::Asset) {
        const std::string& path = static_cast<engine::AssetPath*>(at)->Path;
        if (!path.empty() && !AssetExists(kind, path))
            ADD_FAILURE() << place << ": there is no " << Missing(kind, path);
    } else if (kind.Form == engine::Form::Text) {
        const std::string& text = *static_cast<std::string*>(at);
        bool isKey = (field.ends_with("Key") && !OtherKeys.contains(field)) || TextFields.contains(place);
        if (isKey && !text.empty() && !HasText(text)) ADD_FAILURE() << place << ": there is no text " << text;
    } else if (field.ends_with("rizeId")) {
        const int32_t prize = *static_cast<int32_t*>(at);
        if (prize != 0 && std::ranges::count(PrizeConfig::Instance().prizeList, prize, &PrizeData::id) == 0)
            ADD_FAILURE() << place << ": there is no prize " << prize;
    }
}
template <class... T>
struct TableList {
    static void Check() { (::Check(engine::KindOf<T>, &T::Instance(), std::string(T::TypeName)), ...); }
};
using AllTables =
    TableList<AbilityAssetConfig, AvatarAssetConfig, AvatarLevelAssetConfig, BattleAssetConfig, BuffAssetConfig,
              ChallengeLevelConfig, ChestAssetConfig, EffectAssetConfig, EmoteAssetConfig, EquipmentAssetConfig,
              FruitAssetConfig, GameAssetConfig, GameModeAssetConfig, GuideAssetConfig, HeadAssetConfig,
              IconAssetConfig, ItemConfig, ItemDisplayAssetConfig, LobbyAssetConfig, MapAssetConfig, MatchQueueConfig,
              MultilingualAssetConfig, NewbieAssetConfig, PrizeConfig, PropAssetConfig, PropSkinAssetConfig,
              ResourceAssetConfig, SeasonAssetConfig, SkinAssetConfig, SquadAssetConfig, StoreAssetConfig,
              TaskAssetConfig, TeamAssetConfig>;

std::string ScriptName(const std::filesystem::path& file) { // "Lobby" for Lobby.lua.txt
    const std::string name = file.filename().string();
    return name.substr(0, name.find('.'));
}

struct GameContent : testing::Test {
    GameContent() {
        engine::Settings::Open(testing::TempDir() + std::to_string(getpid()) + "tables_settings.json");
        engine::Settings::Clear();
    }
    ~GameContent() override { engine::Scene::Quit(); } // some templates contain a camera
};

TEST_F(GameContent, HasAllReferencedAssets) {
    ASSERT_NE(engine::TryLoad<engine::Sprite>("White"), nullptr) << "UI/Look.json can't be read; see the errors above";
    Check(engine::KindOf<BaseConfig>, &BaseConfig::Instance(), "BaseConfig");
    AllTables::Check();
}

// Templates, scripts and code refer to texts by key. A string in a script counts as a key if its prefix is that of a
// known key or a script, as in "Lobby_Play", and if it isn't the name of an event.
TEST_F(GameContent, HasAllReferencedTexts) {
    std::set<std::string> kinds;
    for (const auto& text : MultilingualAssetConfig::Instance().multilingual)
        if (const size_t end = text.key.find('_'); end != text.key.npos) kinds.insert(text.key.substr(0, end));
    for (const auto& script : std::filesystem::directory_iterator(common::ContentFolder() + "/LuaScripts"))
        kinds.insert(ScriptName(script.path()));
    kinds.erase(""); // a hidden file, such as an editor's
    std::map<std::string, std::string> named;
    auto collect = [&](const std::string& folder, const std::string& ending, std::string_view before) {
        for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
            if (!file.path().string().ends_with(ending)) continue;
            std::ifstream stream(file.path());
            for (std::string line; std::getline(stream, line);) {
                if (std::ranges::any_of(std::array{"On(", "DispatchEvent(", "Event.Dispatch"},
                                        [&](const char* event) { return line.find(event) != line.npos; }))
                    continue;
                for (size_t at = line.find(before); at != line.npos; at = line.find(before, at)) {
                    const size_t start = at + before.size(), end = line.find('"', start);
                    if (end == line.npos) break;
                    at = end + 1;
                    const std::string key = line.substr(start, end - start);
                    if (before != "\"" || kinds.contains(key.substr(0, std::min(key.find('_'), key.size()))))
                        named.emplace(key, file.path().filename().string());
                }
            }
        }
    };
    const std::string content = common::ContentFolder(), code = content + "/../client";
    for (const char* folder : {"/Packages/Prefabs", "/Prefabs", "/UI", "/Views"})
        collect(content + folder, ".json", "\"textKey\": \"");
    collect(content + "/LuaScripts", ".lua.txt", "\"");
    for (const char* call : {"GetContentByKey(\"", "SetTextKey(\""}) collect(code, ".cpp", call);
    EXPECT_TRUE(named.contains("Lobby_Play") && named.contains("Watch_WATCHING") && named.contains("Set_Title"))
        << "the search pattern is out of date";
    for (const auto& mode : GameModeAssetConfig::Instance().modes) named.emplace(mode.nameKey + "_Desc", mode.name);
    std::set<std::string> early; // available before any table is loaded
    for (const auto& text : BaseConfig::Instance().multilingual) early.insert(text.key);
    for (const auto& [key, place] : named) {
        const bool isKey = key.find('_') != key.npos && key.find(' ') == key.npos; // otherwise it is plain text
        EXPECT_TRUE(!isKey || HasText(key) || early.contains(key)) << place << ": there is no text " << key;
    }
}

// Messages for players in the server's code are sentences. Other strings there, such as log messages, don't start with
// a capital letter.
TEST_F(GameContent, HasAllMessagesOfTheServer) {
    const std::regex sentence(R"re("([A-Z][a-z']* [^"{]*[^" {])")re");
    std::set<std::string> messages;
    for (const auto& file : std::filesystem::recursive_directory_iterator(common::ContentFolder() + "/../server")) {
        if (file.path().extension() != ".cpp" && file.path().extension() != ".h") continue;
        std::ifstream stream(file.path());
        for (std::string line; std::getline(stream, line);) {
            line.resize(std::min(line.size(), line.find("// ")));
            if (line.find("Log::") != line.npos || line.find("throw ") != line.npos) continue;
            for (std::sregex_iterator each(line.begin(), line.end(), sentence), end; each != end; ++each)
                if (!HasText(*messages.insert((*each)[1]).first))
                    ADD_FAILURE() << file.path() << ": Packages/Texts have no \"" << (*each)[1] << "\"";
        }
    }
    EXPECT_TRUE(messages.contains("This name is taken.")) << "the search pattern is out of date";
}

TEST_F(GameContent, HasAllTextsInEachLanguage) {
    auto check = [](const std::vector<AssetMultilingualData>& texts) {
        for (const AssetMultilingualData& text : texts) {
            std::set<std::string> have;
            for (const auto& each : text.languages) have.insert(each.languageKey);
            for (const auto& offered : BaseConfig::Instance().openLanguages)
                EXPECT_TRUE(have.contains(offered.languageKey) ||
                            (have.contains("DEFAULT") && offered.languageKey == "EN"))
                    << offered.languageKey << " has no text " << text.key;
        }
    };
    check(BaseConfig::Instance().multilingual);
    check(MultilingualAssetConfig::Instance().multilingual);
}

// Reports a failure and continues, so that one run lists all of them.
void Try(auto check) {
    try {
        check();
    } catch (const std::exception& missing) {
        ADD_FAILURE() << missing.what();
    }
}

// The client has assets for everything in the simulation, and ids in one table exist in the others.
TEST_F(GameContent, CoversEverythingInTheSimulation) {
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents);
    lockstep::AssetRegistry assets;
    auto table = [&]<class T>(T*, const char* name) -> T& {
        return *assets.Find<T>(std::string("DB/Combat/Invariant/") + name);
    };
    auto& modes = GameModeAssetConfig::Instance().modes;
    std::set<std::string> marks; // markers of defeated heroes
    const auto models = common::JsonDocument::Load(common::ContentFolder() + "/Models/Models.json");
    for (const auto& hero : table((sim::AvatarConfig*)nullptr, "AvatarConfig").Avatars) {
        SCOPED_TRACE("hero " + std::to_string(hero.Id));
        Try([&] { AvatarAssetConfig::Instance().GetAvatarSprite(hero.Id, 6); });
        Try([&] { EXPECT_GT(AvatarAssetConfig::GetDamageableData(hero.Id).Health, 0); });
        Try([&] { EXPECT_EQ(SkinAssetConfig::GetSkinData(hero.Id * 100 + 1).heroId, hero.Id); });
        Try([&] {
            const auto& shown =
                engine::Load<engine::Object>(SkinAssetConfig::GetSkinData(hero.Id * 100 + 1).modelReference);
            const std::string armed = shown.GetBelow<engine::CharacterModel>(engine::Which::All)->model + ", armed";
            EXPECT_TRUE(models.Root().Find(armed)) << "Models/Models.json: there is no " << armed;
        });
        Try([&] { EXPECT_EQ(AvatarLevelAssetConfig::GetList(hero.Id).size(), 6u) << "AvatarLevelAssetConfig.levels"; });
        Try([&] { // the hero's page describes the levels by these rows
            for (const AvatarLevelAssetData* level : AvatarLevelAssetConfig::GetSkillList(hero.Id))
                for (int32_t effect : AvatarLevelAssetConfig::GetSkillData(level->skillId).appendixIds)
                    AvatarLevelAssetConfig::GetAppendixData(effect);
        });
        for (int32_t level = 2; level <= 6; ++level)
            Try([&] { AvatarLevelAssetConfig::GetBattleData(hero.Id, level); });
        Try([&] {
            const std::string name = "DeathPoint_" + std::to_string(hero.Id - 1000);
            const auto& mark = BattleAssetConfig::GetBattleModel(name);
            EXPECT_TRUE(marks.insert(mark.Path).second)
                << "BattleAssetConfig.battleModels: already used by another hero: " << mark.Path;
        });
    }
    for (const ChallengeLevelData& level : ChallengeLevelConfig::Instance().levels) {
        SCOPED_TRACE("challenge " + level.map);
        EXPECT_TRUE(engine::Scene::IsKnown(level.map + "Game")) << "Scenes: there is no " << level.map << "Game";
        EXPECT_FALSE(MapAssetConfig::GetMap(level.map + "Game").IsNull())
            << "MapAssetConfig.mapAssets.mapName: there is no " << level.map << "Game";
        const std::vector<StoredPlayer> players = ChallengeAssetConfig::Players(level.map);
        ASSERT_FALSE(players.empty()) << "Packages/Configs/Challenges: there is no " << level.map;
        EXPECT_TRUE(level.heroID == 0 || players[0].roleId == level.heroID) << "the player's hero";
        const std::string rules = common::ContentFile("DB/Combat/Variable/" + level.map + "/ChallengeConfig");
        EXPECT_EQ(common::JsonDocument::Load(rules).Root().At("levelId").AsInt(), level.levelID) << rules;
    }
    for (const auto& ability : table((sim::AbilityConfig*)nullptr, "AbilityConfig").Abilitys)
        Try([&] { AbilityAssetConfig::GetData(ability.Id); });
    for (const auto& buff : table((sim::BuffConfig*)nullptr, "BuffConfig").Buffs)
        EXPECT_EQ(BuffAssetConfig::Instance().GetBuffData(buff.Id).id, buff.Id)
            << "BuffAssetConfig.buffs.id: there is no " << buff.Id;
    for (const auto& npc : table((sim::NpcConfig*)nullptr, "NpcConfig").NpcDatas) {
        SCOPED_TRACE("monster " + std::to_string(npc.Id));
        Try([&] { BattleAssetConfig::Instance().GetNpcModel(npc.Id); });
    }
    for (const auto& fruit : table((sim::FruitConfig*)nullptr, "FruitAssetConfig").Fruits)
        Try([&] { FruitAssetConfig::GetAssetByID(fruit.ID); });
    for (const auto& prop : table((sim::PropConfig*)nullptr, "Prop/PropConfig").Props) {
        Try([&] { PropAssetConfig::GetAssetPropData(prop.Id); });
        const PropSkinAssetData& skin = PropSkinAssetConfig::GetPropSkinAssetData(prop.SkinId);
        EXPECT_FALSE(skin.IsNull()) << prop.Name;
        if (skin.bulletId != 0) PropAssetConfig::Instance().GetAssetBulletData(skin.bulletId);
    }
    for (const auto& box : table((sim::PropBoxConfig*)nullptr, "PropBoxConfig").PropBoxs)
        Try([&] { PropSkinAssetConfig::GetPropBoxSkinAssetData(box.Id); });
    for (int32_t effect : {1001, 1013, 5001, 5006, 7001, 7005, 8999, 9110, 9111})
        EffectAssetConfig::GetEffect(effect, 0);

    for (const GameModeData& mode : modes) {
        SCOPED_TRACE("mode " + mode.name);
        EXPECT_FALSE(MatchQueueConfig::GetMatchQueueData(mode.queueName).IsNull())
            << "MatchQueueConfig.matchQueues.queueName: there is no " << mode.queueName;
        EXPECT_FALSE(GameModeAssetConfig::GetRuleData(mode.ruleId).IsNull())
            << "GameModeAssetConfig.rules.id: there is no " << mode.ruleId;
        EXPECT_GT(GameModeAssetConfig::GetScore(mode.id, 0, 0, 0, 1).first, 0)
            << "GameModeAssetConfig.scoreList.id: " << mode.id << " gives the winner no score";
        EXPECT_FALSE(MapAssetConfig::GetMap(mode.mapName).IsNull())
            << "MapAssetConfig.mapAssets.mapName: there is no " << mode.mapName;
        EXPECT_NE(BaseConfig::GetMap(mode.mapName), nullptr) << "Maps: there is none for " << mode.mapName;
    }
    EXPECT_EQ(ChallengeAssetConfig::Players("YardGame").at(0).roleId, GameData::AvatarId()) << "the player's own hero";
}

// Effect ids in tables and templates. (Those in graphs are checked when the graphs are loaded.)
TEST_F(GameContent, HasAllReferencedEffects) {
    for (const std::string& unknown : tools::FindUnknownEffects({""})) ADD_FAILURE() << unknown;
}

// Missing models are drawn as boxes. Names with "#" are nodes of the template.
void CheckModels(const common::JsonValue& value, const common::JsonValue& models) {
    if (value.Name() == "model" && value.IsText() && !value.AsText().starts_with('#') && !models.Find(value.AsText()))
        ADD_FAILURE() << value.Location() << ": Models/Models.json has no " << value.AsText();
    if (!value.IsNumber() && !value.IsText())
        for (const common::JsonValue& each : value) CheckModels(each, models);
}
// Variables of graphs are displayed above heroes by their names in SdGraphConfig.
void CheckCounted(const common::JsonValue& value, const std::set<std::string>& known) {
    if (value.Name() == "UIVarNode" || value.Name() == "UIVarImg")
        for (const char* field : {"keyName", "colorKeyName"})
            if (const common::JsonValue* key = value.Find(field); key && !known.contains(std::string(key->AsText())))
                ADD_FAILURE() << key->Location() << ": SdGraphConfig.VarKeys has no " << key->AsText();
    if (!value.IsNumber() && !value.IsText())
        for (const common::JsonValue& each : value) CheckCounted(each, known);
}
TEST_F(GameContent, TemplatesNameExistingModelsAndGraphVariables) {
    const std::string content = common::ContentFolder();
    std::set<std::string> known;
    const auto graphs = common::JsonDocument::Load(content + "/DB/Combat/Invariant/SdGraphConfig.json");
    for (const common::JsonValue& key : graphs.Root().At("VarKeys")) known.emplace(key.AsText());
    const auto models = common::JsonDocument::Load(content + "/Models/Models.json");
    for (const char* folder : {"/Packages/Prefabs", "/Prefabs", "/UI"})
        for (const auto& file : std::filesystem::recursive_directory_iterator(content + folder)) {
            if (file.path().extension() != ".json") continue;
            const auto templates = common::JsonDocument::Load(file.path());
            CheckCounted(templates.Root(), known);
            CheckModels(templates.Root(), models.Root());
        }
}

// The server counts progress by the text keys of tasks and achievements.
TEST_F(GameContent, TheServerCountsAllTasksAndAchievements) {
    std::string counted;
    for (const auto& file : std::filesystem::recursive_directory_iterator(common::ContentFolder() + "/../server"))
        if (file.is_regular_file()) counted += common::ReadFile(file.path());
    auto check = [&](std::string key, const char* list) {
        key.resize(std::min(key.size(), key.find('_', key.find('_') + 1))); // "Task_Kill" of "Task_Kill_Season"
        EXPECT_NE(counted.find('"' + key + '"'), counted.npos)
            << list << ": server/prizes/task_progress.cpp has no " << key;
    };
    for (const AssetTaskData& task : TaskAssetConfig::Instance().tasks) check(task.desc, "TaskAssetConfig.tasks.desc");
    for (const AchievementData& each : LobbyAssetConfig::Instance().achievementList)
        check(each.descKey, "LobbyAssetConfig.achievementList.descKey");
}

TEST_F(GameContent, RewardsAndOffersReferToExistingItems) {
    for (const PrizeData& prize : PrizeConfig::Instance().prizeList) {
        EXPECT_FALSE(ItemConfig::GetData(PrizeConfig::GetData(prize.id).itemId).IsNull()) << prize.id;
        EXPECT_TRUE(prize.chestId == 0 || !ChestAssetConfig::GetData(prize.chestId).IsNull()) << prize.id;
    }
    SeasonAssetConfig::GetFreeBuyLevelList(1, 99);
    SeasonAssetConfig::GetPaidBuyLevelList(0, 99, true);
    for (const MasteryData& level : LobbyAssetConfig::GetMasteryList())
        for (int32_t hero : AvatarAssetConfig::Instance().GetIds())
            LobbyAssetConfig::GetMasteryPrizeData(level.id, hero);
    for (const MilestonesData& stars : LobbyAssetConfig::GetMilestonesList())
        stars.HasModule() ? void(LobbyAssetConfig::GetModuleData(stars.moduleId))
                          : void(PrizeConfig::GetData(stars.prizeId));
    for (int32_t prize : LobbyAssetConfig::SevenList()) PrizeConfig::GetData(prize);
    for (const AssetTaskData& task : TaskAssetConfig::Instance().tasks)
        for (int32_t i = 0; i < TaskAssetConfig::GetData(task.id).RewardCount(); ++i)
            EXPECT_FALSE(ItemConfig::GetData(task.rewards[size_t(i) * 2]).IsNull()) << task.remark;
    for (const EmoteAssetData& emote : EmoteAssetConfig::Emotes())
        EXPECT_FALSE(ItemConfig::GetData(emote.itemId).IsNull()) << emote.name;
    for (const ItemData& item : ItemConfig::Instance().items)
        EXPECT_FALSE(ItemDisplayAssetConfig::GetItemDisplay(item.displayId).IsNull()) << item.notes;

    auto sold = [](const auto& rows) {
        EXPECT_FALSE(rows.empty());
        for (const auto* row : rows) {
            EXPECT_FALSE(ItemConfig::GetData(row->itemId).IsNull()) << row->name;
            EXPECT_TRUE(row->IsNoCost() || !StoreAssetConfig::GetCost(row->costId).IsNull()) << row->name;
        }
    };
    sold(StoreAssetConfig::HeroList());
    sold(StoreAssetConfig::HeroSkinList());
    sold(StoreAssetConfig::WeaponSkinList());
    sold(StoreAssetConfig::Chest2List());
    sold(StoreAssetConfig::ResourceList());
    sold(StoreAssetConfig::Pack2List());
}

TEST_F(GameContent, IsAccessibleToScripts) {
    bool isThere = false;
    ConfigManager::Instance().EnterLoginConfigInit([&] { isThere = true; });
    for (int i = 0; i < 10'000 && !isThere; ++i) {
        common::MainThread::Pump();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    LuaManager::Instance().InitLuaEnv();
    auto answers = LuaManager::Instance().LuaEnv()->Run(R"(
        local hero = AvatarAssetConfig.Instance:GetIds()[1]
        local wrong = {}
        local function check(name, is) if not is then wrong[#wrong + 1] = name end end
        check("sprite", AvatarAssetConfig.Instance:GetAvatarSprite(hero, 0) ~= "")
        check("skin", SkinAssetConfig.GetHeroSkinList(hero)[1].heroId == hero)
        check("no skin", #SkinAssetConfig.GetHeroSkinList(-1) == 0)
        check("level", AvatarLevelAssetConfig.GetList(hero)[2].level == 2)
        check("values", AvatarLevelAssetConfig.GetBattleMaxValueData(hero).Health > 0)
        check("offer", StoreAssetConfig.GetHero(StoreAssetConfig.HeroList[1].id).itemId > 0)
        check("no offer", StoreAssetConfig.GetHero(-1) == nil)
        check("mastery", LobbyAssetConfig.GetMasteryList()[1].id == LobbyAssetConfig.GetMasteryData(1).id)
        check("squad", SquadAssetConfig.GetSquadIconSprite(0) ~= "" and SquadAssetConfig.Instance.costValue > 0)
        check("queue", MatchQueueConfig.GetMatchQueueData("") and #MatchQueueConfig.AllNodes > 0)
        check("score", #GameModeAssetConfig.GetScore(GameModeAssetConfig.Models[1].id, 0, 3, 900, 1) == 2)
        check("stages", #TaskAssetConfig.GetStages(1) >= 0 and TaskAssetConfig.DailyRefreshTime2 > 0)
        local display = ItemDisplayAssetConfig.GetItemDisplay(-1)
        check("contents", display.attachmentList and display.prizeList)
        check("pack", StoreAssetConfig.PackList[1].attachmentList[1].num > 0)
        check("emote", EmoteAssetConfig.GetEmote(EmoteAssetConfig.AllEmoteIds[1]).id > 0)
        check("prize", PrizeConfig.GetMoneyType(PrizeConfig.GetMoneyId(1)) == 1)
        check("thing", PropSkinAssetConfig.SkinList[1].id > 0 and PropSkinAssetConfig.TypeList[1] == "PropType_All")
        check("head", HeadAssetConfig.Instance:GetHeadDataSprite(1) and #TeamAssetConfig.Instance.starNums > 0)
        check("game", GameAssetConfig.LuaLogLevel ~= nil and not GameAssetConfig.Instance.isReview)
        check("by type", LobbyAssetConfig.GetSameTypeAchievementDict()[2][1].type == 2)
        local tables = Manager.Config
        check("text", tables.Multilingual.GetContentByKey "Common_Back" ~= "Common_Back")
        check("lesson", tables.Newbie:GetTargetData(NewbieAssetConfig.Instance.targets[1].id).txt2Key ~= "")
        check("effect", tables.Effect:GetEffectData(1001).Id == 1001)
        check("money", tables.Prize.GetMoneyId(1) == PrizeConfig.GetMoneyId(1))
        return table.concat(wrong, ", ")
    )");
    EXPECT_EQ(answers.at(0).As<std::string>(), "");
}

} // namespace
