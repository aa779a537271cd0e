#include "client/net/platform_manager.h"

#include "client/framework/logger_manager.h"
#include "client/net/analytics_manager.h"
#include "common/json.h"
#include "common/log.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(PlatformManager, engine::Component, isEditor, isAndroid, isIOS)

using common::Format;
using common::Task;
namespace Log = common::SimLog;

static engine::Ref<PlatformManager> s_platformManager;

PlatformManager& PlatformManager::Instance() {
    if (!s_platformManager) {
        engine::Object& object = engine::NewObject("PlatformManager");
        engine::KeepOverLoads(object);
        s_platformManager = &object.Add<PlatformManager>();
    }
    return *s_platformManager;
}

PlatformManager::PlatformManager()
    : isAndroid(engine::Device::GetPlatform() == engine::Platform::Android),
      isIOS(engine::Device::GetPlatform() == engine::Platform::IOS) {}

IPlatformBridge& PlatformManager::Bridge() {
    if (!m_bridge && isIOS) m_bridge = std::make_unique<IOSBridgeImpl>();
    if (!m_bridge) m_bridge = std::make_unique<AndroidBridgeImpl>();
    return *m_bridge;
}
void PlatformManager::OnFrame() {
    if (m_bridge) m_bridge->Update();
}
void PlatformManager::OnDestroy() {
    if (s_platformManager == this) s_platformManager = nullptr;
}

// --- App services

struct StartTexts {
    const char *Begins, *Status, *Fixes;
};
static Task<> StartServices(StartTexts texts) {
    AppServices& app = *Services().App;
    Log::Info(texts.Begins);
    DependencyStatus status = co_await app.CheckDependencies();
    Log::Info("{0}{1}", texts.Status, status);
    if (status != DependencyStatus::Available) {
        Log::Info(texts.Fixes);
        try {
            co_await app.FixDependencies();
        } catch (const std::exception& error) {
            Log::Exception(error);
        }
        status = co_await app.CheckDependencies();
        if (status != DependencyStatus::Available) {
            Log::Error("Not all dependencies of the app services could be resolved: {0}", status);
            co_return;
        }
        Log::Info("The app services are initialized.");
    }
    PlatformManager::InitAppServicesCompleted();
}
Task<> PlatformManager::InitAppServices() {
    return StartServices({"The app services are being initialized.",
                          "App services: ", "The app services' dependencies are being fixed."});
}
void PlatformManager::InitCrashReports() {
    StartServices({"Crash reports are being initialized.",
                   "CheckDependenciesCallback dependencyStatus: ", "CheckDependenciesCallback FixDependenciesAsync"});
}

void PlatformManager::InitAppServicesCompleted() {
    AppServices& app = *Services().App;
    app.CreateApp();
    AppServicesInited = true;
    app.ReportUncaughtErrors(true);
    AnalyticsManager::GameStartUp();
    TestCrashReportInterval = 0;
    InitPushToken();
}

static Task<> AskForPushToken() {
    AppServices& app = *Services().App;
    app.TokenReceived.RemoveOwner(&PlatformManager::PushToken); // prevents a second handler
    app.TokenReceived.Add(
        [](const std::string& token) {
            PlatformManager::PushToken = token;
            Log::Error("The push token was updated.");
        },
        &PlatformManager::PushToken);
    try {
        PlatformManager::PushToken = co_await app.GetPushToken();
        if (!PlatformManager::PushToken.empty()) Log::Info("The push token was obtained.");
    } catch (const std::exception& error) {
        Log::Error("Getting the push token failed: {0}", error.what());
    }
}
void PlatformManager::InitPushToken() { AskForPushToken(); }

void PlatformManager::TestCrashReports() {
    if (TestCrashReportInterval > 0) {
        --TestCrashReportInterval;
    } else if (TestCrashReportInterval == 0) {
        TestCrashReportInterval = 120;
        throw common::Error("test exception please ignore");
    }
}

Task<> PlatformManager::InitOnlineServices() { return Services().Auth->Initialize(); }
bool PlatformManager::AreOnlineServicesInitialized() { return Services().Auth->IsInitialized(); }

// --- Bridges

static std::vector<AnalyticsParameter> ObjectToParameterArray(const char* platform, const std::string& eventName,
                                                              const std::string& json) {
    LoggerManager::UInfo(Format("{0} platform LogEvent, eventName: {1}, args: {2}", platform, eventName, json));
    common::JsonDocument document = common::JsonDocument::Parse(json, eventName);
    std::vector<AnalyticsParameter> parameters;
    for (const common::JsonValue& each : document.Root().AsObject()) {
        using Kind = common::JsonValue::Kind;
        std::string name(each.Name());
        if (each.GetKind() == Kind::Null) continue; // null values are omitted
        if (each.GetKind() == Kind::Text) {
            parameters.push_back({name, std::string(each.Text())});
        } else if (each.GetKind() == Kind::Number && each.Text().find_first_of(".eE") == std::string_view::npos) {
            parameters.push_back({name, each.AsInt()});
        } else if (each.GetKind() == Kind::Number) {
            parameters.push_back({name, each.AsDouble()});
        } else {
            Log::Warn("An analytics parameter of this type isn't supported: {0} - {1}", eventName, name);
            const bool isBool = each.GetKind() == Kind::Bool;
            parameters.push_back(
                {name, isBool ? std::string(each.AsBool() ? "True" : "False") : common::ToCompactText(each)});
        }
    }
    return parameters;
}

static void Send(const char* platform, const std::string& eventName, const std::string& json) {
    if (json.empty()) {
        LoggerManager::UInfo(Format("{0} platform LogEvent, eventName: {1}", platform, eventName));
        Services().App->LogEvent(eventName, {});
    } else {
        Services().App->LogEvent(eventName, ObjectToParameterArray(platform, eventName, json));
    }
}

void AndroidBridgeImpl::InitGameServices() {
    LoggerManager::UInfo("The game services are being initialized.");
    Services().Games->Activate(true);
}

static void AskForAccess(IPlatformBridge::Callback callback) {
    Services().Games->RequestServerSideAccess(true, [callback = std::move(callback)](const std::string& code) {
        LoggerManager::UInfo("The access code has arrived.");
        if (!callback) return;
        if (code.empty())
            callback({false, "Get auth code failed!", ""});
        else
            callback({true, "Ok", code});
    });
}

void AndroidBridgeImpl::Login(Callback callback) {
    bool isSignedIn = Services().Games->IsAuthenticated();
    LoggerManager::UInfo(std::string("Android platform Login: ") + (isSignedIn ? "True" : "False"));
    if (isSignedIn) return AskForAccess(std::move(callback));
    Services().Games->ManuallyAuthenticate([callback = std::move(callback)](GameSignInStatus status) {
        std::string name = Format("{0}", status);
        LoggerManager::UInfo(name);
        if (status == GameSignInStatus::Success)
            AskForAccess(callback);
        else if (callback)
            callback({false, "Login failed: " + name, ""});
    });
}

void AndroidBridgeImpl::LogEvent(const std::string& eventName, const std::string& json) {
    if (PlatformManager::AppServicesInited) Send("Android", eventName, json);
}

void IOSBridgeImpl::Login(Callback callback) {
    Log::Info("iOS platform Login");
    std::shared_ptr<IdSignIn> signIn = m_appleSignInManager = Services().MakeIdSignIn();
    auto finish = [this, signIn, callback = std::move(callback)](const LoginResult& result) {
        if (callback) callback(result);
        if (m_appleSignInManager == signIn) m_appleSignInManager = nullptr;
    };
    signIn->Login(
        IdSignIn::FullName | IdSignIn::Email,
        [finish](const IdSignIn::Credential& credential) {
            finish(credential.IsId ? LoginResult{true, "Ok", credential.IdentityToken}
                                   : LoginResult{false, "Unknown Error!", ""});
        },
        [finish](int code, const std::string& reason) { finish({false, Format("{0}: {1}", code, reason), ""}); });
}
void IOSBridgeImpl::LogEvent(const std::string& eventName, const std::string& json) { Send("iOS", eventName, json); }
void IOSBridgeImpl::Update() {
    if (std::shared_ptr<IdSignIn> signIn = m_appleSignInManager) signIn->Update();
}

// --- The device

void DeviceBase::CopyToClipboard(const std::string& text) { engine::Device::SetClipboard(text); }
std::string DeviceBase::PasteFromClipboard() { return engine::Device::Clipboard(); }
std::string DeviceBase::GetDeviceUDID() { return engine::Device::UniqueId(); }
std::string DeviceBase::GetDeviceIDFA() { return engine::Device::UniqueId(); }
int DeviceBase::GetDeviceMemorySize() { return engine::Device::MemoryMegabytes(); }

DeviceBase& DeviceUtil::Current() {
    static DeviceBase device;
    return device;
}

SCRIPT_TYPE(DeviceBase)
    .Functions(SCRIPT_MEMBERS(DeviceBase, CopyToClipboard, PasteFromClipboard, GetDeviceUDID, GetDeviceIDFA,
                              GetDeviceMemorySize));
SCRIPT_NAMESPACE(DeviceUtil).Properties(SCRIPT_MEMBERS(DeviceUtil, Current));
SCRIPT_TYPE(PlatformManager)
    .Properties(SCRIPT_MEMBERS(PlatformManager, PushToken))
    .Functions(SCRIPT_MEMBERS(PlatformManager, InitCrashReports, TestCrashReports));

} // namespace client
