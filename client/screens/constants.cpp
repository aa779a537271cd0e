#include "client/screens/constants.h"

#include <algorithm>
#include <cmath>

#include "client/bridge/local_input.h"
#include "client/effects/runtime_info.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_data.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/time_utils.h"
#include "client/framework/ui_manager.h"
#include "client/net/auth_manager.h"
#include "client/net/battle_log_data.h"
#include "client/net/battle_match_data.h"
#include "client/net/http_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_manager.h"
#include "client/net/match_utils.h"
#include "client/net/net_host.h"
#include "client/net/voice_chat.h"
#include "client/screens/game_load_utils.h"
#include "client/screens/lost_battle.h"
#include "client/screens/player_settings.h"
#include "client/screens/ui_set.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/widget_tools.h"
#include "common/format.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/app/credentials.h"
#include "engine/script/bind.h"
#include "wire/service_records.h"

namespace client::Constants {

using common::Format;
using common::Task;

int32_t MaxCount() {
    constexpr int32_t limit = 21;
    return Host().InGame() ? std::min(BattleMatchData::PlayerCount, limit) : limit;
}
std::string GetRatio(float num) {
    return std::fmod(num, 10.f) == 0 ? std::to_string(int(num / 10)) : Format("{0}", num / 10);
}
std::string ByteToMbOrKb(uint64_t bytes) {
    constexpr uint64_t mebibyte = 1 << 20;
    if (bytes <= mebibyte) return Format("{0:F0}K", double(bytes) / 1024);
    return Format("{0}M", std::round(double(bytes) / double(mebibyte) * 10) / 10);
}
bool IsShowFPS() { return RuntimeInfo::ShowsFrameRate(); }
void SetIsShowFPS(bool isShown) { RuntimeInfo::SetShowsFrameRate(isShown); }

// --- The flow between battle, lobby and login

void InitLobby() {
    LocalInput::Hide();
    common::EndLifetime(common::Lifetime::Battle);
    BattleMatchData::TargetModelId = 1;
    BattleLogData::UpdateStartJoinMatchLogTime(true);
}

void ToLogin() {
    UISet::Hide();
    engine::Credentials::Delete("Local_Refresh_Token");
    MatchUtils::EndConnection(); // first: a session that ends while it is connected gives up the player's place
    LostBattle::ResetGame();
    GameLoadUtils::SetMapData(GameLoadUtils::Map); // cancels the loading of a battle
    MatchManager::Instance().ForgetMatch();
    LobbyTeamUtils::Instance().Disconnect(true, nullptr);
    UIMessageController::Instance().CloseAllMessageBox();
    LuaManager::Instance().DispatchLuaEvent("Fcm_Clear"); // while the player's token is still set
    HttpManager::Instance().SetToken("");
    HttpManager::Instance().SetRequestCount(0);
    common::EndLifetime(common::Lifetime::Player);
    DuvSceneManager::Instance().LoadScene("Login");
    VoiceChatControl::UnInit();
    SetIsShowFPS(true);
}
void Logout() {
    ToLogin();
    GameData::ClearTokens(); // the next player must not be signed in with a stored token
    AuthManager::Leave();
}

// --- Backend requests

static void LogHttp(const std::string& line) {
    if (GameAssetConfig::IsOpenHttpLog) common::SimLog::Info("{0}", line);
}

// The field "data" of a response, valid as long as the document. Null if it is missing.
static const common::JsonValue* DataOf(std::optional<common::JsonDocument>& document, const std::string& answer) {
    if (answer.empty()) return nullptr;
    document = common::JsonDocument::Parse(answer, "answer");
    const common::JsonValue* data = common::FindIgnoringCase(document->Root().AsObject(), "data");
    return data && !data->IsNull() ? data : nullptr;
}

static common::Value ToPlain(const common::JsonValue& json) {
    using Kind = common::JsonValue::Kind;
    switch (json.GetKind()) {
    case Kind::Null:
        return {};
    case Kind::Bool:
        return json.AsBool();
    case Kind::Number:
        return json.Text().find_first_of(".eE") == std::string_view::npos ? common::Value(json.AsInt())
                                                                          : common::Value(json.AsDouble());
    case Kind::Text:
        return std::string(json.Text());
    default: // nested values stay JSON text
        return common::ToCompactText(json);
    }
}

Task<std::map<int32_t, PlayerValues>> GetPlayerData(std::vector<int32_t> userIds) {
    common::JsonWriter body(true);
    body.Object().Name("userIds").List();
    for (int32_t id : userIds) body.Value(id);
    std::string json = body.End().End().Text();
    std::string answer = co_await HttpManager::Instance().PostAsyncByTask("personal/outline/find_all", json, true);
    LogHttp("personal/outline/find_all______" + json + "___" + answer);
    std::map<int32_t, PlayerValues> players;
    std::optional<common::JsonDocument> document;
    if (const common::JsonValue* data = DataOf(document, answer))
        for (const common::JsonValue& each : data->AsList()) {
            const common::JsonValue* id = each.AsObject().Find("userId");
            if (!id) throw common::KeyNotFoundError();
            if (id->IsNull()) continue;
            PlayerValues values;
            for (const common::JsonValue& value : each) values.Set(std::string(value.Name()), ToPlain(value));
            if (!players.emplace(int32_t(id->AsInt(INT32_MIN, INT32_MAX)), std::move(values)).second)
                throw common::ArgumentError("An item with the same key has already been added.");
        }
    co_return players;
}

static Task<> Post(std::string path, std::string body) {
    std::string answer = co_await HttpManager::Instance().PostAsyncByTask(path, body, true);
    LogHttp(path + "______" + body + "___" + answer);
}

void PostLogData(const LogGameData& record) {
    if (record.roomId.empty()) return;
    std::string body = common::ToJson(record);
    LoggerManager::UInfo("PostLogData", body);
    Post("battle/settlement/game-completion", body);
}

static Task<> ReadPrivacy() {
    std::string answer = co_await HttpManager::Instance().GetAsyncByTask("account/privacy", "", true);
    LogHttp("account/privacy______" + answer);
    std::optional<common::JsonDocument> document;
    const common::JsonValue* data = DataOf(document, answer);
    if (!data) co_return;
    if (const common::JsonValue* allows = data->Find("allowFriendRequests"))
        PlayerSettings::SetBlockFriend(!allows->AsBool());
    if (const common::JsonValue* allows = data->Find("allowTeamInvitations"))
        PlayerSettings::SetBlockTeam(!allows->AsBool());
}
void GetAccountPrivacy() { ReadPrivacy(); }

static std::string Privacy() {
    common::JsonWriter body(true);
    body.Object().Name("allowFriendRequests").Value(!PlayerSettings::BlockFriend());
    body.Name("allowTeamInvitations").Value(!PlayerSettings::BlockTeam()).End();
    return body.Text();
}
// One request at a time: a lost one is repeated, and could otherwise overwrite a later change.
static Task<> SendPrivacy() {
    static auto& s_sent = common::PerGame<std::string>(); // the pending request; empty: none
    if (!s_sent.empty()) co_return;
    while (s_sent != Privacy()) {
        s_sent = Privacy();
        co_await Post("account/privacy", s_sent);
    }
    s_sent.clear();
}
void SetAccountPrivacy() { SendPrivacy(); }

} // namespace client::Constants

namespace client {

SCRIPT_NAMESPACE(Constants)
    .Properties(SCRIPT_MEMBERS(Constants, MaxCount))
    .Property("InGameScene", &DuvSceneManager::InGameScene)
    .Function("GetNumStr", &GetNumStr)
    .Functions(SCRIPT_MEMBERS(Constants, GetRatio, ByteToMbOrKb, SetAccountPrivacy, ToLogin, Logout, GetAccountPrivacy,
                              GetPlayerData)); // GetPlayerData: the backend's values, by user id

} // namespace client
