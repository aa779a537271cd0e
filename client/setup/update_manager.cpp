#include "client/setup/update_manager.h"

#include "client/setup/hard_update_manager.h"
#include "client/setup/hot_update_manager.h"
#include "engine/script/bind.h"

namespace client {

void UpdateManager::CheckHardUpdate(std::function<void()> notHardUpdateCallback) {
    HardUpdateManager::Instance().CheckHardUpdate(std::move(notHardUpdateCallback));
}
std::shared_ptr<HotUpdateResult> UpdateManager::CheckHotUpdate() {
    return HotUpdateManager::Instance().CheckHotUpdate();
}

SCRIPT_TYPE(HotUpdateResult).Properties(SCRIPT_MEMBERS(HotUpdateResult, Status, TotalSize, Current));
SCRIPT_TYPE(UpdateManager).Functions(SCRIPT_MEMBERS(UpdateManager, CheckHardUpdate, CheckHotUpdate));

} // namespace client
