#include "client/framework/ui_manager.h"

#include <gtest/gtest.h>

#include "common/content.h"
#include "common/log.h"
#include "common/task.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "tests/content_folder.h"

namespace client {

// A view that records its callbacks.
class NotedView : public UICsView {
  public:
    NotedView(std::string name, client::Priority priority, client::ViewStyle style, std::string& notes)
        : m_name(std::move(name)), m_priority(priority), m_style(style), m_notes(notes) {
        MuiObj = const_cast<engine::Object*>(&engine::Template("UI/Kit|Badge"));
    }
    std::string AssetPath() const override { return "Assets/UI/Kit|Badge"; }
    client::Priority Priority() const override { return m_priority; }
    client::ViewStyle ViewStyle() const override { return m_style; }
    void OnPause() override { Note("pause"); }
    void OnResume() override { Note("resume"); }
    void OnExit() override { Note("exit"); }
    void OnUpdate() override {
        if (Updated) Updated();
    }
    bool IsShown() const { return MuiObj && MuiObj->IsActive(); }
    std::function<void()> Updated;

  private:
    void Note(const char* what) { m_notes += m_name + " " + what + ", "; }
    std::string m_name;
    client::Priority m_priority;
    client::ViewStyle m_style;
    std::string& m_notes;
};

class UIManagerTest : public testing::Test {
  protected:
    UIManagerTest() { common::SetContentFolder(SourceContentFolder); }
    ~UIManagerTest() override {
        UI.CloseAllUI();
        engine::Scene::Step(0);
    }
    std::shared_ptr<NotedView> Open(const char* name, Priority priority = Priority::NORMAL,
                                    ViewStyle style = ViewStyle::NORMAL) {
        auto view = std::make_shared<NotedView>(name, priority, style, Notes);
        view->Open("UIRoot");
        return view;
    }
    std::string Take() { return std::exchange(Notes, ""); }
    std::string Stack() {
        std::string names;
        for (const auto& view : UI.GetMList("UIRoot"))
            names += view->UIObj() ? std::to_string(int(view->Priority())) : "-";
        return names;
    }
    UIManager& UI = UIManager::Instance();
    std::string Notes;
};

TEST_F(UIManagerTest, ViewsStackByPriorityAndCoverOneAnother) {
    auto a = Open("a", Priority::NORMAL, ViewStyle::FULL);
    auto b = Open("b");
    EXPECT_EQ(Take(), "a resume, a pause, b resume, ");
    EXPECT_TRUE(a->IsShown() && b->IsShown());
    auto c = Open("c", Priority::LAUNCH, ViewStyle::BLURBG);
    EXPECT_EQ(Take(), "b pause, c resume, ");
    EXPECT_TRUE(!a->IsShown() && !b->IsShown() && c->IsShown());
    auto hud = Open("hud", Priority::HUD); // lowest, though it was opened last
    EXPECT_EQ(Take(), "c pause, hud resume, ");
    EXPECT_EQ(Stack(), "01110");
    EXPECT_EQ(hud->UIObj()->SiblingIndex(), 0);
    c->Close();
    EXPECT_EQ(Take(), "c exit, b resume, ");
    EXPECT_TRUE(a->IsShown() && b->IsShown() && !hud->IsShown());
    a->Close(); // not the top one, but the top one is resumed
    EXPECT_EQ(Take(), "a exit, b resume, ");
    EXPECT_TRUE(hud->IsShown());
    a->Close(); // closed already
    EXPECT_EQ(Take(), "");
    UI.CloseAllUI();
    EXPECT_EQ(Take(), "b exit, hud resume, hud exit, ");
}

TEST_F(UIManagerTest, ViewsMayCloseEachOtherWhileTheyAreUpdated) {
    auto a = Open("a"), b = Open("b");
    int updates = 0;
    a->Updated = [&] { b->Close(); };
    b->Updated = [&] { ++updates; };
    engine::Scene::Step(0.1f);
    engine::Scene::Step(0.1f);
    EXPECT_EQ(updates, 0) << "closed before its update";
    EXPECT_EQ(UI.GetMList("UIRoot").size(), 1u);
}

TEST_F(UIManagerTest, LuaViewsNeedAPathAndAStyle) {
    engine::Script script;
    script.Run(R"(
        log = ""
        View = {__cname = "Shop", AssetPath = "Assets/UI/Kit|Badge", ViewStyle = 0,
                OnEnter = function(self, object) log = log .. self.__cname .. " " .. object.Name .. " " end,
                OnResume = function(self) log = log .. "resume " end,
                OnExit = function(self) error("broken") end}
        Bad = {__cname = "Bad", AssetPath = "x"})");
    UI.OpenUI(script.Global("View"), "UIRoot");
    for (int i = 0; i < 3; ++i) {
        common::MainThread::Pump();
        engine::Scene::Step(0.1f);
    }
    EXPECT_EQ(script.Global("log").As<std::string>(), "Shop Badge resume ");
    EXPECT_EQ(UI.GetMList("UIRoot").size(), 1u);
    UI.CloseUI(script.Global("View")); // although OnExit fails
    EXPECT_TRUE(UI.GetMList("UIRoot").empty());
    try {
        UI.OpenUI(script.Global("Bad"), "UIRoot");
        ADD_FAILURE();
    } catch (const common::ArgumentError& error) {
        EXPECT_STREQ(error.what(), "UI name->Bad need init 'ViewStyle' member!");
    }
}

} // namespace client
