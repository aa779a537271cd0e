// What scripts may use of the client's managers. A class that isn't told here has its line beside it.
#include "client/framework/analytics_manager.h"
#include "client/framework/auth_manager.h"
#include "client/framework/config_manager.h"
#include "client/framework/constants.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/http_manager.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/manager.h"
#include "client/framework/object_tools.h"
#include "client/framework/platform_manager.h"
#include "client/framework/res_manager.h"
#include "client/framework/start_up.h"
#include "client/framework/time_utils.h"
#include "client/framework/ui_lua_view.h"
#include "client/framework/ui_manager.h"
#include "client/framework/update_manager.h"
#include "client/framework/version_info.h"
#include "client/framework/vorlan_tools.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/server_utils.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/base_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/head_asset_config.h"
#include "client/tables/icon_asset_config.h"
#include "client/tables/item_display_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "client/tables/team_asset_config.h"
#include "client/util/handheld_manager.h"
#include "client/widgets/ui_message_controller.h"
#include "engine/app/settings.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"

namespace client {

using common::Value;
using engine::Object;
using engine::ScriptValue;

// --- The log: Manager.Logger:LuaInfo("Bought", id)

struct Logger {};
static std::shared_ptr<Logger> NewLogger() { return std::make_shared<Logger>(); }
template <void (*Write)(LoggerManager::Pieces)>
static int WriteLine(lua_State* lua) { // its arguments behind the logger; nil leaves its place empty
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

// --- What the makers learn: Manager.Analytics:GetBox(7)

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
    .Property("Scene", &Manager::Scene)
    .Property("Logger", &NewLogger)
    .Property("Lua", &Manager::Lua)
    .Property("Res", &Manager::Res)
    .Property("UI", &Manager::UI)
    .Property("Update", &Manager::Update)
    .Property("Handheld", &Manager::Handheld)
    .Property("Analytics", &NewAnalytics)
    .Property("Platform", &Manager::Platform)
    .Property("Config", &Manager::Config)
    .Property("Http", &Manager::Http)
    .Property("EngineUtils", &Manager::EngineUtils)
    .Property("Auth", &Manager::Auth)
    .Property("LobbyTeamUtils", &Manager::LobbyTeamUtils);

static Object* LoadTemplate(ResManager& res, const std::string& key) { // to make instances of
    return const_cast<Object*>(res.LoadAssetSync<Object>(key));
}
static void LoadTemplateLater(ResManager& res, const std::string& key, std::function<void(Object*)> callback) {
    res.LoadAssetAsync<Object>(key, [callback = std::move(callback)](const Object* object) {
        if (callback) callback(const_cast<Object*>(object));
    });
}
SCRIPT_TYPE(ResManager)
    .Function("LoadAssetSync", &LoadTemplate)
    .Function("LoadAssetAsync", &LoadTemplateLater)
    .Function(
        "InstantiateSync", +[](ResManager& res, const std::string& key) { return res.InstantiateSync(key); })
    .Function(
        "InstantiateAsync",
        +[](ResManager& res, const std::string& key, std::function<void(Object*)> callback) {
            res.InstantiateAsync(key, std::move(callback));
        })
    .Function(
        "ReleaseAsset", +[](ResManager& res, const std::string& key) { res.ReleaseAsset(key); });

SCRIPT_TYPE(HotUpdateResult)
    .Field("Status", &HotUpdateResult::Status)
    .Field("TotalSize", &HotUpdateResult::TotalSize)
    .Field("Current", &HotUpdateResult::Current);
SCRIPT_TYPE(UpdateManager)
    .Function("CheckHardUpdate", &UpdateManager::CheckHardUpdate)
    .Function("CheckHotUpdate", &UpdateManager::CheckHotUpdate);

SCRIPT_TYPE(HandheldManager)
    .Function(
        "Haptic", +[](HandheldManager& hand, engine::Haptic preset) { hand.Haptic(preset); });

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
SCRIPT_TYPE(UILuaView) // UILuaView(table):Open "UIRoot" is Manager.UI:OpenUI(table, "UIRoot") for who keeps the view
    .Constructor<ScriptValue>()
    .Function(
        "Open", +[](std::shared_ptr<UILuaView> view, const std::string& root) { Manager::UI().OpenUI(view, root); })
    .Function(
        "Close", +[](UILuaView& view) { Manager::UI().CloseUI(&view); })
    .Property("UIObj", &UILuaView::UIObj)
    .Property("Table", &UILuaView::Table)
    .Property("Name", &UILuaView::Name)
    .Property("AssetPath", &UILuaView::AssetPath)
    .Property("Priority", &UILuaView::Priority)
    .Property("ViewStyle", &UILuaView::ViewStyle);
SCRIPT_TYPE(UIManager)
    .Function("OpenUI", &OpenUI)
    .Function("CloseUI", &CloseUI)
    .Function("CloseAllUI", &UIManager::CloseAllUI)
    .Function("ResetGame", &UIManager::ResetGame)
    .Function("AddToUICameraFocus", &UIManager::AddToUICameraFocus)
    .Function("GetUIRootWidth", &UIManager::GetUIRootWidth)
    .Function("SetAnchorsOffset", &UIManager::SetAnchorsOffset)
    .Property("MainUINode", &UIManager::MainUINode)
    .Property("UICameraFocus", &UIManager::UICameraFocus)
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
// From a key or from a template object.
static Object* AddGameObject(const ScriptValue& what, Object* parent, bool notDestroy) {
    if (what.IsText()) return ObjectTools::AddGameObject(what.As<std::string>(), parent, notDestroy);
    return ObjectTools::AddGameObject(what.As<engine::Ref<Object>>().Get(), parent, notDestroy);
}
static Object* AddUIGameObject(const ScriptValue& what, const std::string& rootName, bool notDestroy) {
    if (what.IsText()) return ObjectTools::AddUIGameObject(what.As<std::string>(), rootName, notDestroy);
    return ObjectTools::AddUIGameObject(what.As<engine::Ref<Object>>().Get(), rootName, notDestroy);
}
static int NewTable(lua_State* lua) {
    lua_newtable(lua);
    return 1;
}
static int KeysOf(lua_State* lua) {
    luaL_checktype(lua, 1, LUA_TTABLE);
    lua_newtable(lua);
    int count = 0;
    for (lua_pushnil(lua); lua_next(lua, 1); lua_pop(lua, 1)) {
        lua_pushvalue(lua, -2);
        lua_rawseti(lua, 2, ++count);
    }
    return 1;
}
SCRIPT_NAMESPACE(ObjectTools)
    .Function("AddGameObject", &AddGameObject)
    .Function("AddUIGameObject", &AddUIGameObject)
    .Function("FindTransform", &ObjectTools::FindTransform)
    .Function("Replace", &ObjectTools::Replace)
    .Raw("NewList", &NewTable)
    .Raw("NewDict", &NewTable)
    .Raw("DictKeys", &KeysOf)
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

SCRIPT_NAMESPACE(TimeUtils)
    .Function("NowTimeStamp", &TimeUtils::NowTimeStamp)
    .Function("NowLongTimeStamp", &TimeUtils::NowLongTimeStamp)
    .Function("LocalNowTimeStamp", &TimeUtils::LocalNowTimeStamp)
    .Function("LocalNowLongTimeStamp", &TimeUtils::LocalNowLongTimeStamp)
    .Function("GetOffsetHours", &TimeUtils::GetOffsetHours)
    .Function("GetTargetTimeStamp", &TimeUtils::GetTargetTimeStamp)
    .Function("GetTime", &TimeUtils::GetTime)
    .Function("GetLocalTime", &TimeUtils::GetLocalTime)
    .Function("GetTimeStr", &TimeUtils::GetTimeStr)
    .Function("DelayDo", &TimeUtils::DelayDo);

// --- The running battle. Games and frames can be told from nil, and that is all.

struct AvatarHandle {
    int32_t Index = 0, Version = 0;
    RECORD(AvatarHandle, 0, Index, Version)
};
static std::optional<std::vector<AvatarHandle>> GetAvatars() {
    auto found = VorlanTools::GetAvatars();
    if (!found) return {};
    std::vector<AvatarHandle> avatars;
    for (lockstep::EntityHandle each : *found) avatars.push_back({each.Index, each.Version});
    return avatars;
}
static int PushWhether(lua_State* lua, const void* thing) {
    thing ? lua_pushlightuserdata(lua, const_cast<void*>(thing)) : lua_pushnil(lua);
    return 1;
}
SCRIPT_NAMESPACE(VorlanTools)
    .Raw("GetVorlanGame", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetVorlanGame()); })
    .Raw("GetFrame", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetFrame()); })
    .Raw("GetFrameVerified", [](lua_State* lua) { return PushWhether(lua, VorlanTools::GetFrameVerified()); })
    .Function("GetAvatars", &GetAvatars);

// --- The session

template <int32_t& Variable>
static void Set(int32_t value) {
    Variable = value;
}
SCRIPT_NAMESPACE(GameData)
    .Field("BattleOpenNewbieTip", &GameData::BattleOpenNewbieTip)
    .Field("BattleOpenPoisonTip", &GameData::BattleOpenPoisonTip)
    .Function("UpdateToken", &GameData::UpdateToken)
    .Property("UserToken", &GameData::UserToken)
    .Property("AccessToken", &GameData::AccessToken, &GameData::SetAccessToken)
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
    .Function("SetSkinId", &Set<GameData::SkinId>)
    .Function("SetAvatarItemId", &Set<GameData::AvatarItemId>)
    .Function("SetHeroLevel", &Set<GameData::HeroLevel>)
    .Function("SetMasteryLevel", &Set<GameData::MasteryLevel>)
    .Function("SetTotalStars", &Set<GameData::TotalStars>)
    .Function("ParseIntArguments", &GameData::ParseIntArguments)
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
    .Field("Game", &ConfigManager::Game)
    .Field("Avatar", &ConfigManager::Avatar)
    .Field("Head", &ConfigManager::Head)
    .Field("Skin", &ConfigManager::Skin)
    .Field("Ability", &ConfigManager::Ability)
    .Field("Buff", &ConfigManager::Buff)
    .Field("Prop", &ConfigManager::Prop)
    .Field("Battle", &ConfigManager::Battle)
    .Field("Chest", &ConfigManager::Chest)
    .Field("ItemDisplay", &ConfigManager::ItemDisplay)
    .Field("Icon", &ConfigManager::Icon)
    .Field("Task", &ConfigManager::Task)
    .Field("Team", &ConfigManager::Team);
// By user id, what the backend tells of each.
static common::Task<ScriptValue> GetPlayerData(std::vector<int32_t> userIds) {
    auto players = co_await Constants::GetPlayerData(std::move(userIds));
    engine::Script& script = *LuaManager::Instance().LuaEnv();
    ScriptValue all = script.NewTable();
    ScriptValue put =
        script.Run("return function(all, id, name, value) all[id] = all[id] or {} all[id][name] = value end")[0];
    for (const auto& [id, values] : players)
        for (auto [name, value] : values) put(all, id, name, value);
    co_return all;
}
SCRIPT_NAMESPACE(Constants)
    .Property("MaxCount", &Constants::MaxCount)
    .Property("InGameScene", &Constants::InGameScene)
    .Function("GetNumStr", &Constants::GetNumStr)
    .Function("GetRatio", &Constants::GetRatio)
    .Function("ByteToMbOrKb", &Constants::ByteToMbOrKb)
    .Function("GetPlayerData", &GetPlayerData)
    .Function("SetAccountPrivacy", &Constants::SetAccountPrivacy)
    .Function("Logout", &Constants::Logout)
    .Function("GetAccountPrivacy", &Constants::GetAccountPrivacy);
SCRIPT_NAMESPACE(Settings).Function("SetInt", &engine::Settings::SetInt); // what is kept on this device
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
