#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/record.h"

namespace client {

// Which content this is. One record came with the program, one tells what is here now, one is the server's.
struct VersionInfo {
    std::optional<std::string> Date, AppVer, ResVer; // "1.2.3" of the program it belongs to, "17"
    RECORD(VersionInfo, 0, Date, AppVer, ResVer)
    bool operator==(const VersionInfo&) const = default;
    bool IsEmpty() const { return *this == VersionInfo(); }

    static const VersionInfo& Local();
    static const VersionInfo& Remote();
    static std::string LocalVersion(); // "" when unknown
    static std::string RemoteVersion();
    static int64_t GetVersionNum(std::string_view text); // to compare: "1.2.3" is 1000200030
    static int NeedUpdate();                             // -1: can't be told, 0: up to date, 1: yes
    static void UpdateVersion();                         // what the server has is now here
    // At each start: a newer program brings newer content than what was once downloaded.
    static void UpdateLocalVersionByDefault();
    // The server's file has changed: it is read anew.
    static void ForgetRemote();
    static void Forget(); // both
};

// What the client reads of the packaged catalog settings.
struct AssetCatalogSettings {
    struct Location {
        std::string m_InternalId;
        RECORD(Location, 0, m_InternalId)
    };
    std::string m_SettingsHash;
    std::vector<Location> m_CatalogLocations;
    RECORD(AssetCatalogSettings, 0, m_SettingsHash, m_CatalogLocations)

    static const AssetCatalogSettings& Instance();
};

} // namespace client
