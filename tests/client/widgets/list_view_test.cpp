#include "client/framework/time_utils.h"
#include "client/widgets/ui_list_view.h"
#include "engine/ui/group.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"
#include "tests/engine/ui/ui_test.h"

using namespace client;
using engine::vec2;

namespace {

// A view of 300 units with 100 items: even ones are 40 units high, odd ones 60. This takes 10 item objects.
struct Lists : engine::InterfaceTest {
    UIListView& List = *Add(R"({"Rect": ["Center", 0, 0, 200, 300], "ScrollView": {}, "UIListView": {}, "Children": [
        {"Name": "Content", "Rect": ["FillTop", 0, 0, 0, 0]}]})")
                            .Get<UIListView>();
    Object& Content = *List.Owner().Find("Content");
    int Fills = 0;
    std::string Pulled;

    Lists() {
        List.AddOnHeight([](int32_t index) { return index % 2 ? 60 : 40; });
        List.AddOnFill([this](int32_t index, Object* item) {
            ++Fills;
            EXPECT_EQ(item->Name, std::to_string(index));
        });
        List.AddOnPull([this](int32_t direction) { Pulled += std::to_string(direction); });
        Step();
    }
    ~Lists() override { List.OnFill.Clear(); }
    // Names of the visible items from top to bottom; checks their positions.
    std::string Seen() {
        std::map<int, const Object*> shown;
        for (const Object* item : Content.Children())
            if (item->IsActive()) shown.emplace(std::stoi(item->Name), item);
        std::string seen;
        for (const auto& [index, item] : shown) {
            float top = 10 + float(index / 2 * 104 + index % 2 * 42), offset = Content.Rect->Position.y;
            EXPECT_EQ(item->Rect->Position.y, -top) << index;
            if (top + (index % 2 ? 60 : 40) > offset && top < offset + 300) seen += item->Name + " ";
        }
        return seen;
    }
    void Wait(int frames) {
        while (frames-- > 0) Step();
    }
};

TEST_F(Lists, RecycleAFewObjectsForAnyNumberOfItems) {
    List.InitData(100);
    EXPECT_EQ(Content.Children().size(), 10u);
    EXPECT_EQ(Seen(), "0 1 2 3 4 5 ");
    EXPECT_EQ(engine::SizeOf(Content).y, 10 + 50 * 104 - 2 + 10);
    Fills = 0;
    for (float offset = 0; offset < 2000; offset += 7) { // like dragging
        Content.Rect->Position.y = offset;
        Step();
        ASSERT_GE(Seen().size(), 10u) << offset;
    }
    EXPECT_LT(Fills, 45);
    for (float offset = 2000; offset > 0; offset -= 13) {
        Content.Rect->Position.y = offset;
        Step();
        ASSERT_GE(Seen().size(), 10u) << offset;
    }
    List.ScrollTo(80); // jumps over many items
    Wait(2);
    EXPECT_EQ(Seen(), "75 76 77 78 79 80 ");
    List.ScrollTo(100);
    List.ScrollToBottom();
    EXPECT_EQ(Seen(), "94 95 96 97 98 99 ");
    EXPECT_EQ(List.GetDistanceToBottom(), 0);
    List.InitData(0);
    EXPECT_EQ(Seen(), "");
    EXPECT_EQ(engine::SizeOf(Content).y, 20);
}

TEST_F(Lists, ItemsCanBeAddedAndRemoved) {
    List.InitData(100);
    List.ScrollTo(50);
    Wait(2);
    std::string before = Seen();
    List.ApplyDataTo(120, 0, 0);
    EXPECT_EQ(Seen(), before);
    List.Recycle(48); // the following item moves up
    EXPECT_EQ(Seen(), before);
    List.ApplyDataTo(12, 0, 0); // fewer items than the current position
    Wait(20);
    EXPECT_EQ(Seen().substr(Seen().size() - 3), "11 ");
    List.RecycleAll();
    EXPECT_EQ(Seen(), "");
    List.InitData(3);
    EXPECT_EQ(Seen(), "0 1 2 ");
    EXPECT_FALSE(List.IsContentFull());
}

TEST_F(Lists, ReportAPullBeyondTheThreshold) {
    List.InitData(100);
    Object& label = List.topLabel->Owner();
    engine::Pointer finger;
    auto pull = [&](float offset) {
        Content.Rect->Position.y = offset;
        List.Owner().Get<engine::ScrollView>()->onValueChanged.Raise(vec2(0));
    };
    pull(-80);
    EXPECT_FALSE(label.IsActive());
    pull(-90);
    EXPECT_TRUE(label.IsActive());
    EXPECT_EQ(List.topLabel->text, "Pull to refresh");
    List.OnDrop(finger);
    EXPECT_EQ(Pulled, "");
    pull(-130);
    EXPECT_EQ(List.topLabel->text, "Release to load");
    List.OnDrop(finger);
    List.OnDrop(finger);
    EXPECT_EQ(Pulled, "0");
    pull(5218 - 300 + 130);
    List.OnDrop(finger);
    EXPECT_EQ(Pulled, "01");
    pull(5218 - 300); // at the end, but not beyond it
    List.OnDrop(finger);
    EXPECT_EQ(Pulled, "01");
}

TEST_F(Lists, ItemsIgnoreTapsWhileTheListIsFast) {
    Content.Add<engine::Group>();
    List.itemTemplate = &Add(R"({"Image": {"raycastTarget": true}})");
    List.InitData(100);
    auto hitsItem = [&] {
        const Object* hit = engine::Pointers::At(engine::LocalToScreen(List.Owner(), vec2(0)));
        return hit && hit->Parent() == &Content;
    };
    Step();
    EXPECT_TRUE(hitsItem());
    List.Owner().Get<engine::ScrollView>()->Velocity.y = 1000;
    Step();
    EXPECT_FALSE(hitsItem());
    Wait(120);
    EXPECT_TRUE(hitsItem());
}

TEST_F(Lists, MoveToSideIsRateLimited) {
    int64_t now = 10000;
    TimeUtils::SetClock([&] { return now; });
    List.InitData(30);
    List.MoveToSide(int32_t(UIListView::Direction::Bottom));
    List.MoveToSide(int32_t(UIListView::Direction::Top)); // within the minimum interval
    Wait(60);
    EXPECT_LT(List.GetDistanceToBottom(), 5);
    EXPECT_EQ(Seen().substr(Seen().size() - 3), "29 ");
    now += 500;
    List.MoveToSide(int32_t(UIListView::Direction::Top));
    Wait(60);
    EXPECT_EQ(Seen().substr(0, 4), "0 1 ");
    TimeUtils::SetClock(nullptr);
}

} // namespace
