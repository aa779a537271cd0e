#pragma once
#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "common/event.h"
#include "common/routine.h"
#include "engine/scene/component.h"
#include "engine/ui/pointer.h"
#include "engine/ui/scroll_view.h"
#include "engine/ui/text.h"

// A scrolling list of any length with a handful of item objects: the one that leaves the window comes back at its other
// end and is filled anew. Each item has a size of its own. Pulled beyond an end and let go, the list says so.
// It sits on the object of a ScrollView:
//     list.AddOnHeight([](int index) { return 80; });
//     list.AddOnFill([](int index, Object* item) { ... });
//     list.InitData(200);
namespace client {

using engine::Object, engine::Ref;

class UIListView : public engine::Component, public engine::DropTarget {
  public:
    enum class Direction : int32_t { Top, Bottom, Left, Right };
    using HeightItem = std::function<int32_t(int32_t index)>; // along the list's axis
    using FillItem = std::function<void(int32_t index, Object* item)>;
    using PullAction = std::function<void(int32_t direction)>; // a Direction

    static constexpr int64_t UpdateTimeDiff = 500; // ms between two MoveToSide
    static constexpr float ScrollSpeed = 50, ScrollDuration = 0.25f;

    // Stored.
    Ref<Object> itemTemplate;
    int32_t topPadding = 10, bottomPadding = 10, leftPadding = 10, rightPadding = 10, itemSpacing = 2;
    std::string labelsFont = "Body";
    std::string topPullLabel = "Pull to refresh", bottomPullLabel = "Pull to refresh";
    std::string leftPullLabel = "Pull to refresh", rightPullLabel = "Pull to refresh";
    std::string topReleaseLabel = "Release to load", bottomReleaseLabel = "Release to load";
    std::string leftReleaseLabel = "Release to load", rightReleaseLabel = "Release to load";
    bool isPullTop = true, isPullBottom = true, isPullLeft = true, isPullRight = true;
    float pullValue = 1.5f, labelOffset = 85; // a label shows from the offset on; a pull of so many offsets is ready
    int32_t type = 0;                         // 0: vertical, else horizontal
    Ref<engine::Text> topLabel, bottomLabel, leftLabel, rightLabel;

    common::Event<int32_t, int32_t&> OnHeight, OnWidth; // each may set the item's size; the last one counts
    common::Event<int32_t, Object*> OnFill;
    common::Event<int32_t> OnPull;
    void AddOnHeight(HeightItem action);
    void AddOnWidth(HeightItem action);
    void AddOnFill(FillItem action);
    void AddOnPull(PullAction action);

    void InitData(int32_t count);
    void ApplyDataTo(int32_t count, int32_t newCount, int32_t direction); // stays where it is
    void ScrollTo(int32_t index);
    void ScrollToBottom();
    void MoveToSide(int32_t direction);
    void Recycle(int32_t index); // that item is gone
    void RecycleAll();
    void UpdateVisible();
    void RefreshViews(); // new item objects, not filled yet
    bool IsContentFull();
    float GetDistanceToBottom();
    static int32_t GetDirectionEnum(int32_t index) { return index; }

    void OnAwake() override;
    void OnFrame() override;
    void OnDestroy() override;
    void OnDrop(engine::Pointer&) override;

  private:
    bool IsVertical() const { return type == 0; }
    int Axis() const { return IsVertical() ? 1 : 0; }
    int32_t LeadingPadding() const { return IsVertical() ? topPadding : leftPadding; }
    int32_t TrailingPadding() const { return IsVertical() ? bottomPadding : rightPadding; }
    int32_t SlotCount() const { return int32_t(_views.size()); }
    float ScrollOffset() const; // grows towards the far end
    void SetScrollOffset(float offset);
    float VisibleExtent() const;
    float ContentLength() const;
    void SetContentLength(float length);
    int32_t FirstVisible() const;
    int32_t LastWindow() const { return std::max(_count - SlotCount(), 0); } // where the last items' window begins

    float Measure(int32_t count); // sizes and places of the items; the content's length
    void CreateViews();
    void Show(int32_t index); // in its slot
    void ShowWindow(int32_t first, int32_t from = 0);
    Ref<engine::Text> CreateLabel(const char* name, const std::string& text, Direction side);
    void OnScroll();
    bool ShowPull(Ref<engine::Text>& label, bool isOn, float pull, const std::string& pullText,
                  const std::string& releaseText);
    common::Routine MoveTo(float end);

    Ref<engine::ScrollView> _scroll;
    std::vector<Ref<Object>> _views; // slots: item i stands in slot i modulo their number
    bool _isCanLoadStart = false, _isCanLoadEnd = false;
    int32_t _previousPosition = -1, _count = 0; // the first item of the window
    std::vector<int32_t> _sizes;
    std::vector<float> _offsets; // of the items' leading edges
    int64_t _lastMoveTime = 0;
    common::Connection _scrolled;
};

} // namespace client
