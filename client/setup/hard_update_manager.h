#pragma once
#include <functional>
#include <string>

#include "client/framework/singleton.h"
#include "common/lifetimes.h"
#include "common/task.h"
#include "engine/app/device.h"

namespace client {

// For phones: checks whether the installed program is too old for the server and must be updated in the app store.
class HardUpdateManager : public Framework::Singleton<HardUpdateManager> {
  public:
    common::Task<> CheckHardUpdate(std::function<void()> notHardUpdateCallback);
    static bool IsNeedUpdate(const std::string& minNativeVersion);
    static void UpdateHotUpdateUrl(const std::string& hotUpdateUrl);

    static std::string& ConfigHost; // address of the configuration ("https://host"); empty: the game server
    static inline std::function<engine::Platform()> PlatformOf = &engine::Device::GetPlatform;

  private:
    void AskToRetry(std::function<void()> notHardUpdateCallback);
};

} // namespace client
