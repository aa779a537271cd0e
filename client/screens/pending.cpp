// Weak bodies of what the neighbours have declared and not written yet: the real ones win.
#include "client/framework/auth_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/lua_manager.h"
#include "client/framework/platform_manager.h"
#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"

#define WEAK __attribute__((weak))
#define PENDING \
    { throw common::InvalidOperationError(std::string(__func__) + " isn't written yet."); }

namespace client {

// clang-format off
WEAK std::shared_ptr<AuthManager> AuthManager::Create() PENDING
WEAK void AuthManager::SignedOut(bool) {}
WEAK void AuthManager::UpdatePlayerName(const std::string&) {}
WEAK void LuaManager::RestartLua(bool, std::function<void(float)>) {}
WEAK std::vector<engine::ScriptValue> LuaManager::DispatchLuaEvent(const std::vector<common::Value>&) { return {}; }
WEAK PlatformManager& PlatformManager::Instance() PENDING
WEAK common::Task<> PlatformManager::InitAppServices() { co_return; }
WEAK common::Task<> PlatformManager::InitOnlineServices() { co_return; }
WEAK bool PlatformManager::AreOnlineServicesInitialized() { return true; }
WEAK void AndroidBridgeImpl::InitGameServices() {}
WEAK void AnimationController::Disable(Call onDisabled) { if (onDisabled) onDisabled(); }
WEAK void DuvPanel::Disable(engine::Object*, Call call) { if (call) call(); }
WEAK UIDialogController& UIDialogController::Instance() PENDING
WEAK UILoading& UILoading::Instance() PENDING
WEAK UINetWorkLoading& UINetWorkLoading::Instance() PENDING
WEAK void UINetWorkLoading::ShowDialog(const std::string&, std::function<void()>, const std::string&, bool, const std::vector<common::Value>&) PENDING
WEAK UIMessageController& UIMessageController::Instance() PENDING
WEAK void UIMessageController::ShowMessageBox(const MessageBoxOption&) PENDING
WEAK void UIMessageController::ShowQuestionBox(const MessageBoxOption&) PENDING
WEAK void UIMessageController::CloseAllMessageBox() PENDING
WEAK void UIMessageController::CloseAll() PENDING
// clang-format on

} // namespace client
