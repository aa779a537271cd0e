#include "client/widgets/ui_tab_control.h"

#include <algorithm>
#include <cmath>

#include "client/framework/engine_object_extend.h"
#include "client/framework/time_utils.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/widget_tools.h"
#include "engine/animation/tween.h"
#include "engine/reflect/register.h"
#include "engine/ui/group.h"

namespace client {

using engine::Object;

COMPONENT(UITabItem, engine::Component, scaleRect, scaleA, scaleB, testText)
COMPONENT(UITabControl, engine::Component, bg, leftArrowNode, rightArrowNode, totalCount, spacing, duration, curve,
          isAllLoop, autoMoveToNextTime, SetCount, MoveToLeft, MoveToRight, Move, GetItemX)

enum ScaleType { Keep, Middle, Beside };

// --- UITabItem

void UITabItem::SetIndex(int32_t index) {
    m_index = index;
    if (testText) testText->SetTextKey("{0}", {index});
}
float UITabItem::X() const { return Owner().Rect->Position.x; }
void UITabItem::Fade(float spacing) {
    if (auto* group = Owner().Get<engine::Group>())
        group->alpha = spacing > 0 ? std::clamp(2 - std::abs(X()) / spacing, 0.f, 1.f) : 1;
}
void UITabItem::SetX(float x, int32_t scaleType) {
    engine::KillTweens(Owner());
    Owner().Rect->Position.x = x;
    if (scaleType == Keep || !scaleRect) return;
    engine::KillTweens(*scaleRect);
    scaleRect->Scale = glm::vec3(scaleType == Middle ? scaleB : scaleA);
}
void UITabItem::Scale(float duration, const engine::Curve& curve, int32_t scaleType) {
    if (scaleType == Keep || !scaleRect) return;
    engine::TweenScale(*scaleRect, glm::vec3(scaleType == Middle ? scaleB : scaleA), duration).Ease(curve);
}
void UITabItem::Move(float dis, float duration, const engine::Curve& curve, std::function<void()> callback) {
    const glm::vec2 to = Owner().Rect->Position + glm::vec2(dis, 0);
    engine::TweenPosition(Owner(), glm::vec3(to, 0), duration).Ease(curve).OnComplete(std::move(callback));
}

// --- UITabControl

void UITabControl::SetAc(UpdateItem updateAc, MoveEnded endAc) {
    m_updateAc = std::move(updateAc);
    m_moveEndAc = std::move(endAc);
}

void UITabControl::Init() {
    if (m_tempItems[0]) return;
    auto* original = Owner().GetBelow<UITabItem>(engine::Which::All);
    if (!original) throw common::InvalidOperationError(Owner().Name + " has no UITabItem below it");
    for (auto& item : m_tempItems) {
        Object& made = engine::Instantiate(original->Owner(), original->Owner().Parent());
        made.SetActive(true);
        item = made.Get<UITabItem>();
    }
    original->Owner().SetActive(false);
    m_xzIndex = ItemCount - 1;
}

void UITabControl::SetCount(int32_t count, int32_t currIndex) {
    Init();
    totalCount = count;
    m_index = currIndex < count ? currIndex : 0;
    const bool isLoop = totalCount > 3 || isAllLoop;
    for (int slot = 0; slot < ItemCount; ++slot) {
        int32_t index = m_index + slot - 1;
        if (isLoop && index == -1) index = totalCount - 1;
        if (isLoop && index >= totalCount) index = 0;
        UITabItem& item = *m_tempItems[size_t(slot)];
        item.SetIndex(index);
        item.SetX(float(slot - 1) * spacing, slot == 1 ? Middle : Beside); // also stops a running animation
        if (m_updateAc) m_updateAc(index, &item.Owner());
    }
    m_tempIndexList = {0, 1, 2, 3};
    m_xzIndex = ItemCount - 1;
    m_inMoving = false;
    SetShown(bg, false);
    UpdateArrow();
    MoveEnd();
}

void UITabControl::UpdateArrow() {
    const bool isOpen = isAllLoop || totalCount > 3; // wraps around
    SetShown(leftArrowNode, totalCount > 1 && (isOpen || m_index != 0));
    SetShown(rightArrowNode, totalCount > 1 && (isOpen || m_index != totalCount - 1));
}
static bool IsShown(const engine::Ref<Object>& arrow, bool otherwise) { return arrow ? arrow->IsActive() : otherwise; }

void UITabControl::MoveToLeft() {
    if (IsShown(leftArrowNode, totalCount > 1)) Move(true);
}
void UITabControl::MoveToRight() {
    if (IsShown(rightArrowNode, totalCount > 1)) Move(false);
}

void UITabControl::Move(bool isRight) {
    if (m_inMoving) return;
    Init();
    m_inMoving = true;
    m_nextMoveTime = TimeUtils::PassedTime() + int64_t((autoMoveToNextTime + duration) * 1000);
    SetShown(bg, true);

    const bool isLoop = totalCount > 3 || isAllLoop;
    int32_t coming; // page to load into the spare item, next to the new current page
    if (isRight) {
        m_index = m_index > 0 ? m_index - 1 : totalCount - 1;
        coming = m_index - 1 < 0 && isLoop ? totalCount - 1 : m_index - 1;
    } else {
        m_index = m_index + 1 < totalCount ? m_index + 1 : 0;
        coming = m_index + 1 < totalCount || !isLoop ? m_index + 1 : 0;
    }
    UITabItem& spare = *m_tempItems[size_t(m_xzIndex)];
    spare.SetX(isRight ? -2 * spacing : 2 * spacing, Keep);
    spare.SetIndex(coming);
    if (m_updateAc) m_updateAc(coming, &spare.Owner());
    UpdateArrow();
    SortIndex(isRight);
    MoveItems(isRight ? spacing : -spacing);
    m_xzIndex = isRight ? m_tempIndexList.back() : m_tempIndexList.front();
}

void UITabControl::SortIndex(bool isRight) {
    auto& order = m_tempIndexList;
    if (isRight && order.front() != m_xzIndex) std::rotate(order.begin(), order.end() - 1, order.end());
    if (!isRight && order.back() != m_xzIndex) std::rotate(order.begin(), order.begin() + 1, order.end());
}

void UITabControl::MoveItems(float dis) {
    m_moving = ItemCount;
    for (const auto& item : m_tempItems) {
        // By position, since with two pages each index appears twice.
        item->Scale(duration, curve, std::abs(item->X() + dis) < spacing / 2 ? Middle : Beside);
        item->Move(dis, duration, curve, [self = engine::Ref<UITabControl>(this)] {
            if (!self || --self->m_moving > 0) return;
            self->m_inMoving = false;
            SetShown(self->bg, false);
            self->MoveEnd();
        });
    }
}

void UITabControl::MoveEnd() {
    if (m_moveEndAc) m_moveEndAc(m_index);
    if (autoMoveToNextTime > 0) m_nextMoveTime = TimeUtils::PassedTime() + int64_t(autoMoveToNextTime * 1000);
}

void UITabControl::OnLateFrame() {
    CheckAutoToNext();
    for (const auto& item : m_tempItems)
        if (item) item->Fade(spacing);
}

void UITabControl::CheckAutoToNext() {
    if (autoMoveToNextTime <= 0 || m_inMoving || !m_tempItems[0] || !IsShown(rightArrowNode, totalCount > 1)) return;
    if (TimeUtils::PassedTime() >= m_nextMoveTime) Move(false);
}

float UITabControl::GetItemX(int32_t i) const {
    for (const auto& item : m_tempItems)
        if (item && item->Index() == i) return item->X();
    return 0;
}

} // namespace client
