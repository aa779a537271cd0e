#pragma once
#include <memory>
#include <string>
#include <vector>

#include "client/framework/singleton.h"
#include "client/setup/update_manager.h"
#include "common/lasting.h"
#include "common/routine.h"
#include "engine/assets/catalogs.h"

namespace client {

struct HotUpdateContext { // of one run
    std::shared_ptr<HotUpdateResult> Result = std::make_shared<HotUpdateResult>();
    std::vector<std::string> Catalogs;            // that have changed
    engine::LocationList CheckKeys, DownloadKeys; // bundles of the current catalogs, and those to be downloaded
    bool AreCatalogsCurrent = false;              // the server was asked, and all that has changed is here
};

// Brings the downloadable content up to the server's version: compares versions, asks the player, updates the catalogs
// and downloads what is missing. Cut off at any point, the next start finds the old catalogs and the same update again.
class HotUpdateManager : public Framework::UGlobalSingleton<HotUpdateManager> {
  public:
    using Context = std::shared_ptr<HotUpdateContext>;

    // Seconds for the small version file: a server that says nothing must not hold up the start for ever.
    static inline auto& Patience = common::PerGame<int32_t>(15);

    std::shared_ptr<HotUpdateResult> CheckHotUpdate();
    // What earlier starts have downloaded counts from the first picture and sound on: before the application is made.
    static void UseEarlierDownloads();

    static common::Routine CheckCdn(Context context);
    static common::Routine CheckCatalogSystem(Context context);
    static common::Routine CheckVersion(Context context);
    static common::Routine CheckCatalogs(Context context);
    static common::Routine UpdateCatalogs(Context context);
    static common::Routine GetDownloadSize(Context context);
    static common::Routine DownloadAllAssets(Context context);
    static void CompleteHotUpdate(const Context& context);

    // Copies of the catalog files, kept while they are being changed.
    static void RestoreCacheCatalog();
    static void ProcessCacheCatalog();
    static void ResolveCacheCatalog();

  private:
    static void ReadAnew(); // what came from other files
    static void DecideByVersion(const Context& context);
};

} // namespace client
