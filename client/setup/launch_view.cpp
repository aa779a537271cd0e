#include "client/setup/launch_view.h"

#include "client/effects/preload_controller.h"
#include "client/framework/engine_object_extend.h"
#include "client/framework/res_manager.h"
#include "client/framework/ui_manager.h"
#include "client/framework/version_info.h"
#include "client/net/analytics_manager.h"
#include "client/screens/constants.h"
#include "client/tables/base_config.h"
#include "common/format.h"
#include "common/log.h"
#include "engine/scene/template.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"

namespace client {

constexpr const char* MWelcomeAssetPath = "Prefabs/UI/Welcome";
constexpr const char* MLaunchAssetPath = "Assets/Packages/Prefabs/UI/LaunchView.prefab";
constexpr const char* MCheckVersionStr = "Checking Game Version";
constexpr const char* MDownloadingStr = "Downloading";
constexpr const char* MDownloadDoneStr = "Download Compelted"; // a text key, misspelled in the tables, too
constexpr const char* MEnterGameStr = "Entering Game";

LaunchView::LaunchView(std::shared_ptr<HotUpdateResult> result, std::function<void()> onUpdateFinishAction)
    : m_result(std::move(result)), m_onUpdateFinishAction(std::move(onUpdateFinishAction)) {
    MuiObj = const_cast<Object*>(&engine::Template(MWelcomeAssetPath)); // only cloned
}
std::string LaunchView::AssetPath() const { return MWelcomeAssetPath; }
void LaunchView::OnExit() { ResManager::Instance().ReleaseAsset(this); }

void LaunchView::OnUpdate() {
    if (!m_result) return;
    switch (m_result->Status) {
    case HotUpdateStatus::CheckVersion:
        CreateLaunchView();
        break;
    case HotUpdateStatus::CalcDownloadSize:
        ShowProgress();
        ShowStatus(MCheckVersionStr);
        break;
    case HotUpdateStatus::Downloading:
        ShowDownload();
        break;
    case HotUpdateStatus::Done:
        ShowProgress(); // shows 100 %
        ShowStatus(MDownloadDoneStr);
        m_result->Status = HotUpdateStatus::EnterGame;
        break;
    case HotUpdateStatus::EnterGame:
        EnterGame();
        break;
    default:
        break;
    }
}

void LaunchView::CreateLaunchView() {
    if (m_launchViewObj) return;
    const Object* original = ResManager::Instance().LoadAssetSync<Object>(MLaunchAssetPath, this);
    if (!original) return;
    Object& made = engine::Instantiate(*original, MuiObj.Get());
    m_launchViewObj = &made;
    AnalyticsManager::EnterLoadingPage();
    UIManager::Instance().SwitchRootDefaultBackground(false);
    if (Object* version = FindChild(&made, "ResText"))
        version->Get<engine::Text>()->text =
            common::Format("Version: {0}.{1}", VersionInfo::LocalVersion(), BaseConfig::Version());
    if (Object* status = FindChild(&made, "Image/StatusTip")) m_statusTip = status->Get<engine::Text>();
    ShowStatus(MCheckVersionStr);
    const Object* progress = FindChild(&made, "ProgNode");
    if (Object* slider = FindChild(progress, "ProgSlider", true)) m_progSlider = slider->Get<engine::Slider>();
    if (Object* text = FindChild(progress, "ProgTxt", true)) m_progTxt = text->Get<engine::Text>();
    SetProgress(0);
}

void LaunchView::ShowStatus(const std::string& text) {
    if (m_statusTip) m_statusTip->text = BaseConfig::GetContentByKey(text);
}

void LaunchView::ShowProgress() {
    SetProgress(m_result->TotalSize == 0 ? 1 : float(m_result->Current) / float(m_result->TotalSize));
}

void LaunchView::ShowDownload() {
    common::SimLog::Info("Current->{0}, TotalSize->{1}", m_result->Current, m_result->TotalSize);
    ShowProgress();
    ShowStatus(common::Format("{0} ({1}/{2})", BaseConfig::GetContentByKey(MDownloadingStr),
                              ByteToMbOrKb(m_result->Current), ByteToMbOrKb(m_result->TotalSize)));
}

void LaunchView::EnterGame() {
    m_result = nullptr;
    ShowStatus(MEnterGameStr);
    PreloadController::Instance().PreloadAll();
    if (m_onUpdateFinishAction) m_onUpdateFinishAction();
}

void LaunchView::SetProgress(float value) {
    bool isShown = value > 0 && value < 1;
    if (m_progSlider) {
        m_progSlider->Owner().SetActive(isShown);
        m_progSlider->Set(value);
    }
    if (m_progTxt) {
        m_progTxt->Owner().SetActive(isShown);
        m_progTxt->text = common::Format("{0:F2}%", value * 100);
    }
}

std::string LaunchView::ByteToMbOrKb(uint64_t byteSize) {
    constexpr uint64_t mebibyte = 1 << 20;
    return byteSize <= mebibyte ? common::Format("{0:F0}K", double(byteSize) / 1024)
                                : common::Format("{0:F1}M", double(byteSize) / double(mebibyte));
}

} // namespace client
