#include "client/net/analytics_manager.h"

#include <algorithm>

#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/net/http_utils.h"
#include "client/net/platform_manager.h"
#include "client/tables/game_asset_config.h"
#include "common/format.h"
#include "common/lifetimes.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(AttributionStart, engine::Component)
COMPONENT(AnalyticsController, engine::Component, Log, LogArgs)
COMPONENT(AnalyticsShowController, engine::Component, eventName, type, delayTime)

namespace AnalyticsManager {

void LuaLogEvent(const std::string& eventName, const std::string& json) {
    PlatformManager& platform = PlatformManager::Instance();
    if (!platform.isEditor) platform.Bridge().LogEvent(eventName, json);
}
void LogAttributionEvent(const std::string& eventName, const std::map<std::string, std::string>& values) {
    Services().Attribution->SendEvent(eventName, values);
}
void GameStartUp() { LogEvent("GameStartUp"); }
void HotUpdateStart() { LogEvent("UpdateStart"); }
void HotUpdateSuccess() { LogEvent("UpdateSuccess"); }
void EnterLoadingPage() { LogEvent("EnterPage_Loading"); }
void ExitGameScene() { LogEvent("ExitGameScene"); }
[[maybe_unused]] static const common::Connection s_battleLeft = DuvSceneManager::BattleLeft.Add(&ExitGameScene);
void GetBox(int32_t boxId) { LogEvent(common::Format("GetBox_{0}", boxId)); }

} // namespace AnalyticsManager

// --- For scripts and screens

void AnalyticsController::LogEvent(const std::string& eventName, const std::string& args) {
    LoggerManager::UInfo("LuaLogEvent", "eventName:", eventName);
    AnalyticsManager::LuaLogEvent(eventName, args);
}
void AnalyticsController::LogArgs(const std::string& format) {
    std::vector<common::FormatArg> args(m_pars.begin(), m_pars.end());
    LogEvent(common::FormatList(format, args), "");
}

void AnalyticsShowController::Begin(AnalyticsShowType when) {
    if (!eventName.empty() && type == when) m_delayTime = std::max(delayTime, 0.1f);
}
void AnalyticsShowController::OnLateFrame() {
    if (m_delayTime <= 0 || (m_delayTime -= engine::Time::Delta()) > 0) return;
    m_delayTime = 0;
    AnalyticsController::LogEvent(eventName, "");
}

void AttributionStart::OnStart() {
    constexpr const char* Known = "Attribution_Known";
    if (engine::Settings::GetInt(Known) == 0) AnalyticsManager::LogAttributionEvent("FirstStart", {});
    engine::Settings::SetInt(Known, 1);
    AnalyticsManager::LogAttributionEvent("Start", {{"version", engine::Device::AppVersion()}});
}

// --- Push notifications

namespace PushUtils {

struct FcmRegisterRequest {
    std::string Token, Title, Body;
    int32_t Delay = 0;
    RECORD(FcmRegisterRequest, 0, Token, Title, Body, Delay)
};

static auto& s_pushUrl = common::PerGame<std::string>(); // empty: the game server's URL
static std::string UrlOf(const char* path) { return (s_pushUrl.empty() ? GameSetting::ServerUrl() : s_pushUrl) + path; }

void InitPushUrl(const std::string& url) { s_pushUrl = url; }
[[maybe_unused]] static const common::Connection s_applied =
    GameAssetConfig::Applied.Add([](const GameAssetConfig&) { InitPushUrl(GameAssetConfig::apiData().pushUrl); });

common::Task<> Register(std::string token, std::string title, std::string body, int32_t delay, bool isClear) {
    if (isClear) co_await Clear();
    std::string json = common::ToJson(FcmRegisterRequest{token, title, body, delay});
    auto result = co_await HttpUtils::PostAsync<std::string>(UrlOf("/fcm/register"), json);
    LoggerManager::UInfo("Register push msg: " + (result ? result->Data.value_or("") : ""));
}

common::Task<> Clear() {
    auto result = co_await HttpUtils::PostAsync<int32_t>(UrlOf("/fcm/clear"));
    LoggerManager::UInfo("Register clear msg: " + std::to_string(result ? result->Data.value_or(0) : 0));
}

} // namespace PushUtils

SCRIPT_NAMESPACE(PushUtils).Functions(SCRIPT_MEMBERS(PushUtils, InitPushUrl, Register, Clear));
SCRIPT_TYPE(AnalyticsController).Functions(SCRIPT_MEMBERS(AnalyticsController, LogEvent, SetArgs));

} // namespace client
