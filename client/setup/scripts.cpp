// Script access to managers, log, session and device settings. Other classes declare their script functions in their
// own source files.
#include "client/effects/handheld_manager.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/game_data.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/res_manager.h"
#include "client/framework/small_helpers.h"
#include "client/framework/ui_manager.h"
#include "client/net/analytics_manager.h"
#include "client/net/http_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/platform_manager.h"
#include "client/setup/config_manager.h"
#include "client/setup/manager.h"
#include "client/setup/update_manager.h"
#include "client/tables/base_config.h"
#include "client/tables/game_asset_config.h"
#include "engine/app/settings.h"
#include "engine/script/bind.h"

namespace client {

using engine::Object;

// --- Log, as in Manager.Logger:LuaInfo("Bought", id)

struct Logger {};
static std::shared_ptr<Logger> NewLogger() { return std::make_shared<Logger>(); }
template <void (*Write)(LoggerManager::Pieces)>
static int WriteLine(lua_State* lua) { // arguments after the logger; nil becomes an empty string
    std::vector<std::string> texts;
    for (int i = 2, count = lua_gettop(lua); i <= count; ++i) {
        size_t size = 0;
        const char* text = lua_isnil(lua, i) ? "" : luaL_tolstring(lua, i, &size);
        texts.emplace_back(text, size);
    }
    Write(std::vector<common::FormatArg>(texts.begin(), texts.end()));
    return 0;
}
template <LogLevel Level>
static void LogAt(Logger&, const std::string& message, Object* context) {
    LoggerManager::Log(Level, context, message);
}
static void LogAny(Logger&, LogLevel level, Object* context, const std::string& message) {
    LoggerManager::Log(level, context, message);
}
[[maybe_unused]] static const auto LoggerIsBound =
    engine::ScriptType<Logger>("LoggerManager")
        .Raw("LuaInfo", &WriteLine<&LoggerManager::LuaInfo>)
        .Raw("LuaWarn", &WriteLine<&LoggerManager::LuaWarn>)
        .Raw("LuaError", &WriteLine<&LoggerManager::LuaError>)
        .Function("Debug", &LogAt<LogLevel::Debug>)
        .Function("Info", &LogAt<LogLevel::Info>)
        .Function("Warn", &LogAt<LogLevel::Warn>)
        .Function("Error", &LogAt<LogLevel::Error>)
        .Function("Log", &LogAny)
        .Property("IsLogOpen", &LoggerManager::IsLogOpen, &LoggerManager::SetIsLogOpen)
        .Property("IsWarnOpen", &LoggerManager::IsWarnOpen, &LoggerManager::SetIsWarnOpen)
        .Property("IsErrorOpen", &LoggerManager::IsErrorOpen, &LoggerManager::SetIsErrorOpen)
        .Property("IsExnOpen", &LoggerManager::IsExnOpen, &LoggerManager::SetIsExnOpen);

// --- Analytics, as in Manager.Analytics:GetBox(7)

struct Analytics {};
static std::shared_ptr<Analytics> NewAnalytics() { return std::make_shared<Analytics>(); }
template <void (*Send)()>
static void SendEvent(Analytics&) {
    Send();
}
[[maybe_unused]] static const auto AnalyticsIsBound =
    engine::ScriptType<Analytics>("AnalyticsManager")
        .Function(
            "LuaLogEvent", +[](Analytics&, const std::string& name,
                               const std::string& args) { AnalyticsManager::LuaLogEvent(name, args); })
        .Function(
            "GetBox", +[](Analytics&, int32_t boxId) { AnalyticsManager::GetBox(boxId); })
        .Function("EnterLoadingPage", &SendEvent<&AnalyticsManager::EnterLoadingPage>)
        .Function("ExitGameScene", &SendEvent<&AnalyticsManager::ExitGameScene>);

// --- Managers

SCRIPT_NAMESPACE(Manager)
    .Properties(SCRIPT_MEMBERS(Manager, Scene, Lua, Res, UI, Update, Handheld, Platform, Config, Http, EngineUtils,
                               Auth, LobbyTeamUtils))
    .Property("Logger", &NewLogger)
    .Property("Analytics", &NewAnalytics);

// --- Session

// Guests' tokens are stored differently, and only the account service knows whether the player is a guest.
static void UpdateToken(const std::string& refresh, const std::string& access) {
    GameData::UpdateToken(refresh, access, Services().Auth->IsGuest());
}
static void SetUserId(int32_t id) {
    GameData::SetUserId(id);
    TestUtils::SetUrl(GameAssetConfig::Instance().fsUrl, BaseConfig::Version(), id);
}
SCRIPT_NAMESPACE(GameData)
    .Properties(SCRIPT_MEMBERS(GameData, BattleOpenNewbieTip, BattleOpenPoisonTip, UserToken, NeedRefreshToken, UserId,
                               UserName, AvatarId, SkinId, AvatarItemId, HeroLevel, MasteryLevel, TotalStars))
    .Functions(SCRIPT_MEMBERS(GameData, SetUserName, SetAvatarId, ParseIntArguments, SetResultLuaData))
    .Property("Version", &BaseConfig::Version)
    .Function("UpdateToken", &UpdateToken)
    .Function("SetUserId", &SetUserId)
    .Property("AccessToken", &GameData::AccessToken, &GameData::SetAccessToken)
    .Function(
        "SetSkinId", +[](int32_t value) { GameData::SkinId = value; })
    .Function(
        "SetAvatarItemId", +[](int32_t value) { GameData::AvatarItemId = value; })
    .Function(
        "SetHeroLevel", +[](int32_t value) { GameData::HeroLevel = value; })
    .Function(
        "SetMasteryLevel", +[](int32_t value) { GameData::MasteryLevel = value; })
    .Function("SetTotalStars", +[](int32_t value) { GameData::TotalStars = value; });

SCRIPT_NAMESPACE(Settings) // settings stored on this device
    .Function("ServerKey", &GameSetting::ServerKey)
    .Function("SetInt", &engine::Settings::SetInt)
    .Function("GetText", &engine::Settings::GetText)
    .Function("SetText", &engine::Settings::SetText)
    .Function("GetInt", &engine::Settings::GetInt);

} // namespace client
