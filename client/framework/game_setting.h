#pragma once
#include <string>
#include <string_view>

#include "common/lasting.h"

// What the client was built to do, and where its content lies.
namespace client::GameSetting {

inline auto& IsSkipHotUpdate = common::PerGame<bool>();
inline auto& IsSkipHardUpdate = common::PerGame<bool>();
inline auto& UsingVoice = common::PerGame<bool>();
inline auto& IsEnableEventTrack = common::PerGame<bool>(); // analytics events are sent
inline auto& IsAlpha = common::PerGame<bool>();

// The asset server: the version file names it, and on a desktop the game server's address. Empty: no hot update.
inline auto& ASSETS_CDN_URL = common::PerGame<std::string>();
constexpr const char* ASSETS_CDN_URL_BUILD = "DUV.GameSetting.ASSETS_CDN_URL"; // its name in catalogs
std::string ASSETS_VERSION_INFO_URL();

std::string ASSETS_CACHE_RUNTIME_PATH(); // the folder of all that is downloaded
std::string ASSETS_CACHE_BUILD_PATH();   // the same as catalogs name it
// Packaged with the program / here now / as last downloaded.
std::string ASSETS_VERSION_INFO_DEFAULT();
std::string ASSETS_VERSION_INFO_LOCAL();
std::string ASSETS_VERSION_INFO_REMOTE();
std::string ASSETS_CATALOG_INFO_DEFAULT();
std::string ASSETS_CATALOG_INFO_REMOTE();
std::string ASSETS_CATALOG_HASH_DEFAULT();
std::string ASSETS_CATALOG_HASH_REMOTE();
std::string ASSETS_SETTINGS_DEFAULT();
constexpr const char* ASSETS_VERSION_INFO_LOCAL_STR = "aa/version.txt"; // in the package
constexpr const char* ASSETS_CATALOG_INFO_LOCAL_STR = "aa/catalog.json";
constexpr const char* ASSETS_CATALOG_HASH_LOCAL_STR = "aa/catalog.hash";

int UpdateFPS(); // of the simulation

// The servers that this client was started for ("--server"): they stand in for those of its tables. Empty: none.
const std::string& ServerUrl();                                // "http://127.0.0.1:8100"
void SetServerUrl(const std::string& url, bool isOwn = false); // its own: the game has started it
// Where a login for that server is kept: each has accounts of its own, and none sees another's tokens. The game's own
// server has the plain key, since its port differs from start to start.
std::string ServerKey(std::string_view key);

} // namespace client::GameSetting
