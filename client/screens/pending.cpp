// Weak bodies of what the neighbours have declared and not written yet: the real ones win.
#include "client/framework/auth_manager.h"
#include "client/framework/engine_lua_utils.h"
#include "client/framework/lua_manager.h"
#include "client/framework/platform_manager.h"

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
// clang-format on

} // namespace client
