#pragma once
#include <array>
#include <deque>
#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "common/enum_names.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/scroll_view.h"

// A virtualized list or grid: only visible items exist, and they are recycled in pools. Items can have different
// templates and sizes. The children of its content are the templates.
//     view.SetItemCountFunc([] { return 10000; });
//     view.SetUpdateFunc([](int index, Object* item) { ... });
//     view.UpdateData(false, true);
namespace client {

using engine::Object, engine::Ref, glm::vec2;

enum class ItemLayoutType : int32_t {
    Vertical = 1,
    Horizontal = 2,
    VerticalThenHorizontal = 4,
    HorizontalThenVertical
};
ENUM_NAMES(ItemLayoutType, Vertical, Horizontal, VerticalThenHorizontal, HorizontalThenVertical)

struct ItemRect { // lower left corner and size, relative to the content's upper left corner; y points up
    vec2 Position{0}, Size{0};
    float Top() const { return Position.y + Size.y; }
    float Right() const { return Position.x + Size.x; }
};

// The unused items of one template.
template <class T, class P>
class ScrollItemPool {
  public:
    ScrollItemPool(int capacity, std::function<void(T)> recycle, std::function<T(P)> ctor,
                   std::function<void(T)> destroy)
        : m_count(capacity), m_onRecycle(std::move(recycle)), m_ctor(std::move(ctor)), m_destroy(std::move(destroy)) {}
    T Get(P param) {
        ++m_usedCount;
        if (m_stack.empty()) return m_ctor(param);
        T item = m_stack.back();
        m_stack.pop_back();
        return item;
    }
    void Recycle(T item) {
        m_onRecycle(item);
        if (int(m_stack.size()) < m_count)
            m_stack.push_back(item);
        else
            m_destroy(item);
        --m_usedCount;
    }
    void Purge() {
        for (T item : m_stack) m_destroy(item);
        m_stack.clear();
    }
    int Capacity() const { return m_count; }
    int UsedCount() const { return m_usedCount; }

  private:
    std::vector<T> m_stack;
    int m_count, m_usedCount = 0;
    std::function<void(T)> m_onRecycle;
    std::function<T(P)> m_ctor;
    std::function<void(T)> m_destroy;
};

class ScrollRectEx : public engine::ScrollView {
  public:
    // Positions in criticalItemIndex: the first and last visible index, and their invisible neighbours.
    enum CriticalItemType { UpToHide, DownToHide, UpToShow, DownToShow };
    using Pool = ScrollItemPool<Ref<Object>, int>;

    // Stored fields.
    ItemLayoutType m_layoutType = ItemLayoutType::Vertical;
    int32_t poolSize = 0; // number of items created in advance for each template
    vec2 defaultItemSize{100};
    vec2 m_padding{0};               // spacing between items
    Ref<Object> defaultItemTemplate; // unset: the first one
    bool reverse = false;            // starts at the bottom or on the right
    bool m_SnapEnable = false;       // comes to rest aligned with an item
    vec2 m_SnapPivot{0};             // the aligned position, relative to the view
    bool showRefresher = false;
    Ref<Object> m_Refresher;  // indicator for loading more by pulling beyond an end
    int32_t m_extraCount = 0; // additional items beyond the visible ones
    float m_extraLength = 0;  // empty space at the end

    // Callbacks that provide the items. Set them before UpdateData.
    std::function<int32_t()> itemCountFunc;
    std::function<void(int32_t, Object*)> updateFunc; // fills an item with data
    std::function<void(int32_t, Object*)> recycleFunc, itemLayoutFunc;
    std::function<vec2(int32_t)> itemSizeFunc;
    std::function<std::string(int32_t)> itemNameFunc; // name of the item's template
    std::function<Object*(int32_t)> itemGetFunc;      // custom creation of items, together with itemRecycleFunc
    std::function<void(Object*)> itemRecycleFunc;
    std::function<void(int32_t)> refreshFunc;              // 1: pulled at the beginning, 0: at the end
    std::function<void(int32_t, int32_t)> snapIndexUpdate; // current and previous index
    std::function<void(int32_t)> snapMoveDone;
    void SetUpdateFunc(std::function<void(int32_t, Object*)> call) { updateFunc = std::move(call); }
    void SetRecycleFunc(std::function<void(int32_t, Object*)> call) { recycleFunc = std::move(call); }
    void SetRefreshFunc(std::function<void(int32_t)> call) { refreshFunc = std::move(call); }
    void SetItemSizeFunc(std::function<vec2(int32_t)> call) { itemSizeFunc = std::move(call); }
    void SetItemCountFunc(std::function<int32_t()> call) { itemCountFunc = std::move(call); }
    void SetLayoutFunc(std::function<void(int32_t, Object*)> call) { itemLayoutFunc = std::move(call); }
    void SetItemNameFunc(std::function<std::string(int32_t)> call) { itemNameFunc = std::move(call); }
    void SetItemGetFunc(std::function<Object*(int32_t)> call) { itemGetFunc = std::move(call); }
    void SetItemGetAndRecycleFunc(std::function<Object*(int32_t)> get, std::function<void(Object*)> recycle);
    void SetSnapIndexUpdateFunc(std::function<void(int32_t, int32_t)> call) { snapIndexUpdate = std::move(call); }
    void SetSnapMoveDoneFunc(std::function<void(int32_t)> call) { snapMoveDone = std::move(call); }

    // Reads the item count and updates the visible items. recalculate: also recreates items and sizes. Without
    // `immediately`, updates are queued, starting in the next frame.
    void UpdateData(bool recalculate, bool immediately, std::function<void()> callback = {});
    Object* InitPool(); // returns the first template; null: already initialized
    void AddItemTemplate(Object& itemTemplate);
    Object* GetItemTemplate(const std::string& name) const;

    int32_t DataCount() const { return m_dataCount; }
    ItemLayoutType layoutType() const { return m_layoutType; }
    bool IsVertical() const { return int32_t(m_layoutType) & 1; } // scroll direction
    int32_t SnapIndex() const { return m_SnapIndex; }
    std::array<int32_t, 4> criticalItemIndex{-1, -1, -1, -1};
    Object* ItemAt(int32_t index) const; // null: not visible
    vec2 ViewSize() const { return m_viewSize; }
    float Offset() const; // scroll distance from the left or upper end
    void SetOffset(float offset) { SetContentPosition(PositionAt(offset)); }

    // Scrolling.
    void ScrollTo(int32_t index);
    void ScrollTo(int32_t index, float rate); // within 1 / rate seconds
    void ScrollToPos(vec2 position) { SetContentPosition(position); }
    Object* GetScrollItem(int32_t index); // scrolls to the item
    void SetSnapIndex(int32_t index);
    bool ShowRefresher() const { return showRefresher; }
    void SetShowRefresher(bool isShown);

    void SetContentPosition(vec2 position) override;
    void OnBeginDrag(engine::Pointer& pointer) override;
    void OnLateFrame() override;
    void OnDisable() override;
    void OnDestroy() override;

  protected:
    virtual void UpdateSnapMove();
    virtual void CalcSnapRect(bool bForce);

  private:
    static constexpr float SnapTriggerMinSpeed = 400; // in units per second
    struct ScrollItem {
        std::string name; // name of its template; empty: not requested yet
        Pool* poolRef = nullptr;
        Ref<Object> item;
        ItemRect rect; // valid only for the first m_cleanCount items
    };
    struct Kind { // a template and its pool
        Ref<Object> Template;
        vec2 Size{0};
        std::unique_ptr<Pool> Free;
    };
    struct Run { // a range of indices; empty if First > Last
        int32_t First = 0, Last = -1;
        bool Has(int32_t index) const { return index >= First && index <= Last; }
    };

    // Layout (scroll_rect_layout.cpp). Positions along the scroll axis are measured from the start of the list.
    int Axis() const { return IsVertical() ? 1 : 0; }
    bool IsGrid() const { return int32_t(m_layoutType) & 4; }
    bool GrowsBack() const { return reverse && IsGrid(); } // item 0 is at the end of the content
    float BeginOf(const ItemRect& rect) const { return IsVertical() ? -rect.Top() : rect.Position.x; }
    float LengthOf(const ItemRect& rect) const { return rect.Size[Axis()]; }
    float ViewBegin() const; // start of the visible range
    float MaxOffset() const;
    bool MeasureView(); // true: its size has changed
    void ForgetLayout();
    vec2 GetItemSize(int32_t index);
    void EnsureItemRect(int32_t index);
    void EnsureAhead(); // lays out items in advance, so that fast scrolling doesn't reach the end of the layout
    void MovePos(vec2& position, vec2 size, vec2 nextSize) const;
    void SetContentSize(vec2 lastSize);
    bool ShouldItemSeenAtIndex(int32_t index);
    Run SeenItems();

    // Items.
    const std::string& GetItemName(int32_t index);
    Pool& GetItemPool(int32_t index);
    Object& CreateNewScrollItem(int32_t index);
    void GetNewItem(int32_t index);
    void RecycleOldItem(int32_t index);
    void SetDataForItemAtIndex(int32_t index);
    void SetPosForItemAtIndex(int32_t index);
    void InitScrollView();
    void InternalUpdateData(bool recalculate, const std::function<void()>& callback);
    void UpdateCriticalItems(bool refill);
    void ClearPool();

    // Scrolling (scroll_rect_moves.cpp).
    float TargetOf(int32_t index);
    vec2 PositionAt(float offset) const;
    float SnapOffsetOf(const ItemRect& rect) const;
    bool IsSlowerThan(float speed) const;
    void CheckSnapRectDirty();
    void CheckRefresher();
    common::Routine ScrollAlong(float to, float seconds);

    int32_t m_dataCount = 0;
    std::vector<ScrollItem> managedItems;
    int32_t m_cleanCount = 0;
    vec2 m_cursor{0}; // upper left corner of the next item to lay out
    Run m_shown;
    std::unordered_map<std::string, Kind> m_kinds;
    struct Update {
        int Frame; // frame of the request
        bool Recalculate;
        std::function<void()> Callback;
    };
    std::deque<Update> m_queueUpdate;
    Ref<Object> m_poolNode;
    vec2 m_viewSize{0}, m_refSize{0}, m_prevPosition{0};
    float m_SnapVelocity = 0;
    ItemRect m_SnapRect;
    bool m_SnapRectDirty = true;
    bool m_wasMoved = true; // moved by the player since it last came to rest
    int32_t m_SnapPrevIndex = -1, m_SnapIndex = -1;
    int m_pulled = -1; // argument for refreshFunc; -1: not pulled beyond an end
    bool m_AutoScroll = false, m_initialized = false, m_initPool = false, m_isFilling = false;
};

} // namespace client
