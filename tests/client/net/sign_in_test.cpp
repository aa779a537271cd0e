#include <ctime>
#include <set>

#include "client/framework/time_utils.h"
#include "client/framework/ui_manager.h"
#include "client/net/lobby_team_utils.h"
#include "client/net/match_utils.h"
#include "client/net/platform_manager.h"
#include "client/net/voice_chat.h"
#include "client/tables/multilingual_asset_config.h"
#include "engine/net/web.h"
#include "engine/reflect/register.h"
#include "tests/client/client_pages.h"
#include "tests/client/net/friend.h"
#include "tests/client/running_client.h"

namespace client {

struct SignInTest : RunningClient {
    void SignUp() { // from the login page to the lobby
        ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
        Write("Name", "Ash");
        Write("Password", "red hunter");
        PressSignUp();
        ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    }
};

TEST_F(SignInTest, GuestsAreSignedInAgainAtTheNextStart) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Draw("02-login");
    Press("Guest");
    bool isFree = false;
    ASSERT_TRUE(Until([&] {
        isFree |= IsWaiting();
        return Node("Play") != nullptr;
    })) << Log;
    EXPECT_FALSE(isFree) << "the page asks to sign in again while the lobby loads";
    const int32_t user = GameData::UserId();
    EXPECT_GT(user, 100'000);
    EXPECT_TRUE(ServerUtils::Info) << "the lobby needs the servers' addresses";
    EXPECT_EQ(HttpManager::Instance().Token(), GameData::AccessToken());
    const auto secrets = s_secrets;
    EXPECT_GE(secrets.size(), 3u);
    VoiceChatUtil::AllowMic(true);

    GameData::SetUserId(0);
    Begin(); // the next start
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    EXPECT_EQ(GameData::UserId(), user);
    EXPECT_TRUE(VoiceChatUtil::IsMicAllowed());

    Server.Admin(R"({"On": "/v1/client/account/login", "Do": "refuse", "Text": "We are full tonight.", "Times": 1})");
    Begin();
    ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_EQ(GameData::UserId(), user);
    EXPECT_FALSE(VoiceChatUtil::WasAskedForMic()) << "another player of this device may have pressed the button";

    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    EXPECT_FALSE(Within([&] { return !IsWaiting(); }, 300)) << "signed in again after a logout";
    EXPECT_EQ(GameData::UserToken() + GameData::AccessToken() + HttpManager::Instance().Token(), "");
    engine::Credentials::Save();
    for (const auto& [key, secret] : secrets) EXPECT_EQ(Log.find(secret), Log.npos) << key << " was logged";
}

TEST_F(SignInTest, ADelayedSignOutKeepsTheNextSession) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    Server.Admin(R"({"On": "/auth/sign-out", "Do": "delay", "Ms": 700})");
    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    Within([] { return false; }, 1000);
    engine::WebRequest profile{.Url = Server.BaseUrl() + "/v1/client/lobby/profile"};
    profile.Headers = {{"Authorization", "Bearer " + GameData::AccessToken()}};
    EXPECT_EQ(engine::SendWeb(profile).Wait().Status, 200);
}

// Without a keyring only a guest's session token is stored.
TEST_F(SignInTest, GuestSessionsAreStoredWithoutAKeyring) {
    struct ForGuests : Vault {
        void Set(const std::string& key, const std::string&) override { Delete(key); }
        void SetForGuest(const std::string& key, const std::string& secret) override { Vault::Set(key, secret); }
    };
    auto restart = [&] {
        engine::Credentials::SetStore(std::make_unique<ForGuests>());
        GameData::SetUserId(0);
        Begin();
        EXPECT_TRUE(Until([&] { return IsWaiting() || IsInLobby(); })) << Log;
    };
    restart();
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    const int32_t user = GameData::UserId();
    restart();
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    EXPECT_EQ(GameData::UserId(), user);

    Constants::Logout();
    restart();
    ASSERT_NO_FATAL_FAILURE(SignUp());
    restart();
    EXPECT_TRUE(IsWaiting()) << "named players can log in";
    engine::Credentials::Save();
    EXPECT_EQ(std::ranges::count_if(s_secrets, [](const auto& each) { return !each.second.empty(); }), 1);
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_EQ(GameData::UserId(), user) << "the guest account is lost";
}

TEST_F(SignInTest, NamedPlayersLogOutEvenIfTheSettingsWereLost) {
    ASSERT_NO_FATAL_FAILURE(SignUp());
    const int32_t user = GameData::UserId();
    engine::Settings::SetInt(GameSetting::ServerKey("profile_auth_has_login"), 0); // the keyring outlives the settings
    Begin();
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_NE(GameData::UserId(), user) << "entered without a password";
}

TEST_F(SignInTest, PushNotificationsFollowTheSignedInPlayer) {
    PlatformManager::PushToken = "device";
    LuaManager::Instance().LuaEnv()->Run(R"(
        PushUtils = { Register = function(token) told = token end, Clear = function() told = GameData.AccessToken end })");
    auto told = [] { return LuaManager::Instance().LuaEnv()->Global("told").TryAs<std::string>().value_or("nothing"); };
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_EQ(told(), "device");
    const std::string token = GameData::AccessToken();
    Constants::Logout();
    EXPECT_EQ(told(), token) << "the server must know whose notifications end";
    PlatformManager::PushToken.clear();
}

// An account has a limited number of sessions: a new login ends the oldest one.
TEST_F(SignInTest, NamedPlayersLogInAgainWhenTheirSessionEnds) {
    ASSERT_NO_FATAL_FAILURE(SignUp());
    const int32_t user = GameData::UserId();
    for (int i = 0; i < 8; ++i)
        engine::SendWeb({.Url = Server.BaseUrl() + "/auth/password",
                         .Method = "POST",
                         .Body = R"({"username": "Ash", "password": "red hunter", "isLogin": true})"})
            .Wait();
    for (int i = 0; i < 2; ++i) {
        Begin(); // the next start
        ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
        EXPECT_EQ(Message(), "Please sign in again.");
    }
    Write("Name", "Ash");
    Write("Password", "red hunter");
    Press("SignIn");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_EQ(GameData::UserId(), user);
}

struct PlatformSignInTest : RunningClient {
    PlatformSignInTest() : RunningClient({.AdminKey = "k", .PlatformSignIn = true}) {}
};
TEST_F(PlatformSignInTest, PhonesReturnToTheAccountOfTheirPlatform) {
    for (bool PlatformManager::* phone : {&PlatformManager::isAndroid, &PlatformManager::isIOS}) {
        PlatformManager::Instance().*phone = true;
        std::set<int32_t> users;
        for (int i = 0; i < 2; ++i) {
            ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
            EXPECT_TRUE(Node("Platform")->IsActiveInScene());
            Press("Platform");
            ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
            users.insert(GameData::UserId());
            Constants::Logout();
        }
        EXPECT_EQ(users.size(), 1u);
        Begin();
    }
}

// Two clients on one computer share the stored session.
TEST_F(SignInTest, TheAccountReturnsFromANewerDeviceWithoutAPassword) {
    ASSERT_NO_FATAL_FAILURE(SignUp());
    ASSERT_TRUE(Until([&] { return LobbyTeamUtils::Instance().isConnect; })) << Message() << Log;
    const int32_t user = GameData::UserId();
    ASSERT_TRUE(Until([&] { return Node("Mode") != nullptr; })) << Log;
    Press("Mode");
    ASSERT_TRUE(Until([] { return tests::Press("Crew of three"); })) << Log;
    ASSERT_TRUE(Until([] { return MatchUtils::ModeId != 0; })) << Log;
    const int32_t mode = MatchUtils::ModeId;
    Server.Admin(R"({"Act": "give", "Items": "1,250", "User": )" + std::to_string(user) + "}");
    const std::string session = engine::Credentials::Get(GameSetting::ServerKey("Auth-Session-Token"));
    tests::Friend other(tests::SignInAsGuest(Server.BaseUrl(), session), Server.Port() + 2);
    ASSERT_TRUE(Until([&] {
        other.Serve();
        return GameData::IsSignedInElsewhere;
    })) << Log;
    ASSERT_TRUE(Until([] { return tests::Press("Play here"); })) << Log;
    auto isOtherTold = [&] {
        other.Serve();
        return !other.Types.empty();
    };
    EXPECT_TRUE(Until(isOtherTold)) << Log;
    EXPECT_TRUE(Until([&] { return IsInLobby() && LobbyTeamUtils::Instance().isConnect; })) << Log;
    EXPECT_EQ(GameData::UserId(), user);
    EXPECT_EQ(MatchUtils::ModeId, mode);
    ASSERT_TRUE(Until([&] { return Node("Gold") != nullptr; })) << Log;
    EXPECT_EQ(Node("Gold")->Get<engine::Text>()->text, "250") << "the balance is animated like a reward";
}

TEST_F(SignInTest, EachServerHasItsOwnAccounts) {
    StartedServer friends({});
    // A server's first user id is the time of its start. From here on both give the same ids.
    const int32_t last = tests::SignInAsGuest(friends.Server.BaseUrl()).PlayerId;
    while (tests::SignInAsGuest(Server.BaseUrl()).PlayerId < last) {
    }
    auto enter = [&](const std::string& server, bool isOwn) {
        HttpManager::Instance().SetToken("");
        GameData::SetUserId(0);
        Face(server, isOwn);
        Begin();
        EXPECT_TRUE(Until([&] { return IsWaiting() || IsInLobby(); })) << Log;
        bool isKnown = IsInLobby();
        EXPECT_EQ(isKnown ? "" : Message(), "");
        if (!isKnown) Press("Guest");
        EXPECT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
        return isKnown ? "known" : "new";
    };
    std::string port = Server.BaseUrl().substr(Server.BaseUrl().rfind(':'));
    EXPECT_STREQ(enter(Server.BaseUrl(), true), "new");
    const int32_t user = GameData::UserId();
    engine::Settings::SetText(GameSetting::ServerKey("Won_" + std::to_string(user)), "1"); // without a connection
    EXPECT_STREQ(enter(friends.Server.BaseUrl(), false), "new");
    EXPECT_EQ(GameData::UserId(), user) << "another player with the same id";
    EXPECT_STREQ(enter("http://localhost" + port, true), "known") << "the own server's address may change";
    EXPECT_EQ(GameData::UserId(), user);
    EXPECT_TRUE(Until([&] { return Node("Gold")->Get<engine::Text>()->text == "200"; })) << "the prize came elsewhere";
    EXPECT_STREQ(enter(friends.Server.BaseUrl(), false), "known");

    enter(friends.Server.BaseUrl(), true); // as if the own server had been started with other accounts
    const int32_t other = GameData::UserId();
    for (int i = 0; i < 2; ++i) {
        // The first key belongs to the other server, and this address can't create more accounts for now.
        Server.Admin(R"({"On": "/auth/anonymous", "Do": "refuse", "Http": 429})");
        enter(Server.BaseUrl(), true);
        EXPECT_EQ(GameData::UserId(), user) << "the guest account is lost";
        enter(friends.Server.BaseUrl(), true);
        EXPECT_EQ(GameData::UserId(), other);
    }
    EXPECT_STREQ(enter(friends.Server.BaseUrl(), false), "known");

    // Earlier versions stored logins by the address as typed.
    const int32_t guest = GameData::UserId();
    const std::string url = friends.Server.BaseUrl(), typed = "http://LocalHost" + url.substr(url.rfind(':'));
    engine::Credentials::Set("Auth-Session-Token " + typed,
                             engine::Credentials::Get(GameSetting::ServerKey("Auth-Session-Token")));
    EXPECT_STREQ(enter(typed, false), "new");
    EXPECT_EQ(GameData::UserId(), guest);
}

TEST_F(SignInTest, CountdownsFollowTheServersClock) {
    TimeUtils::MoveClock(3 * 86'400'000);
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
    EXPECT_NEAR(TimeUtils::NowTimeStamp(), std::time(nullptr), 10);
    TimeUtils::MoveClock(0);
}

TEST_F(SignInTest, NetworkErrorsShowAPlainMessage) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    for (const char* path : {"/v1/client/account/login", "/v1/client/lobby/profile"}) {
        SCOPED_TRACE(path);
        Server.Admin(std::string(R"({"On": ")") + path + R"(", "Do": "cut", "Times": 0})");
        // A second try, as the first may time out in a slow build while the game generates its music.
        for (int i = 0; i < 2 && IsWaiting(); ++i) {
            Press("Guest");
            ASSERT_TRUE(Until([&] { return IsWaiting() || Node("Slow")->IsActiveInScene(); })) << Log;
        }
        EXPECT_FALSE(IsWaiting()) << "lost answers are retried, and the player is told";
        Draw("02b-login-waits");
        ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); }, 20'000)) << Log;
        EXPECT_EQ(Message(), "The server can't be reached. Please try again.");
        Server.Admin(R"({"Act": "clear"})");
    }
}

TEST_F(SignInTest, ARefusedLoginKeepsTheInput) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Write("Name", "Ash");
    Write("Password", "red hunter");
    Press("SignIn");
    ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
    EXPECT_EQ(Message(), "Wrong name or password.");
    EXPECT_EQ(Written("Name") + " " + Written("Password"), "Ash red hunter");
    Draw("42-login-refused");

    PressSignUp();
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    EXPECT_EQ(GameData::UserName(), "Ash");
    const int32_t user = GameData::UserId();
    Constants::Logout();
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    engine::Credentials::Save();
    EXPECT_TRUE(s_secrets.empty()) << "the next player would be signed in as this one";
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    EXPECT_NE(GameData::UserId(), user);
    EXPECT_EQ(Log.find("red hunter"), Log.npos) << "a password was logged";
}

TEST_F(SignInTest, KeysAloneCreateAnAccount) {
    using engine::EditKey, engine::Keyboard::Press, engine::Keyboard::Type;
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    PressKey(SDL_SCANCODE_TAB);
    Type("Ash");
    Press(EditKey::Enter); // goes on to the password
    Type("read hunter");
    Press(EditKey::Enter);
    ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
    PressKey(SDL_SCANCODE_TAB); // back to the password, which is typed anew
    Type("red hunter");
    Press(EditKey::Escape);
    PressKey(SDL_SCANCODE_RETURN); // without a password, this would sign in as a guest
    ASSERT_TRUE(Until([] { return tests::FindText("OK"); })) << Log;
    EXPECT_EQ(Written("Name") + " " + Written("Password"), "Ash red hunter");
    PressKey(SDL_SCANCODE_RETURN);
    ASSERT_TRUE(Until([&] { return IsInLobby(); })) << Log;
    EXPECT_EQ(GameData::UserName(), "Ash");
}

TEST_F(SignInTest, AnUnreachableServerIsReported) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    Server.Admin(R"({"On": "/v1/client/account/login", "Do": "refuse", "Text": "We are full tonight.", "Times": 1})");
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
    EXPECT_EQ(Message(), "We are full tonight.");
    EXPECT_EQ(GameData::UserToken(), "");
    Server.Stop();
    Press("Guest");
    ASSERT_TRUE(Until([&] { return IsWaiting() && !Message().empty(); })) << Log;
    EXPECT_EQ(Message(), "The server can't be reached. Please try again.");
}

TEST_F(SignInTest, AFailedNodeCheckCanBeRetried) {
    ASSERT_TRUE(Until([&] { return IsWaiting(); })) << Log;
    UIManager::Instance().LoadCommon();
    Server.Admin(
        R"([{"On": "echo", "Do": "silence", "Times": 0}, {"On": "/lobby/server/", "Do": "refuse", "Times": 0}])");
    Press("Guest");
    ASSERT_TRUE(Until([] {
        return tests::FindText(MultilingualAssetConfig::GetContentByKey("Login_NoServer")) != nullptr;
    })) << Log;
    Server.Admin(R"({"Act": "clear"})");
    ASSERT_TRUE(tests::Press("Retry"));
    EXPECT_TRUE(Until([&] { return IsInLobby(); })) << Message() << Log;
}

} // namespace client
