#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "common/record.h"

namespace client {

// The version of the game's content. There are three records: the package's, the installed content's (Local) and the
// server's (Remote).
struct VersionInfo {
    std::optional<std::string> Date, AppVer, ResVer; // AppVer: "1.2.3", of the program; ResVer: "17", of the content
    RECORD(VersionInfo, 0, Date, AppVer, ResVer)
    bool operator==(const VersionInfo&) const = default;
    bool IsEmpty() const { return *this == VersionInfo(); }

    static const VersionInfo& Local();
    static const VersionInfo& Remote();
    static std::string LocalVersion(); // "" when unknown
    static std::string RemoteVersion();
    static int64_t GetVersionNum(std::string_view text); // for comparing: "1.2.3" gives 1000200030
    static int NeedUpdate();                             // -1: unknown, 0: up to date, 1: update needed
    static void UpdateVersion();                         // records the server's version as the installed one
    // Called at each start: a newer program's packaged content replaces older downloaded content.
    static void UpdateLocalVersionByDefault();
    // Reads the server's version again on its next use, after a new file was downloaded.
    static void ForgetRemote();
    static void Forget(); // reads both versions again
};

// The part of the packaged catalog settings that the client needs.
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
