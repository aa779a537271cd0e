#include "engine/script/script.h"

#include <gtest/gtest.h>

#include "engine/reflect/vectors.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "engine/scene/ui_event.h"
#include "engine/script/bind.h"

namespace engine {
namespace {

enum class Mood { Calm, Angry = 5 };
ENUM_NAMES(Mood, Calm, Angry)
SCRIPT_ENUM(Mood);

struct Item {
    std::string name;
    int count = 0;
    RECORD(Item, 0, name, count)
};
SCRIPT_RECORD(Item);

struct Panel : Component {
    std::string text;
    glm::vec3 at{1, 2, 3};
    Color color;
    uint8_t small = 0;
    std::vector<Item> items;
    Ref<Panel> next;
    UIEvent<int> onPick;
    std::function<int(int, Object&)> fill;
    int Sum(int a, int b) { return a + b; }
    void Fail() { throw common::Error("told to fail"); }
};
COMPONENT(Panel, Component, text, at, color, small, items, next, onPick, fill, Sum, Fail)

struct Room { // declared with SCRIPT_TYPE
    std::string Name = "hall";
    std::vector<Item> Items{{"key", 1}};
    std::function<void(bool, const std::string&)> OnDone;
    std::string m_title = "Hall";
    const std::string& Title() const { return m_title; }
    void SetTitle(std::string title) { m_title = std::move(title); }
    int Add(const Item& item, std::optional<int> times) {
        for (int i = 0; i < times.value_or(1); ++i) Items.push_back(item);
        return int(Items.size());
    }
};
Room& TheRoom() {
    static Room room;
    return room;
}
common::TaskSource<std::string>* Answer = nullptr;
common::Task<std::string> Ask() { return Answer->GetTask(); }
int Doors = 2;
SCRIPT_TYPE(Room)
    .Constructor<>()
    .Field("Name", &Room::Name)
    .Field("Items", &Room::Items)
    .Field("OnDone", &Room::OnDone)
    .Property("Title", &Room::Title, &Room::SetTitle)
    .Function("Add", &Room::Add);
SCRIPT_NAMESPACE(House).Property("Room", &TheRoom).Field("Doors", &Doors).Function("Ask", &Ask);

struct Scripts : testing::Test {
    Script Lua;
    void SetUp() override {
        TheRoom() = {};
        Doors = 2;
        Lua.Run("function Check(x, what) if not x then error(what or 'wrong', 2) end end");
    }
    void TearDown() override { Scene::Quit(); }
    std::string ErrorOf(std::string_view code) {
        try {
            Lua.Run(code, "test");
        } catch (const ScriptError& error) {
            return error.Message;
        }
        return "";
    }
};

TEST_F(Scripts, AccessComponentsAndTheirEvents) {
    Object& object = NewObject("Panel");
    Panel& panel = object.Add<Panel>();
    panel.next = &panel;
    Lua.Run(R"(
        local panel = Scene.Find("Panel"):Get("Panel")
        Check(panel == Scene.Find("Panel"):Get(Panel) and panel.next == panel)
        panel.next.text = "Won"
        panel.at = {x = panel.at.x + 1, z = 5}
        panel.color = "#102030"
        Check(panel.color.a == 1)
        panel.items = {{name = "a", count = 2}, {name = "b"}}
        Check(#panel.items == 2 and panel.items[2].count == 0)
        Check(panel:Sum(2, 3) == 5 and panel:Sum(2) == 2)
        panel.onPick:AddListener(function(index) Picked = index end)
        panel.fill = function(index, object) object.Name = "Row " .. index return index * 2 end
        Check(panel:Owner().ChildCount == 0)
    )");
    EXPECT_EQ(panel.text, "Won");
    EXPECT_EQ(panel.at, glm::vec3(2, 0, 5));
    EXPECT_EQ(panel.color, (Color{16, 32, 48, 255}));
    EXPECT_EQ(panel.items[0].count, 2);
    panel.onPick.Raise(7);
    EXPECT_EQ(Lua.Global("Picked").As<int>(), 7);
    EXPECT_EQ(panel.fill(3, object), 6);
    EXPECT_EQ(object.Name, "Row 3");
    Lua.Run("Kept = Scene.Find('Row 3'):Get('Panel')");
    object.Destroy();
    Scene::Step(0.01f);
    Lua.Run("Check(not Exists(Kept) and not Exists(nil))");
    EXPECT_EQ(ErrorOf("Kept.text = 'x'"), "test:1: it is destroyed");
}

TEST_F(Scripts, AccessBoundClasses) {
    Lua.Run(R"(
        local room = House.Room
        Check(room.Name == "hall" and room.Title == "Hall" and room == House.Room)
        room.Title = "Cellar"
        Check(room:Add({name = "lamp"}) == 2 and room:Add({name = "cup"}, 3) == 5)
        Check(room.Items[1].name == "key")
        room.OnDone = function(ok, text) Done = ok and text end
        House.Doors = House.Doors + 1
        local own = Room()
        own.Name = "own"
        Check(own.Name == "own" and room.Name == "hall" and Mood.Angry == 5)
    )");
    EXPECT_EQ(TheRoom().m_title, "Cellar");
    EXPECT_EQ(Doors, 3);
    TheRoom().OnDone(true, "fine");
    EXPECT_EQ(Lua.Global("Done").As<std::string>(), "fine");
}

TEST_F(Scripts, WaitForTasks) {
    common::MainThread::Pump();
    common::TaskSource<std::string> answer, failure;
    Answer = &answer;
    Lua.Run(R"(
        function Await(task)
            local awaiter, me = task:GetAwaiter(), coroutine.running()
            if not awaiter.IsCompleted then
                awaiter:OnCompleted(function() Check(coroutine.resume(me)) end)
                coroutine.yield()
            end
            return awaiter:GetResult()
        end
        coroutine.wrap(function() Told = Await(House.Ask()) end)())");
    EXPECT_TRUE(Lua.Global("Told").IsNil());
    answer.SetResult("yes");
    EXPECT_EQ(Lua.Global("Told").As<std::string>(), "yes");
    Answer = &failure;
    Lua.Run("coroutine.wrap(function() Ok, Told = pcall(Await, House.Ask()) end)()");
    failure.SetError(std::make_exception_ptr(common::Error("nobody there")));
    EXPECT_FALSE(Lua.Global("Ok").As<bool>());
    EXPECT_NE(Lua.Global("Told").As<std::string>().find("nobody there"), std::string::npos);
}

TEST_F(Scripts, ErrorsHaveLocationsAndCrossBothLanguages) {
    Object& object = NewObject("Panel");
    Panel& panel = object.Add<Panel>();
    std::pair<const char*, const char*> cases[] = {
        {"error('a')", "test:1: a"},
        {"x = = 1", "test:1: unexpected symbol near '='"},
        {"\nnothing.x = 1", "test:2: attempt to index a nil value (global 'nothing')"},
        {"Scene.Find('Panel'):Get('Panel'):Fail()", "test:1: told to fail"},
        {"Scene.Find('Panel'):Get('Panel').txt = 1", "test:1: no member txt"},
        {"Scene.Find('Panel'):Get('Panel').small = 256", "test:1: 256 is out of range"},
        {"Scene.Find('Panel'):Get('Panel').text = {}", "test:1: expected a text, not a table"},
        {"Scene.Find('Panel'):Get('Panel').next = Scene.Find('Panel')", "test:1: expected a Panel, not a Object"},
        {"Scene.Find('Panel'):Get('Nobody')", "test:1: no component class Nobody"},
        {"Scene.Find('Panel'):Add('Text')", "test:1: only an interface object can have a Text"},
        {"require 'nobody'", nullptr},
    };
    for (auto [code, message] : cases) {
        std::string error = ErrorOf(code);
        if (message)
            EXPECT_EQ(error, message);
        else
            EXPECT_NE(error.find("module 'nobody' not found"), std::string::npos) << error;
    }
    Lua.Run("function Deep() error('far down') end\nfunction Call() Deep() end", "Menu");
    try {
        Lua.Global("Call").Call();
        ADD_FAILURE();
    } catch (const ScriptError& error) {
        EXPECT_EQ(error.Message, "Menu:1: far down");
        EXPECT_NE(error.Stack.find("Menu:2: in function 'Call'"), std::string::npos) << error.Stack;
    }
    Lua.Run("Scene.Find('Panel'):Get('Panel').fill = function() error('in a callback') end");
    EXPECT_THROW(panel.fill(1, object), ScriptError);
}

TEST_F(Scripts, RequireLoadsModulesThroughLoaders) {
    Lua.AddLoader([](const std::string& name) -> std::optional<std::string> {
        if (name == "broken") throw common::Error("no such asset");
        if (name != "UI.Menu") return std::nullopt;
        return "Loads = (Loads or 0) + 1 return {Open = function() error('shut') end}";
    });
    Lua.Run(
        "Menu = require 'UI.Menu' Check(Menu == require 'UI.Menu') package.loaded['UI.Menu'] = nil require 'UI.Menu'");
    EXPECT_EQ(Lua.Global("Loads").As<int>(), 2);
    EXPECT_NE(ErrorOf("Menu.Open()").find("UI.Menu:1: shut"), std::string::npos);
    EXPECT_NE(ErrorOf("require 'broken'").find("no such asset"), std::string::npos);
}

TEST_F(Scripts, ValuesKeepTheirIdentityAndType) {
    Lua.Run(R"(Base = {Kind = "view"} View = setmetatable({Priority = 3, Name = "Login"}, {__index = Base})
               function View.Add(self, a, b) return a + b, self.Name end)");
    ScriptValue view = Lua.Global("View");
    EXPECT_TRUE(view == Lua.Global("View") && !(view == Lua.Global("Base")));
    EXPECT_EQ(view["Kind"].As<std::string>(), "view"); // inherited through the metatable
    EXPECT_TRUE(view.Has("Priority") && !view.Has("Style"));
    EXPECT_EQ(view["Style"].TryAs<std::string>(), std::nullopt);
    EXPECT_EQ(view["Name"].TryAs<int>(), std::nullopt);
    EXPECT_EQ(view["Priority"].As<Mood>(), Mood(3));
    std::vector<ScriptValue> results = view["Add"](view, 2, 3.5);
    ASSERT_EQ(results.size(), 2u);
    EXPECT_EQ(results[0].As<double>(), 5.5);
    EXPECT_EQ(results[1].As<std::string>(), "Login");

    Object& object = NewObject("Sender");
    common::Value args = common::Value::List{1, {}, "three", std::make_shared<AnyRef>(&object)};
    Lua.Run("function Dispatch(name, args) return args.n, args[3], args[4].Name, args end");
    common::Value packet = std::make_shared<Item>(Item{"key", 4});
    EXPECT_EQ(Lua.Make(packet)["count"].As<int>(), 4);
    results = Lua.Global("Dispatch")("Event", args);
    EXPECT_EQ(results[0].As<int>(), 4);
    EXPECT_EQ(results[2].As<std::string>(), "Sender");
    EXPECT_EQ(results[3].ToValue().AsList()[2].As<std::string>(), "three");
    Lua.Run("endless = {} endless[1], endless[2] = endless, endless");
    EXPECT_THROW(Lua.Global("endless").ToValue(), ScriptError);
}

TEST_F(Scripts, ReferencesFailCleanlyAfterTheScriptIsClosed) {
    std::function<int(int)> callback;
    ScriptValue table;
    {
        Script closed;
        closed.Run("function F(x) return x + 1 end T = {}");
        callback = closed.Global("F").As<std::function<int(int)>>();
        table = closed.Global("T");
        EXPECT_EQ(callback(1), 2);
    }
    EXPECT_THROW(callback(1), ScriptError);
    EXPECT_TRUE(table.IsNil());
    EXPECT_THROW(table.Call(), ScriptError);
}

TEST_F(Scripts, TickCollectsGarbage) {
    Lua.Run("weak = setmetatable({}, {__mode = 'v'})");
    for (int i = 0; i < 1000; ++i) Lua.Tick(); // completes earlier collection cycles
    Lua.Run("local all = {} for i = 1, 5000 do all[i] = {i} end weak[1] = all");
    for (int i = 0; i < 1000; ++i) Lua.Tick();
    EXPECT_TRUE(Lua.Run("return weak[1]")[0].IsNil());
}

TEST_F(Scripts, AreStoppedAtTheirLimitsAndSandboxed) {
    Script small({.Seconds = 0.05, .Memory = 8 << 20});
    for (const char* code : {
             "while true do end",
             "while true do pcall(function() while true do end end) end",
             "while true do xpcall(function() while true do end end, function() end) end",
             "while true do coroutine.resume(coroutine.create(function() while true do end end)) end",
             "local t = setmetatable({}, {__close = function() while true do end end}) do local x <close> = t end",
             "setmetatable({}, {__gc = function() while true do end end})",
             "local t = {} while true do t[#t + 1] = ('x'):rep(100000) .. #t end",
             "local function f() return f() + 1 end f()",
             "table.move({}, 1, 1e12, 2)", // these loop in C
             "table.concat(setmetatable({}, {__index = function() return '' end}), '', 1, 1e12)",
             "table.insert(setmetatable({}, {__len = function() return 1e12 end}), 1, 0)",
             "(''):rep(1e12)",
             "local t = {} for i = 1, 1e9 do table.insert(t, 1, i) end",
         })
        EXPECT_THROW(small.Run(code), ScriptError) << code;
    EXPECT_EQ(small.Run("return 1 + 1")[0].As<int>(), 2); // still usable after an error
    for (const char* name :
         {"io", "dofile", "loadfile", "os.execute", "os.remove", "os.getenv", "os.exit", "debug.sethook",
          "debug.getregistry", "package.loadlib", "package.cpath", "string.dump", "collectgarbage"})
        EXPECT_TRUE(Lua.Run("return " + std::string(name))[0].IsNil()) << name;
    EXPECT_TRUE(Lua.Run("return load('\\27Lua', 'x', 'b')")[0].IsNil());
    EXPECT_EQ(Lua.Run("return load('return a', 'x', 't', {a = 4})()")[0].As<int>(), 4);
    EXPECT_EQ(Lua.Run("return getmetatable(Scene)")[0].As<bool>(), false);
}

} // namespace
} // namespace engine
