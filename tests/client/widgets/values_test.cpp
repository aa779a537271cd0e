#include "client/framework/game_event.h"
#include "client/widgets/animation_effect_component.h"
#include "client/widgets/coin_num_controller.h"
#include "client/widgets/drag_model_control.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/fly_controller.h"
#include "client/widgets/image_effect.h"
#include "client/widgets/money_text.h"
#include "client/widgets/ra_controller.h"
#include "client/widgets/ra_item.h"
#include "client/widgets/ra_num.h"
#include "client/widgets/slots.h"
#include "client/widgets/ui_time_item.h"
#include "common/errors.h"
#include "engine/animation/animator.h"
#include "engine/render/material.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

struct ValuesTest : WidgetTest {
    engine::Text& Text(const char* more = "") {
        return *Add(R"({"Rect": ["Center", 0, 0, 200, 40], "Text": {"text": "0"})" + std::string(more) + "}")
                    .Get<engine::Text>();
    }
};

TEST_F(ValuesTest, LargeAmountsAreAbbreviated) {
    const std::pair<int32_t, const char*> cases[] = {{0, "0"},
                                                     {999'999, "999999"},
                                                     {1'000'000, "1000K"},
                                                     {123'456'789, "123456K"},
                                                     {-5'000'000, "-5000000"},
                                                     {1'000'000'000, "1000M"},
                                                     {2'147'483'647, "2147M"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(MoneyText::GetConvertText(value), text);
}

TEST_F(ValuesTest, TextsKeepTheirPlaceholdersUntilTheyHaveArguments) {
    auto& text = *Add(R"({"Rect": ["Center", 0, 0, 200, 40], "DuvText": "Place {0} of {1}"})").Get<DuvText>();
    EXPECT_EQ(text.text, "Place {0} of {1}"); // without arguments, placeholders stay
    text.SetArgs({3, "22"});
    EXPECT_EQ(text.text, "Place 3 of 22");
    EXPECT_THROW(text.SetArgs({3}), common::FormatError);
    EXPECT_EQ(text.text, "Place 3 of 22");
    text.SetText("plain");
    text.ChangeLanguageEvent();
    text.Owner().SetActive(false);
    text.Owner().SetActive(true);
    EXPECT_EQ(text.text, "plain");
    text.SetArgs({1, 2});
    EXPECT_EQ(text.text, "Place 1 of 2");
}

TEST_F(ValuesTest, CountdownsShowDaysThenAClock) {
    Object& object = Add(R"({"Template": "UI/Widgets|Time"})");
    auto& item = *object.Get<UITimeItem>();
    item.time1Text->SetTextKey("{0} days");
    item.SetTimeOutAc(Note("over"));
    const auto now = int64_t(Now);
    const std::pair<int, const char*> cases[] = {{90'061, "1 days"}, {86'459, "24:00:59"}, {3'725, "01:02:05"}};
    for (const auto& [left, text] : cases) {
        item.SetTime(now + left, true);
        Step(0);
        const bool showsDays = item.time1Node->IsActive();
        EXPECT_NE(showsDays, item.time2Node->IsActive());
        EXPECT_EQ(showsDays ? item.time1Text->text : item.time2Text->text, text);
    }
    item.SetTime(now + 1, true);
    Wait(1.5f);
    EXPECT_EQ(Take(), "over ");
    EXPECT_FALSE(item.time1Node->IsActive() || item.time2Node->IsActive());
}

TEST_F(ValuesTest, AnimatedNumbersJumpToTheirEndWhenHidden) {
    engine::Text& text = Text();
    RANum::Play(text.Owner(), 100, 50, 0, Note("end"));
    EXPECT_EQ(text.text, "100");
    Wait(1);
    EXPECT_GT(std::stoi(text.text), 110);
    text.Owner().SetActive(false);
    EXPECT_EQ(text.text, "150");
    EXPECT_EQ(Take(), "end ");
    Wait(2);
    EXPECT_EQ(Take(), "");
    RANum::Play(text.Owner(), 0, 5, 1, Note("destroyed"));
    text.Owner().Destroy();
    Step(0.02f);
    EXPECT_EQ(Take(), "destroyed ");

    engine::Text& later = Text();
    RANum::Play(later.Owner(), 0, 5, 0.1f, {});
    Wait(0.2f);
    later.text = "7"; // text set after the animation is kept
    later.Owner().SetActive(false);
    EXPECT_EQ(later.text, "7");
}

TEST_F(ValuesTest, ProgressFollowsARisingTarget) {
    Object& object = Add(R"({"Rect": ["Center", 0, 0, 10, 10]})");
    RAProgress::Init(object, 0.1f);
    RAProgress::PlayWithAc(object, 0.1f, {},
                           [this](float value) { Notes += std::to_string(int(value * 10 + 0.5f)) + " "; });
    RAProgress::Play(object, 0.1f);
    Wait(0.5f);
    EXPECT_EQ(Take(), "3 ");
}

TEST_F(ValuesTest, CoinsCountInAFewSteps) {
    const std::pair<int, const char*> cases[] = {
        {7, "101 102 104 105 107 end "}, {3, "101 102 103 end "}, {-7, "98 97 95 94 93 end "}};
    for (const auto& [change, steps] : cases) {
        engine::Text& text = Text(R"(, "CoinNumController": {"numText": "#"})");
        text.Owner().Get<CoinNumController>()->Play(100, change, Note("end"));
        std::string before = text.text;
        for (int i = 0; i < 60; ++i) {
            Step(0.02f);
            const bool hasEnded = Notes.ends_with("end ");
            if (hasEnded) Notes.resize(Notes.size() - 4);
            if (text.text != before) Notes += (before = text.text) + " ";
            if (hasEnded) Notes += "end ";
        }
        EXPECT_EQ(Take(), steps);
    }
}

TEST_F(ValuesTest, ANewPriceAnimationReplacesTheOldOne) {
    Object& object = Add(R"({"Template": "UI/Widgets|PriceRoll"})");
    auto& roll = *object.Get<UiFruitPriceItem>();
    roll.PlaySlots(0.5f, Note("first"));
    Wait(0.1f);
    roll.PlaySlots(0.5f, Note("second"));
    const auto tiles = roll.container->Children();
    ASSERT_EQ(int(tiles.size()), roll.itemCounts + 1);
    EXPECT_EQ(tiles.front()->Get<engine::Text>()->text, tiles.back()->Get<engine::Text>()->text);
    Wait(0.7f);
    EXPECT_EQ(Take(), "second ");
}

TEST_F(ValuesTest, ImageEffectsRunOnceAndDisableThemselves) {
    Object& object = Add(R"({"Rect": ["Center", 0, 0, 100, 50], "Image": {}, "ImageEffect": {"m_EffectType": 1}})");
    auto& effect = *object.Get<ImageEffect>();
    auto factor = [&] { return effect.ImageEffectMat().Values.Vector(engine::Property("_ScanFactor")).x; };
    Wait(0.5f);
    EXPECT_NEAR(factor(), 0.5f, 0.05f);
    Wait(0.6f);
    EXPECT_EQ(factor(), 1);
    EXPECT_FALSE(effect.IsEnabled());
}

TEST_F(ValuesTest, ABarCanFillSeveralTimes) {
    Object& object = Add(
        R"({"Rect": ["Center", 0, 0, 100, 20], "Image": {"fillMethod": "Right", "fillAmount": 0}, "AnimationEffectComponent":
        {"isHideAtEnd": false, "animationList": [{"isImageProgress": true, "imageProgressEndValue": 1, "imageProgressDuration": 1}]}})");
    auto& chain = *object.Get<AnimationEffectComponent>();
    chain.SetOnCompleteCallback(Note("end"));
    chain.SetOnCompleteCallbackByProgressFill(Note("full"));
    chain.PlayAnimationAndEffect(glm::vec3(0), 0, 2.5f, false);
    Wait(1.5f);
    EXPECT_EQ(Take(), "full ");
    Wait(1.3f);
    EXPECT_EQ(Take(), "full end ");
    EXPECT_NEAR(object.Get<engine::Image>()->fillAmount, 0.5f, 0.001f);
}

TEST_F(ValuesTest, TouchEffectsAreRateLimited) {
    const Object* touches = UIManager::Instance().Root("UITop2")->Find("Touches");
    ASSERT_TRUE(touches);
    auto touch = [&](float x) {
        GameEvent::DispatchEvent("UIClickSpawner_OnTouch", {common::Value::Vector{x, 100, 0}});
        std::string seen;
        for (const Object* each : touches->Children())
            if (each->IsActive()) seen += std::to_string(int(engine::LocalToScreen(*each, vec2(0)).x + 0.5f)) + " ";
        return seen;
    };
    EXPECT_EQ(touch(200), "200 ");
    Wait(0.1f);
    EXPECT_EQ(touch(300), "200 "); // within the minimum interval
    Wait(0.12f);
    EXPECT_EQ(touch(400), "200 400 ");
    Wait(0.5f);
    EXPECT_EQ(touch(500), "500 ");
    Wait(0.5f);
}

// --- Hero models

TEST_F(ValuesTest, AHeroCanBeRotatedAfterTheShowAnimation) {
    auto& control =
        *Add(R"({"Rect": ["Center", 0, 0, 400, 400], "Image": {"raycastTarget": true}, "DragModelControl": {}})")
             .Get<DragModelControl>();
    Object& turn = engine::NewObject("Turn");
    control.SetRotationNode(&turn, &engine::NewObject("Content", &turn));
    auto drag = [&] {
        const vec2 middle = engine::LocalToScreen(control.Owner(), vec2(0));
        engine::Pointers::Down(0, middle);
        engine::Pointers::Move(0, middle + vec2(100, 0));
        Step(0.02f);
        engine::Pointers::Up(0, middle + vec2(100, 0));
        return turn.Angles().y;
    };
    const common::Task<int32_t> shown = control.UpdateModel(1001, 0, true, false);
    Wait(0.2f);
    ASSERT_TRUE(control.Model());
    EXPECT_EQ(shown.Result(), 2); // in seconds
    auto& animator = *control.Model()->Get<engine::Animator>();
    EXPECT_TRUE(animator.State().IsName("Show"));
    EXPECT_EQ(drag(), 0);
    Wait(2.2f);
    EXPECT_TRUE(animator.State().IsName("Stand"));
    EXPECT_NEAR(drag(), 270, 1); // to the left
    bool hasMoved = false;       // idle animations play from time to time
    for (int i = 0; i < 300; ++i) {
        Step(0.02f);
        hasMoved = hasMoved || !animator.State().IsName("Stand");
    }
    EXPECT_TRUE(hasMoved);
    turn.Destroy();
}

TEST_F(ValuesTest, OnlyTheLastRequestedHeroIsShown) {
    auto& control = *Add(R"({"Rect": ["Center", 0, 0, 400, 400], "DragModelControl": {}})").Get<DragModelControl>();
    Object& content = engine::NewObject("Content");
    control.SetRotationNode(&content, &content);
    // Requested before the first one is loaded.
    for (int hero : {1003, 1004, 1003}) control.UpdateModel(hero, 0, false, false);
    Wait(0.4f);
    EXPECT_EQ(content.Children().size(), 1);
    content.Destroy();
}

// --- Flying rewards

TEST_F(ValuesTest, RewardsReportEachArrivalAndTheLastOne) {
    auto play = [this](const char* key, const char* name) {
        RAController::Play(
            4, key, glm::vec3(0), glm::vec3(200, 100, 0),
            [this, name](int32_t index, int32_t total) {
                Notes += name + std::to_string(index) + "/" + std::to_string(total) + " ";
            },
            [this, name](bool isEnd, bool isAllEnd) {
                Notes += std::string(name) + (isEnd ? "+" : "-") + (isAllEnd ? "+ " : "- ");
            });
    };
    RAController::Init();
    Wait(0.2f);
    play("Star", "a");
    Wait(3);
    EXPECT_EQ(Take(), "a0/2 a1/2 a++ ");
    play("Star", "a");
    Wait(0.6f);
    play("Star", "b");
    Wait(3);
    EXPECT_EQ(Take(), "a0/2 a1/2 a-- b0/2 b1/2 b++ ");
    play("Coin", "c");
    RAController::Hide();
    Wait(3);
    play("unknown", "d");
    Wait(0.2f);
    EXPECT_EQ(Take(), "");
}

TEST_F(ValuesTest, RewardsFlyNearestFirst) {
    FlyController::InitBase();
    Wait(0.2f);
    auto play = [this](const char* name) {
        FlyController::Play(0, glm::vec3(0), glm::vec3(300, 0, 0), Note(std::string(name) + "first"),
                            [this, name](bool isNone) { Notes += name + std::string(isNone ? "none " : "more "); });
    };
    play("a");
    Wait(0.3f);
    play("b");
    Wait(3);
    EXPECT_EQ(Take(), "afirst amore bfirst bnone ");
}

TEST_F(ValuesTest, TheNumberOfIconsFollowsTheValue) {
    RAItem item;
    const std::pair<int, int> cases[] = {{0, 2}, {5, 2}, {7, 3}, {20, 10}, {500, 10}};
    for (const auto& [value, icons] : cases) EXPECT_EQ(item.Num(value), icons);
    item.unitNum = 0;
    EXPECT_EQ(item.Num(500), 2);
}

} // namespace client
