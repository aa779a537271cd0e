// What scripts may use of the client's managers. A class that isn't told here has its line beside it.
#include "client/bridge/vorlan_tools.h"
#include "client/effects/handheld_manager.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/object_tools.h"
#include "client/framework/res_manager.h"
#include "client/framework/small_helpers.h"
#include "client/framework/time_utils.h"
#include "client/framework/ui_lua_view.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/analytics_manager.h"
#include "client/net/auth_manager.h"
#include "client/net/http_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/platform_manager.h"
#include "client/net/server_utils.h"
#include "client/screens/constants.h"
#include "client/setup/config_manager.h"
#include "client/setup/manager.h"
#include "client/setup/start_up.h"
#include "client/setup/update_manager.h"
#include "client/tables/ability_asset_config.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/base_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/buff_asset_config.h"
#include "client/tables/chest_asset_config.h"
#include "client/tables/effect_asset_config.h"
#include "client/tables/game_asset_config.h"
#include "client/tables/game_mode_asset_config.h"
#include "client/tables/head_asset_config.h"
#include "client/tables/icon_asset_config.h"
#include "client/tables/item_display_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/newbie_asset_config.h"
#include "client/tables/prize_config.h"
#include "client/tables/prop_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/tables/task_asset_config.h"
#include "client/tables/team_asset_config.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/widget_tools.h"
#include "engine/app/settings.h"
#include "engine/reflect/vectors.h"
#include "engine/script/bind.h"
#include "engine/ui/rectangle.h"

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
    .Properties(SCRIPT_MEMBERS(Manager, Scene, Lua, Res, UI, Update, Handheld, Platform, Config, Http, EngineUtils,
                               Auth, LobbyTeamUtils))
    .Property("Logger", &NewLogger)
    .Property("Analytics", &NewAnalytics);

// Owners are names here; "" is none.
static Object* LoadTemplate(ResManager& res, const std::string& key, const std::string& owner) { // to make instances of
    return const_cast<Object*>(res.LoadAssetSync<Object>(key, owner));
}
static void LoadTemplateLater(ResManager& res, const std::string& key, std::function<void(Object*)> callback,
                              const std::string& owner) {
    auto call = [callback = std::move(callback)](const Object* object) {
        if (callback) callback(const_cast<Object*>(object));
    };
    res.LoadAssetAsync<Object>(key, std::move(call), owner);
}
SCRIPT_TYPE(ResManager)
    .Function("LoadAssetSync", &LoadTemplate)
    .Function("LoadAssetAsync", &LoadTemplateLater)
    .Function(
        "InstantiateSync", +[](ResManager& res, const std::string& key,
                               const std::string& owner) { return res.InstantiateSync(key, owner); })
    .Function(
        "InstantiateAsync", +[](ResManager& res, const std::string& key, std::function<void(Object*)> callback,
                                const std::string& owner) { res.InstantiateAsync(key, std::move(callback), owner); })
    .Function(
        "ReleaseAsset", +[](ResManager& res, const std::string& key) { res.ReleaseAsset(key); });

SCRIPT_TYPE(HotUpdateResult).Properties(SCRIPT_MEMBERS(HotUpdateResult, Status, TotalSize, Current));
SCRIPT_TYPE(UpdateManager).Functions(SCRIPT_MEMBERS(UpdateManager, CheckHardUpdate, CheckHotUpdate));

SCRIPT_TYPE(HandheldManager)
    .Function(
        "Haptic", +[](HandheldManager& hand, engine::Haptic preset) { hand.Haptic(preset); });

// --- Scenes, events, views

static void LoadScene(DuvSceneManager& scenes, const std::string& name, Value options) {
    scenes.LoadScene(name, std::move(options));
}
SCRIPT_TYPE(DuvSceneManager)
    .Properties(SCRIPT_MEMBERS(DuvSceneManager, Options, CurrentSceneName, PreviousSceneName))
    .Function("LoadScene", &LoadScene);

static void DispatchEvent(const std::string& name, std::vector<Value> args) { GameEvent::DispatchEvent(name, args); }
SCRIPT_NAMESPACE(GameEvent).Function("DispatchEvent", &DispatchEvent);

SCRIPT_TYPE(LuaManager).Functions(SCRIPT_MEMBERS(LuaManager, SetDispatchLuaEventFunc, ReloadModule, UnloadModule));

static void OpenUI(UIManager& ui, ScriptValue view, const std::string& root) { ui.OpenUI(std::move(view), root); }
static void CloseUI(UIManager& ui, ScriptValue view) { ui.CloseUI(view); }
static engine::Component* MessageBox(UIManager&) { return &UIMessageController::Instance(); }
// UILuaView(table):Open "UIRoot" is Manager.UI:OpenUI(table, "UIRoot") for who keeps the view.
SCRIPT_TYPE(UILuaView)
    .Properties(SCRIPT_MEMBERS(UILuaView, UIObj, Table, Name, AssetPath, Priority, ViewStyle))
    .Constructor<ScriptValue>()
    .Function(
        "Open", +[](std::shared_ptr<UILuaView> view, const std::string& root) { Manager::UI().OpenUI(view, root); })
    .Function(
        "Close", +[](UILuaView& view) { Manager::UI().CloseUI(&view); });
SCRIPT_TYPE(UIManager)
    .Properties(SCRIPT_MEMBERS(UIManager, MainUINode, UICameraFocus, MainCameraObj, UICameraObj, UIGameInfo50))
    .Functions(SCRIPT_MEMBERS(UIManager, CloseAllUI, ResetGame, AddToUICameraFocus, GetUIRootWidth, SetAnchorsOffset,
                              Open, Close))
    .Function("OpenUI", &OpenUI)
    .Function("CloseUI", &CloseUI)
    .Property("messageBox", &MessageBox);

// --- Languages

SCRIPT_NAMESPACE(BaseConfig)
    .Properties(SCRIPT_MEMBERS(BaseConfig, OpenLanguages))
    .Property("languageKey", &BaseConfig::languageKey, &BaseConfig::SetLanguageKey);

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
static void AwaitForMs(int32_t ms, std::function<void()> action) { TimeUtils::DelayDo(std::move(action), ms); }
SCRIPT_NAMESPACE(ObjectTools)
    .Functions(SCRIPT_MEMBERS(ObjectTools, FindTransform, Replace, FindGameObject, RemoveGameObject))
    .Function("AwaitForMs", &AwaitForMs)
    .Function("SetHeight", &engine::SetHeight)
    .Function("AddGameObject", &AddGameObject)
    .Function("AddUIGameObject", &AddUIGameObject)
    .Raw("NewList", &NewTable)
    .Raw("NewDict", &NewTable)
    .Raw("DictKeys", &KeysOf)
    .Function("AddComponent", &AddComponent)
    .Function("GetComponent", &GetComponent);

static bool IsNull(lua_State* lua, int index) {
    const engine::AnyRef* ref = engine::FindRef(lua, index);
    return ref ? !*ref : lua_isnoneornil(lua, index);
}
static int TellIsNull(lua_State* lua) {
    lua_pushboolean(lua, IsNull(lua, 1));
    return 1;
}
static Object* FindNamed(Object* object, const std::string& name, bool recursively) { // without a name: itself
    return name.empty() ? object : FindChild(object, name, recursively);
}
SCRIPT_NAMESPACE(EngineObjectExtend)
    .Raw("IsNull", &TellIsNull)
    .Function("FindChild", &FindNamed)
    .Function("FindGameObject", &FindNamed)
    .Function("SetActiveAnim", &SetActiveAnim)
    .Function("Hide", &Hide);

SCRIPT_NAMESPACE(TimeUtils).Functions(SCRIPT_MEMBERS(TimeUtils, NowTimeStamp, NowLongTimeStamp, LocalNowTimeStamp,
                                                     LocalNowLongTimeStamp, GetOffsetHours, GetTargetTimeStamp, GetTime,
                                                     GetLocalTime, GetTimeStr, DelayDo));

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

// Who signs in is told to the makers' reports and to the account service, which knows whether he is a guest.
static void UpdateToken(const std::string& refresh, const std::string& access) {
    GameData::UpdateToken(refresh, access, Services().Auth->IsGuest());
}
static void SetUserId(int32_t id) {
    GameData::SetUserId(id);
    TestUtils::SetUrl(GameAssetConfig::Instance().fsUrl, BaseConfig::Version(), id);
}
static void SetUserName(const std::string& name) {
    GameData::SetUserName(name);
    AuthManager::UpdatePlayerName(name);
}
SCRIPT_NAMESPACE(GameData)
    .Properties(SCRIPT_MEMBERS(GameData, BattleOpenNewbieTip, BattleOpenPoisonTip, UserToken, NeedRefreshToken, UserId,
                               UserName, AvatarId, SkinId, AvatarItemId, HeroLevel, MasteryLevel, TotalStars))
    .Functions(SCRIPT_MEMBERS(GameData, SetAvatarId, ParseIntArguments, SetResultLuaData))
    .Property("Version", &BaseConfig::Version)
    .Function("UpdateToken", &UpdateToken)
    .Function("SetUserId", &SetUserId)
    .Function("SetUserName", &SetUserName)
    .Property("AccessToken", &GameData::AccessToken, &GameData::SetAccessToken)
    .Function(
        "SetSkinId", +[](int32_t value) { GameData::SkinId = value; })
    .Function(
        "SetAvatarItemId", +[](int32_t value) { GameData::AvatarItemId = value; })
    .Function(
        "SetHeroLevel", +[](int32_t value) { GameData::HeroLevel = value; })
    .Function(
        "SetMasteryLevel", +[](int32_t value) { GameData::MasteryLevel = value; })
    .Function(
        "SetTotalStars", +[](int32_t value) { GameData::TotalStars = value; });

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
    .Properties(SCRIPT_MEMBERS(ConfigManager, Game, Multilingual, Avatar, Head, Skin, Ability, Buff, Prop, Battle,
                               Effect, Chest, ItemDisplay, Icon, Task, Newbie, Team, Prize))
    .Functions(SCRIPT_MEMBERS(ConfigManager, EnterLobbyConfigInit));
SCRIPT_NAMESPACE(Constants)
    .Properties(SCRIPT_MEMBERS(Constants, MaxCount))
    .Property("InGameScene", &DuvSceneManager::InGameScene)
    .Function("GetNumStr", &GetNumStr)
    .Functions(SCRIPT_MEMBERS(Constants, GetRatio, ByteToMbOrKb, SetAccountPrivacy, Logout, GetAccountPrivacy,
                              GetPlayerData)); // by user id, what the backend tells of each
SCRIPT_NAMESPACE(Settings)                     // what is kept on this device
    .Function("SetInt", &engine::Settings::SetInt)
    .Function("GetInt", &engine::Settings::GetInt);
SCRIPT_NAMESPACE(StartUp).Functions(SCRIPT_MEMBERS(StartUp, CloseView));
SCRIPT_NAMESPACE(VersionInfo).Properties(SCRIPT_MEMBERS(VersionInfo, LocalVersion, RemoteVersion));

// --- Servers, team rooms, modes

SCRIPT_NAMESPACE(ServerUtils)
    .Properties(SCRIPT_MEMBERS(ServerUtils, Node, ActiveNodes))
    .Functions(SCRIPT_MEMBERS(ServerUtils, SetUnlockNodes, CheckBastNodeAsync, UpdateServerInfoAsync, GetNodeByName))
    .Property("NodeName", &ServerUtils::NodeName, &ServerUtils::SetNodeName);

// A record that holds what only JSON tells: as a table.
template <class T>
static ScriptValue AsTable(const T& record) {
    return LuaManager::Instance().LuaEnv()->Run("return JSONNode.Parse").at(0)(common::ToJson(record)).at(0);
}

// A battle to come back to: none, or where it is.
static common::Task<ScriptValue> CheckRoom() {
    auto check = MatchUtils::CheckRoomAsync();
    const auto room = co_await check;
    co_return room ? AsTable(*room) : ScriptValue();
}
SCRIPT_NAMESPACE(MatchUtils)
    .Properties(SCRIPT_MEMBERS(MatchUtils, StartMatchTime, SuccessMatchTime, ModeData, IsReward))
    .Functions(SCRIPT_MEMBERS(MatchUtils, SetModeById, SetModeByQueueName, Match, CancelMatch, CompleteMatch, Connect,
                              LeaveMatch))
    .Function("CheckRoomAsync", &CheckRoom);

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
static void FilterRecruitList(LobbyService& service, const RecruitFilterRequest& filter,
                              std::function<void(std::vector<LobbyRoom>)> callback) {
    service.FilterRecruitListAsync(filter, [callback = std::move(callback)](const auto& result) {
        callback(result && result->Data ? *result->Data : std::vector<LobbyRoom>());
    });
}
static void GetFriendStates(LobbyService& service, std::vector<int32_t> userIds,
                            std::function<void(std::vector<FriendStateUpdate>)> callback) {
    service.GetFriendStatesAsync(std::move(userIds), [callback = std::move(callback)](const auto& result) {
        callback(result && result->Data ? *result->Data : std::vector<FriendStateUpdate>());
    });
}
SCRIPT_TYPE(LobbyService)
    .Function("GetFriendStatesAsync", &GetFriendStates)
    .Function("GetChatHistoryAsync", &GetChatHistory)
    .Function("FilterRecruitListAsync", &FilterRecruitList);
static LobbyService* Service(LobbyTeamUtils& team) { return &team.LobbyService; }
SCRIPT_ENUM(ChatContentType);
SCRIPT_ENUM(ChatMsgChannel);
SCRIPT_NAMESPACE(ChatContent).Functions(SCRIPT_MEMBERS(ChatContent, Create));
SCRIPT_TYPE(LobbyTeamUtils)
    .Properties(SCRIPT_MEMBERS(LobbyTeamUtils, isConnect, IsInRoom, RoomData, OnConnectCallback, OnCreateRoomCallback,
                               OnJoinRoomCallback, OnLeaveRoomCallback, OnUpdateRoomCallback, OnUpdatePlayerCallback,
                               OnKickOutCallback, OnChatCallback))
    .Functions(SCRIPT_MEMBERS(LobbyTeamUtils, Connect, Disconnect, QuickCreateRoom, JoinRoom, LeaveRoom, KickPlayer,
                              UpdatePlayer, QuickUpdateRoomMode, UpdateRoomRecruitInfo, IsHostByUserId))
    .Property("LobbyService", &Service)
    .Function("GetPlayerCustomData", &GetPlayerCustomData)
    .Function("SendMessage", &SendMessage);

} // namespace client
