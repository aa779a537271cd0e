#pragma once
#include <memory>

// All managers in one namespace, for scripts:  Manager.UI:OpenUI(view, "UIRoot")
// C++ code uses the managers directly:  UIManager::Instance().OpenUI(view, "UIRoot");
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
std::shared_ptr<AuthManager> Auth(); // a new one for each login
LobbyTeamUtils& LobbyTeamUtils();

} // namespace Manager
} // namespace client
