#include <SDL.h>

#include "client/net/http_manager.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_net_work_loading.h"
#include "engine/app/input.h"
#include "tests/client/widgets/widget_test.h"

namespace client {

struct BoxesTest : WidgetTest {
    ~BoxesTest() override {
        Boxes.Owner().Destroy();
        Step(0);
    }
    std::vector<Object*> Open() const { // back to front
        std::vector<Object*> open;
        for (Object* box : Boxes.messageParent->Children())
            if (box->IsActive()) open.push_back(box);
        return open;
    }
    void Answer(Object& box, const char* button) {
        Press(*box.FindBelow(button));
        Wait(0.6f); // animation of the button, then of the box
    }
    UIMessageController& Boxes = UIMessageController::Instance();
};

TEST_F(BoxesTest, CloseBeforeTheCallbackAndAreReused) {
    Ref<Object> first;
    Boxes.ShowMessageBox({.Message = "a", .ConfirmCb = [&] {
                              Notes += first->IsActive() ? "open " : "closed ";
                              Boxes.ShowMessageBox({.Message = "c"}); // reuses this box
                          }});
    first = Open().at(0);
    Boxes.ShowMessageBox({.Message = "b"});
    Wait(0.4f);
    ASSERT_EQ(Open().size(), 2u);
    Boxes.messageParent->Children()[1]->SetActive(false); // the topmost one
    Answer(*first, "ConfirmBtn");
    EXPECT_EQ(Take(), "closed ");
    EXPECT_EQ(Boxes.messageParent->Children().size(), 2u);
    EXPECT_EQ(Open(), std::vector<Object*>{first.Get()});
    EXPECT_EQ(first->GetBelow<DuvText>()->text, "c");
}

TEST_F(BoxesTest, APressOutsideClosesOnlyUnforcedMessageBoxes) {
    Boxes.ShowMessageBox({.Message = "plain", .CancelCb = Note("plain")});
    Boxes.ShowMessageBox({.Message = "forced", .Force = true, .CancelCb = Note("forced")});
    Boxes.ShowQuestionBox({.Message = "question", .CancelCb = Note("question")});
    Wait(0.4f);
    EXPECT_TRUE(Boxes.blackImgNode->IsActive());
    Boxes.OnBlockNodeClick();
    EXPECT_EQ(Take(), "");
    Wait(0.4f);
    EXPECT_EQ(Take(), "plain ");
    Boxes.CloseAllMessageBox();
    ASSERT_EQ(Open().size(), 1u);
    Answer(*Open()[0], "CancelBtn");
    EXPECT_EQ(Take(), "question ");
    Step(0.02f);
    EXPECT_FALSE(Boxes.blackImgNode->IsActive());
}

TEST_F(BoxesTest, ASecondToastReplacesTheFirstAndKeepsItsTime) {
    Boxes.ShowToastBox("first", 1);
    Wait(0.6f);
    Boxes.ShowToastBox("second", 5);
    Object& toast = *Boxes.toastParent->Children()[0];
    EXPECT_EQ(toast.GetBelow<DuvText>()->text, "second");
    Wait(0.45f);
    EXPECT_TRUE(toast.IsActive()); // during the closing animation
    Boxes.ShowToastBox("third", 1);
    Wait(0.5f);
    EXPECT_TRUE(toast.IsActive());
    EXPECT_EQ(toast.GetBelow<DuvText>()->text, "third");
    Wait(0.9f);
    EXPECT_FALSE(toast.IsActive());
    EXPECT_EQ(Boxes.toastParent->Children().size(), 1u);
}

TEST_F(BoxesTest, TheInputBlockerCountsAndHasATimeout) {
    Boxes.AddBlackMaskShowTimes(2);
    Boxes.AddBlackMaskShowTimes(-5);
    Boxes.AddBlackMaskShowTimes(3);
    Step(0.02f);
    EXPECT_TRUE(Boxes.blackMaskNode->IsActive());
    Wait(Boxes.blackMaskMaxShowTime);
    Step(0.02f);
    EXPECT_FALSE(Boxes.blackMaskNode->IsActive());
}

TEST_F(BoxesTest, QuickRequestsShowNoLoadingIndicator) {
    HttpManager::Instance().SetRequestCount(1);
    Wait(0.7f);
    EXPECT_TRUE(!Boxes.loadingNode->IsActive() && Boxes.loading2Node->IsActive());
    Wait(0.3f);
    EXPECT_TRUE(Boxes.loadingNode->IsActive());
    HttpManager::Instance().SetRequestCount(0);
    Step(0.02f);
    EXPECT_TRUE(!Boxes.loadingNode->IsActive() && !Boxes.loading2Node->IsActive());
}

// --- Overlays

struct OverlayTest : WidgetTest {};

TEST_F(OverlayTest, LoadingIsVisibleWhileThereIsAReason) {
    UILoading& loading = UILoading::Instance();
    loading.Show("a");
    loading.Show("b");
    loading.Show("b");
    Wait(0.4f);
    EXPECT_TRUE(loading.imgNode->IsActive() && !loading.node->IsActive());
    Wait(0.2f);
    EXPECT_TRUE(loading.node->IsActive());
    loading.Hide("unknown");
    loading.Hide("b");
    loading.Hide({}); // removes the oldest reason
    EXPECT_TRUE(loading.imgNode->IsActive());
    loading.Hide("b");
    EXPECT_FALSE(loading.imgNode->IsActive() || loading.node->IsActive());
}

TEST_F(OverlayTest, NetworkLoadingDoesNotFlickerBetweenRequests) {
    UINetWorkLoading& loading = UINetWorkLoading::Instance();
    loading.Open("a");
    Wait(0.6f);
    loading.Close("a");
    Wait(0.06f);
    loading.Open("b");
    Wait(0.3f);
    EXPECT_TRUE(loading.node->IsActive());
    loading.Close("b");
    Wait(0.14f);
    EXPECT_FALSE(loading.node->IsActive() || loading.imgNode->IsActive());
}

TEST_F(OverlayTest, ADialogsAnswerDoesNotConfirmTheNextQuestion) {
    auto& dialogs = UIDialogController::Instance();
    UIDialog& page = *dialogs.dialogPage;
    dialogs.ShowDialog("first", Note("first"));
    Wait(0.4f);
    page.OnClickOkBtn();
    Step(0.02f);
    dialogs.ShowDialog("second", Note("second"), true); // while the first one is closing
    EXPECT_EQ(Take(), "first ");
    Wait(0.5f);
    EXPECT_EQ(Take(), "");
    EXPECT_TRUE(page.Owner().IsActive());
    EXPECT_FALSE(page.cancelNode->IsActive());
    page.OnClickCancelBtn();
    Wait(0.5f);
    EXPECT_EQ(Take(), "");
    EXPECT_FALSE(page.Owner().IsActive());
}

// One key press closes one panel.
TEST_F(OverlayTest, TheBackKeyClosesTheTopmostPanel) {
    const char* panel = R"({"Rect": ["Center", 0, 0, 90, 90], "Image": {"raycastTarget": true}, "Children": [
        {"Name": "Close", "Rect": ["Center", 0, 0, 9, 9], "Image": "White", "Button": {}, "BackKey": {}}]})";
    std::vector<Object*> panels = {&Add(panel), &Add(panel)};
    for (Object* each : panels)
        each->FindBelow("Close")->Get<engine::Button>()->onClick.Handlers.Add([each] { each->SetActive(false); });
    panels[0]->SetActive(false);
    panels[0]->SetActive(true); // the most recently shown panel is below the other one
    Step(0.02f);
    for (int open = 1; open >= 0; --open) {
        SDL_Event key{};
        key.type = SDL_KEYDOWN;
        key.key.keysym.scancode = SDL_SCANCODE_ESCAPE;
        engine::Input::BeginFrame();
        engine::Input::HandleEvent(key, {1280, 720});
        Step(0.02f);
        EXPECT_EQ(panels[0]->IsActive(), open == 1);
        EXPECT_FALSE(panels[1]->IsActive());
        engine::Input::ReleaseAll();
        engine::Input::BeginFrame();
    }
}

TEST_F(OverlayTest, TipsDisappearOneByOne) {
    auto& dialogs = UIDialogController::Instance();
    const Object& tips = dialogs.dialogTip->Owner();
    const size_t before = tips.Children().size();
    dialogs.ShowTip("a", 1);
    dialogs.ShowTip("b", 2);
    Wait(0.9f);
    EXPECT_EQ(tips.Children().size(), before + 2);
    Wait(0.5f);
    EXPECT_EQ(tips.Children().size(), before + 1);
    Wait(1);
    EXPECT_EQ(tips.Children().size(), before);
}

} // namespace client
