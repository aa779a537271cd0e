#include <SDL.h>

#include <array>
#include <functional>

#include "client/framework/console.h"
#include "client/framework/game_event.h"
#include "client/framework/time_utils.h"
#include "client/framework/ui_manager.h"
#include "client/tables/base_config.h"
#include "client/widgets/animation_effect_component.h"
#include "client/widgets/coin_num_controller.h"
#include "client/widgets/drag_model_control.h"
#include "client/widgets/duv_button.h"
#include "client/widgets/duv_text.h"
#include "client/widgets/fly_item.h"
#include "client/widgets/fly_resource_controller.h"
#include "client/widgets/highlight.h"
#include "client/widgets/image_text_ui_adapter.h"
#include "client/widgets/lock_button.h"
#include "client/widgets/of_button.h"
#include "client/widgets/ra_controller.h"
#include "client/widgets/ra_num.h"
#include "client/widgets/raw_item.h"
#include "client/widgets/scroll_rect_ex.h"
#include "client/widgets/slots.h"
#include "client/widgets/ui_cost_item.h"
#include "client/widgets/ui_dialog_controller.h"
#include "client/widgets/ui_head.h"
#include "client/widgets/ui_health_point.h"
#include "client/widgets/ui_loading.h"
#include "client/widgets/ui_message_controller.h"
#include "client/widgets/ui_money_view.h"
#include "client/widgets/ui_net_work_loading.h"
#include "client/widgets/ui_reporter_control.h"
#include "client/widgets/ui_scroll_control.h"
#include "client/widgets/ui_tab_control.h"
#include "client/widgets/ui_time_item.h"
#include "client/widgets/ui_tip.h"
#include "engine/app/application.h"
#include "engine/render/picture.h"
#include "engine/scene/template.h"
#include "engine/ui/button.h"
#include "tools/pictures/pictures.h"

// Pictures of all widgets in each of their states, by aspect ratio and language.
namespace client {
namespace {

template <class T>
T& On(Object& page, const char* name) {
    Object* found = page.FindBelow(name);
    if (!found) throw common::KeyNotFoundError(std::string("The sheet has no ") + name);
    return *found->GetBelow<T>(engine::Which::All);
}

void FillButtons(Object& page) {
    for (const char* name : {"MainDown", "IconDown"}) {
        engine::Pointer finger;
        On<engine::Button>(page, name).OnPointerDown(finger);
    }
    On<DuvButton>(page, "Forbids").SetForbidden(true);
    On<DuvButton>(page, "Shields").ClickBack();
    On<LockButton>(page, "Locks").Lock(3);
    On<OfButton>(page, "Off").SetValue(false);
    for (const char* name : {"Bright", "Dark"}) On<Highlight>(page, name).UpdateHighlight();
}

void FillValues(Object& page) {
    UIMoneyView::SetValue(12, 3400, 1'234'567, 320, -5);
    UIMoneyView::UpdateAll(nullptr);
    On<UICostItem>(page, "Cost1").Init(0);
    On<UICostItem>(page, "Cost2").Init(104);
    On<UICostItem>(page, "Cost3").Init(301);
    const int64_t now = TimeUtils::NowTimeStamp();
    On<UITimeItem>(page, "Time1").SetTime(now + 3 * 86400 + 90, true);
    On<UITimeItem>(page, "Time2").SetTime(now + 3725, true);
    const int32_t frames[] = {0, 802001, 802003};
    for (int32_t i = 0; i < 3; ++i) {
        auto& head = On<UIHead>(page, ("Head" + std::to_string(i + 1)).c_str());
        head.InitHead([] {});
        head.UpdateImg(801001 + i, frames[i]);
    }
    On<UiFruitPriceItem>(page, "Roll").PlaySlots(60, {});
    float amount = 1;
    for (const char* name : {"Health1", "Health2", "Health3"}) {
        On<UIHealthPoint>(page, name).UpdateScaleAmountValue(amount, true);
        amount *= 2.5f;
    }
    for (const char* name : {"Bubble1", "Bubble2"}) On<ImageTextUIAdapter>(page, name).UpdateTextAndImageAdapter();
}

void FillLists(Object& page) {
    auto& list = On<UIScrollControl>(page, "List");
    list.OnUpdateItem = [](Object* row, int32_t index) {
        row->Find("Name")->Get<engine::Text>()->text = "Ash_Walker " + std::to_string(index + 1);
    };
    list.SetCount(10'000, true);
    auto& pages = On<ScrollRectEx>(page, "Pages");
    pages.SetItemCountFunc([] { return 5; });
    pages.SetUpdateFunc([](int32_t index, Object* item) {
        item->Find("Label")->Get<engine::Text>()->text = std::to_string(index + 1);
    });
    pages.UpdateData(false, true);
    On<ScrollRectDotsEx>(page, "Pages").UpdateDots();
    auto& carousel = On<UITabControl>(page, "Carousel");
    carousel.SetAc(
        [](int32_t index, Object* item) {
            item->Find("Label")->Get<DuvText>()->SetTextKey(index % 2 == 0 ? "Sheet_Long" : "Sheet_Sentence");
        },
        {});
    carousel.SetCount(5, 1);
}

engine::Ref<Object> s_stage; // the hero's 3D scene, destroyed separately as it isn't part of the page

void FillMotion(Object& page) {
    auto at = [&page](const char* name) { return glm::vec3(engine::CanvasPosition(*page.FindBelow(name)), 0); };
    Object& stage = engine::Instantiate(engine::Template("UI/Widgets|ModelStage"));
    s_stage = &stage;
    auto& hero = On<DragModelControl>(page, "Hero");
    On<RawItem>(page, "Hero").SetCamera(&stage);
    hero.SetRotationNode(stage.FindBelow("RotationNode"), stage.FindBelow("ModelContent"));
    hero.UpdateModel(1001, 0, false, false);
    On<AnimationEffectComponent>(page, "Levels").PlayAnimationAndEffect(glm::vec3(0), 0, 2.4f, false);
    RAProgress::Init(*page.FindBelow("Runs")->FindBelow("Fill"), 0.1f);
    RAFill::Play(*page.FindBelow("Runs")->FindBelow("Fill"), 0.1f, 0.8f, 1.2f, {});
    On<CoinNumController>(page, "Counts").Play(120, 35, {});
    On<RANum>(page, "Rolls").Play(100, 900, 1.2f, {});
    On<FlyCoinController>(page, "Coins").Play(at("Purse"), {}, {});
    On<FlyResourceController>(page, "Gems").PlayFlyResourceAnimation(glm::vec3(0), false);
    RAController::Play(16, "Star", at("StarsFrom"), at("StarsTo"), {}, {});
}

void ShowLog(bool isShown) { // as testers see it
    using common::SimLog::Level;
    UIReporterControl::IsTest = [isShown] { return isShown; };
    GameEvent::DispatchEvent("Reporter_Test");
    if (!isShown) return;
    UIManager::Instance().Root("UITest")->GetBelow<UIReporterControl>(engine::Which::All)->HideLogBtn();
    if (Console::Count() > 0) return;
    Console::Write(Level::Info, "Vesko_Info==>: __DispatchEvent__Match_Found");
    Console::Write(Level::Warn, "This is a warning of the sheet");
    Console::Write(Level::Error,
                   "This is an error of the sheet. It is so long that it doesn't fit into one line of the "
                   "log, not even on the widest screen on which testers read it during a battle");
}

struct Page {
    const char* Name;
    std::function<void(Object&)> Fill; // fills a page from a template
    std::function<void()> Open, Close; // for overlays
    int Frames = 12;
};

std::vector<Page> Pages() {
    auto& boxes = UIMessageController::Instance();
    auto close = [&boxes] { boxes.CloseAll(); };
    return {{"Buttons", &FillButtons, {}, {}},
            {"Values", &FillValues, {}, {}},
            {"Lists", &FillLists, {}, {}},
            {"ListDemo", [](Object&) {}, {}, {}},
            {"Fitting", [](Object&) {}, {}, {}},
            {"Motion", &FillMotion, {}, [] { s_stage->Destroy(); }, 11},
            {"Message", {}, [&boxes] { boxes.ShowMessageBox({.Message = "Sheet_Sentence"}); }, close},
            {"Question",
             {},
             [&boxes] { boxes.ShowQuestionBox({.Message = "Set_Popup_Logout", .ConfirmText = "Sheet_Long"}); },
             close},
            {"Cost",
             {},
             [&boxes] {
                 CostMessageBoxOption option;
                 option.Message = "Sheet_Sentence";
                 option.Cost = "1500";
                 option.CostIcon = "Gem";
                 boxes.ShowCostQuestionBox(option);
             },
             close},
            {"Notes",
             {},
             [&boxes] {
                 boxes.ShowToastBox("Sheet_Sentence", 60);
                 UIDialogController::Instance().ShowTip("Lobby_Play", 60);
                 UIDialogController::Instance().ShowTip("Sheet_Long", 60);
                 UITip::Instance().ShowBottomText("Ash_Walker", 60);
             },
             [&boxes] {
                 boxes.CloseAll();
                 UITip::Instance().CloseText();
                 UIDialogController::Instance().Owner().Destroy();
             }},
            {"Dialog",
             {},
             [] { UIDialogController::Instance().ShowDialog("Set_Popup_Quit"); },
             [] { UIDialogController::Instance().dialogPage->OnClickCancelBtn(); }},
            {"Log", {}, [] { ShowLog(true); }, [] { ShowLog(false); }},
            {"Loading", {}, [] { UILoading::Instance().Show("Sheet"); }, [] { UILoading::Instance().HideAll(); }},
            {"Network",
             {},
             [] { UINetWorkLoading::Instance().Open("Sheet"); },
             [] { UINetWorkLoading::Instance().HideAll(); }}};
}

} // namespace

static void DrawWidgetSheet(engine::Application& app, const std::string& folder) {
    auto run = [&app](int frames) {
        app.DrawsPixels = false; // skips rendering until the images are saved
        for (int i = 0; i < frames; ++i) app.Frame(0.06);
        app.DrawsPixels = true;
    };
    Object* root = UIManager::Instance().Root("UIRoot");
    UIManager::Instance().SwitchRootDefaultBackground(true);
    BaseConfig::InitConfig();
    const std::string before = BaseConfig::languageKey();
    struct Shape {
        const char* Name;
        int Width, Height;
    };
    for (const Shape& shape : {Shape{"16x9", 1280, 720}, Shape{"20x9", 1600, 720}, Shape{"4x3", 960, 720}}) {
        SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), shape.Width, shape.Height);
        for (const char* language : {"EN", "RU"}) {
            BaseConfig::SetLanguageKey(language);
            for (const Page& page : Pages()) {
                Object* made = nullptr;
                if (page.Fill) {
                    made = &engine::Instantiate(engine::Template(std::string("UI/WidgetSheet|") + page.Name), root);
                    run(1);
                    page.Fill(*made);
                } else
                    page.Open();
                run(page.Frames);
                const std::string file = folder + "/" + page.Name + "_" + shape.Name + "_" + language + ".png";
                engine::SavePicture(file, {shape.Width, shape.Height, app.Picture()});
                if (made) made->Destroy();
                if (page.Close) page.Close();
                run(6);
            }
        }
    }
    BaseConfig::SetLanguageKey(before);
}

} // namespace client

int tools::TakeWidgetPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Widgets", .Width = 1600, .Height = 720, .Samples = 1});
    client::DrawWidgetSheet(app, folder);
    return 0;
}
