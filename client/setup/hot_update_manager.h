#pragma once
#include <memory>
#include <string>
#include <vector>

#include "client/framework/singleton.h"
#include "client/setup/update_manager.h"
#include "common/lifetimes.h"
#include "common/routine.h"
#include "engine/assets/catalogs.h"

namespace client {

struct HotUpdateContext { // state of one update
    std::shared_ptr<HotUpdateResult> Result = std::make_shared<HotUpdateResult>();
    std::vector<std::string> Catalogs;            // changed catalogs
    engine::LocationList CheckKeys, DownloadKeys; // bundles of the current catalogs, and those to download
    bool AreCatalogsCurrent = false;              // the server was asked, and all changed catalogs are downloaded
};

// Updates the downloadable content to the server's version: compares versions, asks the player, updates the catalogs
// and downloads missing bundles. If it is interrupted, the next start uses the old catalogs and repeats the update.
class HotUpdateManager : public Framework::UGlobalSingleton<HotUpdateManager> {
  public:
    using Context = std::shared_ptr<HotUpdateContext>;

    // Timeout in seconds for the version file, so that an unresponsive server doesn't block the start.
    static inline auto& VersionTimeout = common::PerGame<int32_t>(15);

    std::shared_ptr<HotUpdateResult> CheckHotUpdate();
    // Uses the content downloaded at earlier starts. To be called before the application is created, which loads the
    // first assets.
    static void UseEarlierDownloads();

    static common::Routine CheckCdn(Context context);
    static common::Routine CheckCatalogSystem(Context context);
    static common::Routine CheckVersion(Context context);
    static common::Routine CheckCatalogs(Context context);
    static common::Routine UpdateCatalogs(Context context);
    static common::Routine GetDownloadSize(Context context);
    static common::Routine DownloadAllAssets(Context context);
    static void CompleteHotUpdate(const Context& context);

    // Backups of the catalog files during an update.
    static void RestoreCacheCatalog(); // puts the old files back after an interrupted update
    static void ProcessCacheCatalog(); // makes the backups before an update
    static void ResolveCacheCatalog(); // deletes the backups after a complete update

  private:
    static void ReloadData(); // that came from outdated files
    static void DecideByVersion(const Context& context);
};

} // namespace client
