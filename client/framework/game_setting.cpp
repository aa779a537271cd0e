#include "client/framework/game_setting.h"

#include <cctype>

#include "common/errors.h"
#include "common/lifetimes.h"
#include "engine/assets/catalogs.h"
#include "engine/net/web.h"
#include "lockstep/session/runner.h"

namespace client::GameSetting {

using engine::Catalogs::PackageFolder;

std::string ASSETS_VERSION_INFO_URL() { return ASSETS_CDN_URL + "/version.txt"; }
std::string ASSETS_CACHE_RUNTIME_PATH() { return engine::Catalogs::CacheFolder(); }
std::string ASSETS_CACHE_BUILD_PATH() { return "{DataFolder}/" + std::string(engine::Catalogs::CacheFolderName); }
std::string ASSETS_VERSION_INFO_DEFAULT() { return PackageFolder() + "/version.txt"; }
std::string ASSETS_VERSION_INFO_LOCAL() { return ASSETS_CACHE_RUNTIME_PATH() + "/version.txt"; }
std::string ASSETS_VERSION_INFO_REMOTE() { return ASSETS_CACHE_RUNTIME_PATH() + "/version_server.txt"; }
std::string ASSETS_CATALOG_INFO_DEFAULT() { return PackageFolder() + "/catalog.json"; }
std::string ASSETS_CATALOG_INFO_REMOTE() { return ASSETS_CACHE_RUNTIME_PATH() + "/catalog_2000.json"; }
std::string ASSETS_CATALOG_HASH_DEFAULT() { return PackageFolder() + "/catalog.hash"; }
std::string ASSETS_CATALOG_HASH_REMOTE() { return ASSETS_CACHE_RUNTIME_PATH() + "/catalog_2000.hash"; }
std::string ASSETS_SETTINGS_DEFAULT() { return PackageFolder() + "/settings.json"; }

int UpdateFPS() {
    const lockstep::SessionRunner* runner = lockstep::SessionRunner::Default();
    return runner ? runner->Parameters().SessionConfig.UpdateRate : lockstep::LockstepSessionConfig().UpdateRate;
}

static auto& s_serverUrl = common::PerGame<std::string>();
static auto& s_givenUrl = common::PerGame<std::string>(); // as typed
static auto& s_isLocalServer = common::PerGame<bool>();
const std::string& ServerUrl() { return s_serverUrl; }

std::string ServerKey(std::string_view key) {
    return std::string(key) + (s_isLocalServer || s_serverUrl.empty() ? "" : " " + s_serverUrl);
}

std::string EarlierServerKey(std::string_view key) { return std::string(key) + " " + s_givenUrl; }

void SetServerUrl(std::string url, bool isOwn) {
    if (url.ends_with('/')) url.pop_back();
    s_givenUrl = url;
    // Written alike, since accounts are stored by the server's address.
    for (char& letter : url) letter = char(std::tolower(uint8_t(letter)));
    if (url.starts_with("https://") && url.ends_with(":443")) url.resize(url.size() - 4);
    const bool isPlain = url.starts_with("http://");
    if (!url.empty() && !isPlain && !url.starts_with("https://"))
        throw common::FormatError("\"" + url + "\" is neither http://HOST:PORT nor https://HOST");
    s_serverUrl = url;
    s_isLocalServer = isOwn;
    ASSETS_CDN_URL = url.empty() ? "" : url + "/cdn";
    const std::string host = isPlain ? url.substr(7) : "";
    engine::AllowPlainHttp(host.substr(0, host.find_first_of(":/")));
}

} // namespace client::GameSetting
