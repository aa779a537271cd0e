#include "client/widgets/ui_scroll_control.h"

#include <algorithm>

#include "client/framework/engine_object_extend.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/tween.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/ui/button.h"
#include "engine/ui/rectangle.h"

namespace client {

COMPONENT(UIScrollControl, engine::Component, scrollRectEx, lockRayCastNode, endsWithNewest, tweenTime, minVelocity,
          OnUpdateItem, OnUpdateMinAndMaxItem, MinIndex, MaxIndex, isScrollToIndex, SetCount, GetCount, ToIndex,
          IsInScrolling)
COMPONENT(ScrollRectDotsEx, engine::Component, m_Scroll, m_SnapDots, m_SnapDotTemplate, m_SnapDotMax, UpdateDots,
          SetDotClickFunc)

// --- UIScrollControl

void UIScrollControl::OnAwake() { // hides the templates, which aren't items
    if (!scrollRectEx) return;
    for (Object* original : scrollRectEx->Content().Children()) original->SetActive(false);
}
void UIScrollControl::OnEnable() {
    m_showLockRayCastNode = false;
    SetShown(lockRayCastNode, false);
}

void UIScrollControl::InitScrollRectEx() {
    if (Object* first = scrollRectEx->InitPool()) {
        const int along = scrollRectEx->IsVertical() ? 1 : 0;
        m_itemWidth = engine::SizeOf(*first)[along] + scrollRectEx->m_padding[along];
    }
    scrollRectEx->SetItemCountFunc([this] { return m_totalCount; });
    scrollRectEx->SetUpdateFunc([this](int32_t index, Object* item) {
        if (!item->IsActive()) item->SetActive(true);
        if (OnUpdateItem) OnUpdateItem(item, index);
    });
    scrollRectEx->UpdateData(true, true);
}

void UIScrollControl::SetCount(int32_t count, bool toTop) {
    m_totalCount = count;
    engine::CallLater(*this, 0.01f, [this, toTop] {
        const bool wasAtEnd = scrollRectEx->ItemAt(scrollRectEx->DataCount() - 1) != nullptr;
        InitScrollRectEx();
        m_totalWidth = m_itemWidth * float(m_totalCount) + scrollRectEx->m_extraLength;
        if (endsWithNewest) {
            if (toTop || wasAtEnd) scrollRectEx->ScrollTo(m_totalCount - 1);
            return;
        }
        if (toTop) engine::CallLater(*this, 0.02f, [this] { scrollRectEx->ScrollTo(0); });
    });
}

void UIScrollControl::ToIndex(int32_t index, float correct) {
    isScrollToIndex = true;
    engine::CallLater(*this, 0.02f, [this, index, correct] { Go(index, correct); });
}
void UIScrollControl::Go(int32_t index, float correct) {
    ScrollRectEx& view = *scrollRectEx;
    const float length = view.ViewSize()[view.IsVertical() ? 1 : 0];
    const int32_t known = std::clamp(index, 0, std::max(0, m_totalCount - 1));
    const float extra = index > known ? view.m_extraLength : 0; // an index beyond the last item means the very end
    const float place = m_itemWidth * float(known) + extra - correct;
    const float target = place < length / 2 ? 0 : std::min(place - length / 2, std::max(0.f, m_totalWidth - length));
    m_showLockRayCastNode = true;
    view.StopMovement();
    if (tweenTime <= 0) {
        view.SetOffset(target);
        return Arrive();
    }
    engine::TweenValue(view.Offset(), target, tweenTime,
                       [this](float offset) {
                           scrollRectEx->SetOffset(offset);
                           UpdateMinAndMax();
                       })
        .EndWith(view)
        .OnComplete([this] { Arrive(); });
}
void UIScrollControl::Arrive() {
    UpdateMinAndMax();
    isScrollToIndex = m_showLockRayCastNode = false;
}

bool UIScrollControl::IsInScrolling(bool toIndex) const {
    return !(toIndex && isScrollToIndex) && scrollRectEx && glm::length(scrollRectEx->Velocity) > 0;
}

void UIScrollControl::OnFrame() {
    if (!scrollRectEx || m_totalCount == 0) return;
    UpdateMinAndMax();
    UpdateLockRayCastNode();
}
void UIScrollControl::UpdateMinAndMax() {
    const int32_t first = scrollRectEx->criticalItemIndex[ScrollRectEx::UpToHide];
    const int32_t last = scrollRectEx->criticalItemIndex[ScrollRectEx::DownToHide];
    if (first == MinIndex && last == MaxIndex) return;
    MinIndex = first;
    MaxIndex = last;
    if (OnUpdateMinAndMaxItem) OnUpdateMinAndMaxItem();
}
void UIScrollControl::UpdateLockRayCastNode() {
    SetShown(lockRayCastNode, m_showLockRayCastNode || glm::length(scrollRectEx->Velocity) > minVelocity);
}

// --- ScrollRectDotsEx

void ScrollRectDotsEx::OnStart() {
    SetShown(m_SnapDotTemplate, false);
    if (m_Scroll)
        m_Scroll->SetSnapIndexUpdateFunc([this](int32_t curr, int32_t prev) { OnSnapIndexChanged(curr, prev); });
}
void ScrollRectDotsEx::OnSnapIndexChanged(int32_t, int32_t) { RefreshButtonsStates(); }

void ScrollRectDotsEx::UpdateDots() {
    if (m_SnapDots && m_SnapDotTemplate) engine::CallLater(*this, 0.001f, [this] { MakeDots(); }); // in the next frame
}
void ScrollRectDotsEx::MakeDots() {
    const int32_t wanted = std::min(m_Scroll->DataCount(), m_SnapDotMax);
    while (int32_t(m_listSnapDots.size()) < wanted) {
        Object& dot = engine::Instantiate(*m_SnapDotTemplate, m_SnapDots.Get());
        dot.SetActive(true);
        auto* button = dot.Get<engine::Button>();
        if (!button) break;
        m_listSnapDots.push_back(button);
    }
    RefreshButtonsStates();
}

void ScrollRectDotsEx::RefreshButtonsStates() {
    if (!m_SnapDots || !m_SnapDotTemplate) return;
    float x = 0;
    for (int32_t i = 0; i < int32_t(m_listSnapDots.size()); ++i) {
        engine::Button& dot = *m_listSnapDots[size_t(i)];
        SetShown(&dot.Owner(), i < m_Scroll->DataCount());
        engine::Rect& rect = *dot.Owner().Rect;
        rect.AnchorMin = rect.AnchorMax = rect.Pivot = {0, 0.5f};
        rect.Position = {x, 0};
        x += rect.SizeDelta.x;
        dot.interactable = i != m_Scroll->SnapIndex();
        dot.onClick.Handlers.RemoveOwner(this);
        if (dot.interactable)
            dot.onClick.Handlers.Add(
                [this, i] {
                    m_Scroll->SetSnapIndex(i);
                    if (m_dotClickFunc) m_dotClickFunc(i);
                },
                this);
    }
    engine::SetWidth(*m_SnapDots, x);
    engine::SetHeight(*m_SnapDots, m_SnapDotTemplate->Rect->SizeDelta.y);
}

} // namespace client
