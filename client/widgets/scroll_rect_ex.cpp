#include "client/widgets/scroll_rect_ex.h"

#include <algorithm>
#include <cmath>

#include "client/framework/logger_manager.h"
#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/scene/time.h"

namespace client {

COMPONENT(ScrollRectEx, engine::ScrollView, m_layoutType, poolSize, defaultItemSize, m_padding, defaultItemTemplate,
          reverse, m_SnapEnable, m_SnapPivot, showRefresher, m_Refresher, m_extraCount, m_extraLength, SetUpdateFunc,
          SetRecycleFunc, SetRefreshFunc, SetItemSizeFunc, SetItemCountFunc, SetLayoutFunc, SetItemNameFunc,
          SetSnapIndexUpdateFunc, SetSnapMoveDoneFunc, UpdateData, DataCount, SnapIndex, SetSnapIndex, GetScrollItem,
          SetShowRefresher)

void ScrollRectEx::SetItemGetAndRecycleFunc(std::function<Object*(int32_t)> get, std::function<void(Object*)> recycle) {
    if (!get || !recycle) return;
    itemGetFunc = std::move(get);
    itemRecycleFunc = std::move(recycle);
}

// --- Templates and pools

static void PlaceInContent(Object& item, vec2 anchor) {
    if (!item.Rect) item.Rect = std::make_unique<engine::Rect>();
    item.Rect->AnchorMin = item.Rect->AnchorMax = anchor;
    item.Rect->Pivot = vec2(0);
}

Object* ScrollRectEx::InitPool() {
    if (m_initPool) return nullptr;
    m_initPool = true;
    MeasureView();
    m_poolNode = Owner().FindBelow("POOL");
    if (!m_poolNode) {
        m_poolNode = &engine::NewObject("POOL", &Owner());
        m_poolNode->Rect = std::make_unique<engine::Rect>();
        m_poolNode->Scale = glm::vec3(0);
    }
    m_poolNode->SetActive(false);
    const std::vector<Object*> templates(Content().Children().begin(), Content().Children().end());
    for (Object* each : templates) AddItemTemplate(*each);
    return templates.empty() ? nullptr : templates[0];
}

void ScrollRectEx::AddItemTemplate(Object& itemTemplate) {
    const vec2 size = engine::SizeOf(itemTemplate);
    auto fitting = [&](int axis) { return size[axis] > 0 ? int(std::ceil(m_viewSize[axis] / size[axis])) : 1; };
    const int columns = fitting(0), rows = fitting(1);
    const int capacity = IsGrid() ? columns * rows + 2 * (columns + rows) : (IsVertical() ? rows : columns) + 2;

    const std::string name = itemTemplate.Name;
    Kind& kind = m_kinds[name];
    kind.Template = &itemTemplate;
    kind.Size = size;
    Pool free(
        capacity,
        [this](Ref<Object> item) {
            if (item) item->SetParent(m_poolNode.Get());
        },
        [this](int index) { return Ref<Object>(&CreateNewScrollItem(index)); },
        [](Ref<Object> item) {
            if (item) item->Destroy();
        });
    if (kind.Free) { // replaces a template of the same name; visible items keep a pointer to the pool
        kind.Free->Purge();
        *kind.Free = std::move(free);
    } else
        kind.Free = std::make_unique<Pool>(std::move(free));
    if (itemTemplate.Parent() != &Content()) itemTemplate.SetParent(&Content());
    itemTemplate.SetActive(showRefresher && m_Refresher == &itemTemplate);
    if (!defaultItemTemplate) defaultItemTemplate = &itemTemplate;
    LoggerManager::UInfo("Create New Scroll Item By Pool Init size->", poolSize);
    for (int i = 0; i < poolSize; ++i) {
        Object& item = engine::Instantiate(itemTemplate, m_poolNode.Get());
        item.Name = name;
        PlaceInContent(item, {0, 1});
        kind.Free->Recycle(&item);
    }
}
Object* ScrollRectEx::GetItemTemplate(const std::string& name) const {
    auto kind = m_kinds.find(name);
    return kind == m_kinds.end() ? nullptr : kind->second.Template.Get();
}

const std::string& ScrollRectEx::GetItemName(int32_t index) {
    std::string& name = managedItems[size_t(index)].name;
    if (name.empty()) name = itemNameFunc ? itemNameFunc(index) : defaultItemTemplate ? defaultItemTemplate->Name : "";
    return name;
}
ScrollRectEx::Pool& ScrollRectEx::GetItemPool(int32_t index) {
    ScrollItem& item = managedItems[size_t(index)];
    if (!item.poolRef) {
        auto kind = m_kinds.find(GetItemName(index));
        if (kind == m_kinds.end()) throw common::KeyNotFoundError("Item Name '" + item.name + "' not exsit!");
        item.poolRef = kind->second.Free.get();
    }
    return *item.poolRef;
}

Object& ScrollRectEx::CreateNewScrollItem(int32_t index) {
    Object* made = nullptr;
    if (itemGetFunc) {
        made = itemGetFunc(index);
        if (made && !m_kinds.contains(made->Name)) AddItemTemplate(*made);
        LoggerManager::UInfo("Create New Scroll Item By GetFunc");
    } else if (Object* original = GetItemTemplate(GetItemName(index))) {
        made = &engine::Instantiate(*original, m_poolNode.Get());
        made->Name = original->Name;
        LoggerManager::UInfo("Create New Scroll Item By Name");
    }
    // The list keeps the items created so far.
    if (!made) throw common::KeyNotFoundError("Error, Not exsit itemTemplate");
    made->SetParent(m_poolNode.Get());
    PlaceInContent(*made, {0, 1});
    return *made;
}

// --- Items

Object* ScrollRectEx::ItemAt(int32_t index) const {
    return index >= 0 && index < m_dataCount ? managedItems[size_t(index)].item.Get() : nullptr;
}

void ScrollRectEx::GetNewItem(int32_t index) {
    const bool hasOwn = itemGetFunc && itemRecycleFunc;
    Ref<Object> item = hasOwn ? Ref<Object>(itemGetFunc(index)) : GetItemPool(index).Get(index);
    if (!item) return;
    managedItems[size_t(index)].item = item;
    item->SetParent(&Content());
    item->SetActive(true);
    SetDataForItemAtIndex(index);
}
void ScrollRectEx::RecycleOldItem(int32_t index) {
    Ref<Object> item = std::exchange(managedItems[size_t(index)].item, nullptr);
    if (!item) return;
    if (recycleFunc) recycleFunc(index, item.Get());
    if (itemRecycleFunc)
        itemRecycleFunc(item.Get());
    else
        GetItemPool(index).Recycle(item);
}
void ScrollRectEx::SetDataForItemAtIndex(int32_t index) {
    if (updateFunc) updateFunc(index, managedItems[size_t(index)].item.Get());
    SetPosForItemAtIndex(index);
}
void ScrollRectEx::SetPosForItemAtIndex(int32_t index) {
    EnsureItemRect(index);
    const auto& [name, pool, item, rect] = managedItems[size_t(index)];
    if (!item) return;
    PlaceInContent(*item, !GrowsBack() ? vec2(0, 1) : IsVertical() ? vec2(0) : vec2(1));
    item->Rect->Position = rect.Position;
    if (GrowsBack() && IsVertical()) item->Rect->Position.y = BeginOf(rect);
    if (GrowsBack() && !IsVertical()) item->Rect->Position.x = -rect.Right();
    item->Rect->SizeDelta = rect.Size;
    if (itemLayoutFunc) itemLayoutFunc(index, item.Get());
}

// Called after every movement. Recycles items that left the view before new ones are requested.
void ScrollRectEx::UpdateCriticalItems(bool refill) {
    if (!m_initialized || m_isFilling) return;
    m_isFilling = true;
    struct Done {
        bool& Flag;
        ~Done() { Flag = false; }
    } done{m_isFilling};
    const Run before = m_shown, now = SeenItems();
    m_shown = now;
    criticalItemIndex = {-1, -1, -1, -1};
    if (now.First <= now.Last)
        criticalItemIndex = {now.First, now.Last, std::max(0, now.First - 1), std::min(m_dataCount - 1, now.Last + 1)};
    for (int32_t i = before.First; i <= std::min(before.Last, m_dataCount - 1); ++i)
        if (!now.Has(i)) RecycleOldItem(i);
    for (int32_t i = now.First; i <= now.Last; ++i)
        if (!managedItems[size_t(i)].item)
            GetNewItem(i);
        else if (refill)
            SetDataForItemAtIndex(i);
}

// --- Data

void ScrollRectEx::InitScrollView() {
    m_initialized = true;
    vertical = IsVertical();
    horizontal = !vertical;
    engine::Rect& content = *Content().Rect;
    if (!reverse)
        content.Pivot = {0, 1};
    else
        content.AnchorMin = content.AnchorMax = content.Pivot = vec2(IsVertical() ? 0 : 1);
    InitPool();
    m_prevPosition = Position();
}

void ScrollRectEx::UpdateData(bool recalculate, bool immediately, std::function<void()> callback) {
    if (!m_initialized) InitScrollView();
    MeasureView();
    if (immediately && !m_isFilling) // when called from an item's update, it is deferred
        InternalUpdateData(recalculate, callback);
    else
        m_queueUpdate.push_back({engine::Time::Frame(), recalculate, std::move(callback)});
}

void ScrollRectEx::InternalUpdateData(bool recalculate, const std::function<void()>& callback) {
    const int32_t count = itemCountFunc ? std::max(0, itemCountFunc()) : 0;
    if (count != m_dataCount || recalculate) {
        for (int32_t i = m_shown.First; i <= m_shown.Last; ++i) {
            Ref<Object>& item = managedItems[size_t(i)].item;
            if (recalculate && item && !itemRecycleFunc)
                std::exchange(item, nullptr)->Destroy();
            else
                RecycleOldItem(i);
        }
        m_shown = {};
        for (ScrollItem& each : managedItems) each = {};
        if (managedItems.size() < size_t(count)) managedItems.resize(size_t(count));
        ForgetLayout();
        m_refSize = vec2(0);
        m_dataCount = count;
        m_SnapRectDirty = true;
        if (count == 0) SetContentSize(vec2(0));
    }
    const float wasAt = Position()[Axis()];
    EnsureAhead();
    // After the list became shorter, the view must not lie beyond its end.
    if (m_cleanCount == m_dataCount && !IsDragged()) {
        const float offset = Offset(), inside = std::clamp(offset, 0.f, MaxOffset());
        if (inside != offset) ScrollView::SetContentPosition(PositionAt(inside));
        if (Position()[Axis()] != wasAt) StopMovement();
    }
    m_prevPosition = Position();
    UpdateCriticalItems(true);
    if (callback) callback();
}

void ScrollRectEx::SetContentPosition(vec2 position) {
    ScrollView::SetContentPosition(position);
    if (Position() == m_prevPosition) return;
    m_prevPosition = Position();
    UpdateCriticalItems(false);
}

void ScrollRectEx::OnLateFrame() {
    if (!m_queueUpdate.empty() && m_queueUpdate.front().Frame != engine::Time::Frame()) {
        const Update next = std::move(m_queueUpdate.front());
        m_queueUpdate.pop_front();
        InternalUpdateData(next.Recalculate, next.Callback);
    }
    if (!m_initialized) return;
    if (Viewport().Rect->Size != m_viewSize && MeasureView()) { // the view was resized
        UpdateCriticalItems(false);
        for (int32_t i = m_shown.First; i <= m_shown.Last; ++i) SetPosForItemAtIndex(i);
    }
    ScrollView::OnLateFrame();
    CheckSnapRectDirty();
    UpdateSnapMove();
    CheckRefresher();
}

// --- Shutdown

void ScrollRectEx::OnDisable() {
    ScrollView::OnDisable();
    m_AutoScroll = false; // its routine has ended
}
void ScrollRectEx::ClearPool() {
    for (auto& [name, kind] : m_kinds) kind.Free->Purge();
}
void ScrollRectEx::OnDestroy() {
    ClearPool();
    itemCountFunc = nullptr;
    updateFunc = recycleFunc = itemLayoutFunc = nullptr;
    itemSizeFunc = nullptr;
    itemNameFunc = nullptr;
    itemGetFunc = nullptr;
    itemRecycleFunc = nullptr;
    refreshFunc = nullptr;
    snapIndexUpdate = nullptr;
}

} // namespace client
