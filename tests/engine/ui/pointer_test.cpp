#include "engine/reflect/register.h"
#include "tests/engine/ui/ui_test.h"

namespace engine {

static std::string s_heard; // the events received by the components below

struct Listener : Component, Pressable {
    void Record(const char* what, const Pointer& finger) {
        s_heard += Owner().Name + '.' + what + std::to_string(finger.Id) + ' ';
    }
    void OnPointerDown(Pointer& finger) override { Record("down", finger); }
    void OnPointerUp(Pointer& finger) override { Record("up", finger); }
    void OnPointerClick(Pointer& finger) override { Record("click", finger); }
    void OnPointerCancel(Pointer& finger) override { Record("cancel", finger); }
};
COMPONENT(Listener, Component)
struct DragListener : Component, Draggable, DropTarget {
    void OnBeginDrag(Pointer& finger) override { s_heard += Owner().Name + ".begin" + std::to_string(finger.Id) + ' '; }
    void OnDrag(Pointer& finger) override { s_heard += Owner().Name + ".drag" + std::to_string(finger.Id) + ' '; }
    void OnEndDrag(Pointer& finger) override { s_heard += Owner().Name + ".end" + std::to_string(finger.Id) + ' '; }
    void OnDrop(Pointer& finger) override { s_heard += Owner().Name + ".drop" + std::to_string(finger.Id) + ' '; }
};
COMPONENT(DragListener, Component)

struct StickListener : Listener, Draggable {
    bool GoesOn() const override { return true; }
    float DragThreshold() const override { return 0; }
    void OnPointerDown(Pointer& finger) override {
        m_from = finger.Position;
        Record("down", finger);
    }
    void OnDrag(Pointer& finger) override {
        s_heard += "push" + std::to_string(int(std::round((finger.Position - m_from).x / Screen::Unit()))) + ' ';
    }

  private:
    vec2 m_from{0};
};
COMPONENT(StickListener, Listener)

struct PointerTest : InterfaceTest {
    PointerTest() { s_heard.clear(); }
    static std::string Heard() {
        Step();
        return std::exchange(s_heard, "");
    }
};

TEST_F(PointerTest, FingersArePressedIndependently) {
    Add(R"({"Name": "A", "Rect": ["Center", -100, 0, 100, 100], "Listener": {}})");
    Add(R"({"Name": "B", "Rect": ["Center", 100, 0, 100, 100], "Listener": {}})");
    Step();
    EXPECT_TRUE(Pointers::Down(0, At(-100, 0)));
    EXPECT_TRUE(Pointers::Down(1, At(100, 0)));
    EXPECT_FALSE(Pointers::Down(2, At(0, 0))); // not on a control: belongs to the game
    EXPECT_TRUE(Pointers::Up(0, At(-90, 10)));
    EXPECT_TRUE(Pointers::Up(1, At(300, 0))); // released outside: no click
    EXPECT_FALSE(Pointers::Up(2, At(100, 0)));
    EXPECT_EQ(Heard(), "A.down0 B.down1 A.up0 A.click0 B.up1 ");
}

TEST_F(PointerTest, ADragCancelsThePressOfAnotherObject) {
    Add(R"({"Name": "List", "Rect": ["Center", 0, 0, 300, 300], "DragListener": {}, "Children": [
        {"Name": "Row", "Rect": ["Center", 0, 0, 200, 50], "Listener": {}}]})");
    Step();
    Pointers::Down(0, At(0, 0));
    Pointers::Move(0, At(3, 0)); // below the drag threshold
    Pointers::Move(0, At(0, 30));
    Pointers::Up(0, At(0, 0));
    EXPECT_EQ(Heard(), "Row.down0 Row.cancel0 List.begin0 List.drag0 List.drop0 List.end0 ");
}

TEST_F(PointerTest, FingersMayRollDuringATap) {
    Add(R"({"Name": "List", "Rect": ["Center", 0, 0, 300, 300], "DragListener": {}, "Children": [
        {"Name": "Row", "Rect": ["Center", 0, 0, 200, 50], "Listener": {}}]})");
    Step();
    const struct {
        int Id;
        float Distance; // units
        bool IsTap;
    } cases[] = {{Pointer::Mouse, 7, true}, {Pointer::Mouse, 12, false}, {0, 12, true}, {0, 20, false}};
    for (const auto& each : cases) {
        Pointers::Down(each.Id, At(0, 0));
        Pointers::Move(each.Id, At(each.Distance, 0));
        Pointers::Up(each.Id, At(each.Distance, 0));
        EXPECT_EQ(Heard().find("click") != std::string::npos, each.IsTap) << each.Id << " " << each.Distance;
    }
}

TEST_F(PointerTest, DestroyedObjectsLoseTheirPressAndTheFingerStaysTaken) {
    Ref<Object> a = &Add(R"({"Name": "A", "Rect": ["Center", 0, 0, 100, 100], "Listener": {}, "DragListener": {}})");
    Add(R"({"Name": "Under", "Rect": ["Center", 0, 0, 300, 300], "Listener": {}})").MoveToBack();
    Step();
    Pointers::Down(0, At(0, 0));
    Pointers::Move(0, At(20, 0));
    a->Destroy();
    Heard();
    EXPECT_TRUE(Pointers::Move(0, At(0, 0)));
    EXPECT_TRUE(Pointers::Up(0, At(0, 0)));
    EXPECT_EQ(Heard(), "");
}

TEST_F(PointerTest, AStickTakesFingersThatWerePutDownWhereItAppears) {
    constexpr const char *Nothing = R"("Active": false)", *Page = R"("Image": {"raycastTarget": true})";
    const struct {
        const char *What, *Above; // an object that disappears when the stick appears
        int Id;
        float From, To; // units
        const char* Heard;
    } cases[] = {{"a push", Nothing, 0, 10, 40, "Stick.down0 push30 "},
                 {"a push on a page", Page, 0, 10, 40, "Stick.down0 push30 "},
                 {"a push beyond the stick", Page, 0, 10, 90, "Stick.down0 push80 "},
                 {"a resting finger", Page, 0, 10, 10, "Stick.down0 "},
                 {"a finger on a button", R"("Listener": {})", 0, 10, 10, "Above.down0 Stick.down0 "},
                 {"a finger that has slid there", Nothing, 0, 90, 10, ""},
                 {"a finger that has slid there on a page", Page, 0, 90, 10, ""},
                 {"the mouse", Page, Pointer::Mouse, 10, 40, ""}};
    for (const auto& each : cases) {
        Object& stick = Add(R"({"Name": "Stick", "Rect": ["Center", 0, 0, 100, 100], "StickListener": {}})");
        stick.SetActive(false);
        Object& above =
            Add(std::string(R"({"Name": "Above", "Rect": ["Center", 0, 0, 300, 300], )") + each.Above + "}");
        Step();
        Pointers::Down(each.Id, At(each.From, 0));
        Pointers::Move(each.Id, At(each.To, 0));
        Step();
        above.Destroy();
        stick.SetActive(true);
        Step();
        EXPECT_EQ(Heard(), each.Heard) << each.What;
        stick.SetActive(false);
        Step();
        Pointers::Up(each.Id, At(each.To, 0));
        stick.SetActive(true);
        EXPECT_EQ(Heard(), "") << each.What << ": it was lifted before the stick appeared";
        stick.Destroy();
    }
}

TEST_F(PointerTest, PressesReachTheTopmostObjectThatBlocksThem) {
    struct Case {
        const char* Above; // an object on top of the listener
        bool Passes;
    };
    const Case cases[] = {
        {R"("Image": "White")", true}, // not a raycast target
        {R"("Image": {"raycastTarget": true})", false},
        {R"("Button": {"interactable": false})", false},
        {R"("Button": {"Enabled": false})", false}, // a disabled button still blocks
        {R"("Button": {}, "Group": {"blocksRaycasts": false})", true},
        {R"("Button": {}, "Active": false)", true},
        {R"("Mask": {}, "Children": [{"Rect": ["Center", 500, 0, 1200, 90], "Button": {}}])", false},
        {R"("Mask": {}, "Children": [{"Rect": ["Center", 0, 90, 90, 90], "Button": {}}])", true},
    };
    for (const Case& each : cases) {
        Add(R"({"Name": "Under", "Rect": ["Center", 0, 0, 100, 100], "Listener": {}})");
        Add(std::string(R"({"Rect": ["Center", 0, 0, 50, 50], )") + each.Above + "}");
        Step();
        Step(1); // a panel that has just appeared ignores quick second taps
        Pointers::Down(0, At(0, 0));
        Pointers::Up(0, At(0, 0));
        EXPECT_EQ(Heard(), each.Passes ? "Under.down0 Under.up0 Under.click0 " : "") << each.Above;
        for (Object* child : Root->Children()) child->Destroy();
    }
}

TEST_F(PointerTest, PressesReachTheObjectInFront) {
    constexpr const char* Box = R"({"Rect": ["Center", 0, 0, 50, 50], "Listener": {}})";
    Object& first = Add(Box);
    Object& second = Add(Box);
    Add(Box).MoveToBack();
    Step();
    EXPECT_EQ(Pointers::At(At(0, 0)), &second);
    first.MoveToFront();
    EXPECT_EQ(Pointers::At(At(0, 0)), &first);
}

TEST_F(PointerTest, AQuickSecondTapDoesNotReachTheUncoveredPanel) {
    Add(R"({"Name": "Place", "Rect": ["Fill", 0, 0, 0, 0], "Children": [
        {"Name": "Lobby", "Rect": ["Fill", 0, 0, 0, 0], "Children": [
            {"Name": "Play", "Rect": ["Center", 0, 0, 200, 80], "Listener": {}},
            {"Name": "Chat", "Rect": ["Center", 0, 200, 200, 80], "Listener": {}}]},
        {"Name": "Result", "Rect": ["Fill", 0, 0, 0, 0], "Children": [
            {"Name": "Row", "Rect": ["Center", 0, 0, 200, 80], "Listener": {}},
            {"Name": "Continue", "Rect": ["Center", 0, 0, 200, 80], "Listener": {}}]}]})");
    Step(10);
    auto tap = [](float y) {
        Pointers::Down(0, At(20, y));
        Pointers::Up(0, At(20, y));
        return Heard();
    };
    EXPECT_EQ(tap(0), "Continue.down0 Continue.up0 Continue.click0 ");
    Root->FindBelow("Continue")->SetActive(false);
    EXPECT_EQ(tap(0), "Row.down0 Row.up0 Row.click0 ") << "same panel: no delay";
    Root->FindBelow("Result")->Destroy();
    Step();
    EXPECT_EQ(tap(0), "");
    for (int i = 0; i < 40; ++i) Step();
    EXPECT_EQ(tap(0), "Play.down0 Play.up0 Play.click0 ");

    // A tap is also ignored when another panel was open between the two taps.
    Add(R"({"Name": "Place", "Rect": ["Fill", 0, 0, 0, 0], "Children": [
        {"Name": "Waiting", "Rect": ["Fill", 0, 0, 0, 0], "Image": {"raycastTarget": true}}]})");
    for (int i = 0; i < 100; ++i) Step();
    Root->FindBelow("Waiting")->Destroy();
    Step();
    EXPECT_EQ(tap(0), "");
    EXPECT_EQ(tap(200), "Chat.down0 Chat.up0 Chat.click0 ") << "not near the last click: no delay";
}

TEST_F(PointerTest, CanvasesAreSortedByOrder) {
    Add(R"({"Name": "Top", "Rect": ["Center", 0, 0, 100, 100], "Canvas": {"overrideSorting": true, "sortingOrder": 5},
        "Image": {"color": "#FF0000"}, "Listener": {}})");
    Add(R"({"Name": "Later", "Rect": ["Center", 0, 0, 100, 100], "Image": {"color": "#00FF00"}, "Listener": {}})");
    Step();
    auto quads = Interface::Picture().Quads();
    ASSERT_EQ(quads.size(), 2u);
    EXPECT_EQ(quads[0].Top, (Color{0, 255, 0}));
    EXPECT_EQ(quads[1].Top, (Color{255, 0, 0}));
    Pointers::Down(0, At(0, 0));
    EXPECT_EQ(Heard(), "Top.down0 ");
}

TEST_F(PointerTest, ButtonsTogglesAndSliders) {
    int clicks = 0;
    Button& button = *Add(R"({"Rect": ["Center", 0, 200, 100, 50], "Button": {}})").Get<Button>();
    button.onClick.Handlers.Add([&] { ++clicks; });
    Toggle& toggle = *Add(R"({"Rect": ["Center", 0, 100, 100, 50], "Toggle": {}})").Get<Toggle>();
    Toggle& left = *Add(R"({"Rect": ["Center", -200, 100, 100, 50], "Toggle": {"group": "Tabs"}})").Get<Toggle>();
    Toggle& right = *Add(R"({"Rect": ["Center", 200, 100, 100, 50], "Toggle": {"group": "Tabs"}})").Get<Toggle>();
    Slider& slider =
        *Add(R"({"Rect": ["Center", 0, 0, 200, 40], "Slider": {"maxValue": 10, "wholeNumbers": true}})").Get<Slider>();
    Group& group = *Root->Add<Group>().Owner().Get<Group>();
    Step();
    auto tap = [](vec2 at) {
        Pointers::Down(0, at);
        Pointers::Up(0, at);
    };
    for (int i = 0; i < 2; ++i) tap(At(0, 200)); // an accidental double tap
    tap(At(0, 100));
    for (const float x : {-200.f, 200.f, 200.f}) {
        tap(At(x, 100));
        Step(1);
    }
    Pointers::Down(0, At(-100, 0));
    Pointers::Move(0, At(49, 0));
    Pointers::Up(0, At(900, 0));
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(toggle.isOn);
    EXPECT_FALSE(left.isOn);
    EXPECT_TRUE(right.isOn) << "a tap on the open tab changes nothing";
    EXPECT_EQ(slider.value, 7);
    group.interactable = false;
    tap(At(0, 200));
    tap(At(0, 100));
    EXPECT_EQ(clicks, 1);
    EXPECT_TRUE(toggle.isOn);
}

} // namespace engine
