#pragma once
#include <memory>

// All managers by one road, as scripts have them:  Manager.UI:OpenUI(view, "UIRoot")
// Other rooms use the manager itself:  UIManager::Instance().OpenUI(view, "UIRoot");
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
