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

// A virtualized list with items of individual sizes: a few item objects are recycled when they leave the view. Pulling
// the list beyond an end raises OnPull on release. Belongs on the object of a ScrollView, whose content has a Group if
// taps mustn't press items while the list moves fast:
//     list.AddOnHeight([](int index) { return 80; });
//     list.AddOnFill([](int index, Object* item) { ... });
//     list.InitData(200);
namespace client {

using engine::Object, engine::Ref;

class UIListView : public engine::Component, public engine::DropTarget {
  public:
    enum class Direction : int32_t { Top, Bottom, Left, Right };
    using HeightItem = std::function<int32_t(int32_t index)>; // returns the size along the scroll axis
    using FillItem = std::function<void(int32_t index, Object* item)>;
    using PullAction = std::function<void(int32_t direction)>; // direction: a Direction

    static constexpr int64_t UpdateTimeDiff = 500; // minimum interval of MoveToSide in ms
    static constexpr float ScrollSpeed = 50, ScrollDuration = 0.25f;

    // Stored fields.
    Ref<Object> itemTemplate;
    int32_t topPadding = 10, bottomPadding = 10, leftPadding = 10, rightPadding = 10, itemSpacing = 2;
    std::string labelsFont = "Body"; // of the following labels, which are text keys
    std::string topPullLabel = "Pull to refresh", bottomPullLabel = "Pull to refresh";
    std::string leftPullLabel = "Pull to refresh", rightPullLabel = "Pull to refresh";
    std::string topReleaseLabel = "Release to load", bottomReleaseLabel = "Release to load";
    std::string leftReleaseLabel = "Release to load", rightReleaseLabel = "Release to load";
    bool isPullTop = true, isPullBottom = true, isPullLeft = true, isPullRight = true;
    // A pull shows the label from labelOffset units on, and triggers from pullValue * labelOffset on.
    float pullValue = 1.5f, labelOffset = 85;
    int32_t type = 0; // 0: vertical, otherwise horizontal
    Ref<engine::Text> topLabel, bottomLabel, leftLabel, rightLabel;

    common::Event<int32_t, int32_t&> OnHeight, OnWidth; // the last listener determines the item's size
    common::Event<int32_t, Object*> OnFill;
    common::Event<int32_t> OnPull;
    void AddOnHeight(HeightItem action);
    void AddOnWidth(HeightItem action);
    void AddOnFill(FillItem action);
    void AddOnPull(PullAction action);

    void InitData(int32_t count);
    // Changes the number of items and keeps the scroll position.
    void ApplyDataTo(int32_t count, int32_t newCount, int32_t direction);
    void ScrollTo(int32_t index);
    void ScrollToBottom();
    void MoveToSide(int32_t direction);
    void Recycle(int32_t index); // removes the item
    void RecycleAll();
    void UpdateVisible();
    void RefreshViews(); // recreates the item objects, without filling them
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
    int32_t LastWindow() const { return std::max(_count - SlotCount(), 0); } // first index of the last window

    float Measure(int32_t count); // computes sizes and offsets of all items; returns the content's length
    void CreateViews();
    void Show(int32_t index); // fills the item's slot
    void ShowWindow(int32_t first, int32_t from = 0);
    Ref<engine::Text> CreateLabel(const char* name, const std::string& text, Direction side);
    void OnScroll();
    bool ShowPull(Ref<engine::Text>& label, bool isOn, float pull, const std::string& pullText,
                  const std::string& releaseText);
    common::Routine MoveTo(float end);

    Ref<engine::ScrollView> _scroll;
    std::vector<Ref<Object>> _views; // item i uses slot i modulo their number
    bool _isCanLoadStart = false, _isCanLoadEnd = false;
    int32_t _previousPosition = -1, _count = 0; // _previousPosition: first item of the current window
    std::vector<int32_t> _sizes;
    std::vector<float> _offsets; // start positions of the items
    int64_t _lastMoveTime = 0;
    common::Connection _scrolled;
};

} // namespace client
