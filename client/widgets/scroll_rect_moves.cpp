// Scrolling of the virtualized list: to an index, snapping to items, and pulling to refresh.
#include <algorithm>
#include <cmath>

#include "client/framework/logger_manager.h"
#include "client/widgets/scroll_rect_ex.h"
#include "common/log.h"
#include "engine/scene/maths.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"

namespace client {

vec2 ScrollRectEx::PositionAt(float offset) const {
    vec2 position = Position();
    const float moved = offset - Offset();
    position[Axis()] += IsVertical() ? moved : -moved;
    return position;
}

// The scroll offset that aligns the item's top with the view's top, or its right edge with the view's right edge.
float ScrollRectEx::TargetOf(int32_t index) {
    index = std::clamp(index, 0, m_dataCount - 1);
    EnsureItemRect(index);
    if (m_cleanCount < m_dataCount)
        EnsureItemRect(std::min(m_dataCount - 1, index + (m_shown.Last - m_shown.First) + 2));
    const ItemRect& rect = managedItems[size_t(index)].rect;
    const float begin = GrowsBack() ? m_refSize[Axis()] - BeginOf(rect) - LengthOf(rect) : BeginOf(rect);
    const float target = IsVertical() ? begin : begin + LengthOf(rect) - m_viewSize.x;
    return std::clamp(target, 0.f, MaxOffset());
}

void ScrollRectEx::ScrollTo(int32_t index) {
    if (m_dataCount == 0) return;
    if (m_SnapEnable) return common::SimLog::Warn("Auto scroll to can't use in snap mode");
    StopMovement();
    SetOffset(TargetOf(index));
}

void ScrollRectEx::ScrollTo(int32_t index, float rate) {
    if (m_dataCount == 0 || rate <= 0) return;
    if (m_SnapEnable) return common::SimLog::Warn("Auto scroll to can't use in snap mode");
    engine::StopRoutines(*this);
    m_AutoScroll = false;
    const float target = TargetOf(index);
    StopMovement();
    engine::StartRoutine(*this, ScrollAlong(target, 1 / rate));
}

static float InOutQuad(float start, float end, float t) {
    t *= 2;
    if (t < 1) return start + (end - start) / 2 * t * t;
    const float u = t - 1;
    return start - (end - start) / 2 * (u * (u - 2) - 1);
}

common::Routine ScrollRectEx::ScrollAlong(float to, float seconds) {
    constexpr float Nothing = 0.0001f;
    const float from = Offset();
    m_AutoScroll = true;
    for (float elapsed = 0; elapsed < seconds && !IsDragged();) {
        co_await common::Frames();
        if (IsDragged()) break;
        elapsed += engine::Time::Delta();
        SetOffset(seconds - elapsed <= Nothing ? to : InOutQuad(from, to, elapsed / seconds));
    }
    m_AutoScroll = false;
    UpdateCriticalItems(false);
}

Object* ScrollRectEx::GetScrollItem(int32_t index) {
    ScrollTo(index);
    return ItemAt(std::clamp(index, 0, std::max(0, m_dataCount - 1)));
}

// --- Snapping

bool ScrollRectEx::IsSlowerThan(float speed) const {
    return std::abs(Velocity.x) <= speed && std::abs(Velocity.y) <= speed;
}

float ScrollRectEx::SnapOffsetOf(const ItemRect& rect) const {
    const float room = m_viewSize[Axis()] - LengthOf(rect);
    const float begin = GrowsBack() ? m_refSize[Axis()] - BeginOf(rect) - LengthOf(rect) : BeginOf(rect);
    return std::clamp(begin - room * m_SnapPivot[Axis()], 0.f, MaxOffset());
}

void ScrollRectEx::CalcSnapRect(bool bForce) {
    if (m_dataCount == 0 || !m_SnapEnable) return;
    const bool wasDirty = m_SnapRectDirty;
    if (m_SnapIndex < 0 || m_SnapRectDirty) {
        const float length = m_viewSize[Axis()];
        const float point = std::clamp(ViewBegin() + length * m_SnapPivot[Axis()], 0.f, m_refSize[Axis()]);
        int32_t found = std::max(0, m_shown.First);
        for (int32_t i = m_shown.First; i <= m_shown.Last; ++i) {
            const ItemRect& rect = managedItems[size_t(i)].rect;
            if (point < BeginOf(rect) || point > BeginOf(rect) + LengthOf(rect)) continue;
            found = i;
            break;
        }
        m_SnapPrevIndex = m_SnapIndex;
        m_SnapIndex = std::clamp(found, 0, m_dataCount - 1);
    }
    EnsureItemRect(m_SnapIndex);
    m_SnapRect = managedItems[size_t(m_SnapIndex)].rect;
    m_SnapRectDirty = false;
    if ((wasDirty || bForce) && snapIndexUpdate) snapIndexUpdate(m_SnapIndex, m_SnapPrevIndex);
}

void ScrollRectEx::SetSnapIndex(int32_t index) {
    if (m_dataCount == 0) return;
    index = std::clamp(index, 0, m_dataCount - 1);
    EnsureItemRect(index);
    m_SnapPrevIndex = m_SnapIndex;
    m_SnapIndex = index;
    m_SnapRectDirty = m_wasMoved = false;
    CalcSnapRect(true);
}

// When the player releases the list, it snaps to the item at the snap pivot.
void ScrollRectEx::CheckSnapRectDirty() {
    if (m_dataCount == 0 || !m_SnapEnable) return;
    if (IsDragged() || !IsSlowerThan(SnapTriggerMinSpeed)) {
        m_wasMoved = true;
        return;
    }
    if (!std::exchange(m_wasMoved, false) || m_SnapRectDirty) return;
    const float point = ViewBegin() + m_viewSize[Axis()] * m_SnapPivot[Axis()];
    const float begin = BeginOf(m_SnapRect);
    m_SnapRectDirty = point < begin || point >= begin + LengthOf(m_SnapRect);
    LoggerManager::UInfo(m_SnapRectDirty ? "m_SnapRect Dirty" : "m_SnapRect OK");
    if (m_SnapRectDirty) CalcSnapRect(false);
}

void ScrollRectEx::UpdateSnapMove() {
    constexpr float Near = 0.1f;
    if (m_dataCount == 0 || !m_SnapEnable || IsDragged() || !IsSlowerThan(SnapTriggerMinSpeed)) return;
    StopMovement();
    CalcSnapRect(false);
    const float target = SnapOffsetOf(m_SnapRect), now = Offset();
    if (std::abs(target - now) > Near)
        return SetOffset(engine::SmoothDamp(now, target, m_SnapVelocity, elasticity, engine::Time::Delta()));
    if (now != target) SetOffset(target);
    m_SnapVelocity = 0;
    if (m_SnapPrevIndex == m_SnapIndex) return;
    m_SnapPrevIndex = m_SnapIndex;
    if (snapMoveDone) snapMoveDone(m_SnapIndex);
}

// --- Pulling to refresh

void ScrollRectEx::SetShowRefresher(bool isShown) {
    showRefresher = isShown;
    if (m_Refresher) m_Refresher->SetActive(isShown);
}

void ScrollRectEx::CheckRefresher() {
    constexpr float Pull = 0.1f, AtRest = 0.1f;
    if (!showRefresher) return;
    if (IsDragged()) {
        if (Offset() < -Pull) m_pulled = 1;
        if (Offset() > MaxOffset() + Pull) m_pulled = 0;
    } else if (m_pulled >= 0 && IsSlowerThan(AtRest)) {
        const int pulled = std::exchange(m_pulled, -1);
        if (refreshFunc) refreshFunc(pulled);
    }
}

void ScrollRectEx::OnBeginDrag(engine::Pointer& pointer) {
    if (pointer.Button == 0 && IsLive()) ScrollView::OnBeginDrag(pointer);
}

} // namespace client
