#include "client/widgets/duv_text.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/ui_scroll_control.h"
#include "client/widgets/ui_tab_control.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

struct ListsTest : WidgetTest {
    // A view of 300 x 500 units with rows of 100 units.
    ScrollRectEx& List(int32_t count, const char* more = "") {
        Object& object =
            Add(R"({"Rect": ["Center", 0, 0, 300, 500], "Mask": {}, "ScrollRectEx": {)" + std::string(more) +
                R"(}, "Children": [{"Name": "Content", "Rect": ["TopLeft", 0, 0, 300, 0],
                                 "Children": [{"Name": "Row", "Rect": ["TopLeft", 0, 0, 300, 100]}]}]})");
        auto& list = *object.Get<ScrollRectEx>();
        Count = count;
        list.SetItemCountFunc([this] { return Count; });
        list.SetUpdateFunc([this](int32_t index, Object* item) {
            item->Name = std::to_string(index);
            ++Filled;
        });
        list.UpdateData(false, true);
        return list;
    }
    static std::string Shown(const ScrollRectEx& list) {
        return std::to_string(list.criticalItemIndex[ScrollRectEx::UpToHide]) + "-" +
               std::to_string(list.criticalItemIndex[ScrollRectEx::DownToHide]);
    }
    static int Live(const ScrollRectEx& list) {
        int live = 0;
        for (Object* item : list.Content().Children()) live += item->IsActive();
        return live;
    }
    int32_t Count = 0, Filled = 0;
};

TEST_F(ListsTest, OnlyVisibleRowsExist) {
    ScrollRectEx& list = List(10'000);
    EXPECT_EQ(Shown(list), "0-4");
    EXPECT_EQ(Live(list), 5);
    Filled = 0;
    for (int i = 0; i < 100; ++i) list.SetContentPosition(list.Position() + vec2(0, 50)); // 5000 units in total
    EXPECT_EQ(Shown(list), "50-54");
    EXPECT_EQ(Filled, 50); // each row once
    EXPECT_EQ(Live(list), 5);
    list.ScrollTo(9'999);
    EXPECT_EQ(Shown(list), "9995-9999");
    EXPECT_EQ(list.ItemAt(9'999)->Name, "9999");
    Filled = 0;
    Wait(0.2f); // no updates while it doesn't move
    EXPECT_EQ(Filled, 0);
    Count = 3;
    list.UpdateData(false, true);
    EXPECT_EQ(Shown(list), "0-2");
    EXPECT_EQ(list.Offset(), 0);
}

TEST_F(ListsTest, ATemplateCanBeReplaced) {
    ScrollRectEx& list = List(20);
    Object& other = engine::NewObject("Row");
    other.Rect = std::make_unique<engine::Rect>();
    other.Rect->SizeDelta = {300, 50};
    list.AddItemTemplate(other);
    list.ScrollTo(19); // returns the old rows to their pool
    EXPECT_EQ(Shown(list), "15-19");
    list.UpdateData(true, true);
    EXPECT_EQ(Shown(list), "10-19");
}

TEST_F(ListsTest, DeferredUpdatesRunOncePerFrame) {
    ScrollRectEx& list = List(3);
    for (const char* name : {"a", "b", "c"}) list.UpdateData(false, false, Note(name));
    EXPECT_EQ(Take(), "");
    for (const char* expected : {"a ", "b ", "c ", ""}) {
        Step(0.02f);
        EXPECT_EQ(Take(), expected);
    }
}

TEST_F(ListsTest, GridsSupportItemsOfDifferentSizes) {
    ScrollRectEx& grid = List(10, R"("m_layoutType": "HorizontalThenVertical", "m_padding": [10, 10])");
    grid.SetItemSizeFunc([](int32_t index) { return index == 0 ? vec2(300, 50) : vec2(90, 90); });
    grid.UpdateData(true, true);
    const std::pair<int, vec2> places[] = {{0, {0, -50}}, {1, {0, -150}}, {3, {200, -150}}, {4, {0, -250}}};
    for (const auto& [index, place] : places) EXPECT_EQ(grid.ItemAt(index)->Rect->Position, place) << index;
    grid.Owner().Rect->SizeDelta.x = 200; // resized and updated in the same frame
    grid.UpdateData(false, true);
    EXPECT_EQ(grid.ItemAt(3)->Rect->Position, vec2(0, -250)) << "two items per row";
}

TEST_F(ListsTest, ReversedListsStartAtTheEnd) {
    ScrollRectEx& list = List(20, R"("reverse": true)");
    Step(0.02f);
    EXPECT_EQ(Shown(list), "15-19");
    list.ScrollTo(0);
    EXPECT_EQ(Shown(list), "0-4");
}

TEST_F(ListsTest, AnimatedScrollingTakesItsTimeUnlessTouched) {
    ScrollRectEx& list = List(100);
    Step(0.02f);
    list.ScrollTo(20, 2);
    Wait(0.25f);
    EXPECT_NEAR(list.Offset(), 1000, 120);
    Count = 90;
    list.UpdateData(false, true);
    EXPECT_GE(Live(list), 5) << "rows are recycled while it scrolls";
    Wait(0.3f);
    EXPECT_EQ(list.Offset(), 2000);
    list.ScrollTo(0, 2);
    Wait(0.1f);
    const vec2 middle = engine::LocalToScreen(list.Owner(), vec2(0));
    engine::Pointers::Down(0, middle);
    engine::Pointers::Move(0, middle + vec2(0, 20));
    const float stopped = list.Offset();
    Wait(0.5f);
    EXPECT_NEAR(list.Offset(), stopped, 1);
}

TEST_F(ListsTest, SnapToAnItem) {
    ScrollRectEx& list = List(10, R"("m_SnapEnable": true)");
    list.SetSnapIndexUpdateFunc(
        [this](int32_t now, int32_t before) { Notes += std::to_string(before) + ">" + std::to_string(now) + " "; });
    list.SetSnapMoveDoneFunc([this](int32_t index) { Notes += "at " + std::to_string(index) + " "; });
    Wait(0.1f);
    EXPECT_EQ(Take(), "-1>0 at 0 ");
    list.SetSnapIndex(3);
    EXPECT_EQ(Take(), "0>3 ");
    Wait(2);
    EXPECT_EQ(Take(), "at 3 ");
    EXPECT_EQ(list.Offset(), 300);
    const vec2 middle = engine::LocalToScreen(list.Owner(), vec2(0));
    engine::Pointers::Down(0, middle);
    for (int i = 1; i <= 13; ++i) { // a slow drag by slightly more than a row
        engine::Pointers::Move(0, middle - vec2(0, float(i) * 10));
        Step(0.1f);
    }
    engine::Pointers::Up(0, middle - vec2(0, 130));
    Wait(2);
    EXPECT_EQ(Take(), "3>1 at 1 ");
    list.SetSnapIndex(99);
    EXPECT_EQ(Take(), "1>9 ");
}

TEST_F(ListsTest, ReportAtWhichEndTheyWerePulled) {
    ScrollRectEx& list = List(10);
    list.SetShowRefresher(true);
    list.SetRefreshFunc([this](int32_t end) { Notes += std::to_string(end) + " "; });
    const vec2 middle = engine::LocalToScreen(list.Owner(), vec2(0));
    auto pull = [&](float distance) {
        engine::Pointers::Down(0, middle);
        for (int i = 1; i <= 5; ++i) {
            engine::Pointers::Move(0, middle + vec2(0, distance * float(i) / 5));
            Step(0.05f);
        }
        EXPECT_EQ(Take(), "");
        engine::Pointers::Up(0, middle + vec2(0, distance));
        Wait(3);
    };
    pull(-150);
    EXPECT_EQ(Take(), "1 ");
    list.ScrollTo(9);
    pull(150);
    EXPECT_EQ(Take(), "0 ");
}

TEST_F(ListsTest, TheListForScriptsScrollsToAnIndex) {
    Object& object = Add(R"({"Template": "UI/Widgets|List"})");
    auto& control = *object.Get<UIScrollControl>();
    control.OnUpdateItem = [this](Object*, int32_t) { ++Filled; };
    control.SetCount(200, true);
    Wait(0.1f);
    EXPECT_GT(Filled, 3);
    control.ToIndex(0, 0);
    EXPECT_TRUE(control.isScrollToIndex);
    Wait(1.1f);
    EXPECT_EQ(control.scrollRectEx->Offset(), 0);
    control.ToIndex(500, 0); // beyond the last item
    Wait(1.1f);
    EXPECT_FALSE(control.isScrollToIndex);
    EXPECT_EQ(control.MaxIndex, 199);
}

TEST_F(ListsTest, ChatsFollowNewLinesUnlessScrolledUp) {
    auto& control = *Add(R"({"Template": "UI/Widgets|List"})").Get<UIScrollControl>();
    control.endsWithNewest = true;
    const auto shows = [&](int32_t count, bool toNewest) {
        control.SetCount(count, toNewest);
        Wait(0.1f);
        return control.MaxIndex;
    };
    EXPECT_EQ(shows(200, true), 199);
    EXPECT_EQ(shows(201, false), 200);
    control.scrollRectEx->ScrollTo(50);
    EXPECT_LT(shows(202, false), 100);
    EXPECT_EQ(shows(203, true), 202);
}

// --- UITabControl

struct CarouselTest : WidgetTest {
    UITabControl& Tabs =
        *Add(R"({"Template": "UI/Widgets|Carousel", "UITabControl": {"duration": 0.2, "curve": {"keys": []}}})")
             .Get<UITabControl>();
    void SetUp() override {
        Tabs.curve = engine::Curve::Linear(0, 0, 1, 1);
        Tabs.SetAc([this](int32_t index, Object*) { Notes += std::to_string(index) + " "; },
                   [this](int32_t index) { Notes += "at " + std::to_string(index) + " "; });
    }
};

TEST_F(CarouselTest, UsesFourItemsForAnyNumberOfPages) {
    const struct {
        int Count, Current;
        bool IsLoop;
        const char* Filled;
        bool Left, Right;
    } cases[] = {
        {5, 0, false, "4 0 1 2 at 0 ", true, true},   {5, 4, false, "3 4 0 0 at 4 ", true, true},
        {3, 0, false, "-1 0 1 2 at 0 ", false, true}, {3, 2, false, "1 2 3 4 at 2 ", true, false},
        {3, 3, false, "-1 0 1 2 at 0 ", false, true}, {1, 0, false, "-1 0 1 2 at 0 ", false, false},
        {2, 1, true, "0 1 0 0 at 1 ", true, true},
    };
    for (const auto& each : cases) {
        Tabs.isAllLoop = each.IsLoop;
        Tabs.SetCount(each.Count, each.Current);
        EXPECT_EQ(Take(), each.Filled);
        EXPECT_EQ(Tabs.leftArrowNode->IsActive(), each.Left) << each.Filled;
        EXPECT_EQ(Tabs.rightArrowNode->IsActive(), each.Right) << each.Filled;
    }
}

TEST_F(CarouselTest, MovesOnePageAtATime) {
    Tabs.SetCount(5, 0);
    Take();
    Tabs.MoveToRight();
    Tabs.MoveToRight(); // ignored during the animation
    EXPECT_EQ(Take(), "2 ");
    Wait(0.3f);
    EXPECT_EQ(Take(), "at 1 ");
    EXPECT_NEAR(Tabs.GetItemX(1), 0, 0.01f);
    EXPECT_NEAR(Tabs.GetItemX(2), Tabs.spacing, 0.01f);
    Tabs.MoveToLeft();
    Step(0.02f);
    Tabs.SetCount(5, 3); // interrupts the animation
    Wait(0.3f);
    EXPECT_NEAR(Tabs.GetItemX(3), 0, 0.01f);
    EXPECT_EQ(Take(), "4 2 3 4 0 at 3 ");
}

// As used by the rules before a battle: three pages with wrap-around.
TEST_F(CarouselTest, WrapsAroundWithThreePages) {
    Tabs.isAllLoop = true;
    Tabs.SetCount(3, 0);
    Take();
    for (const char* filled : {"2 at 1 ", "0 at 2 ", "1 at 0 ", "2 at 1 "}) {
        Tabs.MoveToRight();
        Wait(0.3f);
        EXPECT_EQ(Take(), filled);
    }
    Tabs.MoveToLeft();
    Wait(0.3f);
    EXPECT_EQ(Take(), "2 at 0 ");
}

} // namespace client
