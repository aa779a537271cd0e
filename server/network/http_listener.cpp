#include "server/network/http_listener.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <microhttpd.h>
#include <netdb.h>
#include <poll.h>
#include <strings.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <iterator>
#include <limits>
#include <map>
#include <memory>
#include <utility>

#include "server/base/clock.h"

namespace server {
namespace {

constexpr int64_t Second = 1'000'000; // of ServerClock::Steady()
constexpr int64_t IdleTime = 20 * Second, AnswerTime = 60 * Second;
constexpr int64_t FileTime = 3600 * Second, Never = std::numeric_limits<int64_t>::max();
constexpr size_t MaxHead = 8 * 1024, MaxPath = 1024;
constexpr size_t MaxBody = 8 * 1024;       // a list of a hundred friends has 1 KB, what somebody thinks of the game 2
constexpr rlim_t MostConnections = 14'000; // a proxy on this machine has some 28,000 ports for them
constexpr int MostServed = 4;              // of one owner at the same time: checking passwords takes long
constexpr rlim_t WaitingAtOnce = 5000;     // connections that come in a turn: as many as the system lets wait

std::string ValueOf(MHD_Connection* connection, MHD_ValueKind kind, const char* name) {
    const char* value = MHD_lookup_connection_value(connection, kind, name);
    return value ? value : "";
}

// Whose a request is, as the proxy says: last, behind whatever the caller himself has said of it.
std::string ForwardedFor(MHD_Connection* connection) {
    std::string told;
    auto take = [](void* last, MHD_ValueKind, const char* name, const char* value) {
        if (value && strcasecmp(name, "X-Forwarded-For") == 0) *static_cast<std::string*>(last) = value;
        return MHD_YES;
    };
    MHD_get_connection_values(connection, MHD_HEADER_KIND, take, &told);
    told.erase(0, told.rfind(',') + 1);
    told.erase(0, std::min(told.size(), told.find_first_not_of(' ')));
    if (told.starts_with("::ffff:")) told.erase(0, 7);
    in6_addr address{};
    if (inet_pton(AF_INET, told.c_str(), &address) == 1) return told;
    if (inet_pton(AF_INET6, told.c_str(), &address) != 1) return "127.0.0.1"; // it hasn't come through the proxy
    std::fill(address.s6_addr + 6, address.s6_addr + 16, uint8_t(0));         // one line may have all of these
    char text[INET6_ADDRSTRLEN] = {};
    inet_ntop(AF_INET6, &address, text, sizeof text);
    return text;
}

using Response = std::shared_ptr<MHD_Response>;

// All who are sent the same file share a response, and with it the file's descriptor.
Response FileOf(const std::string& name) { // nothing: there is none
    static std::mutex lock;
    static std::map<std::array<int64_t, 4>, std::weak_ptr<MHD_Response>> all;
    const int file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat about {};
    if (file < 0 || fstat(file, &about) != 0) return nullptr;
    const std::lock_guard guard(lock);
    std::erase_if(all, [](const auto& each) { return each.second.expired(); });
    auto& known = all[{int64_t(about.st_ino), about.st_size, about.st_mtim.tv_sec, about.st_mtim.tv_nsec}];
    Response response = known.lock();
    if (response) {
        close(file);
    } else {
        response = {MHD_create_response_from_fd64(uint64_t(about.st_size), file), MHD_destroy_response}; // closes it
        MHD_add_response_header(response.get(), "Content-Type", "application/octet-stream");
        MHD_add_response_header(response.get(), "Cache-Control", "no-cache");
        known = response;
    }
    return response;
}

Response ResponseOf(HttpAnswer& answer) { // which it needs until it is sent
    if (!answer.File.empty()) {
        if (Response file = FileOf(answer.File)) return file;
        answer.Http = 404; // it has just gone
    }
    const size_t size = answer.Body.size(), sent = answer.How == HttpAnswer::End::Cut ? size / 2 : size;
    MHD_Response* response = MHD_create_response_from_buffer(sent, answer.Body.data(), MHD_RESPMEM_PERSISTENT);
    if (sent < size) {
        MHD_set_response_options(response, MHD_RF_INSANITY_HEADER_CONTENT_LENGTH, MHD_RO_END);
        MHD_add_response_header(response, "Content-Length", std::to_string(size).c_str());
    }
    MHD_add_response_header(response, "Content-Type", answer.Type.c_str());
    MHD_add_response_header(response, "Cache-Control", "no-cache");
    if (answer.How != HttpAnswer::End::Whole) MHD_add_response_header(response, "Connection", "close");
    return {response, MHD_destroy_response};
}

} // namespace

std::string HttpRequest::Header(const char* name) const { return ValueOf(Connection, MHD_HEADER_KIND, name); }
std::string HttpRequest::Query(const char* name) const { return ValueOf(Connection, MHD_GET_ARGUMENT_KIND, name); }

// One connection.
struct HttpListener::Caller {
    void Say(HttpAnswer answer) {
        Answer = std::move(answer);
        Ready = ResponseOf(Answer);
    }
    int Socket = -1;
    std::string From;  // the address; behind a proxy it is nobody's
    int64_t Until = 0; // then he is sent away
    HttpRequest Request;
    HttpAnswer Answer;
    Response Ready; // the same for the library
};

struct HttpListener::Library {
    static Caller* CallerOf(MHD_Connection* connection) {
        return static_cast<Caller*>(
            MHD_get_connection_info(connection, MHD_CONNECTION_INFO_SOCKET_CONTEXT)->socket_context);
    }
    static void Notify(void* door, MHD_Connection* connection, void** caller, MHD_ConnectionNotificationCode what) {
        if (what == MHD_CONNECTION_NOTIFY_CLOSED) {
            const std::unique_ptr<Caller> gone(static_cast<Caller*>(*caller));
            return static_cast<HttpListener*>(door)->Go(*gone);
        }
        auto* added = new Caller;
        *caller = added;
        added->Socket = MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CONNECTION_FD)->connect_fd;
        const auto* from = reinterpret_cast<const sockaddr_in*>(
            MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CLIENT_ADDRESS)->client_addr);
        char address[INET_ADDRSTRLEN] = {};
        inet_ntop(AF_INET, &from->sin_addr, address, sizeof address);
        added->From = address;
        static_cast<HttpListener*>(door)->Come(*added);
    }
    static MHD_Result Access(void* door, MHD_Connection* connection, const char* path, const char* method, const char*,
                             const char* data, size_t* size, void** known) {
        Caller& caller = *CallerOf(connection);
        const bool isHead = std::exchange(*known, &caller) == nullptr;
        if (isHead) { // through a proxy each may be somebody else's
            const bool isBehindProxy = static_cast<HttpListener*>(door)->m_isBehindProxy;
            const std::string from = isBehindProxy ? ForwardedFor(connection) : caller.From;
            caller.Request = {method, path, {}, from, from, connection};
        }
        return static_cast<HttpListener*>(door)->Take(caller, {data, std::exchange(*size, 0)}, isHead) ? MHD_YES
                                                                                                       : MHD_NO;
    }
    static void Complete(void* door, MHD_Connection* connection, void**, MHD_RequestTerminationCode) {
        Caller& caller = *CallerOf(connection);
        caller.Ready = nullptr, caller.Request = {}, caller.Answer = {};
        static_cast<HttpListener*>(door)->Give(caller, IdleTime);
    }
};

HttpListener::HttpListener(size_t threads, Quick quick, Handler handler, Sent sent)
    : m_quick(std::move(quick)),
      m_handler(std::move(handler)),
      m_sent(std::move(sent)),
      m_count(threads),
      m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)),
      m_bell(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}
HttpListener::~HttpListener() {
    End();
    close(m_socket);
    close(m_bell);
}

bool HttpListener::Bind(const std::string& address, int port, bool isBehindProxy) {
    m_isBehindProxy = isBehindProxy;
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    m_most = std::min(files.rlim_cur / 4 * 3, MostConnections); // the rest is for files
    m_mostAtOnce = std::min(files.rlim_cur / 8, WaitingAtOnce);
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET, wanted.ai_socktype = SOCK_STREAM, wanted.ai_flags = AI_PASSIVE;
    if (getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0)
        return errno = EADDRNOTAVAIL, false;
    const int yes = 1, unsent = 128 << 10; // bytes that the system keeps for a caller; otherwise it may be megabytes
    setsockopt(m_socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    setsockopt(m_socket, SOL_SOCKET, SO_SNDBUF, &unsent, sizeof unsent);
    const bool isFree = bind(m_socket, found->ai_addr, found->ai_addrlen) == 0 && listen(m_socket, SOMAXCONN) == 0;
    freeaddrinfo(found);
    if (isFree)
        m_daemon = MHD_start_daemon(
            MHD_USE_EPOLL | MHD_USE_NO_LISTEN_SOCKET | MHD_ALLOW_SUSPEND_RESUME, 0, nullptr, nullptr, &Library::Access,
            this, MHD_OPTION_NOTIFY_CONNECTION, &Library::Notify, this, MHD_OPTION_NOTIFY_COMPLETED, &Library::Complete,
            this, MHD_OPTION_CONNECTION_LIMIT, unsigned(m_most + m_mostAtOnce), MHD_OPTION_CONNECTION_TIMEOUT,
            unsigned(IdleTime / Second), MHD_OPTION_CONNECTION_MEMORY_LIMIT, MaxHead, MHD_OPTION_SIGPIPE_HANDLED_BY_APP,
            1, MHD_OPTION_END);
    return m_daemon != nullptr;
}
int HttpListener::Port() const {
    sockaddr_in own{};
    socklen_t size = sizeof own;
    getsockname(m_socket, reinterpret_cast<sockaddr*>(&own), &size);
    return ntohs(own.sin_port);
}

void HttpListener::Start() {
    m_thread = std::thread([this] { Serve(); });
    for (size_t i = 0; i < m_count; ++i) m_others.emplace_back([this] { AnswerOthers(); });
}
void HttpListener::End() {
    {
        std::lock_guard lock(m_lock);
        m_ends = true;
    }
    m_wake.notify_all();
    for (std::thread& each : m_others) each.join();
    m_others.clear();
    {
        std::unique_lock lock(m_lock);
        m_wake.wait_for(lock, std::chrono::seconds(5), [this] { return m_confirmed.empty(); });
    }
    OnKept(std::numeric_limits<int64_t>::max()); // none may be left
    m_isDone = true;
    eventfd_write(m_bell, 1);
    if (m_thread.joinable()) m_thread.join();
    shutdown(m_socket, SHUT_RDWR);
    if (m_daemon) MHD_stop_daemon(std::exchange(m_daemon, nullptr));
}

void HttpListener::Serve() {
    (void)!nice(5); // this thread alone: battles go first
    sigset_t pipe;
    sigemptyset(&pipe), sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr); // files to somebody who has gone
    pollfd events[] = {{MHD_get_daemon_info(m_daemon, MHD_DAEMON_INFO_EPOLL_FD)->epoll_fd, POLLIN, 0},
                       {m_bell, POLLIN, 0},
                       {m_socket, POLLIN, 0}};
    while (!m_isDone) {
        MHD_UNSIGNED_LONG_LONG pause = 0;
        poll(events, std::size(events), MHD_get_timeout(m_daemon, &pause) ? int(std::min(pause, 500ull)) : 500);
        eventfd_t rung;
        if (events[1].revents) eventfd_read(m_bell, &rung);
        for (size_t i = 0; events[2].revents && i < m_mostAtOnce; ++i) { // the library itself would take ten in a turn
            sockaddr_storage from;
            socklen_t size = sizeof from;
            const int caller = accept4(m_socket, reinterpret_cast<sockaddr*>(&from), &size, SOCK_CLOEXEC);
            if (caller < 0) break;
            MHD_add_connection(m_daemon, caller, reinterpret_cast<sockaddr*>(&from), size);
        }
        MHD_run(m_daemon);
        while (!m_order.empty() && m_order.begin()->first < ServerClock::Steady()) SendAway(*m_order.begin()->second);
    }
    for (int i = 0; i < 5; ++i) MHD_run(m_daemon); // the last answers
}

void HttpListener::AnswerOthers() {
    (void)!nice(5);
    for (std::unique_lock lock(m_lock);;) {
        m_wake.wait(lock, [this] { return m_ends || !m_turns.empty(); });
        if (m_turns.empty()) return;
        std::string whose = std::move(m_turns.front());
        m_turns.pop_front();
        Line& line = m_lines[whose]; // stays while it is served
        Caller& caller = *line.Waiting.front();
        line.Waiting.pop_front();
        if (++line.Served < MostServed && !line.Waiting.empty()) m_turns.push_back(whose);
        lock.unlock();
        caller.Say(m_handler(caller.Request));
        lock.lock();
        if (line.Served-- == MostServed && !line.Waiting.empty()) m_turns.push_back(whose);
        if (line.Served == 0 && line.Waiting.empty()) m_lines.erase(whose);
        if (caller.Answer.Change > m_kept) {
            m_confirmed.emplace(caller.Answer.Change, &caller);
            continue;
        }
        lock.unlock();
        Resume(caller);
        lock.lock();
    }
}
void HttpListener::Resume(Caller& caller) {
    MHD_resume_connection(caller.Request.Connection);
    eventfd_write(m_bell, 1);
}
void HttpListener::OnKept(int64_t change) {
    std::vector<Caller*> callers;
    {
        std::lock_guard lock(m_lock);
        m_kept = std::max(m_kept, change);
        for (auto next = m_confirmed.begin(); next != m_confirmed.end() && next->first <= m_kept;) {
            callers.push_back(next->second);
            next = m_confirmed.erase(next);
        }
    }
    for (Caller* each : callers) Resume(*each);
    m_wake.notify_all(); // who ends waits for it
}

void HttpListener::Give(Caller& caller, int64_t time) {
    m_order.erase({caller.Until, &caller});
    caller.Until = time == Never ? Never : ServerClock::Steady() + time;
    m_order.insert({caller.Until, &caller});
}
void HttpListener::SendAway(Caller& caller) {
    const linger none{1, 0}; // a proxy that doesn't read just now would keep the port for it
    setsockopt(caller.Socket, SOL_SOCKET, SO_LINGER, &none, sizeof none);
    shutdown(caller.Socket, SHUT_RDWR); // the library sees it, and closes it
    Give(caller, Never);
}
void HttpListener::Come(Caller& caller) {
    Give(caller, IdleTime);
    m_callers[caller.From].push_back(&caller);
    if (m_order.size() <= m_most) return;
    // Where most come from one goes for him, by lot: if always the oldest had to go, whoever comes all the time would
    // push out all others before their first words are here.
    const auto sizeOf = [](const auto& each) { return each.second.size(); };
    const std::vector<Caller*>& most = std::ranges::max_element(m_callers, {}, sizeOf)->second;
    SendAway(*most[m_lot() % most.size()]);
}
void HttpListener::Go(Caller& caller) {
    m_order.erase({caller.Until, &caller});
    auto from = m_callers.find(caller.From);
    std::erase(from->second, &caller);
    if (from->second.empty()) m_callers.erase(from);
}

bool HttpListener::Take(Caller& caller, std::string_view part, bool isHead) {
    if (isHead) {
        Give(caller, IdleTime);
        // No game sends a body in pieces; the library never rests over one whose length doesn't end.
        if (!caller.Request.Header("Transfer-Encoding").empty()) return false;
        const bool isShort = caller.Request.Path.size() <= MaxPath;
        if (isShort && std::strtoull(caller.Request.Header("Content-Length").c_str(), nullptr, 10) <= MaxBody)
            return true;
        caller.Say({isShort ? 413 : 414});
    }
    if (!part.empty()) {
        caller.Request.Body += part;
        return caller.Request.Body.size() <= MaxBody;
    }
    if (!caller.Ready) {
        if (std::optional<HttpAnswer> answer = m_quick(caller.Request)) {
            caller.Say(*std::move(answer));
        } else {
            std::lock_guard lock(m_lock);
            if (m_ends) return false;
            Give(caller, Never);
            MHD_suspend_connection(caller.Request.Connection);
            Line& line = m_lines[caller.Request.Whose];
            if (line.Waiting.empty() && line.Served < MostServed) m_turns.push_back(caller.Request.Whose);
            line.Waiting.push_back(&caller);
            m_wake.notify_one();
            return true; // he comes again with his answer
        }
    }
    m_sent(caller.Request, caller.Answer.Body.size());
    Give(caller, caller.Answer.File.empty() ? AnswerTime : FileTime);
    return MHD_queue_response(caller.Request.Connection, unsigned(caller.Answer.Http), caller.Ready.get());
}

} // namespace server
