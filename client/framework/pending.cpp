// Weak bodies of what is declared here and in the tables and not written yet: the real ones win.
#include "client/framework/auth_manager.h"
#include "client/framework/config_manager.h"
#include "client/framework/constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/http_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/manager.h"
#include "client/framework/platform_manager.h"
#include "client/framework/start_up.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/lobby_team_utils.h"
#include "client/tables/base_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "common/errors.h"

#define WEAK __attribute__((weak))
#define PENDING \
    { throw common::InvalidOperationError(std::string(__func__) + " isn't written yet."); }

namespace client {

// clang-format off
WEAK void SetActiveAnim(Object&, bool, std::function<void()>) PENDING
WEAK void Hide(Object&, std::function<void()>) PENDING
WEAK void StartUp::CloseView() PENDING
WEAK std::string VersionInfo::LocalVersion() PENDING
WEAK std::string VersionInfo::RemoteVersion() PENDING
WEAK void ConfigManager::EnterLobbyConfigInit(Callback) PENDING
WEAK common::Task<std::string> HttpManager::GetRequest(std::string, std::string, bool, Callback) PENDING
WEAK common::Task<std::string> HttpManager::PostRequest(std::string, std::string, bool, Callback) PENDING
WEAK void Constants::Logout() PENDING
WEAK const std::vector<AssetOpenLanguageData>& BaseConfig::OpenLanguages() PENDING
WEAK const std::string& BaseConfig::languageKey() PENDING
WEAK void BaseConfig::SetLanguageKey(const std::string&) PENDING
WEAK const std::string& MultilingualAssetConfig::GetContentByKey(const std::string&) PENDING

namespace GameData {
WEAK int32_t SkinId = 0, AvatarItemId = 0, HeroLevel = 0, MasteryLevel = 0, TotalStars = 0;
WEAK void UpdateToken(std::string_view, std::string_view) PENDING
WEAK bool NeedRefreshToken() PENDING
WEAK std::string UserToken() PENDING
WEAK int32_t UserId() PENDING
WEAK void SetUserId(int32_t) PENDING
WEAK const std::string& UserName() PENDING
WEAK void SetUserName(const std::string&) PENDING
WEAK int32_t AvatarId() PENDING
WEAK void SetAvatarId(int32_t) PENDING
WEAK int32_t Version() PENDING
WEAK void SetResultLuaData(const std::string&) PENDING
} // namespace GameData

namespace Manager {
WEAK DuvSceneManager& Scene() { return DuvSceneManager::Instance(); }
WEAK LuaManager& Lua() { return LuaManager::Instance(); }
WEAK UIManager& UI() { return UIManager::Instance(); }
WEAK PlatformManager& Platform() { return PlatformManager::Instance(); }
WEAK ConfigManager& Config() { return ConfigManager::Instance(); }
WEAK HttpManager& Http() { return HttpManager::Instance(); }
WEAK EngineLuaUtils& EngineUtils() { return EngineLuaUtils::Instance(); }
WEAK std::shared_ptr<AuthManager> Auth() { return AuthManager::Create(); }
WEAK client::LobbyTeamUtils& LobbyTeamUtils() { return client::LobbyTeamUtils::Instance(); }
} // namespace Manager
// clang-format on

} // namespace client
