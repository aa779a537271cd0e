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
    EnterGame // set by the launch screen after it has shown Done
};
// Progress of the update, displayed by the launch screen.
struct HotUpdateResult {
    HotUpdateStatus Status = HotUpdateStatus::None;
    uint64_t TotalSize = 0, Current = 0; // in bytes; number of entries while catalogs are compared
};

class UpdateManager : public Framework::Singleton<UpdateManager> {
  public:
    // Checks whether the program itself is too old. Calls back if the game may start; otherwise the player gets a
    // message.
    void CheckHardUpdate(std::function<void()> notHardUpdateCallback);
    // Starts the update of the content.
    std::shared_ptr<HotUpdateResult> CheckHotUpdate();
};

} // namespace client
