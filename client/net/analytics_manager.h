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

// What the game's makers learn about how it is played.
namespace AnalyticsManager {

void LuaLogEvent(const std::string& eventName, const std::string& json); // "": without parameters
inline void LogEvent(const std::string& eventName) { LuaLogEvent(eventName, ""); }
template <class T> // any record: its members become the parameters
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

// The same for scripts and for events of the interface.
class AnalyticsController : public engine::Component {
  public:
    static void LogEvent(const std::string& eventName, const std::string& args);
    void Log(const std::string& eventName) { LogEvent(eventName, ""); }
    void SetArgs(std::vector<common::Value> pars) { m_pars = std::move(pars); }
    void LogArgs(const std::string& format); // "Level_{0}"

  private:
    std::vector<common::Value> m_pars;
};

enum class AnalyticsShowType : uint8_t { Awake, Enable };
ENUM_NAMES(AnalyticsShowType, Awake, Enable)
class AnalyticsShowController : public engine::Component { // tells that a screen was shown
  public:
    std::string eventName;
    AnalyticsShowType type = AnalyticsShowType::Awake;
    float delayTime = 0.1f;

    void OnAwake() override { Begin(AnalyticsShowType::Awake); }
    void OnEnable() override { Begin(AnalyticsShowType::Enable); }
    void OnLateFrame() override;

  private:
    void Begin(AnalyticsShowType when);
    float m_delayTime = 0;
};

// In the first scene: tells the attribution service of this start, and of the very first one on this device.
class AttributionStart : public engine::Component {
  public:
    void OnStart() override;
};

// Messages to a device whose player is away.
namespace PushUtils {

void InitPushUrl(const std::string& url);
common::Task<> Register(std::string token, std::string title, std::string body, int32_t delay, bool isClear);
common::Task<> Clear();

} // namespace PushUtils
} // namespace client
