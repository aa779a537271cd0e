#include "client/setup/update_manager.h"

#include "client/setup/hard_update_manager.h"
#include "client/setup/hot_update_manager.h"

namespace client {

void UpdateManager::CheckHardUpdate(std::function<void()> notHardUpdateCallback) {
    HardUpdateManager::Instance().CheckHardUpdate(std::move(notHardUpdateCallback));
}
std::shared_ptr<HotUpdateResult> UpdateManager::CheckHotUpdate() {
    return HotUpdateManager::Instance().CheckHotUpdate();
}

} // namespace client
