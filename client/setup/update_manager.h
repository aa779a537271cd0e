#pragma once
#include <cstdint>
#include <functional>
#include <memory>

#include "client/framework/singleton.h"

namespace client {

enum class HotUpdateStatus : int32_t {
    None,
    CheckCdn,
    CheckCatalogSystem,
    CheckVersion,
    CheckCatalogs,
    UpdateCatalogs,
    CalcDownloadSize,
    Downloading,
    Done,
    EnterGame // set by the launch view, once it has shown Done
};
// How far the update is: written by it, read by the launch view.
struct HotUpdateResult {
    HotUpdateStatus Status = HotUpdateStatus::None;
    uint64_t TotalSize = 0, Current = 0; // bytes; entries while the catalogs are looked through
};

class UpdateManager : public Framework::Singleton<UpdateManager> {
  public:
    // Is the program itself too old? Calls back when the game may go on with it; else the player is told.
    void CheckHardUpdate(std::function<void()> notHardUpdateCallback);
    // Begins to bring the content up to date.
    std::shared_ptr<HotUpdateResult> CheckHotUpdate();
};

} // namespace client
