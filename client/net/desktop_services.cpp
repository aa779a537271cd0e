// The platform's services on desktops, provided by the game server under /auth, /analytics and /report.
#include <execinfo.h>
#include <fcntl.h>
#include <pwd.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <random>
#include <ranges>
#include <regex>

#include "client/framework/game_setting.h"
#include "client/net/net_host.h"
#include "client/net/platform_services.h"
#include "common/file.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "common/text.h"
#include "engine/app/credentials.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/net/web.h"

namespace client {

namespace {

using common::JsonWriter;
using common::Task;
using engine::WebReply;

engine::WebCall Post(const std::string& path, std::string json, const std::string& token = "") {
    engine::WebRequest request{.Url = GameSetting::ServerUrl() + path, .Method = "POST"};
    request.Headers = {{"Content-Type", "application/json"}, {"Accept", "application/json"}};
    if (!token.empty()) request.Headers.emplace_back("user-token", token);
    request.Body = std::move(json);
    request.Timeout = 15'000;
    return engine::SendWeb(std::move(request));
}

struct Refusal {
    std::string message;
    RECORD(Refusal, 0, message)
};
struct Session {
    common::JsonText playerId; // a number or a string
    std::string accessToken, sessionToken;
    bool isNew = false, hasLogin = false;
    RECORD(Session, 0, playerId, accessToken, sessionToken, isNew, hasLogin)
};

// --- Accounts

class DesktopAuth : public AuthService {
  public:
    Task<> Initialize() override {
        if (GameSetting::ServerUrl().empty()) throw RequestFailedError("No server is named.");
        engine::WebCall call =
            engine::SendWeb({.Url = GameSetting::ServerUrl() + "/lobby/server/info/get", .Timeout = 10'000});
        WebReply reply = co_await call;
        if (reply.Error == engine::WebError::Untrusted) throw UntrustedServerError(reply.ErrorText);
        if (reply.Error != engine::WebError::None) throw RequestFailedError(reply.ErrorText);
        if (!reply.IsSuccess()) throw RequestFailedError("HTTP status " + std::to_string(reply.Status));
        m_isInitialized = true;
    }
    bool IsInitialized() const override { return m_isInitialized; }
    bool IsSignedIn() const override { return !m_session.accessToken.empty(); }
    bool SessionTokenExists() const override { return !engine::Credentials::Get(SessionKey()).empty(); }
    bool IsGuest() const override { return engine::Settings::GetInt(HasLoginKey()) == 0; }
    std::string PlayerId() const override {
        std::string id = m_session.playerId.Text;
        std::erase(id, '"');
        return id;
    }
    std::string AccessToken() const override { return m_session.accessToken; }

    void SignOut(bool clearCredentials) override {
        m_session = {};
        if (clearCredentials) {
            m_signOut = SendSignOut(false);
            engine::Credentials::Delete(SessionKey());
        }
        SignedOut.Raise();
    }
    void EndTokens() override { m_signOut = SendSignOut(true); }

    Task<> SignInAnonymously() override {
        const std::string session = engine::Credentials::Get(SessionKey());
        if (session.empty()) engine::Settings::SetInt(HasLoginKey(), 0);
        std::vector<std::string> requests;
        for (const std::string& token : IsGuest() ? GuestTokens() : std::vector{session})
            requests.push_back(JsonWriter(true).Object().Name("sessionToken").Value(token).End().Text());
        return SignIn("/auth/anonymous", std::move(requests));
    }
    Task<> SignInWithUsernamePassword(std::string username, std::string password) override {
        return SignInByName(true, username, password);
    }
    Task<> SignUpWithUsernamePassword(std::string username, std::string password) override {
        return SignInByName(false, username, password);
    }
    Task<> SignInWithGameServices(std::string accessCode) override { return SignInByPlatform("games", accessCode); }
    Task<> SignInWithApple(std::string idToken) override { return SignInByPlatform("apple", idToken); }

  private:
    static std::string SessionKey() { return GameSetting::ServerKey("Auth-Session-Token"); }
    static std::string GuestKey() { return GameSetting::ServerKey("Auth-Guest-Token"); }
    // Session tokens of the guest accounts on this device, the latest first. Several, as a server that runs with other
    // accounts for a while doesn't know the token, and creates a new account.
    std::vector<std::string> GuestTokens() const {
        std::vector<std::string> tokens = common::Split(engine::Credentials::Get(GuestKey()), ' ');
        if (IsGuest()) {
            const std::string session = engine::Credentials::Get(SessionKey());
            std::erase(tokens, session);
            tokens.insert(tokens.begin(), session);
        }
        std::erase(tokens, "");
        if (!tokens.empty()) return tokens;
        // Earlier versions stored logins by the address as typed.
        const bool isNamed = engine::Settings::GetInt(GameSetting::EarlierServerKey("profile_auth_has_login")) != 0;
        const char* earlier = isNamed ? "Auth-Guest-Token" : "Auth-Session-Token";
        return {engine::Credentials::Get(GameSetting::EarlierServerKey(earlier))};
    }
    // Identifies this device to the server's rate limit for passwords, so that wrong passwords from other devices don't
    // lock out this player. It grants no access.
    static std::string DeviceId() {
        const std::string key = GameSetting::ServerKey("Auth-Phone");
        std::string secret = engine::Settings::GetText(key);
        if (!secret.empty()) return secret;
        std::random_device random;
        while (secret.size() < 32) secret += "0123456789abcdef"[random() % 16];
        engine::Settings::SetText(key, secret);
        return secret;
    }
    // The next sign-in waits for this request: if the server received it afterwards, it would end the new tokens.
    static Task<> SendSignOut(bool stays) {
        const std::string kept = engine::Credentials::Get(SessionKey());
        if (kept.empty()) co_return;
        JsonWriter body(true);
        body.Object().Name("sessionToken").Value(kept).Name("stays").Value(stays);
        co_await Post("/auth/sign-out", body.End().Text());
    }
    static std::string HasLoginKey() { return GameSetting::ServerKey("profile_auth_has_login"); }

    Task<> SignInByName(bool isLogin, const std::string& username, const std::string& password) {
        JsonWriter body(true);
        body.Object().Name("isLogin").Value(isLogin).Name("username").Value(username).Name("phone").Value(DeviceId());
        return SignIn("/auth/password", {body.Name("password").Value(password).End().Text()});
    }
    Task<> SignInByPlatform(const char* kind, const std::string& code) {
        JsonWriter body(true);
        return SignIn("/auth/platform", {body.Object().Name("kind").Value(kind).Name("code").Value(code).End().Text()});
    }

    // The error text on the login screen.
    static std::string ProblemOf(const WebReply& reply) {
        if (reply.Status == 0) return "The server can't be reached. Please try again.";
        try {
            if (auto refusal = common::FromJson<Refusal>(reply.Body); !refusal.message.empty()) return refusal.message;
        } catch (const common::DataError&) { // not an error of the game server
        }
        return "The server gives no sound answer. Please try again later.";
    }

    static Session ReadSession(const WebReply& reply) {
        if (reply.IsSuccess()) {
            try {
                return common::FromJson<Session>(reply.Body);
            } catch (const common::DataError&) { // handled like an empty reply
            }
        }
        return {};
    }
    // Sends the requests until one finds an existing account, or fails. Else the last new account is used.
    Task<> SignIn(std::string path, std::vector<std::string> requests) {
        if (const auto signOut = m_signOut) co_await *signOut;
        WebReply reply;
        Session session;
        for (std::string& request : requests) {
            reply = co_await Post(path, std::move(request));
            session = ReadSession(reply);
            // 429: the server doesn't know the session either, but this address may create no more accounts for now.
            if (!session.isNew && reply.Status != 429) break;
        }
        if (session.accessToken.empty() || session.sessionToken.empty()) {
            std::string problem = ProblemOf(reply);
            SignInFailed.Raise(problem);
            if (reply.Status == 400 || reply.Status == 401) throw AuthenticationError(problem);
            throw RequestFailedError(problem);
        }
        // The server didn't know the session of a named account, and created a guest.
        if (path == "/auth/anonymous" && session.isNew && !IsGuest()) {
            engine::Credentials::Delete(SessionKey());
            const std::string problem = "Please sign in again.";
            SignInFailed.Raise(problem);
            throw AuthenticationError(problem);
        }
        constexpr size_t MaxGuests = 10;
        std::string guests; // stored before a new session replaces theirs
        for (const std::string& token : GuestTokens() | std::views::take(MaxGuests))
            guests += (guests.empty() ? "" : " ") + token;
        if (!guests.empty()) engine::Credentials::SetForGuest(GuestKey(), guests);
        // A session in the keyring may be a named player's though the settings are gone. Older servers don't say so.
        const bool hasLogin = session.hasLogin || path != "/auth/anonymous";
        if (hasLogin || session.isNew) engine::Settings::SetInt(HasLoginKey(), hasLogin);
        m_session = std::move(session);
        const auto keep = IsGuest() ? &engine::Credentials::SetForGuest : &engine::Credentials::Set;
        keep(SessionKey(), std::exchange(m_session.sessionToken, {}));
        SignedIn.Raise();
    }

    Session m_session;               // without the session token, which is only in the protected storage
    std::optional<Task<>> m_signOut; // the last sign-out request
    bool m_isInitialized = false;
};

// --- Analytics and crash reports

struct Crash {
    std::string File;    // sent at the next start
    std::string Version; // of the program
    std::string Error;   // that was never caught; empty: another crash
    std::atomic_flag IsWriting;
    // Of the signal handler, as the main thread's own may have overflowed.
    alignas(16) std::array<char, 1 << 16> Stack = {};
};
Crash& s_crash = *new Crash; // never destroyed: the game may crash while it quits

// Signal handler. Only async-signal-safe calls: a crash may leave the heap damaged or locked.
void WriteCrashFile(int signal) {
    while (s_crash.IsWriting.test_and_set()) pause(); // worker threads often crash together: the first one reports
    alarm(5); // ends the game if the call stack needs a lock that is held, or this handler crashes
    const int file = open(s_crash.File.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    for (const std::string_view text :
         {std::string_view(sigabbrev_np(signal)), std::string_view(" "), std::string_view(s_crash.Version),
          std::string_view(" "), std::string_view(s_crash.Error), std::string_view("\n")})
        (void)!write(file, text.data(), text.size());
    void* calls[48];
    backtrace_symbols_fd(calls, backtrace(calls, std::size(calls)), file);
    close(file);
    std::signal(signal, SIG_DFL);
    raise(signal); // its default action follows, such as a core dump
}

std::terminate_handler s_lastHandler = nullptr;
[[noreturn]] void OnUncaughtError() {
    s_crash.Error = "unknown";
    try {
        if (std::exception_ptr error = std::current_exception()) std::rethrow_exception(error);
    } catch (const std::exception& error) {
        s_crash.Error = error.what();
    } catch (...) { // not a std::exception
    }
    if (s_lastHandler) s_lastHandler();
    std::abort();
}

void HandleCrashes() {
    void* call;
    backtrace(&call, 1); // the first call allocates memory, later ones don't
    const stack_t stack{s_crash.Stack.data(), 0, s_crash.Stack.size()};
    sigaltstack(&stack, nullptr);
    struct sigaction handler = {}, present;
    handler.sa_handler = &WriteCrashFile;
    handler.sa_flags = SA_ONSTACK;
    for (const int signal : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT})
        if (sigaction(signal, nullptr, &present) == 0 && present.sa_handler == SIG_DFL) // sanitizers have their own
            sigaction(signal, &handler, nullptr);
}

class DesktopApp : public AppServices {
  public:
    Task<DependencyStatus> CheckDependencies() override {
        co_return GameSetting::ServerUrl().empty() ? DependencyStatus::Missing : DependencyStatus::Available;
    }
    Task<> FixDependencies() override {
        throw RequestFailedError("There is no server for analytics and crash reports.");
        co_return;
    }
    void CreateApp() override { SendLastCrash(); }
    void ReportUncaughtErrors(bool areFatal) override {
        if (!areFatal) return;
        s_crash.File = CrashFile();
        s_crash.Version = engine::Device::AppVersion();
        if (std::get_terminate() == &OnUncaughtError) return;
        s_lastHandler = std::set_terminate(&OnUncaughtError);
        HandleCrashes();
    }

    void LogEvent(const std::string& name, const std::vector<AnalyticsParameter>& parameters) override {
        JsonWriter body(true);
        body.Object().Name("name").Value(name).Name("parameters").Object();
        for (const AnalyticsParameter& each : parameters) {
            body.Name(each.Name);
            std::visit([&](const auto& value) { body.Value(value); }, each.Value);
        }
        Post("/analytics", body.End().End().Text(), Host().Token());
    }

    Task<std::string> GetPushToken() override { co_return ""; }

  private:
    static std::string CrashFile() { return engine::Device::DataFolder() + "/crash.txt"; }
    static Task<> SendLastCrash() {
        std::optional<std::string> text = common::TryReadFile(CrashFile());
        if (!text) co_return;
        // Names of folders may contain the player's.
        text = std::regex_replace(text->substr(0, 8000), std::regex("\\S*/(.*/)?"), "").substr(0, 4000);
        std::string body = JsonWriter(true).Object().Name("crash").Value(*text).End().Text();
        WebReply reply = co_await Post("/report", body);
        std::error_code ignored; // a file that stays is sent again at the next start
        if (reply.IsSuccess()) std::filesystem::remove(CrashFile(), ignored);
    }
};

class DesktopAttribution : public AttributionService {
    void SendEvent(const std::string& name, const std::map<std::string, std::string>& values) override {
        if (GameSetting::ServerUrl().empty()) return;
        JsonWriter body(true);
        body.Object().Name("name").Value(name).Name("parameters");
        common::WriteJson(body, values);
        Post("/analytics", body.End().Text(), Host().Token());
    }
};

// --- The platform's own sign-in: the user name in the operating system. The server accepts it only if configured to.

std::string SystemUser() {
    for (const char* name : {"USER", "USERNAME"})
        if (const char* value = std::getenv(name)) return value;
    // The variables are missing in processes without a login, such as services.
    const passwd* entry = getpwuid(getuid());
    return entry && entry->pw_name ? entry->pw_name : "";
}

class DesktopGames : public GameServices {
  public:
    void Activate(bool) override {}
    bool IsAuthenticated() const override { return m_isAuthenticated; }
    void ManuallyAuthenticate(std::function<void(GameSignInStatus)> done) override {
        m_isAuthenticated = !SystemUser().empty();
        done(m_isAuthenticated ? GameSignInStatus::Success : GameSignInStatus::InternalError);
    }
    void RequestServerSideAccess(bool, std::function<void(const std::string&)> done) override { done(SystemUser()); }

  private:
    bool m_isAuthenticated = false;
};

class DesktopIdSignIn : public IdSignIn {
  public:
    void Login(int, std::function<void(const Credential&)> done,
               std::function<void(int code, const std::string& reason)> failed) override {
        std::string user = SystemUser();
        if (user.empty())
            failed(1, "The system doesn't tell who uses it.");
        else
            done({true, user});
    }
    void Update() override {}
};

} // namespace

PlatformServices MakeDesktopServices() {
    return {std::make_unique<DesktopAuth>(), std::make_unique<DesktopApp>(), std::make_unique<DesktopGames>(),
            [] { return std::make_unique<DesktopIdSignIn>(); }, std::make_unique<DesktopAttribution>()};
}

PlatformServices& Services() { // PerGame: a sign-in ends with the game
    struct Desktop : PlatformServices {
        Desktop() : PlatformServices(MakeDesktopServices()) {}
    };
    static auto& services = common::PerGame<Desktop>();
    return services;
}

} // namespace client
