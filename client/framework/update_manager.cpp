#include "client/framework/update_manager.h"

#include "client/framework/hard_update_manager.h"
#include "client/framework/hot_update_manager.h"

namespace client {

void UpdateManager::CheckHardUpdate(std::function<void()> notHardUpdateCallback) {
    HardUpdateManager::Instance().CheckHardUpdate(std::move(notHardUpdateCallback));
}
std::shared_ptr<HotUpdateResult> UpdateManager::CheckHotUpdate() {
    return HotUpdateManager::Instance().CheckHotUpdate();
}

} // namespace client
