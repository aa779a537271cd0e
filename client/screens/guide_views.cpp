#include "client/screens/guide_views.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/framework/game_event.h"
#include "client/tables/guide_asset_config.h"
#include "common/text.h"
#include "engine/reflect/register.h"
#include "engine/scene/time.h"
#include "engine/ui/button.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::Object, engine::Ref;

COMPONENT(UIGuideShowView, engine::Component, showString, _dialogueView)
COMPONENT(UIGuideHideView, engine::Component, hideString)
COMPONENT(UIGuideTargetNodeView, engine::Component, _otherNodes, targets, delayGetTime, delayBackTime)
COMPONENT(UIGuideDialogueView, engine::Component, nextIsEnd, lastShowIsEnd, blackNode, nodes, OnClickNext, OnClickEnd,
          OnClickAvatarUpgrade)
COMPONENT(UIGuideFindPointView, engine::Component, target, targetParent, targetName)

static std::vector<std::string> StepsIn(const std::string& text) {
    return text.empty() ? std::vector<std::string>() : common::Split(text, '|');
}

// --- Visibility by step

static std::vector<Ref<UIGuideShowView>> s_allShow;
static std::vector<Ref<UIGuideHideView>> s_allHide;
static const common::Connection s_stepDone = GuideAssetConfig::StepDone.Add([] {
    UIGuideShowView::CheckAllShow();
    UIGuideHideView::CheckAllHide();
});

// The newest first; a check may destroy other views.
template <class View>
static void CheckAll(std::vector<Ref<View>>& all, void (View::*check)()) {
    for (size_t i = all.size(); i-- > 0;)
        if (i < all.size() && all[i]) (all[i].Get()->*check)();
}

void UIGuideShowView::OnAwake() {
    m_showList = StepsIn(showString);
    if (!_dialogueView) _dialogueView = Owner().Get<UIGuideDialogueView>();
    s_allShow.emplace_back(this);
}
void UIGuideShowView::OnDestroy() {
    std::erase_if(s_allShow, [this](const auto& view) { return !view || view == this; });
}
void UIGuideShowView::CheckAllShow() { CheckAll(s_allShow, &UIGuideShowView::CheckShow); }

void UIGuideShowView::CheckShow() {
    const bool isOver = GuideAssetConfig::IsEnd();
    const bool shows =
        !isOver && (m_showList.empty() || std::ranges::count(m_showList, GuideAssetConfig::CurrType()) > 0);
    if (!isOver && shows == Owner().IsActive()) return;
    if (shows) {
        Owner().SetActive(true);
        if (_dialogueView) _dialogueView->Init();
    } else {
        if (_dialogueView) _dialogueView->HideInit();
        if (Owner().IsActive()) Owner().SetActive(false);
    }
}

void UIGuideHideView::OnAwake() {
    m_hideList = StepsIn(hideString);
    s_allHide.emplace_back(this);
}
void UIGuideHideView::OnDestroy() {
    std::erase_if(s_allHide, [this](const auto& view) { return !view || view == this; });
}
void UIGuideHideView::CheckAllHide() { CheckAll(s_allHide, &UIGuideHideView::CheckHide); }

void UIGuideHideView::CheckHide() {
    const bool isOver = GuideAssetConfig::IsEnd();
    const bool shows =
        isOver || (!m_hideList.empty() && std::ranges::count(m_hideList, GuideAssetConfig::CurrType()) == 0);
    if (shows != Owner().IsActive()) Owner().SetActive(shows);
}

// --- Sentences

static UIGuideTargetNodeView* TargetsOf(const UIGuideDialogueData& data) {
    return data.node ? data.node->Get<UIGuideTargetNodeView>() : nullptr;
}

void UIGuideDialogueView::Init() {
    HideInit(); // puts back the elements that are still raised
    if (!nodes.empty()) m_time = std::max(nodes[0].delayTime, 0.1f);
}
void UIGuideDialogueView::HideInit() {
    m_time = 0;
    m_index = -1;
    for (const UIGuideDialogueData& data : nodes) {
        if (!data.node || !data.node->IsActive()) continue;
        if (auto* lifted = TargetsOf(data)) lifted->HideNode();
        data.node->SetActive(false);
    }
    SetShown(blackNode, false);
}

void UIGuideDialogueView::OnFrame() {
    if (m_time <= 0 || (m_time -= engine::Time::Delta()) > 0) return;
    if (m_index < 0) m_index = 0;
    ShowCurr();
}
void UIGuideDialogueView::ShowCurr() {
    if (size_t(m_index) >= nodes.size()) return;
    const UIGuideDialogueData& data = nodes[m_index];
    if (data.node && !data.node->IsActive()) {
        data.node->SetActive(true);
        if (auto* lifted = TargetsOf(data)) lifted->ShowNode();
    }
    SetShown(blackNode, true);
    if (lastShowIsEnd && size_t(m_index) + 1 == nodes.size()) OnClickEnd();
}
void UIGuideDialogueView::HideCurr() {
    const UIGuideDialogueData& data = nodes[m_index];
    if (!data.node || !data.node->IsActive()) return;
    if (auto* lifted = TargetsOf(data))
        lifted->HideNode(); // hides its object a moment later
    else
        data.node->SetActive(false);
}

void UIGuideDialogueView::OnClickNext() {
    if (m_index < 0) return;
    if (size_t(m_index) + 1 >= nodes.size()) {
        if (nextIsEnd) OnClickEnd();
        return;
    }
    HideCurr();
    m_time = nodes[++m_index].delayTime;
    if (m_time == 0)
        ShowCurr();
    else
        SetShown(blackNode, false);
}
void UIGuideDialogueView::OnClickEnd() {
    if (std::exchange(m_isEnd, true)) return;
    GameEvent::DispatchEvent("CurrGuideEnd");
}
void UIGuideDialogueView::OnClickAvatarUpgrade() { GameEvent::DispatchEvent("AvatarUpgrade"); }

// --- Elements above the mask

void UIGuideTargetNodeView::OnEnable() {
    for (const auto& node : _otherNodes) SetShown(node, true);
}
void UIGuideTargetNodeView::ShowNode() {
    m_hideTime = 0;
    m_showTime = std::max(delayGetTime, 0.1f);
    for (const auto& node : _otherNodes) SetShown(node, true);
}
void UIGuideTargetNodeView::HideNode() {
    m_showTime = 0; // cancels a pending Get
    m_hideTime = std::max(delayBackTime, 0.1f);
    for (const auto& node : _otherNodes) SetShown(node, false);
    Back();
}
void UIGuideTargetNodeView::OnFrame() {
    const float passed = engine::Time::Delta();
    if (m_hideTime > 0 && (m_hideTime -= passed) <= 0) Owner().SetActive(false);
    if (m_showTime > 0 && (m_showTime -= passed) <= 0) Get();
}

static glm::vec3 PlaceOf(const Object& object) {
    return object.Rect ? glm::vec3(object.Rect->Position, 0) : object.Position;
}
void UIGuideTargetNodeView::Get() {
    if (!m_lifted.empty() || !m_hooked.empty()) return;
    for (GuideTargetData& data : targets) {
        Object* found = data.target.Get();
        if (!found && data.parent && !data.name.empty()) found = FindChild(data.parent.Get(), data.name, true);
        if (!found) continue;
        m_lifted.push_back({found, found->Parent(), found->SiblingIndex(), PlaceOf(*found)});
        found->SetParent(&Owner(), engine::Keep::World);
        found->SetSiblingIndex(std::max(data.index, 0));
        Hook(data, *found);
    }
}
void UIGuideTargetNodeView::Hook(GuideTargetData& data, Object& lifted) {
    if (!data.btn && data.btnName.empty()) return;
    engine::Button* button = data.btn ? data.btn.Get() : lifted.Get<engine::Button>();
    if (!button)
        if (Object* named = FindChild(&lifted, data.btnName, true)) button = named->Get<engine::Button>();
    if (!button) return;
    if (data.clearClick) {
        button->onClick.Handlers.Clear();
        button->onClick.Bindings.clear();
    }
    if (!data.onClick.IsSet()) return;
    m_hooked.push_back(
        {button, button->onClick.Handlers.Add([this, button, &data] { OnClickTargetBtn(*button, data); })});
}
void UIGuideTargetNodeView::OnClickTargetBtn(engine::Button&, GuideTargetData& t) { t.onClick.Raise(); }

void UIGuideTargetNodeView::Back() {
    for (Hooked& hooked : std::exchange(m_hooked, {})) hooked.Click.Disconnect();
    std::vector<Lifted> all = std::exchange(m_lifted, {});
    // In reverse order, which restores the order of siblings.
    for (auto lifted = all.rbegin(); lifted != all.rend(); ++lifted) {
        if (!lifted->What || !lifted->Parent) continue;
        lifted->What->SetParent(lifted->Parent.Get());
        lifted->What->SetSiblingIndex(lifted->Index);
        if (lifted->What->Rect)
            lifted->What->Rect->Position = lifted->Position;
        else
            lifted->What->Position = lifted->Position;
    }
}

void UIGuideFindPointView::OnEnable() {
    Object* found = target.Get();
    if (!found && targetParent && !targetName.empty()) found = FindChild(targetParent.Get(), targetName, true);
    if (found) engine::SetCanvasPosition(Owner(), engine::CanvasPosition(*found));
}

} // namespace client
