#include "client/net/http_manager.h"

#include <gtest/gtest.h>

#include <thread>

#include "client/framework/game_data.h"
#include "client/net/net_host.h"
#include "client/screens/constants.h"
#include "client/widgets/widget_tools.h"
#include "common/content.h"
#include "common/lifetimes.h"
#include "engine/net/web.h"
#include "server/game_server.h"
#include "tests/client/net/friend.h"
#include "tests/common/log_capture.h"
#include "tests/content_folder.h"

namespace client {

class HttpManagerTest : public testing::Test {
  protected:
    HttpManagerTest() {
        common::SetContentFolder(SourceContentFolder);
        Server = std::make_unique<server::GameServer>();
        Server->Start();
        Http.SetBaseUrl(Server->BaseUrl() + "/");
        Http.ApiVersion = "v1";
    }
    static std::string Wait(const common::Task<std::string>& task) {
        for (int i = 0; i < 5000 && !task.IsDone(); ++i) {
            common::MainThread::Pump();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return task.Result();
    }
    ~HttpManagerTest() override {
        Host() = {};
        Http.SetToken("");
        Http.Timeout = 20;
        common::EndLifetime(common::Lifetime::Player);
    }
    std::unique_ptr<server::GameServer> Server;
    HttpManager& Http = HttpManager::Instance();
};

TEST_F(HttpManagerTest, EveryOutcomeIsAnEnvelope) {
    const std::string file = Server->BaseUrl() + "/.well-known/client_version_conf";
    EXPECT_EQ(Wait(Http.OtherGetAsyncByTask(file, "", true)).find(R"({"Success":true,"Status":0,"Data":{")"), 0u);
    Server->Admin(R"({"On": "/.well-known", "Do": "rubbish", "Times": 0})");
    EXPECT_EQ(Wait(Http.OtherGetAsyncByTask(file, "", true)).find(R"({"Success":false,"Status":0,"Data":null,)"), 0u);
    Server->Admin(R"([{"Act": "clear"}, {"On": "/.well-known", "Do": "empty", "Times": 0}])");
    EXPECT_EQ(Wait(Http.OtherGetAsyncByTask(file, "", true)),
              R"({"Success":true,"Status":0,"Data":null,"Message":null})");
    Server->Admin(R"({"Act": "clear"})");
    // An error of the backend is returned unchanged.
    EXPECT_NE(Wait(Http.GetAsyncByTask("account/privacy", "", true)).find(R"("success")"), std::string::npos);
    Server->Stop();
    Http.Timeout = 1;
    EXPECT_NE(Wait(Http.PostAsyncByTask("x", "{}", true)).find("Unknown exception: "), std::string::npos);
}

// However an answer is lost, the call is repeated and processed once. After a timeout scripts get the answer later.
TEST_F(HttpManagerTest, RepeatsCallsWithoutAnAnswer) {
    const tests::SignedIn me = tests::SignInAsGuest(Server->BaseUrl());
    Http.SetToken(me.AccessToken);
    auto give = [&](const std::string& items) {
        Server->Admin(R"({"Act": "give", "Items": ")" + items + R"(", "User": )" + std::to_string(me.PlayerId) + "}");
    };
    auto lose = [&](const std::string& how, int times) {
        Server->Admin(R"({"On": "/v1/client/hero", "Do": ")" + how + R"(", "Times": )" + std::to_string(times) + "}");
    };
    give("1,100000,3,10000");
    int level = 1;
    for (const char* how : {"cut", "rubbish", "empty"}) {
        lose(how, 2);
        const std::string body = R"({"level": )" + std::to_string(++level) + "}";
        const std::string answer = Wait(Http.PostAsyncByTask("hero/upgrade", body, true));
        EXPECT_NE(answer.find(R"("heroLevel":)" + std::to_string(level)), std::string::npos) << how << answer;
    }

    auto comeLater = [&](int times) {
        Server->Admin(R"({"On": "/v1/client/hero", "Do": "refuse", "Http": 503, "Text": "Soon.", "Times": )" +
                      std::to_string(times) + "}");
        return Wait(Http.PostAsyncByTask("hero/upgrade", R"({"level": )" + std::to_string(++level) + "}", true));
    };
    EXPECT_NE(comeLater(2).find(R"("heroLevel":5)"), std::string::npos) << "503 is retried";

    std::vector<common::Value> heard;
    Host().NotifyScripts = [&](const std::string& event, const std::vector<common::Value>& args) {
        if (event == "Late_Answer") heard = args;
    };
    lose("cut", 0);
    Http.Timeout = 1;
    const std::string body = R"({"level": 6})";
    Wait(Http.PostAsyncByTask("hero/upgrade", body, true)); // times out
    Server->Admin(R"({"Act": "clear"})");
    for (int i = 0; i < 5000 && heard.empty(); ++i) {
        common::MainThread::Pump();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_EQ(heard[0].As<std::string>(), "hero/upgrade");
    EXPECT_NE(heard[1].As<std::string>().find(R"("heroLevel":6)"), std::string::npos);
}

TEST_F(HttpManagerTest, CountsPendingCalls) {
    Server->Admin(R"({"On": "/v1/client/account/privacy", "Do": "delay", "Ms": 300, "Times": 2})");
    auto loud = Http.GetAsyncByTask("account/privacy", "", false);
    auto silent = Http.GetAsyncByTask("account/privacy", "", true);
    EXPECT_EQ(Http.RequestCount(), 1);
    Wait(loud);
    Wait(silent);
    EXPECT_EQ(Http.RequestCount(), 0);
    EXPECT_THROW(Wait(Http.GetAsyncByTask("x", "[1]", false)), common::DataError);
    EXPECT_EQ(Http.RequestCount(), 0);
    Http.SetRequestCount(-3);
    EXPECT_EQ(Http.RequestCount(), 0);
}

// The server's log says what is wrong with a request, but contains no password.
TEST_F(HttpManagerTest, InvalidRequestsAreLoggedWithTheReason) {
    auto logged = [&](const std::string& body) {
        LogCapture log;
        engine::SendWeb({.Url = Server->BaseUrl() + "/auth/password", .Method = "POST", .Body = body}).Wait();
        std::string lines;
        for (const std::string& line : log.Errors) lines += line.substr(std::min(line.size(), line.find("POST")));
        return lines;
    };
    EXPECT_EQ(logged(R"({"username": 5})"), "POST /auth/password: message:1: username: a text is wanted");
    EXPECT_EQ(logged(R"({"password": secret1})"), "POST /auth/password: message:1: a value is missing");
}

TEST(HttpQueries, AreBuiltFromAJsonObject) {
    EXPECT_EQ(HttpManager::ParseUrlParams("u", ""), "u");
    EXPECT_EQ(HttpManager::ParseUrlParams("u", "{}"), "u");
    EXPECT_EQ(HttpManager::ParseUrlParams("u", R"({"a": "x y", "b": 2, "c": true})"), "u?a=x%20y&b=2&c=true");
}

TEST(Constants, FormatNumbersForPlayers) {
    EXPECT_EQ(GetNumStr(7) + GetNumStr(42), "<sprite=7><sprite=4><sprite=2>");
    EXPECT_EQ(GetNumStr(300), "<sprite=3><sprite=0><sprite=0>");
    EXPECT_EQ(Constants::ByteToMbOrKb(1048576) + " " + Constants::ByteToMbOrKb(1572864), "1024K 1.5M");
    EXPECT_EQ(Constants::GetRatio(30) + " " + Constants::GetRatio(35), "3 3.5");
    EXPECT_EQ(GameData::ParseIntArguments(" 1,,2 "), (std::vector<int32_t>{1, 2}));
    EXPECT_THROW(GameData::ParseIntArguments("1,x"), common::FormatError);
}

} // namespace client
