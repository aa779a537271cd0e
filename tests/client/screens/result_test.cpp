#include "client/screens/result_tasks.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

struct ResultTest : WidgetTest {};

TEST_F(ResultTest, ATaskTellsAllThatWasDoneEvenBeyondItsEnd) {
    constexpr int32_t TopThreeTenTimes = 11;
    auto& task = *Add(R"({"Template": "UI/Lobby|ResultTask"})").Get<UIResultTaskItem>();
    auto done = [&] { return task.taskProgressText->text; };
    task.Show({TopThreeTenTimes, 8}, 4, 0);
    EXPECT_EQ(done(), "8/10");
    EXPECT_FALSE(task.doneHook->IsActive());
    Wait(0.5f);
    EXPECT_EQ(done(), "12/10");
    EXPECT_FLOAT_EQ(engine::SizeOf(*task.taskProgressImage).x, 331.2f) << "its frame cuts it";
    EXPECT_TRUE(task.doneHook->IsActive());
}

} // namespace client
