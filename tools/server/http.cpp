#include "tools/server/http.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/file.h"
#include "common/log.h"
#include "tools/server/http_call.h"
#include "tools/server/match_rooms.h"
#include "tools/server/team_rooms.h"

namespace tools {

static constexpr int CallsPerSecond = 30; // of one user
static constexpr double SignInCosts = 80; // calls: it makes an account, or hashes a password
static constexpr int SilenceTime = 60'000;
static constexpr size_t LongestSession = 256; // bytes of a request with nothing but its token

// What is wrong with a request, but nothing that stands in it: that may be a password, or lines for the log.
static std::string Reason(const common::DataError& error) {
    std::string reason = error.what();
    reason.resize(std::min({reason.size(), reason.find(" before '"), size_t(200)}));
    std::erase_if(reason, [](unsigned char letter) { return letter < 32 || letter == 127; });
    return reason;
}

HttpService::HttpService(Services& services, Admin& admin)
    : m_services(services),
      m_door(
          64, [this](HttpRequest& request) { return AnswerAtOnce(request); },
          [this](const HttpRequest& request) { return Serve(request); },
          [this](const HttpRequest& request, size_t bytes) { OnSent(request, bytes); }) {
    AddSignIn();
    AddAccounts();
    AddProfiles();
    AddPeople();
    AddSquads();
    AddRankings();
    AddPrizes();
    AddLobby();
    AddMatchmaking();
    AddFiles();
    AddAdmin(admin);
    services.Forgotten.Add([this](int32_t user) { Forget(user); }, this);
}
HttpService::~HttpService() {
    Stop();
    m_services.Forgotten.RemoveOwner(this);
}

bool HttpService::Bind(int port) {
    const ServerOptions& options = m_services.Options;
    if (!m_door.Bind(options.IsBehindProxy ? "127.0.0.1" : options.Address, port, options.IsBehindProxy)) return false;
    m_port = m_door.Port();
    return true;
}
void HttpService::Start() { // whoever has fought is known at once, or a stranger behind his address could keep him out
    std::map<std::pair<int64_t, std::string>, int32_t> sessions; // the newest last
    for (const auto& [hash, session] : m_services.Accounts.Sessions()) {
        const Account* account = m_services.Accounts.Find(session.User);
        if (account && account->Fights > 0) sessions[{session.Until, hash}] = session.User;
    }
    for (const auto& [session, user] : sessions) {
        m_known[session.second] = true;
        m_known.erase(m_hashes.Add(user, session.second));
    }
    m_door.Start();
}
void HttpService::Stop() {
    m_ends = true;
    m_door.End();
}
void HttpService::Sleep(int64_t ms) const {
    for (int64_t end = ServerClock::Steady() + ms * 1000; ServerClock::Steady() < end && !m_ends;)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

void HttpService::On(const std::string& method, const std::string& pattern, Access access, Pace pace, Handler handler) {
    std::optional<std::regex> parts;
    const size_t plain = pattern.find('(');
    if (plain != pattern.npos) parts = pattern;
    m_routes.push_back({method, pattern.substr(0, plain), std::move(parts), access, pace, std::move(handler)});
}

std::optional<HttpService::Answer> HttpService::AnswerAtOnce(HttpRequest& request) {
    if (auto answer = TellWaiting(request)) return answer;
    const std::string key = HashOf(SecretOf(request));
    const std::optional<bool> hasFought = HasFoughtWith(key);
    if (hasFought == true) request.Player = key;
    const double cost = request.Path.starts_with("/auth/") && request.Path != "/auth/name" ? SignInCosts : 1;
    Allowances& his = cost > 1 ? m_signIns : m_allowances; // floods mostly ask for something else
    if (m_services.Options.IsFree(request.Address) || his.Take(request.Address, cost, ServerClock::Steady()) ||
        (hasFought && TakesFromReserve(request, key)))
        return {};
    return Fail(429, "Not so fast, please.", 429);
}

// A small question may have a long answer, which fills the line that the battles need.
void HttpService::OnSent(const HttpRequest& request, size_t bytes) {
    constexpr size_t Usual = 500; // bytes
    if (bytes <= 2 * Usual || m_services.Options.IsFree(request.Address)) return;
    const double cost = double(bytes) / Usual;
    const int64_t now = ServerClock::Steady();
    for (Allowances* each : {&m_allowances, &m_novices}) each->Owe(request.Address, cost, now);
    m_reserves.Owe(HashOf(TokenOf(request)), cost / 4, now); // his own, in which he reads little else
}

// His token, or the session with which he signs in.
std::string HttpService::SecretOf(const HttpRequest& request) {
    if (request.Path == "/auth/anonymous" && request.Body.size() < LongestSession) try {
            return common::FromJson<SessionRequest>(request.Body).SessionToken;
        } catch (const common::DataError&) {
            return {};
        }
    return TokenOf(request);
}
std::optional<bool> HttpService::HasFoughtWith(const std::string& hash) {
    std::lock_guard lock(m_knownLock);
    auto known = m_known.find(hash);
    return known == m_known.end() ? std::nullopt : std::optional(known->second);
}
// A stranger who asks for anything all the time would shut out everybody who shares his address.
bool HttpService::TakesFromReserve(const HttpRequest& request, const std::string& hash) {
    const int64_t now = ServerClock::Steady();
    return m_reserves.Take(hash, 1, now) && (!request.Player.empty() || m_novices.Take(request.Address, 1, now));
}
void HttpService::Know(Account& who, const HttpRequest& request, const std::vector<std::string>& hashes) {
    if (m_services.Options.IsFree(request.Address)) return;
    m_services.Teams->Expect(request.Address), m_services.Matches->Expect(request.Address);
    std::lock_guard lock(m_knownLock);
    for (const std::string& hash : hashes)
        if (m_known.insert_or_assign(hash, who.Fights > 0).second) m_known.erase(m_hashes.Add(who.Data.UserId, hash));
}
void HttpService::ExpectKey(const std::string& key) {
    const Token* token = m_services.Accounts.ByKey(key);
    if (!token) return;
    const std::string old = m_keys.Add(token->User, key);
    auto tell = [&](UserPort& port) { port.ExpectKey(key), port.ForgetKey(old); };
    tell(*m_services.Teams), tell(*m_services.Matches);
}

void HttpService::Forget(int32_t user) {
    for (const std::string& key : m_keys.Forget(user))
        m_services.Teams->ForgetKey(key), m_services.Matches->ForgetKey(key);
    std::lock_guard lock(m_knownLock);
    for (const std::string& hash : m_hashes.Forget(user)) m_known.erase(hash);
}

std::string HttpService::TokenOf(const HttpRequest& request) {
    constexpr std::string_view bearer = "Bearer ";
    const std::string text = request.Header("Authorization");
    return text.starts_with(bearer) ? text.substr(bearer.size()) : request.Header("user-token");
}

std::optional<HttpService::Answer> HttpService::TellWaiting(const HttpRequest& request) {
    constexpr std::string_view begin = "/match/ticket/", end = "/get";
    if (!request.Path.starts_with(begin) || !request.Path.ends_with(end) ||
        request.Path.size() < begin.size() + end.size())
        return {};
    const std::string id = request.Path.substr(begin.size(), request.Path.size() - begin.size() - end.size());
    const auto count = m_services.Waiting.Count(request.Header("user-token"), id);
    if (!count) return {};
    return Ok(client::TicketGetResponse{id, client::MatchTicketState::Matching, {}, 0, *count, {}});
}

bool HttpService::MayCome(const HttpRequest& request, Allowances& newcomers) {
    return m_services.Options.IsFree(request.Address) || newcomers.Take(request.Address, 1, ServerClock::Steady());
}

void HttpService::KnowGuest(const Account& guest, const std::string& address) {
    constexpr size_t MostAddresses = 10'000, MostGuests = 300;
    if (m_guests.size() >= MostAddresses) m_guests.clear(); // then the newest ones may have to wait
    std::vector<int32_t>& guests = m_guests[address];
    if (guests.size() >= MostGuests) guests.erase(guests.begin());
    guests.push_back(guest.Data.UserId);
}
// Thousands may share an address, and one of them may ask for accounts all the time: the one goes that came last, but
// for those who may not have got into the lobby yet. So it is mostly his own.
bool HttpService::MakeRoomFor(const HttpRequest& request) {
    constexpr int64_t UntilInLobby = 20'000;
    std::vector<int32_t>& guests = m_guests[request.Address];
    std::erase_if(guests, [this](int32_t user) { return !m_services.Accounts.IsUnused(user); });
    const int64_t since = m_services.Clock.Now() - UntilInLobby;
    auto last = std::find_if(guests.rbegin(), guests.rend(), [&](int32_t user) {
        return m_services.Accounts.Find(user)->Since < since && m_services.IsAway(user);
    });
    if (last == guests.rend()) return false;
    m_services.Forget(*last);
    return true;
}

HttpService::Answer HttpService::Ask(const HttpRequest& request, const std::smatch& parts, const Route& route,
                                     std::optional<FaultRule>& rule) {
    std::unique_lock lock(m_services.Lock);
    const Access access = route.Who;
    std::string token = request.Header(access == Access::Player ? "user-token" : "Authorization");
    if (access == Access::Backend) token = token.starts_with("Bearer ") ? token.substr(7) : "";
    std::string signIn;
    Account* who = access == Access::Anybody ? nullptr : m_services.Accounts.ByToken(token, &signIn);
    const int32_t user = who ? who->Data.UserId : 0;
    if (!rule) {
        rule = m_services.Faults.Take(request.Path, user);
        if (rule && rule->Do == "delay") return {}; // he asks again
    }
    int64_t second = ServerClock::Steady() / 1'000'000;
    if (second != m_second) m_second = second, m_lastCalls.clear();
    if (rule && rule->Do == "refuse") return Fail(rule->Code, rule->Text, rule->Http);
    if (access != Access::Anybody && !who) return Fail(401, "You are not signed in.", 401);
    if (who && ++m_lastCalls[user] > CallsPerSecond) return Fail(429, "Not so fast, please.", 429);
    if (who) Know(*who, request, {HashOf(token), signIn});
    const bool isChange = access == Access::Backend;
    if (isChange) m_services.Accounts.Know(user);
    Call call{request, parts, lock, who, m_services.Options};
    auto run = [&] { return route.Run(call); };
    Answer answer = who && request.Method == "POST" ? AnswerOnce(m_services.Accounts, *who, request, run) : run();
    if (!lock.owns_lock()) return answer; // it was long work, and has changed nothing since
    if (isChange) m_services.Accounts.Touch(user);
    answer.Change = m_services.Note();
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
    if (route == m_routes.end()) return Fail(404, "The server can't answer this.", 404);
    std::optional<FaultRule> rule;
    Answer answer;
    auto ask = [&] {
        try {
            answer = Ask(request, parts, *route, rule);
        } catch (const common::DataError& error) {
            m_complaints.Add("{0} {1}: {2}", request.Method, request.Path, Reason(error));
            answer = Fail(400, "The request can't be read.", 400);
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
            answer = Fail(500, "The server has made a mistake.", 500);
        }
    };
    auto run = [&] { route->How == Pace::Slow ? ask() : m_services.Errands.Leave(ask); };
    run();
    if (!rule) return answer;
    if (!answer.File.empty()) answer.Body = common::ReadFile(std::exchange(answer.File, {})); // which may change
    if (rule->Do == "delay") Sleep(rule->Ms), run();
    if (rule->Do == "silence") Sleep(SilenceTime), answer.How = Answer::End::Closed;
    if (rule->Do == "empty") answer.Body.clear();
    if (rule->Do == "rubbish")
        answer.Body = rule->Text.empty() ? "<html><body>Welcome to the hotel's network.</body></html>" : rule->Text;
    if (rule->Do == "cut") answer.How = Answer::End::Cut;
    return answer;
}

// What the update looks for. Without a folder of releases the version is older than any game.
void HttpService::AddFiles() {
    On("GET", "/.well-known/client_version_conf", Access::Anybody, [](Call&) {
        return Answer{200, R"({"MinAndroidNativeVersion":"0.0.0","MinIOSNativeVersion":"0.0.0","GooglePlayUrl":"",)"
                           R"("AppStoreUrl":"","HotUpdateAndroidUrl":"","HotUpdateIOSUrl":""})"};
    });
    On("GET", "/cdn/(.+)", Access::Anybody, Pace::Slow, [this](Call& call) {
        namespace fs = std::filesystem;
        std::string name = call.Match(1);
        fs::path folder = m_services.Options.Cdn;
        call.Lock.unlock();
        if (folder.empty() && name == "version.txt")
            return Answer{200, R"({"Date":"","AppVer":"0.0.1","ResVer":"0"})", "text/plain"};
        for (const char* wordy : {"//", "/.", ".."}) // each part would be asked for
            if (('/' + name).find(wordy) != name.npos) folder.clear();
        std::error_code error;
        fs::path file = folder.empty() ? fs::path() : fs::weakly_canonical(folder / name, error);
        fs::path root = fs::weakly_canonical(folder, error);
        bool isInside =
            !folder.empty() && std::mismatch(root.begin(), root.end(), file.begin(), file.end()).first == root.end();
        if (!isInside || !fs::is_regular_file(file, error)) return Fail(404, "There is no such file.", 404);
        return Answer{.File = file.string()};
    });
}

} // namespace tools
