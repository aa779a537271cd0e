#pragma once
#include "client/framework/logger_manager.h"
#include "client/tables/table.h"
#include "common/event.h"

namespace client {

struct AssetApiData { // a server profile, with switches for testing
    std::string notes;
    std::string name; // key
    std::string url;
    std::string version;
    std::string pushUrl;
    bool openGuiData = false; // shows data in the debug overlay
    bool openBot = false;     // match requests ask for bots
    bool openTest = false;
    bool showMatchEndBtn = false;
    bool markingRobot = false; // marks bots in their names
    RECORD(AssetApiData, 0, notes, name, url, version, pushUrl, openGuiData, openBot, openTest, showMatchEndBtn,
           markingRobot)
};

// Global settings of the client. Loading the table applies the active server profile.
class GameAssetConfig : public ClientTable<GameAssetConfig> {
  public:
    std::string fsUrl; // address for error reports
    std::string discordUrl;
    LogLevel frameworkLogLevel = LogLevel::Debug;
    LogLevel luaLogLevel = LogLevel::Debug;
    bool isReview = false;
    bool isOpenAccountLogin = false;
    AssetLogData QLogData, QAILogData, ULogData, LLogData; // for simulation, bots, client and scripts
    bool openHttpLog = false;
    bool isHttpAsync = true;
    std::string deviceId; // overrides the device id, for tests
    std::vector<AssetApiData> assetApis;
    std::string apiUrl;
    RECORD(GameAssetConfig, 0, fsUrl, discordUrl, frameworkLogLevel, luaLogLevel, isReview, isOpenAccountLogin,
           QLogData, QAILogData, ULogData, LLogData, openHttpLog, isHttpAsync, deviceId, assetApis, apiUrl)
    static constexpr const char* Path = "Assets/Packages/Configs/GameAssetConfig.asset";
    void Init();

    static const AssetApiData& apiData(); // the active profile; empty if there is none
    static void SetApiName(const std::string& apiName);
    static LogLevel FrameworkLogLevel() { return Instance().frameworkLogLevel; }
    static LogLevel LuaLogLevel() { return Instance().luaLogLevel; }
    static const std::string& ApiUrl() { return Instance().apiUrl; }

    // Values as last applied by Init.
    static inline bool IsTestText = false;
    static inline bool IsHttpAsync = false;
    static inline bool IsOpenHttpLog = false;
    static inline std::string DeviceId;
    // Raised by Init after the log settings were applied, for modules that depend on the table.
    static inline common::Event<const GameAssetConfig&> Applied;
};

} // namespace client
