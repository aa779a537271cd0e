#include "client/framework/game_data.h"
#include "client/screens/result_displays.h"
#include "client/screens/result_tasks.h"
#include "client/tables/base_config.h"
#include "client/tables/task_asset_config.h"
#include "client/widgets/duv_text.h"
#include "engine/assets/assets.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

struct ResultTest : WidgetTest {};

TEST_F(ResultTest, ATaskShowsProgressBeyondItsGoal) {
    constexpr int32_t TopThreeTenTimes = 11;
    auto& task = *Add(R"({"Template": "UI/Lobby|ResultTask"})").Get<UIResultTaskItem>();
    auto done = [&] { return task.taskProgressText->text; };
    task.Show({TopThreeTenTimes, 8}, 4, 0);
    EXPECT_EQ(done(), "8/10");
    EXPECT_FALSE(task.doneHook->IsActive());
    Wait(0.5f);
    EXPECT_EQ(done(), "12/10");
    EXPECT_FLOAT_EQ(engine::SizeOf(*task.taskProgressImage).x, 331.2f) << "clipped by its frame";
    EXPECT_TRUE(task.doneHook->IsActive());
}

TEST_F(ResultTest, TaskTextsFitTheirCardInEveryLanguage) {
    Object& card = Add(R"({"Template": "UI/Lobby|ResultTask"})");
    card.SetActive(true);
    DuvText& words = *card.Get<UIResultTaskItem>()->taskDescribeText;
    const std::string before = BaseConfig::languageKey();
    for (const AssetOpenLanguageData& language : BaseConfig::OpenLanguages()) {
        BaseConfig::SetLanguageKey(language.languageKey);
        for (const AssetTaskData& task : TaskAssetConfig::Instance().tasks) {
            words.SetTextKey(task.desc, {task.totalValue});
            Step(0.02f);
            const float middle = words.Owner().Rect->World.Center.y - card.Rect->World.Center.y;
            const float top = middle + words.PreferredHeight(engine::SizeOf(words.Owner()).x) / 2;
            EXPECT_LE(top, engine::SizeOf(card).y / 2 - 4) << words.text;
        }
    }
    BaseConfig::SetLanguageKey(before);
}

// The number before "/maximum" always belongs to the level shown, even while the score crosses a level.
TEST_F(ResultTest, MasteryCountsWithinItsLevel) {
    const auto& view = engine::Load<Object>("Assets/Packages/Prefabs/UI/Lobby/ResultView.prefab");
    Object& shown = engine::Instantiate(*view.FindBelow("Mastery"), Root.Get());
    auto& mastery = *shown.Get<UIResultAnimationMastery>();
    for (const int32_t change : {30, -30}) {
        GameData::SetResultLuaData(change > 0 ? R"({"MasteryScore": 110})" : R"({"MasteryScore": 140})");
        mastery.InitData(change);
        const std::string before = mastery.masteryLevelText->text;
        mastery.Play(Note("done"));
        for (int i = 0; i < 60; ++i) {
            const std::string now = mastery.masteryProgressText->text, maximum = mastery.masteryMaxText->text.substr(1);
            EXPECT_LE(std::stoi(now), std::stoi(maximum)) << change;
            Step(0.02f);
        }
        EXPECT_NE(mastery.masteryLevelText->text, before);
        EXPECT_EQ(Take(), "done ");
    }
}

} // namespace client
