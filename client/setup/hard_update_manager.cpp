#include "client/setup/hard_update_manager.h"

#include "client/framework/game_setting.h"
#include "client/framework/version_info.h"
#include "client/net/http_manager.h"
#include "client/widgets/ui_message_controller.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "wire/service_records.h"

namespace client {

using namespace wire;

using engine::Platform;

std::string& HardUpdateManager::ConfigHost = common::PerGame<std::string>(CONFIG_HOST); // set at build time

bool HardUpdateManager::IsNeedUpdate(const std::string& minNativeVersion) {
    const std::string& installed = engine::Device::AppVersion();
    common::SimLog::Info("IsNeedHardUpdate -> minNativeVersionStr: {0}, currentNativeVersionStr: {1}", minNativeVersion,
                         installed);
    return VersionInfo::GetVersionNum(installed) < VersionInfo::GetVersionNum(minNativeVersion);
}

void HardUpdateManager::UpdateHotUpdateUrl(const std::string& hotUpdateUrl) {
    common::SimLog::Info("UpdateHotUpdateUrl -> hotUpdateUrl: {0}, currentHotUpdateUrl: {1}", hotUpdateUrl,
                         GameSetting::ASSETS_CDN_URL);
    GameSetting::ASSETS_CDN_URL = hotUpdateUrl;
}

static void AskToUpdate(const std::string& store) {
    UIMessageController::Instance().ShowMessageBox({.Message = "New version available, please update!",
                                                    .Force = true,
                                                    .ConfirmText = "Update",
                                                    .ConfirmCb = [store] {
                                                        engine::Device::OpenUrl(store);
                                                        engine::Application::Current()->Quit();
                                                    }});
}

void HardUpdateManager::AskToRetry(std::function<void()> notHardUpdateCallback) {
    UIMessageController::Instance().ShowQuestionBox(
        {.Message = "Get Game Config Failed!",
         .Force = true,
         .ConfirmText = "Retry",
         .ConfirmCb = [this, callback = std::move(notHardUpdateCallback)] { CheckHardUpdate(callback); },
         .CancelText = "Quit",
         .CancelCb = [] { engine::Application::Current()->Quit(); }});
}

common::Task<> HardUpdateManager::CheckHardUpdate(std::function<void()> notHardUpdateCallback) {
    const Platform platform = PlatformOf();
    if (platform != Platform::Android && platform != Platform::IOS) {
        if (notHardUpdateCallback) notHardUpdateCallback();
        co_return;
    }
    const std::string& host = ConfigHost.empty() ? GameSetting::ServerUrl() : ConfigHost;
    std::string answer =
        co_await HttpManager::Instance().OtherGetAsyncByTask(host + "/.well-known/client_version_conf", "", false, 10);
    bool mayGoOn = false;
    try {
        auto result = common::FromJson<CommonResult<GameUpdateConfig>>(answer);
        if (!result.Success) {
            AskToRetry(std::move(notHardUpdateCallback));
            co_return;
        }
        if (!result.Data) throw common::DataError("The version file is empty.");
        const GameUpdateConfig& config = *result.Data;
        bool isAndroid = platform == Platform::Android;
        UpdateHotUpdateUrl(isAndroid ? config.HotUpdateAndroidUrl : config.HotUpdateIOSUrl);
        mayGoOn = !IsNeedUpdate(isAndroid ? config.MinAndroidNativeVersion : config.MinIOSNativeVersion) ||
                  GameSetting::IsSkipHardUpdate;
        if (!mayGoOn) AskToUpdate(isAndroid ? config.GooglePlayUrl : config.AppStoreUrl);
    } catch (const std::exception& error) {
        common::SimLog::Exception(error);
        AskToRetry(std::move(notHardUpdateCallback));
        co_return;
    }
    if (mayGoOn && notHardUpdateCallback) notHardUpdateCallback();
}

} // namespace client
