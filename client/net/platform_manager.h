#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "client/net/platform_services.h"
#include "common/lifetimes.h"
#include "common/value.h"
#include "engine/scene/object.h"

namespace client {

struct LoginResult {
    bool Success = false;
    std::string Message; // "Ok", or the reason
    std::string IdToken; // for the account service; never to be logged
};

class IPlatformBridge {
  public:
    using Callback = std::function<void(const LoginResult&)>;
    virtual ~IPlatformBridge() = default;
    virtual void Login(Callback callback) = 0;
    virtual void LogEvent(const std::string& eventName, const std::string& json) = 0; // json empty: no parameters
    virtual void Update() = 0;                                                        // each frame
};
class AndroidBridgeImpl : public IPlatformBridge {
  public:
    static void InitGameServices();
    void Login(Callback callback) override;
    void LogEvent(const std::string& eventName, const std::string& json) override;
    void Update() override {}
};
class IOSBridgeImpl : public IPlatformBridge {
  public:
    void Login(Callback callback) override;
    void LogEvent(const std::string& eventName, const std::string& json) override;
    void Update() override;

  private:
    std::shared_ptr<IdSignIn> m_appleSignInManager; // set while a login is pending
};

// Access to the device's platform and its services.
class PlatformManager : public engine::Component {
  public:
    static PlatformManager& Instance();
    IPlatformBridge& Bridge();
    bool isEditor = false, isAndroid = false, isIOS = false;

    static common::Task<> InitAppServices(); // never fails
    static void InitCrashReports();          // like InitAppServices, but without a task
    static void InitAppServicesCompleted();
    static void InitPushToken();
    static void TestCrashReports();             // throws at intervals, to test crash reports
    static common::Task<> InitOnlineServices(); // accounts; throws RequestFailedError
    static bool AreOnlineServicesInitialized();
    static void InitGameServices() { AndroidBridgeImpl::InitGameServices(); }

    static inline auto& AppServicesInited = common::PerGame<bool>();
    static inline auto& TestCrashReportInterval = common::PerGame<int>(-1); // calls until the next one throws; -1: off
    static inline auto& PushToken = common::PerGame<std::string>();         // empty: none yet

    PlatformManager();
    void OnFrame() override;
    void OnDestroy() override;

  private:
    std::unique_ptr<IPlatformBridge> m_bridge;
};

// The device as scripts see it: DeviceUtil.Current:CopyToClipboard("123456")
class DeviceBase {
  public:
    virtual ~DeviceBase() = default;
    virtual void Init() {}
    virtual void CopyToClipboard(const std::string& text);
    virtual std::string PasteFromClipboard();
    virtual std::string GetDeviceUDID();
    virtual std::string GetDeviceIDFA();
    virtual int GetDeviceMemorySize(); // megabytes
};
namespace DeviceUtil {
DeviceBase& Current();
}

} // namespace client
