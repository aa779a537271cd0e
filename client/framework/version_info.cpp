#include "client/framework/version_info.h"

#include "client/framework/asset_catalog_ex.h"
#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/script/bind.h"

namespace client {

static auto& s_local = common::PerGame<std::optional<VersionInfo>>();
static auto& s_remote = common::PerGame<std::optional<VersionInfo>>(); // none: not read yet

static std::string ReadIfThere(const std::string& file) {
    return FileUtility::FileExists(file) ? FileUtility::SafeReadAllText(file).value_or("") : "";
}

// Empty: not a version file, but an error page, for example.
static std::optional<VersionInfo> Parse(const std::string& text) {
    if (text.empty()) return {};
    try {
        return common::FromJson<VersionInfo>(text);
    } catch (const common::DataError& error) {
        common::SimLog::Warn("A version file can't be read: {0}", error.what());
        return {};
    }
}

static int64_t Revision(const VersionInfo& info) { // -1: not a number
    const std::string text = info.ResVer.value_or("0");
    if (text.empty()) return 0;
    if (text.size() > 18 || text.find_first_not_of("0123456789") != text.npos) return -1;
    return std::stoll(text);
}

const VersionInfo& VersionInfo::Local() {
    if (s_local) return *s_local;
    s_local = Parse(ReadIfThere(GameSetting::ASSETS_VERSION_INFO_LOCAL()));
    if (!s_local) { // first start, or the file is damaged
        std::string packaged = ReadIfThere(GameSetting::ASSETS_VERSION_INFO_DEFAULT());
        s_local = Parse(packaged);
        if (s_local) FileUtility::SafeWriteAllText(GameSetting::ASSETS_VERSION_INFO_LOCAL(), packaged);
    }
    static const VersionInfo none;
    return s_local ? *s_local : none;
}

const VersionInfo& VersionInfo::Remote() {
    if (!s_remote) s_remote = Parse(ReadIfThere(GameSetting::ASSETS_VERSION_INFO_REMOTE())).value_or(VersionInfo());
    return *s_remote;
}

void VersionInfo::ForgetRemote() { s_remote.reset(); }
void VersionInfo::Forget() {
    s_local.reset();
    s_remote.reset();
}

std::string VersionInfo::LocalVersion() { return Local().AppVer.value_or(""); }
std::string VersionInfo::RemoteVersion() { return Remote().AppVer.value_or(""); }

int64_t VersionInfo::GetVersionNum(std::string_view text) {
    // Each number gets four decimal digits. Of three numbers, the last one counts tens.
    std::vector<uint64_t> runs;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] < '0' || text[i] > '9') continue;
        uint64_t run = 0;
        for (; i < text.size() && text[i] >= '0' && text[i] <= '9'; ++i) run = run * 10 + uint64_t(text[i] - '0');
        runs.push_back(run);
    }
    size_t exponent = 3 * runs.size();
    uint64_t sum = 0;
    for (uint64_t run : runs) {
        for (size_t i = 0; i < exponent && run != 0; ++i) run *= 10;
        sum += run;
        if (exponent >= 4) exponent -= 4;
    }
    return int64_t(sum);
}

int VersionInfo::NeedUpdate() {
    int64_t local = GetVersionNum(LocalVersion()), remote = GetVersionNum(RemoteVersion());
    if (local < 0 || remote < 1 || Revision(Remote()) < 0) return -1;
    if (local < remote) return 1;
    return Revision(Local()) >= Revision(Remote()) ? 0 : 1;
}

void VersionInfo::UpdateVersion() {
    if (Remote().IsEmpty() || NeedUpdate() < 1) return;
    s_local = Remote();
    FileUtility::SafeWriteAllText(GameSetting::ASSETS_VERSION_INFO_LOCAL(), common::ToJson(*s_local));
}

void VersionInfo::UpdateLocalVersionByDefault() {
    std::string packagedText = ReadIfThere(GameSetting::ASSETS_VERSION_INFO_DEFAULT());
    VersionInfo packaged = Parse(packagedText).value_or(VersionInfo());
    std::string localVer = LocalVersion(), packVer = packaged.AppVer.value_or("");
    if (localVer.empty() || packVer.empty()) return;
    if (Revision(packaged) < Revision(Local()) || GetVersionNum(packVer) < GetVersionNum(localVer)) return;
    std::string localHash = ReadIfThere(AssetCatalogEx::HashPath()),
                packHash = ReadIfThere(GameSetting::ASSETS_CATALOG_HASH_DEFAULT());
    common::SimLog::Info("Default versionInfo->{0} hash->{1}, local versionInfo->{2} hash->{3}", packVer, packHash,
                         localVer, localHash);
    if (localVer == packVer && localHash == packHash) return;
    std::string catalog = ReadIfThere(GameSetting::ASSETS_CATALOG_INFO_DEFAULT());
    FileUtility::SafeWriteAllText(GameSetting::ASSETS_VERSION_INFO_LOCAL(), packagedText);
    if (!packHash.empty()) FileUtility::SafeWriteAllText(AssetCatalogEx::HashPath(), packHash);
    if (!catalog.empty()) FileUtility::SafeWriteAllText(AssetCatalogEx::CatalogPath(), catalog);
    // Temporary files of an interrupted update belong to the old program and must not be used.
    FileUtility::SafeDeleteFile(AssetCatalogEx::HashTemp());
    FileUtility::SafeDeleteFile(AssetCatalogEx::CatalogTemp());
    s_local = packaged;
}

const AssetCatalogSettings& AssetCatalogSettings::Instance() {
    static auto& s_instance = common::PerGame<AssetCatalogSettings>();
    if (!s_instance.m_CatalogLocations.empty()) return s_instance;
    try {
        if (std::string text = ReadIfThere(GameSetting::ASSETS_SETTINGS_DEFAULT()); !text.empty())
            s_instance = common::FromJson<AssetCatalogSettings>(text);
    } catch (const common::DataError& error) {
        common::SimLog::Error("The catalog settings can't be read: {0}", error.what());
    }
    if (s_instance.m_CatalogLocations.empty())
        s_instance.m_CatalogLocations = {{std::string("{") + GameSetting::ASSETS_CDN_URL_BUILD + "}/catalog_2000.hash"},
                                         {GameSetting::ASSETS_CACHE_BUILD_PATH() + "/catalog_2000.hash"}};
    return s_instance;
}

SCRIPT_NAMESPACE(VersionInfo).Properties(SCRIPT_MEMBERS(VersionInfo, LocalVersion, RemoteVersion));

} // namespace client
