// What scripts may use of the client's managers. A class that isn't told here has its line beside it.
#include "client/framework/auth_manager.h"
#include "client/framework/config_manager.h"
#include "client/framework/constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/http_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/manager.h"
#include "client/framework/object_tools.h"
#include "client/framework/platform_manager.h"
#include "client/framework/res_manager.h"
#include "client/framework/start_up.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/server_utils.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/base_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/widgets/ui_message_controller.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

using common::Value;
using engine::Object;
using engine::ScriptValue;

SCRIPT_NAMESPACE(Manager)
    .Property("Scene", &Manager::Scene)
    .Property("Lua", &Manager::Lua)
    .Property("UI", &Manager::UI)
    .Property("Platform", &Manager::Platform)
    .Property("Config", &Manager::Config)
    .Property("Http", &Manager::Http)
    .Property("EngineUtils", &Manager::EngineUtils)
    .Property("Auth", &Manager::Auth)
    .Property("LobbyTeamUtils", &Manager::LobbyTeamUtils);

// --- Scenes, events, views

static void LoadScene(DuvSceneManager& scenes, const std::string& name, Value options) {
    scenes.LoadScene(name, std::move(options));
}
SCRIPT_TYPE(DuvSceneManager)
    .Function("LoadScene", &LoadScene)
    .Field("Options", &DuvSceneManager::Options)
    .Property("CurrentSceneName", &DuvSceneManager::CurrentSceneName)
    .Field("PreviousSceneName", &DuvSceneManager::PreviousSceneName);

static void DispatchEvent(const std::string& name, std::vector<Value> args) { GameEvent::DispatchEvent(name, args); }
SCRIPT_NAMESPACE(GameEvent).Function("DispatchEvent", &DispatchEvent);

SCRIPT_TYPE(LuaManager)
    .Function("SetDispatchLuaEventFunc", &LuaManager::SetDispatchLuaEventFunc)
    .Function("ReloadModule", &LuaManager::ReloadModule)
    .Function("UnloadModule", &LuaManager::UnloadModule);

static void OpenUI(UIManager& ui, ScriptValue view, const std::string& root) { ui.OpenUI(std::move(view), root); }
static void CloseUI(UIManager& ui, ScriptValue view) { ui.CloseUI(view); }
static engine::Component* MessageBox(UIManager& ui) { return ui.messageBox.Get(); }
SCRIPT_TYPE(UIManager)
    .Function("OpenUI", &OpenUI)
    .Function("CloseUI", &CloseUI)
    .Function("Open", &UIManager::Open)
    .Function("Close", &UIManager::Close)
    .Property("messageBox", &MessageBox)
    .Property("MainCameraObj", &UIManager::MainCameraObj)
    .Property("UICameraObj", &UIManager::UICameraObj);

// --- Languages

SCRIPT_NAMESPACE(BaseConfig)
    .Property("OpenLanguages", &BaseConfig::OpenLanguages)
    .Property("languageKey", &BaseConfig::languageKey, &BaseConfig::SetLanguageKey);
SCRIPT_NAMESPACE(MultilingualAssetConfig).Function("GetContentByKey", &MultilingualAssetConfig::GetContentByKey);

// --- Scene objects

static engine::Component* AddComponent(Object& object, const engine::ClassInfo* type) {
    return type ? ObjectTools::AddComponent(object, *type) : nullptr;
}
static engine::Component* GetComponent(Object& object, const engine::ClassInfo* type) {
    return type ? ObjectTools::GetComponent(object, *type) : nullptr;
}
SCRIPT_NAMESPACE(ObjectTools)
    .Function("FindGameObject", &ObjectTools::FindGameObject)
    .Function("RemoveGameObject", &ObjectTools::RemoveGameObject)
    .Function("AddComponent", &AddComponent)
    .Function("GetComponent", &GetComponent)
    .Function("AwaitForMs", &ObjectTools::AwaitForMs);

static bool IsNull(lua_State* lua, int index) {
    const engine::AnyRef* ref = engine::FindRef(lua, index);
    return ref ? !*ref : lua_isnoneornil(lua, index);
}
static int TellIsNull(lua_State* lua) {
    lua_pushboolean(lua, IsNull(lua, 1));
    return 1;
}
SCRIPT_NAMESPACE(EngineObjectExtend)
    .Raw("IsNull", &TellIsNull)
    .Function("FindChild", &FindChild)
    .Function("SetActiveAnim", &SetActiveAnim)
    .Function("Hide", &Hide);

// --- The session

SCRIPT_NAMESPACE(GameData)
    .Field("BattleOpenNewbieTip", &GameData::BattleOpenNewbieTip)
    .Field("BattleOpenPoisonTip", &GameData::BattleOpenPoisonTip)
    .Function("UpdateToken", &GameData::UpdateToken)
    .Property("UserToken", &GameData::UserToken)
    .Property("NeedRefreshToken", &GameData::NeedRefreshToken)
    .Property("UserId", &GameData::UserId)
    .Function("SetUserId", &GameData::SetUserId)
    .Property("UserName", &GameData::UserName)
    .Function("SetUserName", &GameData::SetUserName)
    .Property("AvatarId", &GameData::AvatarId)
    .Function("SetAvatarId", &GameData::SetAvatarId)
    .Field("SkinId", &GameData::SkinId)
    .Field("AvatarItemId", &GameData::AvatarItemId)
    .Field("HeroLevel", &GameData::HeroLevel)
    .Field("MasteryLevel", &GameData::MasteryLevel)
    .Field("TotalStars", &GameData::TotalStars)
    .Property("Version", &GameData::Version)
    .Function("SetResultLuaData", &GameData::SetResultLuaData);

static common::Task<std::string> GetRequest(HttpManager& http, const std::string& path, const std::string& query,
                                            bool isSilence, HttpManager::Callback callback) {
    return http.GetRequest(path, query, isSilence, std::move(callback));
}
static common::Task<std::string> PostRequest(HttpManager& http, const std::string& path, const std::string& body,
                                             bool isSilence, HttpManager::Callback callback) {
    return http.PostRequest(path, body, isSilence, std::move(callback));
}
SCRIPT_TYPE(HttpManager)
    .Property("Token", &HttpManager::Token, &HttpManager::SetToken)
    .Function("GetRequest", &GetRequest)
    .Function("PostRequest", &PostRequest);

SCRIPT_TYPE(ConfigManager)
    .Function("EnterLobbyConfigInit", &ConfigManager::EnterLobbyConfigInit)
    .Field("Avatar", &ConfigManager::Avatar)
    .Field("Skin", &ConfigManager::Skin)
    .Field("Ability", &ConfigManager::Ability)
    .Field("Chest", &ConfigManager::Chest);
SCRIPT_NAMESPACE(Constants)
    .Function("Logout", &Constants::Logout)
    .Function("GetAccountPrivacy", &Constants::GetAccountPrivacy);
SCRIPT_NAMESPACE(StartUp).Function("CloseView", &StartUp::CloseView);
SCRIPT_NAMESPACE(VersionInfo)
    .Property("LocalVersion", &VersionInfo::LocalVersion)
    .Property("RemoteVersion", &VersionInfo::RemoteVersion);

// --- Servers, team rooms, modes

SCRIPT_NAMESPACE(ServerUtils)
    .Function("SetUnlockNodes", &ServerUtils::SetUnlockNodes)
    .Function("CheckBastNodeAsync", &ServerUtils::CheckBastNodeAsync)
    .Function("UpdateServerInfoAsync", &ServerUtils::UpdateServerInfoAsync)
    .Property("NodeName", &ServerUtils::NodeName, &ServerUtils::SetNodeName)
    .Property("Node", &ServerUtils::Node)
    .Field("ActiveNodes", &ServerUtils::ActiveNodes);

SCRIPT_NAMESPACE(MatchUtils)
    .Property("ModeData", &MatchUtils::ModeData)
    .Function("SetModeById", &MatchUtils::SetModeById)
    .Field("StartMatchTime", &MatchUtils::StartMatchTime);

// A record that holds what only JSON tells: as a table.
template <class T>
static ScriptValue AsTable(const T& record) {
    return LuaManager::Instance().LuaEnv()->Run("return JSONNode.Parse").at(0)(common::ToJson(record)).at(0);
}
static ScriptValue GetPlayerCustomData(LobbyTeamUtils& team, int32_t userId) {
    return AsTable(team.GetPlayerCustomData(userId));
}
static void SendMessage(LobbyTeamUtils& team, const ChatContent& content, int32_t channel, int32_t receiver) {
    team.SendMessage(content, channel, receiver);
}
// The oldest first; none when the service doesn't answer.
static void GetChatHistory(LobbyService& service, std::function<void(std::vector<ChatMessage>)> callback) {
    service.GetChatHistoryAsync([callback = std::move(callback)](const auto& result) {
        callback(result && result->Data ? *result->Data : std::vector<ChatMessage>());
    });
}
SCRIPT_TYPE(LobbyService).Function("GetChatHistoryAsync", &GetChatHistory);
static LobbyService* Service(LobbyTeamUtils& team) { return &team.LobbyService; }
SCRIPT_NAMESPACE(ChatContent).Function("Create", &ChatContent::Create);
SCRIPT_TYPE(LobbyTeamUtils)
    .Function("Connect", &LobbyTeamUtils::Connect)
    .Function("Disconnect", &LobbyTeamUtils::Disconnect)
    .Field("isConnect", &LobbyTeamUtils::isConnect)
    .Property("LobbyService", &Service)
    .Property("IsInRoom", &LobbyTeamUtils::IsInRoom)
    .Property("RoomData", &LobbyTeamUtils::RoomData)
    .Function("QuickCreateRoom", &LobbyTeamUtils::QuickCreateRoom)
    .Function("JoinRoom", &LobbyTeamUtils::JoinRoom)
    .Function("LeaveRoom", &LobbyTeamUtils::LeaveRoom)
    .Function("KickPlayer", &LobbyTeamUtils::KickPlayer)
    .Function("UpdatePlayer", &LobbyTeamUtils::UpdatePlayer)
    .Function("QuickUpdateRoomMode", &LobbyTeamUtils::QuickUpdateRoomMode)
    .Function("IsHostByUserId", &LobbyTeamUtils::IsHostByUserId)
    .Function("GetPlayerCustomData", &GetPlayerCustomData)
    .Function("SendMessage", &SendMessage)
    .Field("OnConnectCallback", &LobbyTeamUtils::OnConnectCallback)
    .Field("OnJoinRoomCallback", &LobbyTeamUtils::OnJoinRoomCallback);

} // namespace client
