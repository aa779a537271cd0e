#include "client/tables/game_asset_config.h"

#include "client/framework/game_event.h"
#include "client/framework/logger_manager.h"
#include "client/tables/table_load.h"

namespace client {
CLIENT_TABLE(GameAssetConfig)

static std::string s_apiName; // name of the active server profile; kept when the table is reloaded

const AssetApiData& GameAssetConfig::apiData() {
    const std::vector<AssetApiData>& profiles = Instance().assetApis;
    if (s_apiName.empty() && !profiles.empty()) s_apiName = profiles[0].name;
    return FirstOrEmpty(profiles, s_apiName, &AssetApiData::name);
}

void GameAssetConfig::SetApiName(const std::string& apiName) {
    LoggerManager::UInfo("SetApiName", apiName);
    GameAssetConfig& table = Instance();
    s_apiName = apiName;
    if (apiData().name != apiName) s_apiName.clear(); // unknown name: use the first profile
    table.Init();
}

void GameAssetConfig::Init() {
    const AssetApiData& profile = apiData();
    IsTestText = profile.openTest;
    LoggerManager::SetULogData(ULogData);
    LoggerManager::SetQLogData(QLogData, QAILogData);
    LoggerManager::SetLuaLogData(LLogData);
    Applied.Raise(*this);
    GameEvent::DispatchEvent("Reporter_Test");
    LoggerManager::FrameworkLevel = frameworkLogLevel;
    IsOpenHttpLog = openHttpLog;
    IsHttpAsync = isHttpAsync;
    DeviceId = deviceId;
}

} // namespace client
