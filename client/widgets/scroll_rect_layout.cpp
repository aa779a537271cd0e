// Layout of the virtualized list. Items are laid out lazily, a few views ahead.
#include <algorithm>
#include <cmath>

#include "client/widgets/scroll_rect_ex.h"

namespace client {

bool ScrollRectEx::MeasureView() {
    const vec2 size = engine::SizeOf(Viewport());
    if (std::exchange(m_viewSize, size) == size) return false;
    ForgetLayout();
    return true;
}
void ScrollRectEx::ForgetLayout() {
    m_cleanCount = 0;
    m_cursor = vec2(0);
    m_AutoScroll = false; // its target refers to the old layout
}

vec2 ScrollRectEx::GetItemSize(int32_t index) {
    if (index < 0 || index >= m_dataCount) return defaultItemSize;
    if (itemSizeFunc) return itemSizeFunc(index);
    const std::string& name = GetItemName(index);
    auto kind = m_kinds.find(name);
    if (kind == m_kinds.end()) throw common::KeyNotFoundError("Cell template item name '" + name + "' not exsit!");
    return kind->second.Size;
}

void ScrollRectEx::MovePos(vec2& position, vec2 size, vec2 nextSize) const {
    constexpr float Rounding = 0.01f;
    const int along = Axis(), across = 1 - along;
    const vec2 direction(1, -1); // right and down
    if (!IsGrid()) {
        position[along] += direction[along] * (size[along] + m_padding[along]);
        return;
    }
    position[across] += direction[across] * (size[across] + m_padding[across]);
    const float used = std::abs(position[across]);
    if (used < m_viewSize[across] && used + nextSize[across] <= m_viewSize[across] + Rounding) return;
    position[across] = 0;
    position[along] += direction[along] * (size[along] + m_padding[along]);
}

void ScrollRectEx::EnsureItemRect(int32_t index) {
    index = std::min(index, m_dataCount - 1);
    if (m_cleanCount > index || m_AutoScroll) return;
    vec2 size = GetItemSize(m_cleanCount);
    for (; m_cleanCount <= index; ++m_cleanCount) {
        managedItems[size_t(m_cleanCount)].rect = {{m_cursor.x, m_cursor.y - size.y}, size};
        const vec2 next = GetItemSize(m_cleanCount + 1);
        MovePos(m_cursor, size, next);
        if (m_cleanCount == index) SetContentSize(size);
        size = next;
    }
}

void ScrollRectEx::SetContentSize(vec2 lastSize) {
    const int along = Axis(), across = 1 - along;
    const bool isRowFull = m_cursor[across] == 0;
    m_refSize[along] = std::abs(m_cursor[along]) + (isRowFull ? 0 : lastSize[along]) + m_extraLength;
    m_refSize[across] = m_viewSize[across];
    engine::Rect& content = *Content().Rect;
    content.SizeDelta = m_refSize - (content.AnchorMax - content.AnchorMin) * m_viewSize;
}

// --- Visible items

float ScrollRectEx::Offset() const {
    const engine::Rect& content = *Content().Rect;
    const vec2 anchor = content.AnchorMin + (content.AnchorMax - content.AnchorMin) * content.Pivot;
    // Relative to the view's corner.
    const vec2 low = anchor * m_viewSize + content.Position - content.Pivot * m_refSize;
    return IsVertical() ? low.y + m_refSize.y - m_viewSize.y : -low.x;
}
float ScrollRectEx::MaxOffset() const { return std::max(0.f, m_refSize[Axis()] - m_viewSize[Axis()]); }
float ScrollRectEx::ViewBegin() const {
    return GrowsBack() ? m_refSize[Axis()] - m_viewSize[Axis()] - Offset() : Offset();
}

void ScrollRectEx::EnsureAhead() {
    constexpr float Views = 4;
    if (m_AutoScroll || m_cleanCount >= m_dataCount) return;
    if (reverse) return EnsureItemRect(m_dataCount - 1); // the visible part is at the end of the list
    const float until = ViewBegin() + m_viewSize[Axis()] * Views;
    while (m_cleanCount < m_dataCount && std::abs(m_cursor[Axis()]) < until) EnsureItemRect(m_cleanCount);
}

bool ScrollRectEx::ShouldItemSeenAtIndex(int32_t index) {
    if (index < 0 || index >= m_dataCount) return false;
    EnsureItemRect(index);
    if (index >= m_cleanCount) return false;
    const ItemRect& rect = managedItems[size_t(index)].rect;
    const float begin = BeginOf(rect), length = LengthOf(rect), extra = length * float(m_extraCount);
    const float view = ViewBegin();
    return begin + length > view - extra && begin < view + m_viewSize[Axis()] + extra;
}

// The range of visible items. The search starts at the rows near the start of the view.
ScrollRectEx::Run ScrollRectEx::SeenItems() {
    EnsureAhead();
    const float view = ViewBegin();
    auto clean = std::span(managedItems).first(size_t(m_cleanCount));
    auto after =
        std::ranges::upper_bound(clean, view, {}, [this](const ScrollItem& each) { return BeginOf(each.rect); });
    int32_t first = std::max(0, int32_t(after - clean.begin()) - 1);
    while (ShouldItemSeenAtIndex(first - 1) ||
           (first > 0 && BeginOf(clean[size_t(first) - 1].rect) == BeginOf(clean[size_t(first)].rect)))
        --first;
    while (first < m_cleanCount && !ShouldItemSeenAtIndex(first) &&
           BeginOf(managedItems[size_t(first)].rect) < view + m_viewSize[Axis()])
        ++first;
    if (!ShouldItemSeenAtIndex(first)) return {};
    Run seen{first, first};
    while (ShouldItemSeenAtIndex(seen.Last + 1)) ++seen.Last;
    return seen;
}

} // namespace client
