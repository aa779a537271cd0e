#include "client/setup/hot_update_manager.h"

#include <algorithm>

#include "client/framework/asset_catalog_ex.h"
#include "client/framework/downloader.h"
#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "client/framework/http_requests.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/analytics_manager.h"
#include "client/setup/config_manager.h"
#include "client/tables/base_config.h"
#include "client/widgets/ui_message_controller.h"
#include "common/content_overrides.h"
#include "common/lifetimes.h"
#include "common/log.h"
#include "engine/app/application.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/ui/look.h"

namespace client {

COMPONENT(HotUpdateManager, engine::Component)

using common::Routine;
using common::SimLog::Info;
namespace Catalogs = engine::Catalogs;

static auto& s_filesRead = common::PerGame<int>(); // file version that the current assets were read from

static void Run(Routine routine) { engine::StartRoutine(CoroutineController::Instance(), std::move(routine)); }

std::shared_ptr<HotUpdateResult> HotUpdateManager::CheckHotUpdate() {
    auto context = std::make_shared<HotUpdateContext>();
    Run(CheckCdn(context));
    Info("Vesko PersistentDataPath->{0}", engine::Device::DataFolder());
    return context->Result;
}

Routine HotUpdateManager::CheckCdn(Context context) {
    context->Result->Status = HotUpdateStatus::CheckCdn;
    co_await CheckCatalogSystem(context);
}

Routine HotUpdateManager::CheckCatalogSystem(Context context) {
    context->Result->Status = HotUpdateStatus::CheckCatalogSystem;
    RestoreCacheCatalog();
    Catalogs::SetProperty(GameSetting::ASSETS_CDN_URL_BUILD, GameSetting::ASSETS_CDN_URL);
    co_await engine::Done(Catalogs::Initialize());
    AssetCatalogEx::ResetTransformFunc();
    ReloadData();
    co_await CheckVersion(context);
}

void HotUpdateManager::UseEarlierDownloads() {
    VersionInfo::UpdateLocalVersionByDefault();
    RestoreCacheCatalog();
    AssetCatalogEx::ResetTransformFunc();
    Catalogs::Initialize();
    s_filesRead = common::ContentOverridesVersion();
}

// Reloads the texts, images and tables already used by the first screen, and the battle protocol's version.
void HotUpdateManager::ReloadData() {
    if (const int before = std::exchange(s_filesRead, common::ContentOverridesVersion()); before == s_filesRead) return;
    ConfigManager::HotUpdateDoneClearConfig();
    UIManager::Instance().SwitchRootDefaultBackground(true);
    ResManager::Instance().ReleaseAll();
    UIManager::Instance().SwitchRootDefaultBackground(false);
    engine::ReloadLook();
    BaseConfig::Reload();
}

// --- Versions

Routine HotUpdateManager::CheckVersion(Context context) {
    context->Result->Status = HotUpdateStatus::CheckVersion;
    // Without catalogs, the game runs from its source folder and can't be updated.
    const bool hasCatalogs = FileUtility::FileExists(GameSetting::ASSETS_SETTINGS_DEFAULT());
    if (GameSetting::ASSETS_CDN_URL.empty() || GameSetting::IsSkipHotUpdate || !hasCatalogs) {
        co_await common::Frames();
        CompleteHotUpdate(context);
        co_await common::Frames();
        co_return;
    }
    std::string url = GameSetting::ASSETS_VERSION_INFO_URL(), file = GameSetting::ASSETS_VERSION_INFO_REMOTE();
    Info("HotUpdate CheckVersion: {0}", url);
    // The response of an earlier start must not be mistaken for the current one.
    FileUtility::SafeDeleteFile(file);
    HTTPManager::Instance().DownloadFile(
        url, file,
        [context](const engine::WebReply& reply) {
            if (reply.Error == engine::WebError::NotSaved) // a full device can't be updated, but players can still play
                CompleteHotUpdate(context);
            else
                DecideByVersion(context);
        },
        {}, VersionTimeout);
    co_await common::Frames();
}

void HotUpdateManager::DecideByVersion(const Context& context) {
    VersionInfo::ForgetRemote();
    Info("CheckVersion: Local version->{0}.{1}, Server version->{2}.{3}", VersionInfo::LocalVersion(),
         VersionInfo::Local().ResVer.value_or(""), VersionInfo::RemoteVersion(),
         VersionInfo::Remote().ResVer.value_or(""));
    switch (VersionInfo::NeedUpdate()) {
    case -1:
        common::SimLog::Error("CheckVersion: Handle Exception");
        UIMessageController::Instance().ShowQuestionBox({.Message = "Check Version Exception!",
                                                         .Force = true,
                                                         .ConfirmText = "Retry",
                                                         .ConfirmCb = [context] { Run(CheckVersion(context)); },
                                                         .CancelText = "Quit",
                                                         .CancelCb = [] { engine::Application::Current()->Quit(); }});
        break;
    case 0:
        if (Catalogs::UnpackDownloads())
            CompleteHotUpdate(context);
        else // the version is current, but downloaded files are missing
            Run(CheckCatalogs(context));
        break;
    default:
        UIMessageController::Instance().ShowMessageBox({.Message = BaseConfig::GetContentByKey("Common_Tips_Update"),
                                                        .Force = true,
                                                        .ConfirmText = "Update",
                                                        .ConfirmCb = [context] {
                                                            AnalyticsManager::HotUpdateStart();
                                                            Run(CheckCatalogs(context));
                                                        }});
    }
}

// --- Catalogs

Routine HotUpdateManager::CheckCatalogs(Context context) {
    context->Result->Status = HotUpdateStatus::CheckCatalogs;
    auto check = Catalogs::CheckForUpdates();
    co_await engine::Done(check);
    if (const auto& changed = check.Result()) {
        context->Catalogs = *changed;
        co_await UpdateCatalogs(context);
    } else { // the server can't be reached: start with the current content, and check again at the next start
        co_await GetDownloadSize(context);
    }
}

Routine HotUpdateManager::UpdateCatalogs(Context context) {
    HotUpdateResult& result = *context->Result;
    result.Status = HotUpdateStatus::UpdateCatalogs;
    Info("need update catalog:{0}", context->Catalogs.size());
    context->AreCatalogsCurrent = true;
    if (!context->Catalogs.empty()) {
        ProcessCacheCatalog();
        auto update = Catalogs::Update(context->Catalogs);
        co_await engine::Done(update);
        context->AreCatalogsCurrent = update.Result();
    }
    context->CheckKeys.clear();
    result.Current = 0;
    for (const auto& map : std::vector(Catalogs::Maps())) {
        result.TotalSize = uint64_t(map->Count());
        for (const auto& [key, locations] : *map) {
            ++result.Current;
            auto bundle = std::ranges::find_if(locations, [](const auto& each) { return each->Bundle.has_value(); });
            if (bundle != locations.end()) context->CheckKeys.push_back(*bundle);
            if (result.Current % 100 == 0) co_await common::Frames(); // keeps the launch screen responsive
        }
    }
    co_await GetDownloadSize(context);
}

// --- Bundles

static void AskToDownloadAgain(const HotUpdateManager::Context& context) {
    UIMessageController::Instance().ShowMessageBox(
        {.Message = "Download failed, please try again later!",
         .Force = true,
         .ConfirmText = "Retry",
         .ConfirmCb = [context] { Run(HotUpdateManager::GetDownloadSize(context)); }});
}

Routine HotUpdateManager::GetDownloadSize(Context context) {
    context->Result->Status = HotUpdateStatus::CalcDownloadSize;
    context->Result->TotalSize =
        AssetCatalogEx::GetDownloadResourceLocations(context->CheckKeys, context->DownloadKeys);
    if (context->Result->TotalSize > 0) co_await DownloadAllAssets(context);
    // No download is needed if the new catalogs refer only to bundles on the device.
    else if (context->AreCatalogsCurrent && !Catalogs::UnpackDownloads())
        AskToDownloadAgain(context);
    else
        CompleteHotUpdate(context);
}

Routine HotUpdateManager::DownloadAllAssets(Context context) {
    HotUpdateResult& result = *context->Result;
    result.Status = HotUpdateStatus::Downloading;
    std::vector<std::shared_ptr<DownloadItem>> items;
    for (const auto& location : context->DownloadKeys)
        if (const auto& bundle = location->Bundle)
            items.push_back(std::make_shared<DownloadItem>(AssetCatalogEx::RedirectAddresses(*location), "",
                                                           bundle->Hash, bundle->Crc, uint64_t(bundle->Size)));
    DownloadResult download = Downloader::CreateDownload(items);
    while (!download.IsDone()) {
        result.Current = download.CurrentSize();
        co_await common::Frames();
    }
    // Bundles damaged in transit fail UnpackDownloads, and are downloaded again.
    if (!download.IsSuccess() || !Catalogs::UnpackDownloads()) {
        AskToDownloadAgain(context);
        co_return;
    }
    ReloadData();
    AnalyticsManager::HotUpdateSuccess();
    CompleteHotUpdate(context);
}

void HotUpdateManager::CompleteHotUpdate(const Context& context) {
    context->Result->Status = HotUpdateStatus::Done;
    context->Result->Current = context->Result->TotalSize;
    ReloadData(); // an update may need no download
    // Store the new version only after a complete update, otherwise the next start must check again.
    if (!context->AreCatalogsCurrent) return;
    ResolveCacheCatalog();
    VersionInfo::UpdateVersion();
}

// --- Backup of the catalog

void HotUpdateManager::RestoreCacheCatalog() {
    Info("RestoreCacheCatalog");
    using namespace AssetCatalogEx;
    FileUtility::SafeRenameFile(HashTemp(), HashPath()); // copying would fail if the device is full
    FileUtility::SafeRenameFile(CatalogTemp(), CatalogPath());
}

static void BackUp(const std::string& file, const std::string& packaged, const std::string& copy) {
    if (FileUtility::SafeCopyFile(file, copy)) return;
    std::string text = FileUtility::SafeReadAllText(packaged).value_or("");
    if (!text.empty()) FileUtility::SafeWriteAllText(copy, text);
}
void HotUpdateManager::ProcessCacheCatalog() {
    Info("ProcessCacheCatalog");
    using namespace AssetCatalogEx;
    BackUp(HashPath(), GameSetting::ASSETS_CATALOG_HASH_DEFAULT(), HashTemp());
    BackUp(CatalogPath(), GameSetting::ASSETS_CATALOG_INFO_DEFAULT(), CatalogTemp());
}

void HotUpdateManager::ResolveCacheCatalog() {
    Info("ResolveCacheCatalog");
    FileUtility::SafeDeleteFile(AssetCatalogEx::HashTemp());
    FileUtility::SafeDeleteFile(AssetCatalogEx::CatalogTemp());
}

} // namespace client
