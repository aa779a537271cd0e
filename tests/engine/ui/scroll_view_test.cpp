#include "engine/reflect/register.h"
#include "tests/engine/ui/ui_test.h"

namespace engine {

// Counts position changes, as lists do that create their rows on demand.
struct CountingView : ScrollView {
    int Moves = 0;
    void SetContentPosition(vec2 position) override {
        ScrollView::SetContentPosition(position);
        ++Moves;
    }
};
COMPONENT(CountingView, ScrollView)

struct ScrollViewTest : InterfaceTest {
    CountingView& View = *Add(R"({"Rect": ["Center", 0, 0, 200, 300], "Mask": {}, "CountingView": {}, "Children": [
        {"Name": "Content", "Rect": ["FillTop", 0, 0, 0, 1000]}]})")
                              .Get<CountingView>();
    void Wait(float seconds) {
        for (; seconds > 0; seconds -= 0.02f) Step(0.02f);
    }
};

TEST_F(ScrollViewTest, FollowsTheFingerAndHasInertia) {
    Step();
    EXPECT_EQ(View.NormalizedPosition().y, 1);
    Pointers::Down(0, At(0, -100));
    for (int i = 1; i <= 10; ++i) {
        Pointers::Move(0, At(0, -100.f + float(i) * 20));
        Step(0.02f);
    }
    EXPECT_EQ(View.Position().y, 180); // the distance since the drag began
    EXPECT_GT(View.Velocity.y, 300);
    Pointers::Down(1, At(0, 100));
    for (const float y : {50.f, 0.f}) Pointers::Move(1, At(0, y));
    EXPECT_EQ(View.Position().y, 180) << "another finger";
    Pointers::Up(0, At(0, 100));
    Wait(5);
    EXPECT_GT(View.Position().y, 300);
    EXPECT_EQ(View.Velocity.y, 0);
    EXPECT_GT(View.Moves, 20);
}

TEST_F(ScrollViewTest, SpringsBackFromBeyondItsEnds) {
    Step();
    Pointers::Down(0, At(0, 100));
    Pointers::Move(0, At(0, 80));
    Pointers::Move(0, At(0, -100));
    EXPECT_LT(View.Position().y, -30); // less than the finger's way: resistance beyond the end
    EXPECT_GT(View.Position().y, -190);
    Pointers::Up(0, At(0, -100));
    Wait(2);
    EXPECT_NEAR(View.Position().y, 0, 0.01f);
    View.SetNormalizedPosition({0, 0});
    EXPECT_NEAR(View.Position().y, 700, 0.01f);
    Pointers::Wheel(At(0, 0), {0, -50});
    EXPECT_NEAR(View.Position().y, 700, 0.01f);
    Pointers::Wheel(At(0, 0), {0, 1});
    EXPECT_NEAR(View.Position().y, 700 - View.wheelStep, 0.01f);
}

} // namespace engine
