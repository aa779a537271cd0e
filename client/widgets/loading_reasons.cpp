#include "client/widgets/loading_reasons.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/tables/game_asset_config.h"
#include "client/widgets/overlay.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_net_work_loading.h"
#include "client/widgets/widget_tools.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/text.h"

namespace client {

COMPONENT(LoadingReasons, engine::Component, imgNode, node, slowNode, detailText, detail2Text, HideAll)
COMPONENT(UILoading, LoadingReasons)
COMPONENT(UINetWorkLoading, LoadingReasons, dialogPage)

static constexpr float ShowDelay = 0.5f, SlowDelay = 3;

void LoadingReasons::ShowDetail() {
    const bool isShown = GameAssetConfig::IsTestText && !m_details.empty();
    const std::string detail = isShown ? m_details.front().value_or("") : "";
    for (const auto& text : {detailText, detail2Text})
        if (text) text->text = detail;
}

void LoadingReasons::AddReason(Reason detail) {
    m_details.push_back(std::move(detail));
    m_hideDelayTime = 0;
    if (imgNode && imgNode->IsActive()) {
        if (node && !node->IsActive() && m_delayTime <= 0) m_delayTime = ShowDelay; // it was about to be hidden
        return;
    }
    ShowDetail();
    m_delayTime = ShowDelay;
    SetShown(imgNode, true);
}

void LoadingReasons::RemoveReason(const Reason& detail, float hideDelay) {
    if (!m_details.empty()) {
        auto found = detail ? std::ranges::find(m_details, detail) : m_details.begin();
        if (found != m_details.end()) m_details.erase(found);
    }
    if (!m_details.empty()) return ShowDetail();
    m_delayTime = 0;
    m_hideDelayTime = hideDelay;
    if (hideDelay <= 0) HideNow();
}
void LoadingReasons::HideAll() {
    m_details.clear();
    RemoveReason({}, HideDelay());
}
void LoadingReasons::HideNow() {
    SetShown(node, false);
    SetShown(imgNode, false);
}

void LoadingReasons::OnFrame() {
    if (!imgNode || !imgNode->IsActive()) return;
    const float seconds = engine::Time::Delta();
    m_shownTime = node && node->IsActive() ? m_shownTime + seconds : 0;
    SetShown(slowNode, m_shownTime > SlowDelay);
    if (m_delayTime > 0) {
        m_delayTime = std::max(0.f, m_delayTime - seconds);
        if (m_delayTime > 0 || m_details.empty()) return;
        ShowDetail();
        SetShown(node, true);
    } else if (m_hideDelayTime > 0) {
        m_hideDelayTime = std::max(0.f, m_hideDelayTime - seconds);
        if (m_hideDelayTime == 0) HideNow();
    }
}

// --- Loading

static engine::Ref<UILoading> s_loading;
UILoading& UILoading::Instance() { return OverlayOf(s_loading); }
void UILoading::OnAwake() {
    s_loading = this;
    HideAll();
}

// --- The network

static engine::Ref<UINetWorkLoading> s_netWorkLoading;
UINetWorkLoading& UINetWorkLoading::Instance() { return OverlayOf(s_netWorkLoading); }
void UINetWorkLoading::OnAwake() {
    s_netWorkLoading = this;
    HideAll();
}
void UINetWorkLoading::ShowDialog(const std::string& content, std::function<void()> confirmCb,
                                  const std::string& okBtnKey, bool hideCancel,
                                  const std::vector<common::Value>& args) {
    dialogPage->Show(content, okBtnKey, std::move(confirmCb), hideCancel, args);
}

} // namespace client
