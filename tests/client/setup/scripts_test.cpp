#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <regex>
#include <set>
#include <thread>

#include "client/framework/engine_lua_utils.h"
#include "client/framework/game_event.h"
#include "client/framework/http_requests.h"
#include "client/framework/lua_behaviour.h"
#include "client/framework/lua_manager.h"
#include "client/framework/ui_manager.h"
#include "client/net/analytics_manager.h"
#include "client/net/match_utils.h"
#include "client/net/platform_manager.h"
#include "client/screens/player_settings.h"
#include "common/content.h"
#include "common/file.h"
#include "common/format.h"
#include "engine/app/device.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "tests/client/recording_app.h"
#include "tests/content_folder.h"

namespace client {

class ScriptsTest : public testing::Test {
  protected:
    ScriptsTest() {
        LuaManager::Instance().InitLuaEnv();
        Run("heard = {} function note(name) return function() heard[#heard + 1] = name end end");
    }
    ~ScriptsTest() override { engine::Scene::Quit(); } // also destroys the script host
    static engine::ScriptValue Run(const char* code) {
        auto results = LuaManager::Instance().LuaEnv()->Run(code);
        return results.empty() ? engine::ScriptValue() : results[0];
    }
    static std::string Heard() {
        return Run("local all = table.concat(heard, ' ') heard = {} return all").As<std::string>();
    }
};

TEST_F(ScriptsTest, ATableReceivesItsObjectsLifecycleCallbacks) {
    engine::Object& object = engine::NewObject("Thing");
    auto table = Run(R"(local t = {}
        for _, name in ipairs { "Awake", "Start", "Update", "LateUpdate", "OnEnable", "OnDisable", "OnDestroy" } do
            t[name] = note(name)
        end
        t.Add = function(self, args) return args[1] + args[2] end
        return t)");
    EXPECT_EQ(LuaBehaviour::Add(&object, table, "First"), table);
    EXPECT_EQ(Heard(), "Awake OnEnable Start");
    engine::Scene::Step(0.001f);
    EXPECT_EQ(Heard(), "Update LateUpdate");
    object.SetActive(false);
    object.SetActive(true);
    EXPECT_EQ(Heard(), "OnDisable OnEnable");

    LuaBehaviour::Add(&object, Run("return {}"), "First");
    EXPECT_EQ(LuaBehaviour::Get(&object, "First"), table) << "the first one of that name is used";
    auto sum = LuaBehaviour::ExecutionMethod(&object, "First", "Add", Run("return {2, 3}"));
    ASSERT_EQ(sum.size(), 1u);
    EXPECT_EQ(sum[0].As<int>(), 5);
    EXPECT_TRUE(LuaBehaviour::ExecutionMethod(&object, "First", "Missing", {}).empty());
    LuaBehaviour::ExecutionMethod(&object, "First", "OnDestroy", {});
    object.Destroy();
    engine::Scene::Step(0.001f);
    EXPECT_EQ(Heard(), "OnDestroy") << "not called again after the manual call";
}

TEST_F(ScriptsTest, EventsReachTheDispatcherWithListsOrArguments) {
    EXPECT_TRUE(LuaManager::Instance().DispatchLuaEvent("Early").empty());
    LuaManager::Instance().SetDispatchLuaEventFunc(Run(R"(return function(name, a, b)
        heard[#heard + 1] = name .. ":" .. (type(a) == "table" and a.n .. tostring(a[2]) or tostring(a) .. tostring(b))
        return 7
    end)"));
    EXPECT_EQ(LuaManager::Instance().DispatchLuaEvent("OnModeChange", 3, true).at(0).As<int>(), 7);
    GameEvent::DispatchEvent("Test_Event", {"127.0.0.1", 81});
    EXPECT_EQ(Heard(), "OnModeChange:3true Test_Event:281");
    LuaManager::Instance().SetDispatchLuaEventFunc({});
}

TEST_F(ScriptsTest, QueryTheDeviceAndScene) {
    EXPECT_EQ(Run("return Application.Version").As<std::string>(), engine::Device::AppVersion());
    EXPECT_EQ(Run("return Screen.Width").As<int>(), engine::Screen::Width());
    EXPECT_FALSE(Run("return Manager.Platform.isIOS").As<bool>());
    engine::Object& object = engine::NewObject("Stand");
    engine::NewObject("Lamp", &engine::NewObject("Pole", &object));
    EXPECT_EQ(Run(R"(local stand = ObjectTools.FindGameObject(nil, "Stand")
        return EngineObjectExtend.FindGameObject(stand).Name .. EngineObjectExtend.FindChild(stand, "Lamp", true).Name ..
            tostring(EngineObjectExtend.FindChild(stand, "Lamp")))")
                  .As<std::string>(),
              "StandLampnil");
    object.Destroy();
}

TEST_F(ScriptsTest, CanStartMatchmaking) {
    EXPECT_EQ(Run(R"(MatchUtils.SetQueueName "duo"
        MatchUtils.SetPlayers { { id = 7, customData = "{}" }, { id = 8 } }
        MatchUtils.ModeId = 3
        local request = MatchUtils.MatchData
        return request.QueueName .. request.Players[2].id .. MatchUtils.ModeId)")
                  .As<std::string>(),
              "duo83");
    ASSERT_EQ(MatchUtils::MatchData.Players.size(), 2u);
    EXPECT_EQ(MatchUtils::MatchData.Players[0].CustomData, "{}");
    for (const char* name : {"UpdateStartMatchTime", "UpdateSuccessMatchTime", "ResetMatchTime", "InitMatchUtils",
                             "TestStart", "SendResult", "Disconnect"})
        EXPECT_TRUE(Run((std::string("return MatchUtils.") + name).c_str()).IsFunction()) << name;
    MatchUtils::MatchData = {};
    MatchUtils::ModeId = 0;
}

TEST_F(ScriptsTest, UseStorageAndHttp) {
    EXPECT_EQ(Run("return ShortIdUtils.FromShortId(ShortIdUtils.ToShortId(70000))").As<int>(), 70000);
    EXPECT_EQ(Run(R"(BinarySerialize.Serialize("Test/kept.dat", { names = { "Ann", "Bo" } })
        return BinarySerialize.Deserialize("Test/kept.dat").names[2])")
                  .As<std::string>(),
              "Bo");
    EXPECT_TRUE(Run(R"(ReconnectInfo.Refresh({ Room = "Pier" }, 60000)
        local info = ReconnectInfo.Instance
        ReconnectInfo.Reset()
        return info.Room == "Pier" and ReconnectInfo.IsValid(info) and not ReconnectInfo.IsValid(ReconnectInfo.Instance))")
                    .As<bool>());
    Run(R"(HTTPManager.HEADERS = { Accept = "text/plain" }
        HTTPManager.Instance:SendHttpRequest("http://127.0.0.1:1/", "GET", { a = "1" },
            function(reply) heard[1] = reply.Status .. tostring(reply.IsSuccess) end))");
    EXPECT_EQ(HTTPManager::HEADERS.Count(), 1);
    HTTPManager::HEADERS = {};
    const auto answer = [this] {
        std::string heard;
        for (int i = 0; i < 500 && heard.empty(); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            engine::Scene::Step(0.01f);
            heard = Heard();
        }
        return heard;
    };
    EXPECT_EQ(answer(), "0false");
    EXPECT_EQ(Run(R"(local request = HTTPManager.SendGet("http://127.0.0.1:1/?", { Accept = "text/plain" }, { a = "1" })
        request:Send(function(reply) heard[1] = "sent " .. reply.Status end)
        return request.Url .. HTTPManager.SendPost("x", nil, { b = "2" }).Body)")
                  .As<std::string>(),
              "http://127.0.0.1:1/?a=1&b=2&");
    EXPECT_EQ(answer(), "sent 0");
    Run(R"(HTTPManager.CreateAssetBundleCache("http://127.0.0.1:1/hats", 7, "00ff"):Send(nil,
            function(code, text) heard[1] = "no bundle " .. code end))");
    EXPECT_EQ(answer(), "no bundle 0");
    EXPECT_THROW(Run(R"(HTTPManager.Instance:DownloadFile("http://127.0.0.1:1/", "../out", nil))"),
                 engine::ScriptError);
}

// A script that uses another one without requiring it would fail only at runtime.
TEST_F(ScriptsTest, RequireAllScriptsThatTheyUse) {
    const std::regex quoted(R"("[^"]*"|--[^\n]*)"), names(R"((^|[^\w.:])([A-Z]\w*)[.:][A-Za-z])");
    int seen = 0;
    for (const auto& file : std::filesystem::directory_iterator(common::ContentFolder() + "/LuaScripts")) {
        const std::string code = std::regex_replace(common::ReadFile(file.path()), quoted, "''");
        std::set<std::string> named;
        for (std::sregex_iterator each(code.begin(), code.end(), names), end; each != end; ++each)
            named.insert((*each)[2]);
        for (const std::string& name : named) {
            ++seen;
            const std::regex own(R"(\blocal\b[^\n=]*\b)" + name + R"(\b)");
            EXPECT_TRUE(std::regex_search(code, own) || Run(("return " + name + " ~= nil").c_str()).As<bool>())
                << file.path().filename() << " uses " << name << ", which it neither requires nor gets from the game";
        }
    }
    EXPECT_GT(seen, 100) << "the search pattern is out of date";
}

// A misspelt function would only fail once its branch runs.
TEST_F(ScriptsTest, CallFunctionsThatExist) {
    const std::string folder = common::ContentFolder() + "/LuaScripts/";
    const std::regex quoted(R"("[^"]*"|--[^\n]*)"), calls(R"re((^|[^\w.:])([A-Z]\w*)[.:](\w+) ?[({"])re");
    int seen = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        const std::string code = std::regex_replace(common::ReadFile(file.path()), quoted, "\"\"");
        for (std::sregex_iterator each(code.begin(), code.end(), calls), end; each != end; ++each) {
            const std::string script = (*each)[2], function = (*each)[3];
            const bool isScript = std::filesystem::exists(folder + script + ".lua.txt");
            if (!isScript && !Run(("return " + script + " ~= nil").c_str()).As<bool>()) continue; // a local name
            ++seen;
            const std::string named = (isScript ? "require('" + script + "')." : script + ".") + function;
            // The game's own classes throw for unknown names.
            EXPECT_TRUE(Run(("return pcall(function() assert(" + named + ") end)").c_str()).As<bool>())
                << file.path().filename() << " calls " << script << "." << function;
        }
    }
    EXPECT_GT(seen, 500) << "the search pattern is out of date";
}

TEST(EngineLuaUtils, ReadsColours) {
    EngineLuaUtils& utils = EngineLuaUtils::Instance();
    EXPECT_EQ(utils.GetColor("FF8000", 0.5f), (engine::Color{255, 128, 0, 128}));
    EXPECT_EQ(utils.GetColor("ff8000"), (engine::Color{255, 128, 0, 255}));
    for (const char* wrong : {"", "FF80", "FF80G0", "FF800"}) EXPECT_THROW(utils.GetColor(wrong), common::FormatError);
}

TEST(PlatformManager, StartsItsServicesOnceAndConvertsEventArguments) {
    auto kept = std::exchange(Services().App, std::make_unique<RecordingApp>());
    auto& app = static_cast<RecordingApp&>(*Services().App);
    IPlatformBridge& bridge = PlatformManager::Instance().Bridge();
    PlatformManager::AppServicesInited = false;
    bridge.LogEvent("TooEarly", "");
    PlatformManager::InitAppServices();
    EXPECT_EQ(std::exchange(app.Events, ""), "GameStartUp()");
    EXPECT_EQ(PlatformManager::PushToken, "push");
    bridge.LogEvent("Shot", R"({"count": 3, "weapon": "Smg", "way": 1.5, "hit": true, "who": null})");
    EXPECT_EQ(app.Events, "Shot( count=3 weapon=Smg way=1.5 hit=True)");
    EXPECT_ANY_THROW(bridge.LogEvent("Shot", "no JSON"));
    PlatformManager::InitPushToken(); // requested again
    app.TokenReceived.Raise("newer");
    EXPECT_EQ(PlatformManager::PushToken, "newer");

    app.Events.clear();
    engine::Object& screen = engine::NewObject("Screen");
    screen.Add<AnalyticsShowController>().eventName = "Shown";
    screen.Get<AnalyticsShowController>()->OnAwake(); // as if created from a template, which sets the name first
    engine::Scene::Step(0.06f);
    EXPECT_EQ(app.Events, "");
    for (int i = 0; i < 5; ++i) engine::Scene::Step(0.06f);
    EXPECT_EQ(app.Events, "Shown()");
    screen.Destroy();

    int thrown = 0;
    for (int call = 1; call <= 122; ++call) {
        try {
            PlatformManager::TestCrashReports();
        } catch (const common::Error&) {
            ++thrown;
            EXPECT_TRUE(call == 1 || call == 122) << call;
        }
    }
    EXPECT_EQ(thrown, 2);
    PlatformManager::AppServicesInited = false;
    PlatformManager::TestCrashReportInterval = -1;
    PlatformManager::PushToken.clear();
    Services().App = std::move(kept);
}

// The interface is projected like a board that fills the screen until the camera moves; presses use the same
// projection.
TEST_F(ScriptsTest, TheInterfaceCanBeShownInPerspective) {
    common::SetContentFolder(SourceContentFolder);
    UIManager::Instance();
    const glm::vec2 corner(600, 300);
    const glm::vec2 middle = engine::Screen::FromCanvas(glm::vec2(0)), flat = engine::Screen::FromCanvas(corner);
    const auto seenAfter = [&](float seconds) {
        engine::Scene::Step(seconds);
        return engine::Screen::FromCanvas(corner);
    };
    Run("UICameraControl.SetPerspective(true)");
    EXPECT_LT(glm::distance(seenAfter(0.01f), flat), 0.1f);
    Run("UICameraControl.PlayOpenBoxAnimation()");
    seenAfter(0.01f);
    const glm::vec2 near = seenAfter(0.06f);
    EXPECT_GT(glm::distance(near, middle), glm::distance(flat, middle) * 1.05f);
    EXPECT_LT(glm::distance(engine::Screen::ToCanvas(near), corner), 0.1f);
    EXPECT_LT(glm::distance(seenAfter(1), flat), 0.1f);
    Run("UICameraControl.SetUiCameraPosition(1001, 1000, 0)");
    EXPECT_LT(seenAfter(0.01f).x, flat.x - 50);
    Run("UICameraControl.SetPerspective(false)");
    EXPECT_EQ(seenAfter(0.01f), flat);
}

TEST_F(ScriptsTest, CanChangeSettings) {
    const float volume = PlayerSettings::MusicVolume();
    const bool hears = PlayerSettings::OpenEar();
    Run("UISet.MusicVolume = 0.25 UISet.UpdateEar(true)");
    EXPECT_EQ(PlayerSettings::MusicVolume(), 0.25f);
    EXPECT_EQ(Run("return UISet.OpenEar").As<bool>(), !hears);
    PlayerSettings::SetOpenEar(hears);
    PlayerSettings::SetMusicVolume(volume);
}

} // namespace client
