#pragma once
#include "client/framework/logger_manager.h"
#include "client/tables/table.h"
#include "common/event.h"

namespace client {

struct AssetApiData { // the servers, and what may be tried out with them
    std::string notes;
    std::string name; // the key
    std::string url;
    std::string version;
    std::string pushUrl;
    bool openGuiData = false; // fills the debug overlay
    bool openBot = false;     // match requests ask for bots
    bool openTest = false;
    bool showMatchEndBtn = false;
    bool markingRobot = false; // bots are named as such
    RECORD(AssetApiData, 0, notes, name, url, version, pushUrl, openGuiData, openBot, openTest, showMatchEndBtn,
           markingRobot)
};

// The client's settings. Loading them applies the active server profile to everything that needs it.
class GameAssetConfig : public ClientTable<GameAssetConfig> {
  public:
    std::string fsUrl; // where error reports go
    std::string discordUrl;
    LogLevel frameworkLogLevel = LogLevel::Debug;
    LogLevel luaLogLevel = LogLevel::Debug;
    bool isReview = false;
    bool isOpenAccountLogin = false;
    AssetLogData QLogData, QAILogData, ULogData, LLogData; // simulation, bots, client, scripts
    bool openHttpLog = false;
    bool isHttpAsync = true;
    std::string deviceId; // a fixed one, for tests
    std::vector<AssetApiData> assetApis;
    std::string apiUrl;
    RECORD(GameAssetConfig, 0, fsUrl, discordUrl, frameworkLogLevel, luaLogLevel, isReview, isOpenAccountLogin,
           QLogData, QAILogData, ULogData, LLogData, openHttpLog, isHttpAsync, deviceId, assetApis, apiUrl)
    static constexpr const char* Path = "Assets/Packages/Configs/GameAssetConfig.asset";
    void Init();

    static const AssetApiData& apiData(); // the active profile; an empty one when the table has none
    static void SetApiName(const std::string& apiName);
    static LogLevel FrameworkLogLevel() { return Instance().frameworkLogLevel; }
    static LogLevel LuaLogLevel() { return Instance().luaLogLevel; }
    static const std::string& ApiUrl() { return Instance().apiUrl; }

    // As last applied.
    static inline bool IsTestText = false;
    static inline bool IsHttpAsync = false;
    static inline bool IsOpenHttpLog = false;
    static inline std::string DeviceId;
    // Raised by Init between the log's switches and the addresses: who keeps something of the settings takes it here.
    static inline common::Event<const GameAssetConfig&> Applied;
};

} // namespace client
