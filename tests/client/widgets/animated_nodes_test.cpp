#include "client/widgets/animation_controller.h"
#include "client/widgets/duv_button.h"
#include "client/widgets/duv_node.h"
#include "client/widgets/duv_panel.h"
#include "client/widgets/duv_select_button.h"
#include "client/widgets/of_button.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

using engine::AnimationClip, engine::ClipRef;

static ClipRef Clip(float length, float from, float to) {
    auto clip = std::make_shared<AnimationClip>();
    clip->name = "Clip";
    clip->length = length;
    clip->tracks.push_back({"", "Scale", {{0, from}, {length, to}}, {}, {}});
    clip->Prepare();
    return clip;
}

struct AnimatedNodesTest : WidgetTest {
    AnimationController& Panel(bool hasClips = true) {
        Object& object = Add(R"({"Rect": ["Center", 0, 0, 100, 100]})");
        auto& controller = object.Add<AnimationController>();
        if (hasClips) controller.SetEnableClip(Clip(0.2f, 0.5f, 1), Clip(0.2f, 1, 0.5f));
        return controller;
    }
};

TEST_F(AnimatedNodesTest, OpensFromItsHiddenPoseAndReportsWhenClosed) {
    AnimationController& panel = Panel();
    Object& object = panel.Owner();
    EXPECT_EQ(object.Scale.x, 0.5f);
    Wait(0.3f);
    EXPECT_EQ(object.Scale.x, 1);
    panel.Disable(Note("first"));
    panel.Disable(Note("second"));
    Wait(0.16f);
    EXPECT_EQ(Take(), "");
    Wait(0.1f);
    EXPECT_EQ(Take(), "first ");
}

TEST_F(AnimatedNodesTest, HidingDuringAnAnimationDropsItsCallback) {
    AnimationController& hidden = Panel();
    hidden.Disable(Note("hidden"));
    Step(0.02f);
    hidden.Owner().SetActive(false);
    Wait(0.3f);
    EXPECT_EQ(Take(), ""); // without the callback of the interrupted closing
    hidden.Owner().SetActive(true);
    Wait(0.3f);
    EXPECT_EQ(hidden.Owner().Scale.x, 1);
    hidden.Disable(Note("again"));
    Wait(0.3f);
    EXPECT_EQ(Take(), "again ");

    AnimationController& destroyed = Panel();
    destroyed.Disable(Note("destroyed"));
    Step(0.02f);
    destroyed.Owner().Destroy();
    Wait(0.3f);
    EXPECT_EQ(Take(), "");
}

TEST_F(AnimatedNodesTest, WithoutAnimationCallbacksRunAtOnce) {
    Panel(false).Disable(Note("no clips"));
    Object& plain = Add(R"({"Rect": ["Center", 0, 0, 10, 10]})");
    DuvPanel::Disable(&plain, Note("no panel"));
    SetActiveAnim(plain, false, Note("no controller"));
    EXPECT_FALSE(plain.IsActive());
    DuvNode::Disable(static_cast<Object*>(nullptr), Note("nothing"));
    AnimationController& hidden = Panel();
    hidden.Owner().SetActive(false);
    hidden.Disable(Note("hidden"));
    EXPECT_EQ(Take(), "no clips no panel no controller nothing hidden ");
}

TEST_F(AnimatedNodesTest, NodesReportThatTheyAreClosing) {
    Object& object = Add(R"({"Rect": ["Center", 0, 0, 100, 100], "DuvNode": {}})");
    Wait(0.5f);
    EXPECT_FALSE(DuvNode::InDisabling(&object));
    SetActiveAnim(object, false, Note("closed"));
    DuvNode::Disable(&object, {});
    EXPECT_TRUE(DuvNode::InDisabling(&object));
    Wait(0.5f);
    EXPECT_EQ(Take(), "closed ");
    EXPECT_FALSE(DuvNode::InDisabling(&object));
    EXPECT_FALSE(object.IsActive());
}

// --- Buttons

struct ButtonTest : AnimatedNodesTest {
    DuvButton& Button(const char* more = "") {
        Object& object = Add(R"({"Rect": ["Center", 0, 0, 100, 50], "Image": {}, "Button": {}, "DuvButton": {)" +
                             std::string(more) + "}}");
        object.Get<engine::Button>()->onClick.Handlers.Add(Note("click"));
        Step(0.02f);
        return *object.Get<DuvButton>();
    }
};

TEST_F(ButtonTest, ClickOnceAfterTheirAnimationWithACooldown) {
    DuvButton& button = Button();
    Press(button.Owner());
    EXPECT_EQ(Take(), "");
    Press(button.Owner());
    Wait(0.24f);
    EXPECT_EQ(Take(), "click ");
    Press(button.Owner());
    Wait(0.2f);
    EXPECT_EQ(Take(), "");
    Wait(0.2f);
    Press(button.Owner());
    Wait(0.24f);
    EXPECT_EQ(Take(), "click ");
}

TEST_F(ButtonTest, AReleaseOutsideAnimatesButDoesntClick) {
    DuvButton& button = Button();
    engine::Pointers::Down(0, engine::LocalToScreen(button.Owner(), vec2(0)));
    engine::Pointers::Up(0, engine::LocalToScreen(button.Owner(), vec2(300, 0)));
    EXPECT_TRUE(button.Owner().Get<AnimationController>()->IsPlaying());
    Wait(0.3f);
    EXPECT_EQ(Take(), "");
}

TEST_F(ButtonTest, DisabledOnesIgnorePresses) {
    DuvButton& button = Button();
    button.SetForbidden(true);
    Step(0.02f);
    Press(button.Owner());
    Wait(0.5f);
    button.SetForbidden(false);
    Step(0.02f);
    EXPECT_EQ(Take(), "");
    Press(button.Owner());
    button.SetForbidden(true); // also cancels the click of the current press
    Wait(0.5f);
    EXPECT_EQ(Take(), "");
}

TEST_F(ButtonTest, WithoutAnimationClicksAreImmediateWithACooldown) {
    DuvButton& button = Button(R"("withAn": false)");
    Press(button.Owner());
    Step(0.02f);
    Press(button.Owner());
    EXPECT_EQ(Take(), "click ");
}

// A cooldown on the wall clock would block the button for an hour.
TEST_F(ButtonTest, TheCooldownSurvivesAClockSetBack) {
    DuvButton& button = Button(R"("withAn": false)");
    Press(button.Owner());
    TimeUtils::MoveClock(-3'600'000);
    Wait(0.4f);
    Press(button.Owner());
    TimeUtils::MoveClock(0);
    EXPECT_EQ(Take(), "click click ");
}

TEST_F(ButtonTest, SelectingOneDeselectsItsGroup) {
    std::vector<DuvSelectButton*> tabs;
    for (const char* name : {"A", "B", "C"}) {
        Object& object =
            Add(R"({"Rect": ["Center", 0, 0, 100, 50], "Button": {}, "DuvSelectButton": {"type": "Test"}})");
        tabs.push_back(object.Get<DuvSelectButton>());
        tabs.back()->AddClickEvent([this, name](const std::string&) { Notes += name; });
    }
    EXPECT_EQ(Take(), "A"); // the first one is selected initially
    Press(tabs[2]->Owner());
    EXPECT_EQ(Take(), "C");
    Press(tabs[2]->Owner());
    EXPECT_EQ(Take(), "");
    tabs[2]->SetSelect(true);
    EXPECT_EQ(Take(), "C");
    for (auto* tab : tabs) tab->Owner().Destroy();
    Step(0.02f);
    EXPECT_FALSE(DuvSelectButton::Dict().contains("Test"));
}

TEST_F(ButtonTest, SwitchesReportOnlyChanges) {
    Object& object =
        Add(R"({"Rect": ["Center", 0, 0, 100, 50], "Button": {}, "OfButton": {"onNode": "#On", "offNode": "#Off"},
        "Children": [{"Name": "On"}, {"Name": "Off"}]})");
    auto& button = *object.Get<OfButton>();
    button.AddListener([this](bool isOn) { Notes += isOn ? "on " : "off "; });
    button.SetValue(true);
    EXPECT_EQ(Take(), "");
    Press(object);
    EXPECT_EQ(Take(), "off ");
    EXPECT_TRUE(!object.Find("On")->IsActive() && object.Find("Off")->IsActive());
}

} // namespace client
