#include "engine/net/web.h"

#include <arpa/inet.h>
#include <curl/curl.h>
#include <netinet/tcp.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>
#include <thread>

#include "common/safe_file.h"
#include "common/text.h"

namespace engine {

using common::EqualsIgnoringCase, common::Trim;

namespace {

constexpr size_t MaxBody = 4 << 20; // bytes of a response in memory; a server could send them without end

std::mutex g_plainHostMutex;
std::string g_plainHost;

} // namespace

struct WebCall::State {
    WebRequest Request;
    WebReply Reply;
    common::TaskSource<WebReply> Source;
    common::Task<WebReply> Task = Source.GetTask();
    std::atomic<bool> IsOver = false;
    std::atomic<int64_t> Sent = 0, ToSend = 0, Received = 0, ToReceive = 0;

    // Used only by the worker thread.
    CURL* Curl = nullptr;
    curl_slist* Headers = nullptr;
    std::FILE* File = nullptr;
    std::string PartPath;
    char ErrorText[CURL_ERROR_SIZE] = {};

    ~State() { Close(); }
    void Close() {
        if (File) std::fclose(std::exchange(File, nullptr));
        if (!PartPath.empty()) std::remove(PartPath.c_str());
        PartPath.clear();
        curl_slist_free_all(std::exchange(Headers, nullptr));
        if (Curl) curl_easy_cleanup(std::exchange(Curl, nullptr));
    }
    void Finish(WebError error, std::string text) {
        if (IsOver) return;
        if (error == WebError::None && File) FinishFile(error, text);
        Close();
        Reply.Error = error;
        Reply.ErrorText = std::move(text);
        Source.SetResult(std::move(Reply));
        IsOver = true;
        IsOver.notify_all();
    }
    void FinishFile(WebError& error, std::string& text) {
        int problem = std::fclose(std::exchange(File, nullptr)) == 0 ? 0 : errno;
        if (problem == 0) problem = common::SafeFile::Commit(PartPath, Request.File);
        if (problem == 0) return PartPath.clear();
        common::SafeFile::ReportWriteFailure(problem);
        error = WebError::NotSaved;
        text = "The file can't be written: " + std::generic_category().message(problem);
    }
    bool OpenFile() {
        std::error_code code;
        std::filesystem::path path(Request.File);
        if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path(), code);
        static std::atomic<int> number = 0; // concurrent downloads of the same file use different temporary files
        PartPath = Request.File + ".part" + std::to_string(++number);
        File = std::fopen(PartPath.c_str(), "wb");
        if (!File) PartPath.clear();
        return File != nullptr;
    }

    static size_t OnHeader(char* data, size_t, size_t size, void* user) {
        WebReply& reply = static_cast<State*>(user)->Reply;
        std::string_view line = Trim({data, size});
        if (line.starts_with("HTTP/")) { // start of a response; redirects bring several
            reply = {};
            size_t code = std::min(line.find(' '), line.size()), phrase = line.find(' ', code + 1);
            reply.Status = std::atoi(std::string(line.substr(code)).c_str());
            if (phrase != line.npos) reply.Reason = Trim(line.substr(phrase));
        } else if (size_t colon = line.find(':'); colon != line.npos) {
            reply.Headers.emplace_back(Trim(line.substr(0, colon)), Trim(line.substr(colon + 1)));
        }
        return size;
    }
    static size_t OnBody(char* data, size_t, size_t size, void* user) {
        State& state = *static_cast<State*>(user);
        if (state.Request.File.empty() || state.Reply.Status < 200 || state.Reply.Status >= 300) {
            if (state.Reply.Body.size() + size > MaxBody) return 0;
            state.Reply.Body.append(data, size);
            return size;
        }
        if (!state.File && !state.OpenFile()) return 0;
        const size_t written = std::fwrite(data, 1, size, state.File);
        if (written < size) common::SafeFile::ReportWriteFailure(errno);
        return written;
    }
    // Large packets get lost behind some VPN and DSL routers, which don't tell the sender. Those of this size pass.
    static int OnSocket(void*, curl_socket_t socket, curlsocktype) {
        const int size = 1200;
        setsockopt(socket, IPPROTO_TCP, TCP_MAXSEG, &size, sizeof size); // for both directions
        return CURL_SOCKOPT_OK;
    }
    static int OnProgress(void* user, curl_off_t toReceive, curl_off_t received, curl_off_t toSend, curl_off_t sent) {
        State& state = *static_cast<State*>(user);
        state.ToReceive = toReceive;
        state.Received = received;
        state.ToSend = toSend;
        state.Sent = sent;
        return 0;
    }

    void Start() {
        Curl = curl_easy_init();
        auto set = [&](CURLoption option, auto value) { curl_easy_setopt(Curl, option, value); };
        set(CURLOPT_URL, Request.Url.c_str());
        // With HTTP/2, requests would share a kept connection, and all fail with it (LimitKeptConnection).
        set(CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        const bool isPlainAllowed = IsPlainAllowed();
        set(CURLOPT_PROTOCOLS_STR, isPlainAllowed ? "http,https" : "https");
        // Before the login to a public Wi-Fi, its login page answers instead of the server. Kept connections and
        // addresses would still lead there after the login. With HTTPS the page can't answer.
        if (isPlainAllowed) set(CURLOPT_MAXLIFETIME_CONN, 20L); // seconds for which a connection takes further requests
        set(CURLOPT_DNS_CACHE_TIMEOUT, 20L);
        // Servers with plain HTTP are near, and battles reach them directly, too. A proxy's own 127.0.0.1 is another
        // machine.
        if (isPlainAllowed) set(CURLOPT_NOPROXY, "*");
        // Redirects keep the protocol: after one from http to https, the next request, such as a sign-in, would go out
        // unencrypted again.
        set(CURLOPT_REDIR_PROTOCOLS_STR, EqualsIgnoringCase(Request.Url.substr(0, 5), "http:") ? "http" : "https");
        set(CURLOPT_FOLLOWLOCATION, 1L);
        set(CURLOPT_MAXREDIRS, 10L);
        set(CURLOPT_NOSIGNAL, 1L);
        set(CURLOPT_ERRORBUFFER, ErrorText);
        set(CURLOPT_TIMEOUT_MS, long(Request.Timeout));
        set(CURLOPT_PRIVATE, this);
        set(CURLOPT_SOCKOPTFUNCTION, &OnSocket);
        set(CURLOPT_HEADERFUNCTION, &OnHeader);
        set(CURLOPT_HEADERDATA, this);
        set(CURLOPT_WRITEFUNCTION, &OnBody);
        set(CURLOPT_WRITEDATA, this);
        set(CURLOPT_NOPROGRESS, 0L);
        set(CURLOPT_XFERINFOFUNCTION, &OnProgress);
        set(CURLOPT_XFERINFODATA, this);
        if (Request.Method != "GET") {
            set(CURLOPT_POSTFIELDSIZE_LARGE, curl_off_t(Request.Body.size()));
            set(CURLOPT_POSTFIELDS, Request.Body.c_str());
            if (Request.Method != "POST") set(CURLOPT_CUSTOMREQUEST, Request.Method.c_str());
            if (Request.Method == "HEAD") set(CURLOPT_NOBODY, 1L);
        }
        // A header without a value removes the library's default.
        for (const char* own : {"Accept", "Content-Type", "Expect"}) AddHeader(own, {});
        for (const auto& [name, value] : Request.Headers) AddHeader(name, value);
        set(CURLOPT_HTTPHEADER, Headers);
    }
    void AddHeader(const std::string& name, const std::string& value) {
        auto given = [&](const auto& header) { return EqualsIgnoringCase(header.first, name); };
        if (value.empty() && std::ranges::any_of(Request.Headers, given)) return;
        Headers = curl_slist_append(Headers, (name + ": " + value).c_str());
    }
    bool IsPlainAllowed() const {
        CURLU* url = curl_url();
        char* host = nullptr;
        if (curl_url_set(url, CURLUPART_URL, Request.Url.c_str(), 0) == CURLUE_OK)
            curl_url_get(url, CURLUPART_HOST, &host, 0);
        std::string name = host ? host : "";
        in_addr address{};
        const bool isLoopback = name == "localhost" ||
                                (inet_pton(AF_INET, name.c_str(), &address) == 1 && ntohl(address.s_addr) >> 24 == 127);
        curl_free(host);
        curl_url_cleanup(url);
        std::lock_guard lock(g_plainHostMutex);
        return isLoopback || (!name.empty() && EqualsIgnoringCase(name, g_plainHost));
    }
};

namespace {

using Call = std::shared_ptr<WebCall::State>;

class Worker {
  public:
    static Worker& Instance() {
        static Worker worker;
        return worker;
    }
    void Add(Call call) { Push(std::move(call), m_added); }
    void Cancel(Call call) { Push(std::move(call), m_cancelled); }

  private:
    Worker() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        m_multi = curl_multi_init();
        m_thread = std::thread([this] { Run(); });
    }
    ~Worker() {
        m_ends = true;
        curl_multi_wakeup(m_multi);
        m_thread.join();
        curl_multi_cleanup(m_multi);
    }

    void Push(Call call, std::vector<Call>& list) {
        {
            std::lock_guard lock(m_mutex);
            list.push_back(std::move(call));
        }
        curl_multi_wakeup(m_multi);
    }
    void Run() {
        while (!m_ends) {
            ProcessRequests();
            int running = 0, left = 0;
            curl_multi_perform(m_multi, &running);
            while (CURLMsg* message = curl_multi_info_read(m_multi, &left))
                if (message->msg == CURLMSG_DONE) Finish(message->easy_handle, message->data.result);
            curl_multi_poll(m_multi, nullptr, 0, 1000, nullptr);
        }
        while (!m_calls.empty()) End(m_calls.begin()->first, WebError::Cancelled, "Cancelled");
    }
    void ProcessRequests() {
        std::vector<Call> added, cancelled;
        {
            std::lock_guard lock(m_mutex);
            added.swap(m_added);
            cancelled.swap(m_cancelled);
        }
        for (Call& call : added) {
            call->Start();
            m_calls[call->Curl] = call;
            if (curl_multi_add_handle(m_multi, call->Curl) != CURLM_OK)
                End(call->Curl, WebError::Failed, "The request can't be started");
        }
        for (Call& call : cancelled)
            if (call->Curl) End(call->Curl, WebError::Cancelled, "Cancelled");
    }
    // Kept connections are dead once the device has another address. Without an acknowledgement they end after this
    // timeout, and the library repeats the request on a new one. New ones have the request's own timeout: a network may
    // be gone for longer.
    static void LimitKeptConnection([[maybe_unused]] CURL* curl) {
#ifdef TCP_USER_TIMEOUT
        const int timeout = 4000; // ms
        curl_socket_t socket = CURL_SOCKET_BAD;
        curl_easy_getinfo(curl, CURLINFO_ACTIVESOCKET, &socket);
        setsockopt(socket, IPPROTO_TCP, TCP_USER_TIMEOUT, &timeout, sizeof timeout);
#endif
    }
    void Finish(CURL* curl, CURLcode code) {
        LimitKeptConnection(curl);
        const char* text = m_calls[curl]->ErrorText;
        const bool isSaved = !m_calls[curl]->Request.File.empty();
        if (code == CURLE_OK) return End(curl, WebError::None, {});
        End(curl,
            code == CURLE_OPERATION_TIMEDOUT         ? WebError::TimedOut
            : code == CURLE_PEER_FAILED_VERIFICATION ? WebError::Untrusted
            : code == CURLE_WRITE_ERROR && isSaved   ? WebError::NotSaved
                                                     : WebError::Failed,
            *text ? text : curl_easy_strerror(code));
    }
    void End(CURL* curl, WebError error, std::string text) {
        Call call = std::move(m_calls.extract(curl).mapped());
        curl_multi_remove_handle(m_multi, curl);
        // Creates the file of an empty body, for which OnBody was never called.
        if (error == WebError::None && !call->Request.File.empty() && !call->File && call->Reply.Status / 100 == 2 &&
            !call->OpenFile()) {
            error = WebError::NotSaved;
            text = "The file can't be written";
        }
        call->Finish(error, std::move(text));
    }

    CURLM* m_multi;
    std::map<CURL*, Call> m_calls; // used only by the worker thread
    std::mutex m_mutex;
    std::vector<Call> m_added, m_cancelled;
    std::atomic<bool> m_ends = false;
    std::thread m_thread;
};

} // namespace

std::string_view WebReply::Header(std::string_view name) const {
    for (const auto& header : Headers)
        if (EqualsIgnoringCase(header.first, name)) return header.second;
    return {};
}

common::Task<WebReply> WebCall::GetTask() const { return m_state->Task; }
const WebReply& WebCall::Wait() const {
    m_state->IsOver.wait(false);
    return Reply();
}
WebProgress WebCall::Progress() const {
    return {m_state->Sent, m_state->ToSend, m_state->Received, m_state->ToReceive};
}
void WebCall::Cancel() const { Worker::Instance().Cancel(m_state); }

WebCall SendWeb(WebRequest request) {
    for (const auto& [name, value] : request.Headers)
        if ((name + value).find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
            throw common::FormatError("The header " + name + " contains a line break.");
    auto call = std::make_shared<WebCall::State>();
    call->Request = std::move(request);
    Worker::Instance().Add(call);
    return WebCall(call);
}

void AllowPlainHttp(std::string host) {
    std::lock_guard lock(g_plainHostMutex);
    g_plainHost = std::move(host);
}

std::string EscapeUrl(std::string_view text) {
    std::string out;
    for (char c : text) {
        bool stays = std::isalnum(uint8_t(c)) || std::string_view("-_.~").find(c) != std::string_view::npos;
        if (stays) {
            out += c;
            continue;
        }
        out += '%';
        out += "0123456789ABCDEF"[uint8_t(c) >> 4];
        out += "0123456789ABCDEF"[c & 15];
    }
    return out;
}

} // namespace engine
