#include "client/setup/start_up.h"

#include <optional>

#include "client/effects/handheld_manager.h"
#include "client/effects/preload_controller.h"
#include "client/framework/aes.h"
#include "client/framework/asset_catalog_ex.h"
#include "client/framework/duv_scene_manager.h"
#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/framework/lua_manager.h"
#include "client/framework/screen_host.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/http_manager.h"
#include "client/net/platform_manager.h"
#include "client/screens/lost_battle.h"
#include "client/setup/config_manager.h"
#include "client/setup/launch_view.h"
#include "client/setup/update_manager.h"
#include "client/tables/base_config.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/ui_click_spawner.h"
#include "client/widgets/ui_message_controller.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/script/bind.h"

namespace client {

COMPONENT(StartUp, engine::Component)

constexpr const char* AttributionPath = "Prefabs/Attribution"; // objects needed by the attribution service

using common::Task;
using common::SimLog::Info;

std::function<bool()> StartUp::IsReachable = &LostBattle::HasNetwork;
static auto& s_isInit = common::PerGame<bool>();
static auto& s_launchView = common::PerGame<std::shared_ptr<LaunchView>>();

void StartUp::InitWithoutHotUpdate() { PreloadController::Instance().PreloadAll(); }

// nullptr, or what to tell the player.
static const char* TryLocalServer() {
    try {
        StartUp::StartLocalServer();
        StartUp::StartLocalServer = nullptr;
        return nullptr;
    } catch (const std::exception& error) {
        common::SimLog::Error("{0}", error.what());
        const bool isContent = dynamic_cast<const common::DataError*>(&error); // not the accounts' file
        return isContent ? "Get Game Config Failed!" : "Start_NoAccounts";
    }
}

void StartUp::Begin() {
    if (StartLocalServer && GameSetting::ServerUrl().empty()) TryLocalServer(); // an error is reported by CheckNetwork
    static common::Connection loaded;
    loaded = engine::Scene::Loaded.Add([](const std::string&) {
        loaded.Disconnect();
        RuntimeInit();
    });
    engine::Scene::Load("Load");
}

// Tells the player that files can't be written, so that they can free space or allow access; pending writes are then
// completed. Never during a battle.
static void ShowWriteFailure(bool isFull) {
    static auto& isTold = common::PerGame<bool>();
    if (DuvSceneManager::InGameScene()) return common::MainThread::Post([isFull] { ShowWriteFailure(isFull); }, 5000);
    if (std::exchange(isTold, true)) return;
    UIMessageController::Instance().ShowQuestionBox({.Message = isFull ? "Device_Full" : "Device_Locked",
                                                     .Force = true,
                                                     .Args = {engine::Device::DataFolder()},
                                                     .ConfirmText = "Retry",
                                                     .ConfirmCb =
                                                         [] {
                                                             isTold = false;
                                                             common::SafeFile::RetryPending();
                                                         },
                                                     .CancelText = "Device_PlayOn"}); // not told again
}

Task<> StartUp::RuntimeInit() {
    try {
        co_await PlatformManager::InitAppServices();
    } catch (const std::exception& error) { // the game works without these services
        common::SimLog::Error("The app services can't be initialized: {0}", error.what());
    }
    Info("RuntimeInit");
    const std::string& first = DuvSceneManager::StartUpSceneName = engine::Scene::ActiveName();
    if (first == "MatchServer" || first == "TestChestScene" || first == "FriendsSample") co_return;
    if (s_isInit || engine::Scene::Find<StartUp>()) co_return;
    BaseConfig::InitConfig(); // the first message is in the player's language
    engine::Object& object = engine::NewObject("[StartUp]");
    engine::KeepOverLoads(object);
    object.Add<StartUp>();
    if (engine::IsAsset(AttributionPath)) engine::Instantiate(engine::Template(AttributionPath), &object);
    UIClickSpawner::SetOpenClick(true);
    HandheldManager::Instance(); // creates the instance, which registers its event handlers
    common::SafeFile::OnWriteFailure = [](bool isFull) {
        common::MainThread::Post([isFull] { ShowWriteFailure(isFull); });
    };
    common::SafeFile::RetryPending(); // writes may already have failed before
    AES::InitConfig();
    s_isInit = true;
}

void StartUp::InitBeforeHotUpdate() {
    ConnectNetHost();
    VersionInfo::UpdateLocalVersionByDefault();
    AssetCatalogEx::ResetTransformFunc();
    AssetCatalogEx::GetAssetBundleMap();
    Screens().StartRuntimeInfo();
    if (DuvSceneManager::Instance().CurrentSceneName() == "Load")
        CheckNetwork();
    else
        InitWithoutHotUpdate();
}

// --- Network and online services

static void PlayHere() {
    const char* problem = TryLocalServer();
    if (!problem) {
        StartUp::CheckNetwork();
        return;
    }
    UIMessageController::Instance().ShowQuestionBox({.Message = problem,
                                                     .Force = true,
                                                     .Args = {engine::Device::DataFolder()},
                                                     .ConfirmText = "TRY",
                                                     .ConfirmCb = [] { StartUp::CheckNetwork(); },
                                                     .CancelText = "QUIT",
                                                     .CancelCb = [] { engine::Application::Current()->Quit(); }});
}

// Offers to play on a local server. False: the game can't start one, so no question is shown.
static bool OfferLocalServer(const char* message = "Start_NoServer") {
    if (!StartUp::StartLocalServer) return false;
    UIMessageController::Instance().ShowQuestionBox({.Message = message,
                                                     .Force = true,
                                                     .Args = {GameSetting::ServerUrl()},
                                                     .ConfirmText = "Start_OwnServer",
                                                     .ConfirmCb = &PlayHere,
                                                     .CancelText = "TRY",
                                                     .CancelCb = [] { StartUp::CheckNetwork(); }});
    return true;
}

Task<> StartUp::CheckNetwork() {
    if (StartLocalServer && GameSetting::ServerUrl().empty()) {
        PlayHere();
        co_return;
    }
    if (IsReachable()) {
        InitOnlineServices();
        co_return;
    }
    if (OfferLocalServer()) co_return;
    try {
        co_await PlatformManager::InitOnlineServices();
    } catch (const std::exception& error) { // the player gets a message below
        common::SimLog::Warn("{0}", error.what());
    }
    LoggerManager::UError("No network, please check your network connection!");
    UIMessageController::Instance().ShowMessageBox(
        {.Message = "No network permissions, please check your network connection!", .Force = true, .ConfirmCb = [] {
             CheckNetwork();
         }});
}

Task<> StartUp::InitOnlineServices() {
    if (PlatformManager::AreOnlineServicesInitialized()) {
        CheckUpdate();
        co_return;
    }
    std::optional<std::string> problem;
    const char* message = "Start_NoServer";
    try {
        co_await PlatformManager::InitOnlineServices();
        CheckUpdate();
    } catch (const UntrustedServerError& error) {
        message = "Start_Untrusted";
        problem = error.what();
    } catch (const std::exception& error) {
        problem = error.what();
    }
    if (!problem) co_return;
    LoggerManager::UError("Failed To Init Vesko Services: " + *problem);
    if (OfferLocalServer(message)) co_return;
    UIMessageController::Instance().ShowQuestionBox(
        {.Message = "Service initialization failed. Please try again later!",
         .ConfirmText = "TRY",
         .ConfirmCb = [] { InitOnlineServices(); },
         .CancelText = "QUIT",
         .CancelCb = [] { engine::Application::Current()->Quit(); }});
}

// --- Updates

void StartUp::CheckUpdate() {
    Info("CheckHardUpdate");
    UpdateManager::Instance().CheckHardUpdate(&CheckHotUpdate);
}

void StartUp::CheckHotUpdate() {
    Info("CheckHotUpdate");
    PlatformManager::InitGameServices();
    auto result = UpdateManager::Instance().CheckHotUpdate();
    s_launchView = std::make_shared<LaunchView>(result, &InitAfterHotUpdate);
    if (DuvSceneManager::Instance().CurrentSceneName() == "Load")
        s_launchView->Open("UIRoot");
    else
        InitWithoutHotUpdate();
}

void StartUp::InitAfterHotUpdate() {
    UIManager::Instance().DestroyRootDefaultBackground();
    UIManager::Instance().LoadCommon();
    ConfigManager::Instance().EnterLoginConfigInit([] {
        HttpManager& http = HttpManager::Instance();
        if (GameSetting::ServerUrl().empty()) {
            const auto& profile = GameAssetConfig::Instance().apiData();
            http.SetBaseUrl(profile.url);
            http.ApiVersion = profile.version;
        } else {
            http.SetBaseUrl(GameSetting::ServerUrl() + "/");
            http.ApiVersion = "v1";
        }
        LuaManager::Instance().RestartLua(false);
        LuaManager::Instance().DispatchLuaEvent("OnInitAfterHotUpdate");
    });
}

void StartUp::CloseView() {
    if (auto view = std::exchange(s_launchView, nullptr)) view->Close();
}

SCRIPT_NAMESPACE(StartUp).Functions(SCRIPT_MEMBERS(StartUp, CloseView));

} // namespace client
