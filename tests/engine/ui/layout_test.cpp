#include "tests/engine/ui/ui_test.h"

namespace engine {

static std::ostream& operator<<(std::ostream& out, const Box2& box) {
    return out << box.Min.x << ' ' << box.Min.y << "  " << box.Max.x << ' ' << box.Max.y;
}
static Box2 OnCanvas(const Object& object) { return {CornersOf(object)[0], CornersOf(object)[2]}; }

struct LayoutTest : InterfaceTest {};

TEST_F(LayoutTest, AnchorsPlaceRectangles) {
    struct Case {
        const char* Rect;
        Box2 Expected;
    };
    const Case cases[] = {
        {R"(["Center", 10, 20, 100, 50])", {{-40, -5}, {60, 45}}},
        {R"(["TopLeft", 10, -20, 100, 50])", {{-630, 290}, {-530, 340}}},
        {R"(["BottomRight", 0, 0, 100, 50])", {{540, -360}, {640, -310}}},
        {R"(["Fill", 10, 20, 30, 40])", {{-630, -320}, {610, 340}}},
    };
    for (const Case& each : cases) {
        Object& object = Add(std::string(R"({"Rect": )") + each.Rect + "}");
        EXPECT_EQ(OnCanvas(object), each.Expected) << each.Rect; // before the first frame
        Step();
        EXPECT_EQ(object.Rect->World.Center, (each.Expected.Min + each.Expected.Max) * 0.5f) << each.Rect;
    }
}

TEST_F(LayoutTest, RectanglesCanBeQueriedAndSet) {
    Object& outer = Add(R"({"Rect": ["Center", 100, 0, 400, 200], "Scale": 0.5, "Rotation": 90,
        "Children": [{"Name": "In", "Rect": ["FillTop", 10, 0, 10, 50]}]})");
    Object& in = *outer.Find("In");
    EXPECT_EQ(SizeOf(in), vec2(380, 50));
    SetWidth(in, 100);
    SetHeight(in, 20);
    EXPECT_EQ(SizeOf(in), vec2(100, 20));
    SetLocalPosition(in, {30, -7});
    EXPECT_EQ(LocalPosition(in), vec2(30, -7));
    SetCanvasPosition(in, {120, 40});
    EXPECT_NEAR(glm::distance(CanvasPosition(in), vec2(120, 40)), 0, 0.01f);
    vec2 screen = LocalToScreen(in, {3, 4});
    EXPECT_NEAR(glm::distance(ScreenToLocal(in, screen), vec2(3, 4)), 0, 0.01f);
}

TEST_F(LayoutTest, RowsAndGridsPlaceTheirChildren) {
    Object& row =
        Add(R"({"Rect": ["Center", 0, 0, 300, 0], "Stack": {"spacing": 10, "padding": [5, 5, 5, 5]}, "Children": [
        {"Name": "A", "Rect": ["Center", 0, 0, 40, 20]},
        {"Name": "B", "Rect": ["Center", 0, 0, 40, 30], "LayoutItem": {"grow": 1}},
        {"Name": "C", "Rect": ["Center", 0, 0, 40, 20]},
        {"Name": "Off", "Active": false, "Rect": ["Center", 0, 0, 40, 90]}]})");
    Step();
    EXPECT_EQ(SizeOf(row), vec2(300, 40)); // the height of the tallest child
    EXPECT_EQ(SizeOf(*row.Find("B")), vec2(190, 30));
    EXPECT_EQ(OnCanvas(*row.Find("C")), (Box2{{105, -10}, {145, 10}}));
    row.Rect->SizeDelta.x = 200; // shrinks again with the row
    EXPECT_EQ(SizeOf(*row.Find("B")), vec2(90, 30));

    Object& grid =
        Add(R"({"Rect": ["TopLeft", 0, 0, 250, 0], "Grid": {"cellSize": [100, 50], "spacing": [10, 10]}, "Children": [
        {"Name": "A"}, {"Name": "B"}, {"Name": "C"}]})");
    EXPECT_EQ(SizeOf(grid), vec2(250, 110));
    EXPECT_EQ(OnCanvas(*grid.Find("C")), (Box2{{-640, 250}, {-540, 300}}));

    Object& column =
        Add(R"({"Rect": ["Center", 0, 0, 200, 0], "Stack": {"vertical": true, "stretch": true}, "Children": [
        {"Name": "Lines", "Rect": ["Center", 0, 0, 0, 0], "Text": {"text": "more words than one line of it can hold", "wrap": true, "size": 20}}]})");
    EXPECT_EQ(SizeOf(*column.Find("Lines")).x, 200);
    EXPECT_GT(SizeOf(column).y, 40); // wrapped into several lines
}

TEST_F(LayoutTest, TheCanvasAndSafeAreaFitEveryScreen) {
    Object& safe = Add(R"({"Rect": ["Fill", 0, 0, 0, 0], "SafeArea": {}})");
    struct Case {
        int Width, Height;
        vec4 Safe;
        vec2 Canvas;
        Box2 Inside;
    };
    const Case cases[] = {
        {2400, 1080, {100, 0, 2200, 1080}, {1600, 720}, {{-733.333f, -360}, {733.333f, 360}}},
        {1024, 768, {0, 24, 1024, 744}, {1280, 960}, {{-640, -450}, {640, 480}}},
    };
    for (const Case& each : cases) {
        Screen::Set(each.Width, each.Height);
        Screen::SetSafeArea(each.Safe.x, each.Safe.y, each.Safe.z, each.Safe.w);
        EXPECT_EQ(Screen::Size(), each.Canvas);
        EXPECT_NEAR(glm::distance(OnCanvas(safe).Min, each.Inside.Min), 0, 0.01f) << OnCanvas(safe);
        EXPECT_NEAR(glm::distance(OnCanvas(safe).Max, each.Inside.Max), 0, 0.01f) << OnCanvas(safe);
    }
}

} // namespace engine
