#include <SQLiteCpp/Database.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "common/content.h"
#include "common/errors.h"
#include "common/file.h"
#include "common/json_record.h"
#include "engine/net/web.h"
#include "lockstep/session/protocol.h"
#include "server/base/tokens.h"
#include "server/game_server.h"
#include "tests/content_folder.h"
#include "wire/service_records.h"

namespace tests {
namespace {

struct SignedInAs {
    int32_t PlayerId = 0;
    std::string AccessToken, SessionToken;
    bool IsNew = false;
    RECORD(SignedInAs, 0, PlayerId, AccessToken, SessionToken, IsNew)
};

struct Tokens {
    std::string AccessToken, RefreshToken, UserName, UnlockNodes;
    int32_t UserId = 0;
    RECORD(Tokens, 0, AccessToken, RefreshToken, UserName, UnlockNodes, UserId)
};

class AccountStorage : public testing::Test {
  protected:
    AccountStorage() { common::SetContentFolder(TestContentFolder); }
    ~AccountStorage() override {
        common::SetContentFolder(SourceContentFolder);
        std::filesystem::remove_all(Folder);
    }
    std::unique_ptr<server::GameServer> Start(const std::string& copy = {}) {
        std::filesystem::create_directories(Folder);
        auto server = std::make_unique<server::GameServer>(
            server::ServerOptions{.Accounts = copy.empty() ? File : copy + "/accounts.db"});
        server->Start();
        return server;
    }
    static std::string Ask(server::GameServer& server, const std::string& path, std::string body,
                           const std::string& token = {}, const engine::WebHeaders& more = {}) {
        engine::WebRequest request{
            .Url = server.BaseUrl() + path, .Method = "POST", .Headers = more, .Body = std::move(body)};
        if (!token.empty()) request.Headers.push_back({"Authorization", "Bearer " + token});
        return engine::SendWeb(std::move(request)).Wait().Body;
    }
    static std::string LogIn(server::GameServer& server, const SignedInAs& player, int protocol) {
        return Ask(server, "/v1/client/account/login", "{}", player.AccessToken,
                   {{"protocol-version", std::to_string(protocol)}});
    }
    // Copies the files as they are now, as after a killed process.
    std::string CopyDisk() {
        static int s_copies = 0;
        const std::string copy = Folder + "/copy" + std::to_string(++s_copies);
        std::filesystem::create_directories(copy);
        for (const auto& each : std::filesystem::directory_iterator(Folder)) {
            std::error_code gone; // a file may be replaced during the copy
            if (each.is_regular_file(gone)) std::filesystem::copy(each, copy / each.path().filename(), gone);
        }
        return copy;
    }
    static SignedInAs ByName(server::GameServer& server, bool isLogin, const std::string& password) {
        return common::FromJson<SignedInAs>(Ask(server, "/auth/password",
                                                std::string(R"({"username": "Ann", "isLogin": )") +
                                                    (isLogin ? "true" : "false") + R"(, "password": ")" + password +
                                                    "\"}"));
    }
    static SignedInAs AsGuest(server::GameServer& server, const std::string& session) {
        return common::FromJson<SignedInAs>(Ask(server, "/auth/anonymous", R"({"sessionToken": ")" + session + "\"}"));
    }

    const std::string Folder = testing::TempDir() + "kept_accounts_" + std::to_string(getpid());
    const std::string File = Folder + "/accounts.db";
};

TEST_F(AccountStorage, SurvivesARestart) {
    auto server = Start();
    SignedInAs ann = ByName(*server, false, "my secret"), guest = AsGuest(*server, "");
    ASSERT_NE(ann.PlayerId, 0);
    Ask(*server, "/v1/client/challenge/collection/7", "{}", ann.AccessToken);
    server = nullptr;
    const std::string text = common::ReadFile(File);
    for (const std::string& secret : {ann.AccessToken, ann.SessionToken, guest.SessionToken, std::string("my secret")})
        EXPECT_EQ(text.find(secret), std::string::npos);

    server = Start();
    EXPECT_EQ(ByName(*server, true, "secret2").PlayerId, 0);
    EXPECT_EQ(ByName(*server, true, "my secret").PlayerId, ann.PlayerId);
    EXPECT_EQ(AsGuest(*server, guest.SessionToken).PlayerId, guest.PlayerId);
    EXPECT_GT(AsGuest(*server, "").PlayerId, guest.PlayerId) << "ids are never reused";
    // Access tokens stay valid.
    EXPECT_NE(Ask(*server, "/v1/client/challenge/collection/8", "{}", ann.AccessToken).find("true"), std::string::npos);
    std::string state = server->State();
    std::erase_if(state, [](char c) { return c == ' ' || c == '\n'; });
    EXPECT_NE(state.find("\"challenges\":[7,8]"), std::string::npos) << state;

    for (int days = 0; days < 184; days += 23) server->Admin(R"({"Act": "skip", "Ms": 1987200000})");
    EXPECT_TRUE(AsGuest(*server, "").IsNew); // a new sign-in deletes expired data
    EXPECT_EQ(AsGuest(*server, guest.SessionToken).PlayerId, guest.PlayerId);
}

TEST_F(AccountStorage, RepeatsATokenRenewalWithoutAnAnswer) {
    auto server = Start();
    const SignedInAs ann = ByName(*server, false, "my secret");
    auto read = [](const std::string& text) {
        return common::FromJson<wire::CommonResult<Tokens>>(text).Data.value_or(Tokens());
    };
    auto renew = [&](const std::string& token) {
        return read(Ask(*server, "/v1/client/account/refresh", R"({"refreshToken": ")" + token + "\"}"));
    };
    const std::string first = read(LogIn(*server, ann, lockstep::SessionProtocolVersion)).RefreshToken;
    ASSERT_NE(renew(first).AccessToken, ""); // this answer is lost
    const Tokens second = renew(first);
    ASSERT_NE(second.AccessToken, "");
    Ask(*server, "/v1/client/account/feedback", "{}", second.AccessToken);
    EXPECT_EQ(renew(first).AccessToken, "") << "the new tokens are in use";
    EXPECT_NE(renew(second.RefreshToken).AccessToken, "");
}

TEST_F(AccountStorage, TellsPlayersWhoseGameHasAnotherProtocol) {
    auto server = Start();
    const SignedInAs ann = ByName(*server, false, "my secret");
    const std::string oldest = Ask(*server, "/v1/client/account/login", "{}", ann.AccessToken);
    EXPECT_NE(oldest.find(wire::ProgramOutdated), std::string::npos) << oldest;
    const std::string newer = LogIn(*server, ann, lockstep::SessionProtocolVersion + 1);
    EXPECT_NE(newer.find("Login_OldServer"), std::string::npos) << newer;
}

TEST_F(AccountStorage, KeepsReportsInOrder) {
    auto server = Start();
    const std::string token = ByName(*server, false, "my secret").AccessToken;
    SQLite::Database(File, SQLite::OPEN_READWRITE).exec("DROP TABLE Feedback; DROP TABLE Crashes"); // an older server's
    server = nullptr;
    server = Start();
    EXPECT_FALSE(SQLite::Database(File).tableExists("Crashes")) << "a full disk has no room for it";
    for (const char* text : {R"({"crash": "first"})", R"({"crash": "second"})"}) Ask(*server, "/report", text);
    Ask(*server, "/v1/client/account/feedback", R"({"text": "third"})", token);
    const std::string state = Start(CopyDisk())->State();
    EXPECT_LT(state.find("first"), state.find("second")) << state;
    EXPECT_NE(state.find("third"), state.npos);
}

// A client that lost an answer repeats the request with the same key, maybe after a restart of the server.
TEST_F(AccountStorage, ProcessesEachIdempotencyKeyOnce) {
    common::SetContentFolder(SourceContentFolder);
    auto server = Start();
    const SignedInAs ann = ByName(*server, false, "my secret");
    server->Admin(R"({"Act": "give", "Items": "2,300", "User": )" + std::to_string(ann.PlayerId) + "}");
    constexpr const char *Buy = "/v1/client/store/buy", *Captains = R"({"kind": "Chest", "id": 2})";
    auto ask = [&](const char* key, const char* path, const char* body, const engine::WebHeaders& more = {}) {
        engine::WebHeaders headers = more;
        if (*key) headers.push_back({"Idempotency-Key", key});
        return Ask(*server, path, body, ann.AccessToken, headers);
    };
    const engine::WebHeaders only = {{"Only-Answered", "1"}};
    EXPECT_NE(ask("one", Buy, Captains, only).find(R"("status":404)"), std::string::npos)
        << "the request never arrived";
    const std::string once = ask("one", Buy, Captains);
    ASSERT_NE(once.find(R"("itemId":2,"count":255)"), std::string::npos) << once;
    EXPECT_EQ(ask("one", Buy, Captains), once);
    EXPECT_NE(ask("one", Buy, R"({"kind": "Chest", "id": 3})").find(R"("status":409)"), std::string::npos);

    const std::string opened = ask("two", "/v1/client/chest/open", R"({"chestId": 602202})");
    ASSERT_NE(opened.find(R"("items":[{)"), std::string::npos) << opened;
    server = nullptr;
    server = Start();
    EXPECT_EQ(ask("two", "/v1/client/chest/open", R"({"chestId": 602202})", only), opened);
    EXPECT_NE(ask("one", Buy, Captains).find(R"("success":true)"), std::string::npos);
    const std::string purse = R"("itemId":2,"count":)";
    auto diamonds = [&](const std::string& profile) {
        const size_t at = profile.find(purse);
        return at == profile.npos ? 0 : std::atoi(profile.c_str() + at + purse.size());
    };
    const int before = diamonds(ask("", "/v1/client/account/feedback", "{}"));
    EXPECT_EQ(diamonds(ask("", Buy, Captains)), before - 45) << "without a key each request is processed";
}

TEST_F(AccountStorage, ConfirmsRepeatedRequestsOnceTheyAreStored) {
    auto server = Start();
    const SignedInAs ann = ByName(*server, false, "my secret");
    SQLite::Database backup(File, SQLite::OPEN_READWRITE);
    backup.exec("BEGIN IMMEDIATE");
    auto win = [&] {
        return Ask(*server, "/v1/client/challenge/collection/7", "{}", ann.AccessToken, {{"Idempotency-Key", "one"}});
    };
    const std::jthread first(win); // its answer is lost
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    const std::jthread end([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        backup.exec("COMMIT");
    });
    const std::string repeated = win();
    EXPECT_NE(repeated.find("true"), std::string::npos) << repeated;
    std::string state = Start(CopyDisk())->State();
    std::erase_if(state, [](char c) { return c == ' ' || c == '\n'; });
    EXPECT_NE(state.find("\"challenges\":[7]"), std::string::npos) << state;
}

TEST_F(AccountStorage, SellsNothingOfASeasonThatIsOver) {
    common::SetContentFolder(SourceContentFolder);
    auto server = Start();
    SignedInAs ann = ByName(*server, false, "my secret");
    auto ask = [&](const char* path, const char* body) { return Ask(*server, path, body, ann.AccessToken); };
    auto refresh = [&] {
        engine::WebRequest profile{.Url = server->BaseUrl() + "/v1/client/lobby/profile"};
        profile.Headers = {{"Authorization", "Bearer " + ann.AccessToken}};
        return engine::SendWeb(std::move(profile)).Wait().Body;
    };
    refresh();
    server->Admin(R"({"Act": "give", "Items": "2,170", "User": )" + std::to_string(ann.PlayerId) + "}");
    EXPECT_NE(ask("/v1/client/season/level", R"({"level": 5})").find(R"("SeasonLevel":5)"), std::string::npos);
    for (int days = 0; days < 28; days += 14) server->Admin(R"({"Act": "skip", "Ms": 1209600000})");
    ann = ByName(*server, true, "my secret");
    for (const bool isKnown : {false, true}) { // whether the client shows the new season
        if (isKnown) refresh();
        const std::string pass = ask("/v1/client/store/buy", R"({"kind": "Resource", "id": 6})");
        EXPECT_EQ(pass.find(R"("success":true)") != std::string::npos, isKnown) << pass;
        const std::string level = ask("/v1/client/season/level", R"({"level": 2})");
        EXPECT_EQ(level.find(R"("SeasonLevel":2)") != std::string::npos, isKnown) << level;
    }
}

TEST_F(AccountStorage, LeavesUnusableFilesUnchanged) {
    auto first = Start();
    const int32_t ann = ByName(*first, false, "my secret").PlayerId;
    EXPECT_THROW(Start(), common::InvalidOperationError) << "locked by the first server";
    first = nullptr;
    const std::string good = common::ReadFile(File);
    std::string newer = good, damaged = good;
    newer[63] = 99; // the format version
    std::fill(damaged.begin() + 4096, damaged.end(), 'x');
    for (const std::string& bad : {newer, damaged, std::string("not SQLite's")}) {
        std::ofstream(File) << bad;
        EXPECT_THROW(Start(), common::InvalidOperationError);
        EXPECT_EQ(common::ReadFile(File), bad);
    }
    std::ofstream(File) << good;  // as restored from a backup
    std::ofstream(File + "-wal"); // empty, as left by a program that only reads
    EXPECT_EQ(ByName(*Start(), true, "my secret").PlayerId, ann);
}

TEST_F(AccountStorage, SurvivesADamagedIndex) {
    const SignedInAs ann = AsGuest(*Start(), "");
    const int page = SQLite::Database(File)
                         .execAndGet("SELECT rootpage FROM sqlite_schema WHERE name = 'sqlite_autoindex_Sessions_1'")
                         .getInt();
    std::string text = common::ReadFile(File);
    text.replace(size_t(page) * 4096 - 2048, 2048, 2048, '\0');
    std::ofstream(File) << text;
    auto server = Start();
    EXPECT_EQ(AsGuest(*server, ann.SessionToken).PlayerId, ann.PlayerId);
    const SignedInAs bob = AsGuest(*server, "");
    server = nullptr;
    EXPECT_EQ(AsGuest(*Start(), bob.SessionToken).PlayerId, bob.PlayerId);
}

TEST_F(AccountStorage, ImportsTheFormerJsonFile) {
    std::filesystem::create_directories(Folder);
    std::ofstream(Folder + "/accounts.json")
        << R"({"LastUser": 100009, "Accounts": [{"Data": {"userId": 100007, "userName":
        "Ann"}}], "Logins": {}, "Platforms": {"games Ann": 100007}, "Access": {}, "Refresh": {}, "Connections": {},
        "Sessions": {")" +
               server::HashOf("my session") + R"(": {"User": 100007, "Until": 99999999999999}}, "Squads": []})";
    auto server = Start();
    EXPECT_EQ(AsGuest(*server, "my session").PlayerId, 100007);
    EXPECT_GT(AsGuest(*server, "").PlayerId, 1'000'000) << "a server with other accounts may have given the next ids";
}

TEST_F(AccountStorage, KeepsConfirmedChangesWhenKilled) {
    auto server = Start();
    const SignedInAs ann = ByName(*server, false, "my secret"), guest = AsGuest(*server, "");
    std::string done[2] = {"\"challenges\":[", "\"challenges\":["}; // the completed challenges of each player
    for (int level = 1; level <= 40; ++level) {
        const std::string path = "/v1/client/challenge/collection/" + std::to_string(level);
        const std::string token = level % 2 ? ann.AccessToken : guest.AccessToken;
        ASSERT_NE(Ask(*server, path, "{}", token).find("true"), std::string::npos);
        done[level % 2] += (level > 2 ? "," : "") + std::to_string(level);
        if (level % 8 > 1) continue;
        auto next = Start(CopyDisk());
        EXPECT_EQ(ByName(*next, true, "my secret").PlayerId, ann.PlayerId);
        EXPECT_EQ(AsGuest(*next, guest.SessionToken).PlayerId, guest.PlayerId);
        std::string state = next->State();
        std::erase_if(state, [](char c) { return c == ' ' || c == '\n'; });
        EXPECT_NE(state.find(done[level % 2] + "]"), std::string::npos) << level << state;
    }
    for (int i = 0; i < 4; ++i) {
        const SignedInAs again = ByName(*server, true, "my secret");
        auto next = Start(CopyDisk());
        EXPECT_EQ(AsGuest(*next, again.SessionToken).PlayerId, ann.PlayerId) << "a token is stored before it is sent";
        next = nullptr;
        Ask(*server, "/auth/sign-out", "{\"sessionToken\":\"" + again.SessionToken + "\"}", "");
        next = Start(CopyDisk());
        EXPECT_NE(AsGuest(*next, again.SessionToken).PlayerId, ann.PlayerId) << "the token was signed out";
    }
}

} // namespace
} // namespace tests
