#include "engine/net/web.h"

#include <gtest/gtest.h>
#include <httplib.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "common/file.h"

using namespace engine;

namespace {

class Web : public testing::Test {
  protected:
    Web() {
        setenv("http_proxy", "http://127.0.0.1:1", 1); // near servers are reached without it
        m_server.set_tcp_nodelay(true);
        m_server.set_keep_alive_max_count(1); // otherwise stop() waits for idle connections
        m_server.Get("/hello", [](const auto&, auto& reply) {
            reply.set_header("X-Mood", "good");
            reply.set_content("hi", "text/plain");
        });
        m_server.Get("/empty", [](const auto&, auto&) {});
        m_server.Get("/gone", [](const auto&, auto& reply) {
            reply.status = 404;
            reply.set_content("no", "text/plain");
        });
        m_server.Get("/moved", [](const auto&, auto& reply) { reply.set_redirect("/hello"); });
        m_server.Get("/secured", [](const auto&, auto& reply) { reply.set_redirect("https://127.0.0.1:1/"); });
        m_server.Get("/slow", [](const auto&, auto& reply) {
            std::this_thread::sleep_for(std::chrono::milliseconds(400));
            reply.set_content("late", "text/plain");
        });
        m_server.Get("/broken", [](const auto&, auto& reply) { // closes the connection after half of the announced body
            reply.set_content_provider(2000, "x", [](size_t from, size_t, auto& sink) {
                return from == 0 && sink.write(std::string(1000, 'x').data(), 1000);
            });
        });
        m_server.Get("/large", [](const auto&, auto& reply) { reply.set_content(std::string(5 << 20, 'x'), "x"); });
        auto echo = [](const httplib::Request& request, httplib::Response& reply) {
            auto header = [&](const char* name) {
                return request.has_header(name) ? request.get_header_value(name) : "none";
            };
            reply.set_content(request.method + "|" + header("Content-Type") + "|" + header("Content-Length") + "|" +
                                  header("user-token") + "|" + header("Accept") + "|" + request.body,
                              "text/plain");
        };
        m_server.Post("/echo", echo);
        m_server.Put("/echo", echo);
        m_port = m_server.bind_to_any_port("127.0.0.1");
        m_thread = std::thread([this] { m_server.listen_after_bind(); });
        while (!m_server.is_running()) std::this_thread::yield(); // before that stop() has no effect
        m_folder = std::filesystem::temp_directory_path() / ("web_test" + std::to_string(getpid()));
    }
    ~Web() override {
        m_server.stop();
        m_thread.join();
        std::filesystem::remove_all(m_folder);
    }
    std::string Url(const std::string& path) { return "http://127.0.0.1:" + std::to_string(m_port) + path; }

    httplib::Server m_server;
    int m_port = 0;
    std::thread m_thread;
    std::filesystem::path m_folder;
};

TEST_F(Web, AwaitingCodeContinuesOnTheMainThread) {
    std::thread::id where;
    std::string body, mood;
    auto fetch = [&]() -> common::Task<> {
        WebCall call = SendWeb({.Url = Url("/hello")});
        WebReply reply = co_await call;
        where = std::this_thread::get_id();
        body = reply.Body;
        mood = reply.Header("x-mood");
    };
    common::Task<> task = fetch();
    for (int i = 0; i < 500 && !task.IsDone(); ++i) {
        common::MainThread::Pump();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    ASSERT_TRUE(task.IsDone());
    EXPECT_EQ(where, std::this_thread::get_id());
    EXPECT_EQ(body, "hi");
    EXPECT_EQ(mood, "good");
}

TEST_F(Web, SendsOnlyTheGivenHeadersAndBody) {
    WebHeaders json = {{"Content-Type", "application/json"}, {"user-token", "abc"}};
    EXPECT_EQ(SendWeb({.Url = Url("/echo"), .Method = "POST", .Headers = json, .Body = "{}"}).Wait().Body,
              "POST|application/json|2|abc|none|{}");
    EXPECT_EQ(SendWeb({.Url = Url("/echo"), .Method = "POST"}).Wait().Body, "POST|none|0|none|none|");
    EXPECT_EQ(SendWeb({.Url = Url("/echo"), .Method = "PUT", .Body = "x"}).Wait().Body, "PUT|none|1|none|none|x");
    EXPECT_THROW(SendWeb({.Url = Url("/hello"), .Headers = {{"user-token", "a\r\nAdmin: yes"}}}), common::FormatError);
}

TEST_F(Web, ReportsStatusAndTransportErrors) {
    struct Case {
        std::string Url;
        int Timeout;
        int Status;
        WebError Error;
        std::string Reason;
    };
    for (const Case& c : {
             Case{Url("/gone"), 0, 404, WebError::None, "Not Found"},
             Case{Url("/moved"), 0, 200, WebError::None, "OK"},
             Case{Url("/slow"), 100, 0, WebError::TimedOut, ""},
             Case{Url("/broken"), 0, 200, WebError::Failed, "OK"},
             Case{Url("/large"), 0, 200, WebError::Failed, "OK"},
             Case{"http://127.0.0.1:1/", 0, 0, WebError::Failed, ""},
             Case{"file:///etc/hostname", 0, 0, WebError::Failed, ""},
             Case{"nonsense", 0, 0, WebError::Failed, ""},
         }) {
        const WebCall call = SendWeb({.Url = c.Url, .Timeout = c.Timeout});
        const WebReply& reply = call.Wait();
        EXPECT_EQ(reply.Status, c.Status) << c.Url;
        EXPECT_EQ(reply.Error, c.Error) << c.Url << " " << reply.ErrorText;
        EXPECT_EQ(reply.Reason, c.Reason) << c.Url;
        EXPECT_EQ(reply.ErrorText.empty(), c.Error == WebError::None) << c.Url;
    }
}

TEST_F(Web, PlainHttpToOtherMachinesIsRefused) {
    for (const char* url : {"http://192.0.2.1/", "http://127.0.0.1.example/"}) {
        const WebCall call = SendWeb({.Url = url, .Timeout = 2000});
        EXPECT_NE(call.Wait().ErrorText.find("rotocol"), std::string::npos) << url << " " << call.Wait().ErrorText;
    }
}

TEST_F(Web, RedirectsFromHttpToHttpsAreRefused) {
    const WebCall call = SendWeb({.Url = Url("/secured")});
    EXPECT_NE(call.Wait().ErrorText.find("rotocol"), std::string::npos) << call.Wait().ErrorText;
}

TEST_F(Web, ADownloadedFileIsCompleteOrUnchanged) {
    std::string file = m_folder / "deep/down/file";
    WebCall call = SendWeb({.Url = Url("/hello"), .File = file});
    EXPECT_TRUE(call.Wait().IsSuccess());
    EXPECT_EQ(common::ReadFile(file), "hi");
    EXPECT_EQ(call.Progress().Received, 2);
    EXPECT_EQ(call.Progress().ToReceive, 2);

    EXPECT_EQ(SendWeb({.Url = Url("/gone"), .File = file}).Wait().Body, "no");
    EXPECT_EQ(SendWeb({.Url = Url("/broken"), .File = file}).Wait().Error, WebError::Failed);
    EXPECT_EQ(SendWeb({.Url = Url("/slow"), .File = file, .Timeout = 100}).Wait().Error, WebError::TimedOut);
    // The path isn't a folder.
    EXPECT_EQ(SendWeb({.Url = Url("/hello"), .File = file + "/x"}).Wait().Error, WebError::NotSaved);
    EXPECT_EQ(common::ReadFile(file), "hi");
    EXPECT_TRUE(SendWeb({.Url = Url("/empty"), .File = file}).Wait().IsSuccess());
    EXPECT_EQ(std::filesystem::file_size(file), 0u);
    auto entries = std::filesystem::directory_iterator(m_folder / "deep/down");
    EXPECT_EQ(std::distance(begin(entries), end(entries)), 1) << "temporary files are left over";
}

TEST_F(Web, ACancelledCallEndsAtOnce) {
    WebCall call = SendWeb({.Url = Url("/slow")});
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_FALSE(call.IsDone());
    call.Cancel();
    auto before = std::chrono::steady_clock::now();
    EXPECT_EQ(call.Wait().Error, WebError::Cancelled);
    EXPECT_LT(std::chrono::steady_clock::now() - before, std::chrono::milliseconds(200));
    call.Cancel(); // no effect once it is done
}

TEST(WebText, PercentEncodesReservedCharacters) { EXPECT_EQ(EscapeUrl("a b&c=ä-_.~9"), "a%20b%26c%3D%C3%A4-_.~9"); }

} // namespace
