#include "server/api/http.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/file.h"
#include "common/log.h"
#include "server/api/http_call.h"
#include "server/api/stored_answers.h"
#include "server/battles/match_rooms.h"
#include "server/battles/team_rooms.h"

namespace server {

static constexpr int SilenceTime = 60'000;       // ms without an answer, for the fault "silence"
static constexpr size_t MaxSessionRequest = 256; // bytes of a request that contains only a session token

// The reason without any part of the request, which may contain a password.
static std::string ReasonOf(const common::DataError& error) {
    std::string reason = error.what();
    reason.resize(std::min({reason.size(), reason.find(" before '"), size_t(200)}));
    return reason;
}

HttpService::HttpService(Services& services, Admin& admin)
    : m_services(services),
      m_listener(
          64, [this](HttpRequest& request) { return AnswerAtOnce(request); },
          [this](const HttpRequest& request) { return Serve(request); },
          [this](const HttpRequest& request, size_t bytes) { OnSent(request, bytes); }) {
    AddSignIn();
    AddAccount();
    AddProfile();
    AddPrizes();
    AddPeople();
    AddSquads();
    AddLobby();
    AddMatchmaking();
    AddFiles();
    AddAdmin(admin);
    services.AccountDeleted.Add([this](int32_t user) { OnAccountDeleted(user); }, this);
}
HttpService::~HttpService() {
    Stop();
    m_services.AccountDeleted.RemoveOwner(this);
}

bool HttpService::Bind(int port) {
    const ServerOptions& options = m_services.Options;
    if (!m_listener.Bind(options.IsBehindProxy ? "127.0.0.1" : options.Address, port, options.IsBehindProxy))
        return false;
    m_port = m_listener.Port();
    return true;
}
void HttpService::Start() {
    for (const auto& [hash, session] : m_services.Accounts.Sessions()) AddKnownHashes(session.User, {hash});
    m_listener.Start();
}
void HttpService::Stop() {
    m_ends = true;
    m_listener.End();
}
void HttpService::Sleep(int64_t ms) const {
    for (int64_t end = ServerClock::Steady() + ms * 1000; ServerClock::Steady() < end && !m_ends;)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

void HttpService::On(const std::string& method, const std::string& pattern, Access access, Handler handler) {
    std::optional<std::regex> parts;
    const size_t plain = pattern.find('(');
    if (plain != pattern.npos) parts = pattern;
    m_routes.push_back({method, pattern.substr(0, plain), std::move(parts), access, std::move(handler)});
}

std::optional<HttpService::Answer> HttpService::AnswerAtOnce(HttpRequest& request) {
    if (auto answer = AnswerFromCache(request)) return answer;
    const std::string key = HashOf(SecretOf(request));
    const bool isPassword = request.Path == "/auth/password";
    if (IsKnown(key) && !isPassword) request.QueueKey = key;
    const int64_t now = ServerClock::Steady();
    if (!m_services.Options.IsExempt(request.Address) &&
        (!LimiterOf(request).TryConsume(request.QueueKey, 1, now) ||
         (isPassword && !m_passwords.TryConsume(request.Address, 1, now))))
        return Fail(429, TooFast, 429);
    // Password requests of an address share one queue. Otherwise one client with many guest accounts could take all
    // threads, and in the queue of unknown clients they would block new players and updates.
    if (isPassword) request.QueueKey += " password";
    return {};
}
RateLimiter& HttpService::LimiterOf(const HttpRequest& request) {
    return request.QueueKey == request.Address ? m_ofAddresses : m_ofPlayers;
}

// A small request may have a large answer, which takes the bandwidth that battles need.
void HttpService::OnSent(const HttpRequest& request, size_t bytes) {
    constexpr size_t BytesPerRequest = 2000; // bytes of an answer that costs one request
    if (bytes > BytesPerRequest && !m_services.Options.IsExempt(request.Address))
        LimiterOf(request).Charge(request.QueueKey, double(bytes) / BytesPerRequest, ServerClock::Steady());
}

// The access token, or the session token of a sign-in.
std::string HttpService::SecretOf(const HttpRequest& request) {
    if (request.Path == "/auth/anonymous" && request.Body.size() < MaxSessionRequest) try {
            return common::FromJson<SessionRequest>(request.Body).SessionToken;
        } catch (const common::DataError&) {
            return {};
        }
    return TokenOf(request);
}
bool HttpService::IsKnown(const std::string& hash) {
    std::lock_guard lock(m_knownLock);
    return m_known.contains(hash);
}
void HttpService::AddKnownHashes(int32_t user, const std::vector<std::string>& hashes) {
    std::lock_guard lock(m_knownLock);
    for (const std::string& hash : hashes)
        if (m_known.insert(hash).second) m_known.erase(m_hashes.Add(user, hash));
}
void HttpService::OnAccountDeleted(int32_t user) {
    std::lock_guard lock(m_knownLock);
    for (const std::string& hash : m_hashes.Remove(user)) m_known.erase(hash);
}

std::string HttpService::TokenOf(const HttpRequest& request) {
    constexpr std::string_view bearer = "Bearer ";
    const std::string text = request.Header("Authorization");
    return text.starts_with(bearer) ? text.substr(bearer.size()) : request.Header("user-token");
}

std::optional<HttpService::Answer> HttpService::AnswerFromCache(const HttpRequest& request) {
    constexpr std::string_view begin = "/match/ticket/", end = "/get";
    if (!request.Path.starts_with(begin) || !request.Path.ends_with(end) ||
        request.Path.size() < begin.size() + end.size())
        return {};
    const std::string id = request.Path.substr(begin.size(), request.Path.size() - begin.size() - end.size());
    const auto count = m_services.TicketStates.Count(TokenOf(request), id);
    if (!count) return {};
    return Ok(wire::TicketGetResponse{id, wire::MatchTicketState::Matching, {}, 0, *count, {}});
}

std::string HttpService::BaseUrl(const Call& call) const {
    return m_services.Options.IsBehindProxy ? "https://" + call.Request.Header("Host")
                                            : "http://" + call.Address() + ":" + std::to_string(m_port);
}

bool HttpService::MayCreateAccount(const HttpRequest& request) {
    return m_services.Options.IsExempt(request.Address) ||
           m_newAccounts.TryConsume(request.Address, 1, ServerClock::Steady());
}

bool HttpService::AddReport(const Call& call, const std::string& kind, std::string text) {
    const std::string& address = call.Request.Address;
    RateLimiter& limiter = kind == "Analytics" || kind == "Completions" ? m_events : m_reports;
    // Kinds are counted separately: crash reports of a phone network don't use up the limit of its players' feedback.
    const bool isLimited = !m_services.Options.IsExempt(address);
    if (isLimited && !limiter.TryConsume(kind + address, 1, ServerClock::Steady())) return false;
    m_services.Accounts.AddReport(kind, std::move(text));
    return true;
}

HttpService::Answer HttpService::Handle(const HttpRequest& request, const std::smatch& parts, const Route& route,
                                        std::optional<FaultRule>& rule) {
    const Access access = route.Access;
    const std::string token = TokenOf(request);
    std::string signIn;
    Account* account = access == Access::Anybody ? nullptr : m_services.Accounts.ByToken(token, &signIn);
    const int32_t user = account ? account->Data.UserId : 0;
    if (!rule) {
        rule = m_services.Faults.Match(request.Path, user);
        if (rule && rule->Do == "delay") return {}; // run again after the delay
    }
    if (rule && rule->Do == "refuse") return Fail(rule->Code, rule->Text, rule->Http);
    if (access != Access::Anybody && !account) return Fail(401, "You are not signed in.", 401);
    if (account) AddKnownHashes(user, {HashOf(token), signIn});
    Call call{request, parts, account, m_services.Options};
    auto run = [&] { return route.Run(call); };
    Answer answer =
        account && request.Method == "POST" ? AnswerOnce(m_services.Accounts, *account, request, run) : run();
    if (account) m_services.Accounts.Touch(user);
    answer.Change = m_services.SaveChanges();
    if (Account* player = m_services.Accounts.Find(user)) // the answer may confirm earlier changes, too
        answer.Change = player->LastChange = std::max(player->LastChange, answer.Change);
    return answer;
}

HttpService::Answer HttpService::Serve(const HttpRequest& request) {
    std::smatch parts;
    const std::string method = request.Method == "HEAD" ? "GET" : request.Method;
    const auto route = std::ranges::find_if(m_routes, [&](const Route& each) {
        return each.Method == method && (each.Pattern ? request.Path.starts_with(each.Path) &&
                                                            std::regex_match(request.Path, parts, *each.Pattern)
                                                      : each.Path == request.Path);
    });
    if (route == m_routes.end()) return NoAnswer(404);
    std::optional<FaultRule> rule;
    Answer answer;
    auto ask = [&] {
        try {
            m_services.Tasks.Run([&] { answer = Handle(request, parts, *route, rule); });
            if (auto work = std::exchange(answer.Work, nullptr)) answer = work();
        } catch (const common::DataError& error) {
            m_log.Warn("{0} {1}: {2}", request.Method, request.Path, ReasonOf(error));
            answer = NoAnswer(400);
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
            answer = NoAnswer(500);
        }
    };
    ask();
    if (!rule) return answer;
    if (!answer.File.empty()) answer.Body = common::ReadFile(std::exchange(answer.File, {})); // rules change Body
    if (rule->Do == "delay") {
        Sleep(rule->Ms);
        ask();
    }
    if (rule->Do == "silence") {
        Sleep(SilenceTime);
        answer.How = Answer::End::Closed;
    }
    if (rule->Do == "empty") answer.Body.clear();
    if (rule->Do == "rubbish")
        answer.Body = rule->Text.empty() ? "<html><body>Welcome to the hotel's network.</body></html>" : rule->Text;
    if (rule->Do == "cut") answer.How = Answer::End::Cut;
    return answer;
}

static HttpAnswer FindFile(std::filesystem::path folder, const std::string& name) {
    namespace fs = std::filesystem;
    if (folder.empty() && name == "version.txt")
        return {200, R"({"Date":"","AppVer":"0.0.1","ResVer":"0"})", "text/plain"};
    for (const char* redundant : {"//", "/.", ".."}) // resolving many redundant parts is slow
        if (('/' + name).find(redundant) != name.npos) folder.clear();
    std::error_code error;
    const fs::path file = folder.empty() ? fs::path() : fs::weakly_canonical(folder / name, error);
    const fs::path root = fs::weakly_canonical(folder, error);
    const bool isInside =
        !folder.empty() && std::mismatch(root.begin(), root.end(), file.begin(), file.end()).first == root.end();
    if (!isInside || !fs::is_regular_file(file, error)) return NoAnswer(404);
    return {.File = file.string()};
}

// Used by the client's updater. Without a folder of releases the version is older than any client.
void HttpService::AddFiles() {
    On("GET", "/.well-known/client_version_conf", Access::Anybody, [this](Call& call) {
        return Answer{.Work = [this, folder = m_services.Options.Cdn, releases = BaseUrl(call) + "/cdn"] {
            wire::GameUpdateConfig standard;
            standard.HotUpdateAndroidUrl = releases;
            standard.HotUpdateIOSUrl = releases;
            wire::GameUpdateConfig config = standard;
            const std::string file = FindFile(folder, "client_version_conf").File;
            try {
                if (!file.empty())
                    common::ReadJson(common::JsonDocument::Parse(common::ReadFile(file), file).Root(), config);
            } catch (const common::DataError& error) { // without an answer no phone could start the game
                m_log.Warn("{0}", ReasonOf(error));
                config = standard;
            }
            return Plain(config);
        }};
    });
    On("GET", "/cdn/(.+)", Access::Anybody, [this](Call& call) {
        return Answer{
            .Work = [folder = m_services.Options.Cdn, name = call.Match(1)] { return FindFile(folder, name); }};
    });
}

} // namespace server
