#include "client/net/http_manager.h"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <iomanip>
#include <random>
#include <sstream>

#include "client/framework/game_setting.h"
#include "client/framework/logger_manager.h"
#include "client/framework/time_utils.h"
#include "client/net/net_host.h"
#include "client/tables/game_asset_config.h"
#include "common/json_record.h"
#include "common/lifetimes.h"
#include "engine/net/web.h"
#include "engine/script/bind.h"
#include "lockstep/session/protocol.h"

namespace client {

using common::Task;
using engine::WebCall;
using engine::WebError;
using engine::WebReply;
using engine::WebRequest;

namespace {

// The answer envelope as JSON text; `data` is JSON already.
std::string AnswerText(bool success, std::string_view data, const std::string* message) {
    common::JsonWriter json(true);
    json.Object().Name("Success").Value(success).Name("Status").Value(0).Name("Data").Literal(data).Name("Message");
    message ? json.Value(std::string_view(*message)) : json.Null();
    return json.End().Text();
}
std::string Failure(const std::string& message) { return AnswerText(false, "null", &message); }

struct StatusName {
    int Status;
    const char *Name, *Phrase;
};
constexpr StatusName StatusNames[] = {
    {100, "Continue", "Continue"},
    {101, "SwitchingProtocols", "Switching Protocols"},
    {300, "MultipleChoices", "Multiple Choices"},
    {301, "MovedPermanently", "Moved Permanently"},
    {302, "Found", "Found"},
    {303, "SeeOther", "See Other"},
    {304, "NotModified", "Not Modified"},
    {305, "UseProxy", "Use Proxy"},
    {307, "TemporaryRedirect", "Temporary Redirect"},
    {308, "PermanentRedirect", "Permanent Redirect"},
    {400, "BadRequest", "Bad Request"},
    {401, "Unauthorized", "Unauthorized"},
    {402, "PaymentRequired", "Payment Required"},
    {403, "Forbidden", "Forbidden"},
    {404, "NotFound", "Not Found"},
    {405, "MethodNotAllowed", "Method Not Allowed"},
    {406, "NotAcceptable", "Not Acceptable"},
    {407, "ProxyAuthenticationRequired", "Proxy Authentication Required"},
    {408, "RequestTimeout", "Request Timeout"},
    {409, "Conflict", "Conflict"},
    {410, "Gone", "Gone"},
    {411, "LengthRequired", "Length Required"},
    {412, "PreconditionFailed", "Precondition Failed"},
    {413, "RequestEntityTooLarge", "Request Entity Too Large"},
    {414, "RequestUriTooLong", "Request-URI Too Long"},
    {415, "UnsupportedMediaType", "Unsupported Media Type"},
    {416, "RequestedRangeNotSatisfiable", "Requested Range Not Satisfiable"},
    {417, "ExpectationFailed", "Expectation Failed"},
    {422, "UnprocessableEntity", "Unprocessable Entity"},
    {426, "UpgradeRequired", "Upgrade Required"},
    {429, "TooManyRequests", "Too Many Requests"},
    {500, "InternalServerError", "Internal Server Error"},
    {501, "NotImplemented", "Not Implemented"},
    {502, "BadGateway", "Bad Gateway"},
    {503, "ServiceUnavailable", "Service Unavailable"},
    {504, "GatewayTimeout", "Gateway Timeout"},
    {505, "HttpVersionNotSupported", "HTTP Version Not Supported"},
};

std::string StatusText(const WebReply& reply) { // "NotFound-Not Found"
    const auto* known = std::ranges::find(StatusNames, reply.Status, &StatusName::Status);
    bool isKnown = known != std::end(StatusNames);
    std::string name = isKnown ? known->Name : std::to_string(reply.Status);
    return name + "-" + (reply.Reason.empty() && isKnown ? known->Phrase : reply.Reason);
}

bool IsEnvelope(const std::string& body) {
    return std::ranges::all_of(std::initializer_list<const char*>{"success", "status", "data", "message"},
                               [&](const char* word) { return body.find(word) != body.npos; });
}

// Whether the backend sent this reply. All others count as lost, such as the login page of a public Wi-Fi.
bool IsAnswer(const WebReply& reply) { return reply.Error == WebError::None && IsEnvelope(reply.Body); }
// The backend hasn't processed the request yet.
bool IsTooEarly(const WebReply& reply) { return IsAnswer(reply) && reply.Status == 503; }

void Log(const std::string& url, const std::string& text) { LoggerManager::UError(url, text); }

std::string ReadFailure(const std::string& url, const WebReply& reply) { // the result when no reply arrived
    Log(url, reply.ErrorText);
    return Failure(reply.Error == WebError::TimedOut ? HttpManager::GetTimeoutMessage(url, reply.ErrorText)
                                                     : "Unknown exception: " + reply.ErrorText);
}

// Seasons, offers and tasks change by the server's clock.
void ReadDate(const WebReply& reply) {
    std::tm date{};
    std::istringstream text{std::string(reply.Header("Date"))};
    if (text >> std::get_time(&date, "%a, %d %b %Y %H:%M:%S")) TimeUtils::SetServerTime(timegm(&date));
}

std::string ReadAnswer(const std::string& url, const WebReply& reply) { // the result of a backend call
    if (reply.Error != WebError::None) return ReadFailure(url, reply);
    if (IsAnswer(reply)) ReadDate(reply);
    if (reply.IsSuccess()) return reply.Body.empty() ? Failure("Request result is empty!") : reply.Body;
    std::string result = IsEnvelope(reply.Body) ? reply.Body : Failure(StatusText(reply));
    Log(url, result);
    return result;
}

std::string ReadOther(const std::string& url, const WebReply& reply) { // the result of a call to any other server
    if (reply.Error != WebError::None) return ReadFailure(url, reply);
    if (!reply.IsSuccess()) {
        std::string result = Failure(StatusText(reply));
        Log(url, result);
        return result;
    }
    if (reply.Body.empty()) return AnswerText(true, "null", nullptr);
    try {
        return AnswerText(true, common::ToCompactText(common::JsonDocument::Parse(reply.Body, url).Root()), nullptr);
    } catch (const common::DataError& error) {
        Log(url, error.what());
        return Failure(std::string("Unknown exception: ") + error.what());
    }
}

struct Counted { // counts a request in RequestCount while it is pending
    explicit Counted(bool isSilence) : Counts(!isSilence) {
        if (Counts) HttpManager::Instance().AddRequest(1);
    }
    Counted(const Counted&) = delete;
    ~Counted() {
        if (Counts) HttpManager::Instance().AddRequest(-1);
    }
    bool Counts;
};

// Resolves a relative URL reference.
std::string Resolve(const std::string& base, const std::string& path) {
    size_t host = base.find("://");
    size_t root = host == base.npos ? base.npos : base.find('/', host + 3);
    if (path.starts_with('/')) return base.substr(0, root) + path;
    return (root == base.npos ? base + "/" : base.substr(0, base.rfind('/') + 1)) + path;
}

Task<std::string> Completed(std::string text) { co_return text; }

// Retries a request until the backend answers, for up to 10 s: a phone that changes networks loses replies.
Task<WebReply> SendWithRetries(WebRequest request) {
    // In ms. The first timeout is short, as a dead connection reports no error.
    constexpr int32_t FirstTimeout = 5000, TotalTimeout = 10'000;
    using namespace std::chrono;
    const auto begin = steady_clock::now();
    const int32_t limit = request.Timeout;
    request.Timeout = std::min(limit, FirstTimeout);
    for (int32_t pause = 300;; pause = std::min(2 * pause, 2000)) {
        WebReply reply = co_await engine::SendWeb(request);
        const auto after = int32_t(duration_cast<milliseconds>(steady_clock::now() - begin).count()) + pause;
        if ((IsAnswer(reply) && !IsTooEarly(reply)) || after >= std::min(limit, TotalTimeout)) co_return reply;
        co_await common::Delay(pause);
        request.Timeout = limit - after;
    }
}

// A POST request without an answer. The server may have processed it, so a repetition is sent with the same idempotency
// key.
struct UnansweredCall {
    std::string Path, Body, IdempotencyKey;
};
std::vector<UnansweredCall>& UnansweredCalls() {
    static auto& calls = common::PerPlayer<std::vector<UnansweredCall>>();
    return calls;
}
std::string TakeIdempotencyKey(const std::string& path, const std::string& body) {
    std::vector<UnansweredCall>& calls = UnansweredCalls();
    auto open = std::ranges::find_if(calls, [&](const auto& each) { return each.Path == path && each.Body == body; });
    if (open == calls.end()) {
        std::random_device random;
        return std::to_string(uint64_t(random()) << 32 | random());
    }
    std::string key = std::move(open->IdempotencyKey);
    calls.erase(open);
    return key;
}

} // namespace

void HttpManager::SetBaseUrl(const std::string& url) {
    if (!url.starts_with("http://") && !url.starts_with("https://"))
        throw common::FormatError("\"" + url + "\" is no absolute address");
    m_baseUrl = url;
}

[[maybe_unused]] static const common::Connection s_applied = GameAssetConfig::Applied.Add([](const GameAssetConfig&) {
    const AssetApiData& profile = GameAssetConfig::apiData();
    // The server from the command line overrides the profile's URL.
    const std::string& started = GameSetting::ServerUrl();
    const std::string& url = started.empty() ? profile.url : started;
    HttpManager& http = HttpManager::Instance();
    if (!url.empty()) http.SetBaseUrl(url);
    http.ApiVersion = profile.version;
});

void HttpManager::SetRequestCount(int32_t count) { m_requestCount = std::max(count, 0); }
void HttpManager::AddRequest(int32_t change) {
    int32_t count = m_requestCount;
    while (!m_requestCount.compare_exchange_weak(count, std::max(count + change, 0))) {
    }
}

std::string HttpManager::ParseUrlParams(std::string url, std::string_view queryJson) {
    if (queryJson.empty()) return url;
    auto document = common::JsonDocument::Parse(std::string(queryJson), "query");
    char joint = '?';
    for (const common::JsonValue& each : document.Root().AsObject()) {
        std::string value(each.Text());
        if (each.GetKind() == common::JsonValue::Kind::Bool)
            value = each.AsBool() ? "true" : "false";
        else if (!each.IsText() && !each.IsNumber() && !each.IsNull())
            each.Fail("expected a plain value");
        url += joint + engine::EscapeUrl(each.Name()) + "=" + engine::EscapeUrl(value);
        joint = '&';
    }
    return url;
}

std::string HttpManager::GetTimeoutMessage(std::string_view url, std::string_view error) {
    std::string message = "Request timeout!";
    if (GameAssetConfig::IsTestText) message += " " + std::string(url) + " " + std::string(error);
    return message;
}

WebRequest HttpManager::Prepare(const char* method, const std::string& path) const {
    WebRequest request{.Url = Resolve(m_baseUrl, ApiVersion + "/client/" + path), .Method = method};
    request.Headers = {{"Accept", "application/json"},
                       {"protocol-version", std::to_string(lockstep::SessionProtocolVersion)}};
    if (!m_token.empty()) request.Headers.emplace_back("Authorization", "Bearer " + m_token);
    request.Timeout = Timeout * 1000;
    return request;
}
WebCall HttpManager::SendGet(const std::string& path, const std::string& queryJson, std::string& url) const {
    WebRequest request = Prepare("GET", path);
    url = request.Url = ParseUrlParams(request.Url, queryJson);
    return engine::SendWeb(std::move(request));
}
static void Fill(WebRequest& post, const std::string& bodyJson, const std::string& key) {
    post.Headers.emplace_back("Content-Type", "application/json");
    post.Headers.emplace_back("Idempotency-Key", key);
    post.Body = bodyJson;
}
WebCall HttpManager::SendPost(const std::string& path, const std::string& bodyJson, std::string& url) const {
    WebRequest request = Prepare("POST", path);
    Fill(request, bodyJson, TakeIdempotencyKey(path, bodyJson));
    url = request.Url;
    return engine::SendWeb(std::move(request));
}

Task<std::string> HttpManager::GetAsyncByTask(std::string path, std::string queryJson, bool isSilence) {
    Counted counted(isSilence);
    WebRequest request = Prepare("GET", path);
    request.Url = ParseUrlParams(request.Url, queryJson);
    WebReply reply = co_await SendWithRetries(request);
    co_return ReadAnswer(request.Url, reply);
}

// Asks the backend, once it can be reached again, whether it has processed a request that got no answer. Scripts get
// the result as the event "Late_Answer", with the path and the answer. The header Only-Answered keeps the backend from
// processing the request now, when the player may no longer want it.
static Task<> FetchLateAnswer(WebRequest request, UnansweredCall call) {
    auto isIt = [&](const UnansweredCall& each) { return each.IdempotencyKey == call.IdempotencyKey; };
    request.Headers.emplace_back("Only-Answered", "1");
    for (int32_t pause = 1000;; pause = std::min(2 * pause, 5000)) {
        co_await common::Delay(pause);
        if (std::ranges::none_of(UnansweredCalls(), isIt)) co_return; // the player repeated the request, or signed out
        for (auto& [name, value] : request.Headers)
            // The access token may have been renewed.
            if (name == "Authorization") value = "Bearer " + HttpManager::Instance().Token();
        WebReply reply = co_await engine::SendWeb(request);
        if (!IsAnswer(reply) || reply.Status == 401) continue;
        if (std::erase_if(UnansweredCalls(), isIt) > 0) Host().NotifyScripts("Late_Answer", {call.Path, reply.Body});
        co_return;
    }
}
Task<std::string> HttpManager::PostAsyncByTask(std::string path, std::string bodyJson, bool isSilence) {
    Counted counted(isSilence);
    const UnansweredCall call{path, bodyJson, TakeIdempotencyKey(path, bodyJson)};
    WebRequest request = Prepare("POST", path);
    Fill(request, bodyJson, call.IdempotencyKey);
    WebReply reply = co_await SendWithRetries(request);
    const bool isLost = !IsAnswer(reply);
    if (!m_token.empty() && (isLost || reply.Status == 401)) {
        constexpr size_t MaxOpen = 8; // limits the list while there is no network
        if (UnansweredCalls().size() == MaxOpen) UnansweredCalls().erase(UnansweredCalls().begin());
        UnansweredCalls().push_back(call);
    }
    if (isLost) FetchLateAnswer(request, call);
    co_return ReadAnswer(request.Url, reply);
}

Task<std::string> HttpManager::OtherGetAsyncByTask(std::string url, std::string queryJson, bool isSilence,
                                                   int32_t timeout) {
    Counted counted(isSilence);
    WebRequest request{.Url = ParseUrlParams(std::move(url), queryJson)};
    request.Timeout = (timeout == 0 ? Timeout : timeout) * 1000;
    std::string asked = request.Url;
    WebReply reply = co_await engine::SendWeb(std::move(request));
    co_return ReadOther(asked, reply);
}

// Blocks the frame until the answer has arrived.
template <class Send>
Task<std::string> HttpManager::Now(bool isSilence, const Callback& cb, Send send) {
    std::string url, answer;
    {
        Counted counted(isSilence);
        answer = ReadAnswer(url, send(url).Wait());
    }
    cb(answer);
    return Completed(std::move(answer));
}
Task<std::string> HttpManager::GetRequest(std::string path, std::string queryJson, bool isSilence, Callback cb) {
    if (!cb) return GetAsyncByTask(std::move(path), std::move(queryJson), isSilence);
    return Now(isSilence, cb, [&](std::string& url) { return SendGet(path, queryJson, url); });
}
Task<std::string> HttpManager::PostRequest(std::string path, std::string bodyJson, bool isSilence, Callback cb) {
    if (!cb) return PostAsyncByTask(std::move(path), std::move(bodyJson), isSilence);
    return Now(isSilence, cb, [&](std::string& url) { return SendPost(path, bodyJson, url); });
}

static common::Task<std::string> GetRequest(HttpManager& http, const std::string& path, const std::string& query,
                                            bool isSilence, HttpManager::Callback callback) {
    return http.GetRequest(path, query, isSilence, std::move(callback));
}
static common::Task<std::string> PostRequest(HttpManager& http, const std::string& path, const std::string& body,
                                             bool isSilence, HttpManager::Callback callback) {
    return http.PostRequest(path, body, isSilence, std::move(callback));
}
SCRIPT_TYPE(HttpManager)
    .Property("Token", &HttpManager::Token, &HttpManager::SetToken)
    .Function("GetRequest", &GetRequest)
    .Function("PostRequest", &PostRequest);

} // namespace client
