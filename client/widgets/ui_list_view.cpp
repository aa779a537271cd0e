#include "client/widgets/ui_list_view.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "client/framework/time_utils.h"
#include "client/tables/multilingual_asset_config.h"
#include "engine/reflect/register.h"
#include "engine/scene/routines.h"
#include "engine/scene/time.h"
#include "engine/ui/group.h"
#include "engine/ui/rectangle.h"

namespace client {

using engine::vec2;

COMPONENT(UIListView, engine::Component, itemTemplate, topPadding, bottomPadding, leftPadding, rightPadding,
          itemSpacing, labelsFont, topPullLabel, bottomPullLabel, leftPullLabel, rightPullLabel, topReleaseLabel,
          bottomReleaseLabel, leftReleaseLabel, rightReleaseLabel, isPullTop, isPullBottom, isPullLeft, isPullRight,
          pullValue, labelOffset, type, topLabel, bottomLabel, leftLabel, rightLabel, AddOnHeight, AddOnWidth,
          AddOnFill, AddOnPull, InitData, ApplyDataTo, ScrollTo, ScrollToBottom, MoveToSide, Recycle, RecycleAll,
          UpdateVisible, RefreshViews, IsContentFull, GetDistanceToBottom, GetDirectionEnum)

// Items kept before the first visible one, so that scrolling back a little needs no updates.
static constexpr int32_t SpareBefore = 2;
static constexpr int32_t SpareSlots = 4; // item objects beyond the number that fits the view

void UIListView::AddOnHeight(HeightItem action) {
    OnHeight.Add([action = std::move(action)](int32_t index, int32_t& size) { size = action(index); });
}
void UIListView::AddOnWidth(HeightItem action) {
    OnWidth.Add([action = std::move(action)](int32_t index, int32_t& size) { size = action(index); });
}
void UIListView::AddOnFill(FillItem action) { OnFill.Add(std::move(action)); }
void UIListView::AddOnPull(PullAction action) { OnPull.Add(std::move(action)); }

// --- Setup

void UIListView::OnAwake() {
    _scroll = Owner().Get<engine::ScrollView>();
    if (!_scroll) throw common::InvalidOperationError(Owner().Name + " has a UIListView but no ScrollView");
    _scrolled = _scroll->onValueChanged.Handlers.Add([this](vec2) { OnScroll(); });
    if (IsVertical()) {
        topLabel = CreateLabel("TopLabel", topPullLabel, Direction::Top);
        bottomLabel = CreateLabel("BottomLabel", bottomPullLabel, Direction::Bottom);
    } else {
        leftLabel = CreateLabel("LeftLabel", leftPullLabel, Direction::Left);
        rightLabel = CreateLabel("RightLabel", rightPullLabel, Direction::Right);
    }
}
void UIListView::OnDestroy() { _scrolled.Disconnect(); }

// Creates the label for pulling the list beyond the given end.
Ref<engine::Text> UIListView::CreateLabel(const char* name, const std::string& text, Direction side) {
    Object& object = engine::NewObject(name, &_scroll->Viewport());
    object.SetActive(false);
    object.Rect = std::make_unique<engine::Rect>();
    engine::Rect& rect = *object.Rect;
    const bool isAcross = side == Direction::Top || side == Direction::Bottom;
    const bool isHigh = side == Direction::Top || side == Direction::Right;
    const int axis = isAcross ? 1 : 0;
    rect.AnchorMin = vec2(0);
    rect.AnchorMax = vec2(1);
    rect.AnchorMin[axis] = rect.AnchorMax[axis] = rect.Pivot[axis] = isHigh ? 1 : 0;
    rect.SizeDelta = vec2(0);
    rect.SizeDelta[axis] = isAcross ? labelOffset : 2 * labelOffset;
    auto& label = object.Add<engine::Text>();
    label.text = text;
    label.font = labelsFont;
    label.size = 24;
    return &label;
}

// --- Positions along the scroll axis

float UIListView::ScrollOffset() const {
    vec2 position = _scroll->Position();
    return IsVertical() ? position.y : -position.x;
}
void UIListView::SetScrollOffset(float offset) {
    _scroll->StopMovement();
    _scroll->Content().Rect->Position[Axis()] = IsVertical() ? offset : -offset;
}
float UIListView::VisibleExtent() const { return engine::SizeOf(Owner())[Axis()]; }
float UIListView::ContentLength() const { return engine::SizeOf(_scroll->Content())[Axis()]; }
void UIListView::SetContentLength(float length) {
    IsVertical() ? engine::SetHeight(_scroll->Content(), length) : engine::SetWidth(_scroll->Content(), length);
}

float UIListView::Measure(int32_t count) {
    const auto& sizeOf = IsVertical() ? OnHeight : OnWidth;
    if (count > 0 && sizeOf.Empty()) throw common::KeyNotFoundError("the list has no callback for item sizes");
    _sizes.assign(size_t(std::max(count, 0)), 0);
    _offsets.resize(_sizes.size());
    float edge = float(LeadingPadding());
    for (int32_t index = 0; index < count; ++index) {
        sizeOf.Raise(index, _sizes[size_t(index)]);
        _offsets[size_t(index)] = edge;
        edge += float(_sizes[size_t(index)] + itemSpacing);
    }
    return edge - (count > 0 ? float(itemSpacing) : 0) + float(TrailingPadding());
}

int32_t UIListView::FirstVisible() const {
    auto after = std::upper_bound(_offsets.begin(), _offsets.end(), ScrollOffset());
    return std::max(int32_t(after - _offsets.begin()) - 1, 0);
}

// --- Item objects

void UIListView::CreateViews() {
    if (!_views.empty() || _sizes.empty()) return; // the number of objects depends on the items' average size
    int32_t average = 0;
    for (int32_t size : _sizes) average += size;
    average /= int32_t(_sizes.size());
    const float fitting = average > 0 ? std::nearbyint(VisibleExtent() / float(average)) : 0;
    for (int32_t slot = 0; slot < int32_t(fitting) + SpareSlots; ++slot) {
        Object& view = itemTemplate ? engine::Instantiate(*itemTemplate, &_scroll->Content())
                                    : engine::NewObject("", &_scroll->Content());
        if (!view.Rect) view.Rect = std::make_unique<engine::Rect>();
        engine::Rect& rect = *view.Rect;
        view.Scale = glm::vec3(1);
        rect.AnchorMin = vec2(0, IsVertical() ? 1 : 0);
        rect.AnchorMax = vec2(IsVertical() ? 1 : 0, 1);
        rect.Pivot = IsVertical() ? vec2(0.5f, 1) : vec2(0, 0.5f);
        rect.Position = rect.SizeDelta = vec2(0);
        view.SetActive(false);
        _views.emplace_back(&view);
    }
}

void UIListView::Show(int32_t index) {
    Object* view = _views[size_t(index % SlotCount())].Get();
    if (!view) return;
    const float offset = _offsets[size_t(index)];
    view->Rect->Position[Axis()] = IsVertical() ? -offset : offset;
    view->Rect->SizeDelta[Axis()] = float(_sizes[size_t(index)]);
    view->Name = std::to_string(index);
    view->SetActive(true);
    OnFill.Raise(index, view);
}

void UIListView::ShowWindow(int32_t first, int32_t from) {
    _previousPosition = first;
    for (int32_t index = std::max(first, from); index < first + SlotCount(); ++index) {
        if (index < _count)
            Show(index);
        else if (Object* view = _views[size_t(index % SlotCount())].Get())
            view->SetActive(false);
    }
}

void UIListView::InitData(int32_t count) {
    const float length = Measure(count);
    CreateViews();
    _count = std::max(count, 0);
    SetContentLength(length);
    SetScrollOffset(0);
    ShowWindow(0);
}

void UIListView::ApplyDataTo(int32_t count, int32_t, int32_t) {
    if (_views.empty() || SlotCount() >= count) return InitData(count);
    const float length = Measure(count);
    _count = count;
    SetContentLength(length);
    ShowWindow(std::clamp(_previousPosition, 0, LastWindow()));
}

// Moves the window of items towards the visible ones, by one item per frame; after a jump, all are updated at once.
void UIListView::OnFrame() {
    if (_count == 0 || _views.empty() || _previousPosition < 0) return;
    // A tap that stops a fast list mustn't press an item.
    constexpr float Fast = 200; // units per second
    if (auto* items = _scroll->Content().Get<engine::Group>())
        items->blocksRaycasts = std::abs(_scroll->Velocity[Axis()]) < Fast;
    const int32_t first = FirstVisible(), window = _previousPosition;
    if (window > 0 && ScrollOffset() <= float(itemSpacing)) return ShowWindow(0);
    if (std::abs(first - window) > SlotCount()) return ShowWindow(std::clamp(first - 1, 0, LastWindow()));
    if (first > window + SpareBefore && window < LastWindow()) {
        ++_previousPosition;
        Show(window + SlotCount());
    } else if (first <= window && window > 0) {
        --_previousPosition;
        Show(window - 1);
    }
}

void UIListView::Recycle(int32_t index) {
    if (_count == 0) return;
    const bool isShown = index >= _previousPosition && index < std::min(_previousPosition + SlotCount(), _count);
    const float length = Measure(--_count);
    if (!isShown) return;
    SetContentLength(length);
    ShowWindow(_previousPosition, index);
}

void UIListView::RecycleAll() {
    _count = 0;
    for (Ref<Object>& view : _views)
        if (view) view->SetActive(false);
}

void UIListView::UpdateVisible() {
    for (int32_t slot = 0; slot < SlotCount(); ++slot) {
        Object* view = _views[size_t(slot)].Get();
        if (!view) continue;
        int32_t index = -1;
        std::from_chars(view->Name.data(), view->Name.data() + view->Name.size(), index);
        const bool isShown = slot < _count && index >= 0 && index < _count;
        view->SetActive(isShown);
        if (isShown) OnFill.Raise(index, view);
    }
}

void UIListView::RefreshViews() {
    if (_views.empty()) return;
    for (Ref<Object>& view : _views)
        if (view) view->Destroy();
    _views.clear();
    _previousPosition = -1;
    CreateViews();
}

// --- Scrolling

void UIListView::ScrollTo(int32_t index) {
    if (index < 0 || index >= _count) return;
    SetScrollOffset(_offsets[size_t(index)] + float(_sizes[size_t(index)] + itemSpacing) - VisibleExtent());
}

bool UIListView::IsContentFull() { return ContentLength() >= VisibleExtent(); }
float UIListView::GetDistanceToBottom() {
    const Object& content = _scroll->Content();
    return engine::SizeOf(content).y - content.Rect->Position.y - engine::SizeOf(Owner()).y;
}

void UIListView::ScrollToBottom() {
    if (!IsContentFull()) return;
    SetScrollOffset(ContentLength() - VisibleExtent());
    if (_count >= SlotCount() && !_views.empty()) ShowWindow(LastWindow());
}

void UIListView::MoveToSide(int32_t direction) {
    const int64_t now = TimeUtils::PassedTime();
    if (now - _lastMoveTime < UpdateTimeDiff) return;
    _lastMoveTime = now;
    const bool isLow = Direction(direction) == (IsVertical() ? Direction::Bottom : Direction::Left);
    engine::StartRoutine(*this, MoveTo(isLow ? 0 : 1));
}

common::Routine UIListView::MoveTo(float end) {
    const int axis = Axis();
    // The content moves in the opposite direction.
    const float start = _scroll->NormalizedPosition()[axis], sign = end > 0 ? -1 : 1;
    float speed = ScrollSpeed;
    for (float timer = 0;; timer = std::min(timer + engine::Time::Delta() / ScrollDuration, 1.f)) {
        speed -= timer * speed; // reaches 0 at the end
        vec2 place = _scroll->NormalizedPosition();
        place[axis] = start + timer * (end - start);
        _scroll->SetNormalizedPosition(place);
        _scroll->Velocity = vec2(0);
        _scroll->Velocity[axis] = sign * speed;
        if (timer == 1) co_return;
        co_await common::Frames();
    }
}

// --- Pulling beyond an end

bool UIListView::ShowPull(Ref<engine::Text>& label, bool isOn, float pull, const std::string& pullText,
                          const std::string& releaseText) {
    const bool isShown = isOn && pull > labelOffset, isReady = isOn && pull > pullValue * labelOffset;
    if (label) {
        label->Owner().SetActive(isShown);
        label->text = MultilingualAssetConfig::GetContentByKey(isReady ? releaseText : pullText);
    }
    return isReady;
}

void UIListView::OnScroll() {
    _isCanLoadStart = _isCanLoadEnd = false;
    const float offset = ScrollOffset();
    const float beyond = offset - std::max(ContentLength() - VisibleExtent(), 0.f); // distance beyond the far end
    if (IsVertical()) {
        _isCanLoadStart = ShowPull(topLabel, isPullTop, -offset, topPullLabel, topReleaseLabel);
        _isCanLoadEnd = ShowPull(bottomLabel, isPullBottom, beyond, bottomPullLabel, bottomReleaseLabel);
    } else {
        _isCanLoadStart = ShowPull(leftLabel, isPullLeft, -offset, leftPullLabel, leftReleaseLabel);
        _isCanLoadEnd = ShowPull(rightLabel, isPullRight, beyond, rightPullLabel, rightReleaseLabel);
    }
}

void UIListView::OnDrop(engine::Pointer&) {
    const bool isStart = std::exchange(_isCanLoadStart, false), isEnd = std::exchange(_isCanLoadEnd, false);
    if (isStart)
        OnPull.Raise(int32_t(IsVertical() ? Direction::Top : Direction::Left));
    else if (isEnd)
        OnPull.Raise(int32_t(IsVertical() ? Direction::Bottom : Direction::Right));
}

} // namespace client
