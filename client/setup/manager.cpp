#include "client/setup/manager.h"

#include "client/effects/handheld_manager.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/lua_manager.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/auth_manager.h"
#include "client/net/http_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/platform_manager.h"
#include "client/setup/config_manager.h"
#include "client/setup/update_manager.h"

namespace client::Manager {

DuvSceneManager& Scene() { return DuvSceneManager::Instance(); }
LuaManager& Lua() { return LuaManager::Instance(); }
ResManager& Res() { return ResManager::Instance(); }
UIManager& UI() { return UIManager::Instance(); }
UpdateManager& Update() { return UpdateManager::Instance(); }
PlatformManager& Platform() { return PlatformManager::Instance(); }
ConfigManager& Config() { return ConfigManager::Instance(); }
HttpManager& Http() { return HttpManager::Instance(); }
EngineLuaUtils& EngineUtils() { return EngineLuaUtils::Instance(); }
HandheldManager& Handheld() { return HandheldManager::Instance(); }
std::shared_ptr<AuthManager> Auth() { return AuthManager::Create(); }
client::LobbyTeamUtils& LobbyTeamUtils() { return client::LobbyTeamUtils::Instance(); }

} // namespace client::Manager
