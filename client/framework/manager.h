#pragma once
#include <memory>

// The one road to the client's managers, for code and scripts:  Manager::UI().OpenUI(view, "UIRoot");
// Include the header of the manager that you use: res_manager.h, ui_manager.h, ...
namespace client {

class AuthManager;
class ConfigManager;
class DuvSceneManager;
class EngineLuaUtils;
class HandheldManager;
class HttpManager;
class LobbyTeamUtils;
class LuaManager;
class PlatformManager;
class ResManager;
class UIManager;
class UpdateManager;

namespace Manager {

DuvSceneManager& Scene();
LuaManager& Lua();
ResManager& Res();
UIManager& UI();
UpdateManager& Update();
PlatformManager& Platform();
ConfigManager& Config();
HttpManager& Http();
EngineLuaUtils& EngineUtils();
HandheldManager& Handheld();
std::shared_ptr<AuthManager> Auth(); // a new one for each sign-in
LobbyTeamUtils& LobbyTeamUtils();

} // namespace Manager
} // namespace client
