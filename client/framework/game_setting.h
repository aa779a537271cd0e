#pragma once
#include <string>
#include <string_view>

#include "common/lifetimes.h"

// The client's build options, and the paths of its content.
namespace client::GameSetting {

inline auto& IsSkipHotUpdate = common::PerGame<bool>();
inline auto& IsSkipHardUpdate = common::PerGame<bool>();
inline auto& UsingVoice = common::PerGame<bool>();         // the server has voice chat
inline auto& IsEnableEventTrack = common::PerGame<bool>(); // analytics events are sent
inline auto& IsAlpha = common::PerGame<bool>();

// URL of the asset server: from the version file or, on a desktop, the game server's address. Empty: no hot update.
inline auto& ASSETS_CDN_URL = common::PerGame<std::string>();
constexpr const char* ASSETS_CDN_URL_BUILD = "DUV.GameSetting.ASSETS_CDN_URL"; // placeholder for the URL in catalogs
std::string ASSETS_VERSION_INFO_URL();

std::string ASSETS_CACHE_RUNTIME_PATH(); // folder of all downloads
std::string ASSETS_CACHE_BUILD_PATH();   // folder of all downloads, beginning with "{DataFolder}"
// DEFAULT: in the package; LOCAL: in use; REMOTE: last downloaded.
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

int UpdateFPS(); // tick rate of the simulation, per second

// The server given at start-up, which replaces those in the client's tables. Empty: none.
const std::string& ServerUrl();                         // "http://127.0.0.1:8100"
void SetServerUrl(std::string url, bool isOwn = false); // isOwn: the game itself has started this server
// The storage key of a login: each server has its own accounts and must not receive another's tokens. The game's own
// server uses the plain key, since its port differs at each start.
std::string ServerKey(std::string_view key);
std::string EarlierServerKey(std::string_view key); // of versions that stored logins by the address as typed

} // namespace client::GameSetting
