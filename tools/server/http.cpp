#include "tools/server/http.h"

#include <filesystem>

#include "common/log.h"
#include "tools/server/http_call.h"
#include "tools/server/http_door.h"

namespace tools {

static constexpr size_t MaxBody = 64 * 1024;
static constexpr int CallsPerSecond = 30; // of one user
static constexpr int SilenceTime = 60'000;

// What is wrong with a request, but nothing that stands in it: that may be a password, or lines for the log.
static std::string Reason(const common::DataError& error) {
    std::string reason = error.what();
    reason.resize(std::min({reason.size(), reason.find(" before '"), size_t(200)}));
    std::erase_if(reason, [](unsigned char letter) { return letter < 32 || letter == 127; });
    return reason;
}

static bool IsOwnMachine(const std::string& address) { return address.starts_with("127."); }

HttpService::HttpService(Services& services, Admin& admin)
    : m_services(services), m_server(std::make_unique<HttpDoor>(64)) {
    m_server->set_tcp_nodelay(true);
    m_server->set_payload_max_length(MaxBody);
    m_server->set_pre_routing_handler([this](const httplib::Request& request, httplib::Response& reply) {
        if (TellWaiting(request, reply)) return httplib::Server::HandlerResponse::Handled;
        // The limit doesn't cover bodies in pieces, and a POST without a length would be waited for.
        if (request.method == "GET" || request.method == "HEAD" ||
            (request.has_header("Content-Length") && !request.has_header("Transfer-Encoding")))
            return httplib::Server::HandlerResponse::Unhandled;
        reply.status = 411;
        reply.set_header("Connection", "close");
        return httplib::Server::HandlerResponse::Handled;
    });
    m_server->set_error_handler([](const httplib::Request&, httplib::Response& reply) {
        if (reply.body.empty())
            reply.set_content(Fail(reply.status, "The server can't answer this.").Body, "application/json");
    });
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
}
HttpService::~HttpService() { Stop(); }

bool HttpService::Bind(int port) {
    const std::string& address = m_services.Options.Address;
    m_port = port == 0 ? m_server->bind_to_any_port(address) : m_server->bind_to_port(address, port) ? port : -1;
    return m_port > 0;
}
void HttpService::Start() {
    m_thread = std::thread([this] { m_server->listen_after_bind(); });
    while (!m_server->is_running()) std::this_thread::yield();
    m_server->Widen();
}
void HttpService::Stop() {
    m_ends = true;
    m_server->stop();
    if (m_thread.joinable()) m_thread.join();
    m_server->End();
}
void HttpService::Sleep(int64_t ms) const {
    for (int64_t end = ServerClock::Steady() + ms * 1000; ServerClock::Steady() < end && !m_ends;)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

void HttpService::On(const std::string& method, const std::string& pattern, Access access, Pace pace, Handler handler) {
    auto serve = [this, access, pace, handler = std::move(handler)](const httplib::Request& request,
                                                                    httplib::Response& reply) {
        Serve(request, reply, access, pace, handler);
    };
    method == "GET" ? m_server->Get(pattern, serve) : m_server->Post(pattern, serve);
}

bool HttpService::TellWaiting(const httplib::Request& request, httplib::Response& reply) {
    constexpr std::string_view begin = "/match/ticket/", end = "/get";
    if (!request.path.starts_with(begin) || !request.path.ends_with(end) ||
        request.path.size() < begin.size() + end.size() ||
        request.get_header_value("Content-Length") != "0") // nobody would read a body
        return false;
    const std::string id = request.path.substr(begin.size(), request.path.size() - begin.size() - end.size());
    const auto count = m_services.Waiting.Count(request.get_header_value("user-token"), id);
    if (!count) return false;
    const client::TicketGetResponse answer{id, client::MatchTicketState::Matching, {}, 0, *count, {}};
    reply.status = 200;
    reply.set_header("Cache-Control", "no-cache");
    reply.set_content(Ok(answer).Body, "application/json");
    return true;
}

HttpService::Answer HttpService::Ask(const httplib::Request& request, Access access, const Handler& handler,
                                     std::optional<FaultRule>& rule) {
    std::unique_lock lock(m_services.Lock);
    std::string token = request.get_header_value(access == Access::Player ? "user-token" : "Authorization");
    if (access == Access::Backend) token = token.starts_with("Bearer ") ? token.substr(7) : "";
    Account* who = access == Access::Anybody ? nullptr : m_services.Accounts.ByToken(token);
    const int32_t user = who ? who->Data.UserId : 0;
    if (!rule) {
        rule = m_services.Faults.Take(request.path, user);
        if (rule && rule->Do == "delay") return {}; // he asks again
    }
    int64_t second = ServerClock::Steady() / 1'000'000;
    if (second != m_second) m_second = second, m_lastCalls.clear();
    if (rule && rule->Do == "refuse") return Fail(rule->Code, rule->Text, rule->Http);
    if (access != Access::Anybody && !who) return Fail(401, "You are not signed in.", 401);
    if ((who || !IsOwnMachine(request.remote_addr)) &&
        ++m_lastCalls[who ? std::to_string(user) : request.remote_addr] > CallsPerSecond)
        return Fail(429, "Not so fast, please.", 429);
    Call call{request, lock, who, m_services.Options};
    return handler(call);
}

void HttpService::Serve(const httplib::Request& request, httplib::Response& reply, Access access, Pace pace,
                        const Handler& handler) {
    std::optional<FaultRule> rule;
    Answer answer;
    auto ask = [&] {
        try {
            answer = Ask(request, access, handler, rule);
        } catch (const common::DataError& error) {
            common::SimLog::Warn("{0} {1}: {2}", request.method, request.path, Reason(error));
            answer = Fail(400, "The request can't be read.", 400);
        } catch (const std::exception& error) {
            common::SimLog::Exception(error);
            answer = Fail(500, "The server has made a mistake.", 500);
        }
    };
    auto run = [&] { pace == Pace::Slow ? ask() : m_services.Errands.Leave(ask); };
    run();
    if (rule && rule->Do == "delay") Sleep(rule->Ms), run();

    reply.status = answer.Http;
    reply.set_header("Cache-Control", "no-cache");
    if (rule && rule->Do == "silence") {
        Sleep(SilenceTime);
        reply.set_header("Connection", "close");
    }
    if (rule && rule->Do == "empty") answer.Body.clear();
    if (rule && rule->Do == "rubbish")
        answer.Body = rule->Text.empty() ? "<html><body>Welcome to the hotel's network.</body></html>" : rule->Text;
    if (rule && rule->Do == "cut") {
        std::string half = answer.Body.substr(0, answer.Body.size() / 2);
        reply.set_content_provider(std::max<size_t>(answer.Body.size(), 2), answer.Type,
                                   [half](size_t offset, size_t, httplib::DataSink& sink) {
                                       return offset == 0 && !half.empty() && sink.write(half.data(), half.size());
                                   });
        return;
    }
    reply.set_content(answer.Body, answer.Type);
}

// What the update looks for. Without a folder of releases the version is older than any game.
void HttpService::AddFiles() {
    On("GET", "/\\.well-known/client_version_conf", Access::Anybody, [](Call&) {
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
        std::error_code error;
        fs::path file = folder.empty() ? fs::path() : fs::weakly_canonical(folder / name, error);
        fs::path root = fs::weakly_canonical(folder, error);
        bool isInside =
            !folder.empty() && std::mismatch(root.begin(), root.end(), file.begin(), file.end()).first == root.end();
        if (!isInside || !fs::is_regular_file(file, error)) return Fail(404, "There is no such file.", 404);
        std::string body;
        httplib::detail::read_file(file.string(), body);
        return Answer{200, std::move(body), "application/octet-stream"};
    });
}

} // namespace tools
