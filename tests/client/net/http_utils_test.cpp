#include "client/net/http_utils.h"

#include <gtest/gtest.h>

#include "client/framework/game_setting.h"

using namespace client;
using namespace wire;

namespace {

TEST(HttpUtils, RequestsToAnHttpsServerAreNeverUnencrypted) {
    GameSetting::SetServerUrl("HTTPS://Play.example:443/");
    EXPECT_EQ(GameSetting::ServerUrl(), "https://play.example");
    const engine::WebReply reply = HttpUtils::Send("GET", "http://play.example", {}, std::nullopt).Wait();
    EXPECT_NE(reply.ErrorText.find("Protocol"), std::string::npos) << reply.ErrorText;
    GameSetting::SetServerUrl("");
}

TEST(HttpUtils, ReadsEveryKindOfAnswer) {
    struct Case {
        std::string Body;
        engine::WebError Error;
        bool HasEnvelope, Success;
        int32_t Status;
        std::string Message;
    };
    constexpr auto None = engine::WebError::None;
    for (const Case& c : {
             Case{R"({"success":true,"status":0,"data":5,"message":"ok"})", None, true, true, 0, "ok"},
             Case{R"({"Success":false,"STATUS":7,"message":"x","more":[]})", None, true, false, 7, "x"},
             Case{"", None, false, false, 0, ""},
             Case{"null", None, false, false, 0, ""},
             Case{"<html>", None, true, false, -1, "<html>"},
             Case{R"({"success":true,"data":"text"})", None, true, false, -1, R"({"success":true,"data":"text"})"},
             Case{"", engine::WebError::TimedOut, true, false, -1, "too late"},
         }) {
        engine::WebReply reply;
        reply.Status = 500; // ignored
        reply.Body = c.Body;
        reply.Error = c.Error;
        reply.ErrorText = c.Error == None ? "" : "too late";
        auto answer = HttpUtils::ReadAnswer<int32_t>("GetAsync", "url", reply);
        ASSERT_EQ(answer.has_value(), c.HasEnvelope) << c.Body;
        if (!answer) continue;
        EXPECT_EQ(answer->Success, c.Success) << c.Body;
        EXPECT_EQ(answer->Status, c.Status) << c.Body;
        EXPECT_EQ(answer->Message, c.Message) << c.Body;
    }
}

TEST(HttpUtils, EncodesQueriesLikeForms) {
    EXPECT_EQ(HttpUtils::AddQuery("u", {{"a b", "1&2"}, {"c", ""}}), "u?a+b=1%262&c=");
}

TEST(ChatMessages, KeepUnknownContentAsText) {
    struct Case {
        std::string Content;
        ChatContentType Type;
        std::string Value;
    };
    for (const Case& c : {Case{R"({"contentType":1,"contentValue":"smile"})", ChatContentType::Emoji, "smile"},
                          Case{"hello", ChatContentType::Unknown, "hello"},
                          Case{"[1]", ChatContentType::Unknown, "[1]"}, Case{"", ChatContentType::Unknown, ""}}) {
        ChatMessage message;
        message.Content = c.Content;
        EXPECT_EQ(message.ContentType(), c.Type) << c.Content;
        EXPECT_EQ(message.ContentValue(), c.Value) << c.Content;
    }
}

} // namespace
