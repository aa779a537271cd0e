#include "client/setup/config_manager.h"

#include <array>
#include <optional>
#include <span>
#include <utility>

#include "client/net/http_manager.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/avatar_level_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/emote_asset_config.h"
#include "client/tables/equipment_asset_config.h"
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
#include "client/widgets/ui_message_controller.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/script/bind.h"

namespace client {

namespace {

// Loads and clears one table, so that tables of different types can be in one array.
struct Table {
    void (*Load)(std::function<void()> callback);
    void (*Clear)();
};
template <class... T>
constexpr std::array<Table, sizeof...(T)> Tables{
    Table{[](std::function<void()> callback) { T::LoadAssetConfig(std::move(callback)); }, [] { T::Clear(); }}...};

constexpr auto& LoginTables =
    Tables<GameAssetConfig, MultilingualAssetConfig, AvatarAssetConfig, HeadAssetConfig, BuffAssetConfig,
           PropAssetConfig, BattleAssetConfig, EffectAssetConfig, ChestAssetConfig, ItemDisplayAssetConfig,
           IconAssetConfig, TaskAssetConfig, NewbieAssetConfig, EmoteAssetConfig, MatchQueueConfig, PropSkinAssetConfig,
           PrizeConfig, LobbyAssetConfig, GameModeAssetConfig, MapAssetConfig, GuideAssetConfig, ResourceAssetConfig,
           StoreAssetConfig, SeasonAssetConfig, AvatarLevelAssetConfig, ItemConfig, SquadAssetConfig,
           EquipmentAssetConfig>;
static_assert(LoginTables.size() == 28);
constexpr auto& LobbyTables =
    Tables<AvatarAssetConfig, HeadAssetConfig, AbilityAssetConfig, SkinAssetConfig, TeamAssetConfig>;

struct Waiting { // shows the loading indicator while it exists
    Waiting() { HttpManager::Instance().AddRequest(1); }
    Waiting(const Waiting&) = delete;
    ~Waiting() { HttpManager::Instance().AddRequest(-1); }
};

// Loads the tables, then calls back. If a content update has brought unusable tables, the player gets an error; the
// next start can download a fixed update.
void LoadSet(std::span<const Table> tables, std::function<void()> done) {
    struct Set {
        std::optional<Waiting> Shown{std::in_place};
        size_t OverCount = 0, Count = 0;
        std::function<void()> Done;
    };
    auto set = std::make_shared<Set>();
    set->Count = tables.size();
    set->Done = std::move(done);
    for (const Table& table : tables)
        table.Load([set] {
            if (++set->OverCount != set->Count) return;
            std::optional<Waiting> shown(std::in_place); // until the callback has returned or thrown
            set->Shown.reset();
            try {
                set->Done();
            } catch (const std::exception& error) {
                common::SimLog::Exception(error);
                UIMessageController::Instance().ShowMessageBox(
                    {.Message = "Get Game Config Failed!", .Force = true, .ConfirmText = "Quit", .ConfirmCb = [] {
                         engine::Application::Current()->Quit();
                     }});
            }
        });
}

} // namespace

void ConfigManager::EnterLoginConfigInit(Callback callback) {
    static auto& areApplied = common::PerGame<bool>();
    if (!std::exchange(areApplied, true)) GameAssetConfig::Clear(); // reloading it applies the player's settings
    LoadSet(LoginTables, [this, callback = std::move(callback)] {
        Game = &GameAssetConfig::Instance();
        Multilingual = &MultilingualAssetConfig::Instance();
        Avatar = &AvatarAssetConfig::Instance();
        Head = &HeadAssetConfig::Instance();
        Buff = &BuffAssetConfig::Instance();
        Prop = &PropAssetConfig::Instance();
        Battle = &BattleAssetConfig::Instance();
        Effect = &EffectAssetConfig::Instance();
        Chest = &ChestAssetConfig::Instance();
        ItemDisplay = &ItemDisplayAssetConfig::Instance();
        Icon = &IconAssetConfig::Instance();
        Task = &TaskAssetConfig::Instance();
        Newbie = &NewbieAssetConfig::Instance();
        Prize = &PrizeConfig::Instance();
        if (callback) callback();
    });
}

void ConfigManager::EnterLobbyConfigInit(Callback callback) {
    LoadSet(LobbyTables, [this, callback = std::move(callback)] {
        Avatar = &AvatarAssetConfig::Instance();
        Head = &HeadAssetConfig::Instance();
        Ability = &AbilityAssetConfig::Instance();
        Skin = &SkinAssetConfig::Instance();
        Team = &TeamAssetConfig::Instance();
        if (callback) callback();
    });
}

void ConfigManager::HotUpdateDoneClearConfig() {
    for (const Table& table : LoginTables) table.Clear();
    for (const Table& table : LobbyTables) table.Clear();
    IsDoneHotUpdate = true;
}

SCRIPT_TYPE(ConfigManager)
    .Properties(SCRIPT_MEMBERS(ConfigManager, Game, Multilingual, Avatar, Head, Skin, Ability, Buff, Prop, Battle,
                               Effect, Chest, ItemDisplay, Icon, Task, Newbie, Team, Prize))
    .Functions(SCRIPT_MEMBERS(ConfigManager, EnterLobbyConfigInit));

} // namespace client
