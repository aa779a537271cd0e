#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "common/enum_names.h"
#include "common/json_record.h"
#include "common/task.h"
#include "common/value.h"
#include "engine/scene/component.h"

namespace client {

// Sends analytics events about how the game is used.
namespace AnalyticsManager {

void LuaLogEvent(const std::string& eventName, const std::string& json); // json "": no parameters
inline void LogEvent(const std::string& eventName) { LuaLogEvent(eventName, ""); }
template <class T> // a record, whose members become the event's parameters
void LogEvent(const std::string& eventName, const T& args) {
    LuaLogEvent(eventName, common::ToJson(args));
}
void LogAttributionEvent(const std::string& eventName, const std::map<std::string, std::string>& values);
void GameStartUp();
void HotUpdateStart();
void HotUpdateSuccess();
void EnterLoadingPage();
void ExitGameScene();
void GetBox(int32_t boxId);

} // namespace AnalyticsManager

// Analytics events for scripts and for events of the user interface.
class AnalyticsController : public engine::Component {
  public:
    static void LogEvent(const std::string& eventName, const std::string& args);
    void Log(const std::string& eventName) { LogEvent(eventName, ""); }
    void SetArgs(std::vector<common::Value> pars) { m_pars = std::move(pars); }
    void LogArgs(const std::string& format); // an event name with the arguments of SetArgs: "Level_{0}"

  private:
    std::vector<common::Value> m_pars;
};

enum class AnalyticsShowType : uint8_t { Awake, Enable };
ENUM_NAMES(AnalyticsShowType, Awake, Enable)
class AnalyticsShowController : public engine::Component { // sends an event when a screen is shown
  public:
    std::string eventName;
    AnalyticsShowType type = AnalyticsShowType::Awake;
    float delayTime = 0.1f; // s from showing the screen to the event; at least 0.1

    void OnAwake() override { Begin(AnalyticsShowType::Awake); }
    void OnEnable() override { Begin(AnalyticsShowType::Enable); }
    void OnLateFrame() override;

  private:
    void Begin(AnalyticsShowType when);
    float m_delayTime = 0;
};

// In the first scene: reports each start of the game to the attribution service, and the first one on this device.
class AttributionStart : public engine::Component {
  public:
    void OnStart() override;
};

// Push notifications to the device.
namespace PushUtils {

void InitPushUrl(const std::string& url);
common::Task<> Register(std::string token, std::string title, std::string body, int32_t delay, bool isClear);
common::Task<> Clear();

} // namespace PushUtils
} // namespace client
