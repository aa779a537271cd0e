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

constexpr int64_t Second = 1'000'000; // in microseconds
constexpr int64_t IdleTimeout = 20 * Second, AnswerTimeout = 60 * Second;
constexpr int64_t FileTime = 3600 * Second, Never = std::numeric_limits<int64_t>::max();
constexpr size_t MaxHead = 8 * 1024, MaxPath = 1024;
constexpr size_t MaxBody = 8 * 1024;      // bytes; a list of a hundred friends has 1 KB, feedback up to 2
constexpr rlim_t MaxConnections = 14'000; // a local proxy has some 28,000 ephemeral ports
constexpr int MaxServed = 4;              // workers per owner: hashing a password is slow
constexpr rlim_t MaxAccepted = 5000;      // per poll; more than the usual backlog of 4096

std::string ValueOf(MHD_Connection* connection, MHD_ValueKind kind, const char* name) {
    const char* value = MHD_lookup_connection_value(connection, kind, name);
    return value ? value : "";
}

// The client's address in X-Forwarded-For: the last one, which the proxy added; the client may have forged the others.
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
    if (inet_pton(AF_INET6, told.c_str(), &address) != 1) return "127.0.0.1"; // not forwarded
    std::fill(address.s6_addr + 6, address.s6_addr + 16, uint8_t(0));         // one subscriber has a whole /48
    char text[INET6_ADDRSTRLEN] = {};
    inet_ntop(AF_INET6, &address, text, sizeof text);
    return text;
}

using Response = std::shared_ptr<MHD_Response>;

// Clients that download the same file share a response and its file descriptor.
Response FileOf(const std::string& name) { // null: no such file
    static std::mutex lock;
    static std::map<std::array<int64_t, 4>, std::weak_ptr<MHD_Response>> all;
    const int file = open(name.c_str(), O_RDONLY | O_CLOEXEC);
    struct stat about{};
    if (file < 0 || fstat(file, &about) != 0) return nullptr;
    const std::lock_guard guard(lock);
    std::erase_if(all, [](const auto& each) { return each.second.expired(); });
    auto& known = all[{int64_t(about.st_ino), about.st_size, about.st_mtim.tv_sec, about.st_mtim.tv_nsec}];
    Response response = known.lock();
    if (response) {
        close(file);
    } else {
        response = {MHD_create_response_from_fd64(uint64_t(about.st_size), file),
                    MHD_destroy_response}; // closes the file
        MHD_add_response_header(response.get(), "Content-Type", "application/octet-stream");
        MHD_add_response_header(response.get(), "Cache-Control", "no-cache");
        known = response;
    }
    return response;
}

Response ResponseOf(HttpAnswer& answer) { // refers to the answer until it is sent
    if (!answer.File.empty()) {
        if (Response file = FileOf(answer.File)) return file;
        answer.Http = 404; // deleted in the meantime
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

struct HttpListener::Client {
    void SetAnswer(HttpAnswer answer) {
        Answer = std::move(answer);
        Ready = ResponseOf(Answer);
    }
    int Socket = -1;
    std::string From;  // peer address; behind a proxy the proxy's
    int64_t Until = 0; // timeout
    HttpRequest Request;
    HttpAnswer Answer;
    Response Ready; // Answer, for libmicrohttpd
};

struct HttpListener::Library {
    static Client* ClientOf(MHD_Connection* connection) {
        return static_cast<Client*>(
            MHD_get_connection_info(connection, MHD_CONNECTION_INFO_SOCKET_CONTEXT)->socket_context);
    }
    static void Notify(void* listener, MHD_Connection* connection, void** client, MHD_ConnectionNotificationCode what) {
        if (what == MHD_CONNECTION_NOTIFY_CLOSED) {
            const std::unique_ptr<Client> gone(static_cast<Client*>(*client));
            return static_cast<HttpListener*>(listener)->OnClosed(*gone);
        }
        auto* added = new Client;
        *client = added;
        added->Socket = MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CONNECTION_FD)->connect_fd;
        const auto* from = reinterpret_cast<const sockaddr_in*>(
            MHD_get_connection_info(connection, MHD_CONNECTION_INFO_CLIENT_ADDRESS)->client_addr);
        char address[INET_ADDRSTRLEN] = {};
        inet_ntop(AF_INET, &from->sin_addr, address, sizeof address);
        added->From = address;
        static_cast<HttpListener*>(listener)->OnConnected(*added);
    }
    static MHD_Result Access(void* listener, MHD_Connection* connection, const char* path, const char* method,
                             const char*, const char* data, size_t* size, void** known) {
        Client& client = *ClientOf(connection);
        const bool isHead = std::exchange(*known, &client) == nullptr;
        if (isHead) { // a proxy reuses connections for different clients
            const bool isBehindProxy = static_cast<HttpListener*>(listener)->m_isBehindProxy;
            const std::string from = isBehindProxy ? ForwardedFor(connection) : client.From;
            client.Request = {method, path, {}, from, from, connection};
        }
        return static_cast<HttpListener*>(listener)->OnData(client, {data, std::exchange(*size, 0)}, isHead) ? MHD_YES
                                                                                                             : MHD_NO;
    }
    static void Complete(void* listener, MHD_Connection* connection, void**, MHD_RequestTerminationCode) {
        Client& client = *ClientOf(connection);
        client.Ready = nullptr;
        client.Request = {};
        client.Answer = {};
        static_cast<HttpListener*>(listener)->SetTimeout(client, IdleTimeout);
    }
};

HttpListener::HttpListener(size_t threads, Quick quick, Handler handler, Sent sent)
    : m_quick(std::move(quick)),
      m_handler(std::move(handler)),
      m_sent(std::move(sent)),
      m_count(threads),
      m_socket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)),
      m_wakeEvent(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {}
HttpListener::~HttpListener() {
    End();
    close(m_socket);
    close(m_wakeEvent);
}

bool HttpListener::Bind(const std::string& address, int port, bool isBehindProxy) {
    m_isBehindProxy = isBehindProxy;
    rlimit files{};
    getrlimit(RLIMIT_NOFILE, &files);
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
    m_maxConnections = std::min(files.rlim_cur / 4 * 3, MaxConnections); // leaves descriptors for files
    m_maxAccepted = std::min(files.rlim_cur / 8, MaxAccepted);
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    wanted.ai_flags = AI_PASSIVE;
    if (getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0) {
        errno = EADDRNOTAVAIL;
        return false;
    }
    const int yes = 1, unsent = 128 << 10; // bytes; the default may grow to megabytes per client
    setsockopt(m_socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
    setsockopt(m_socket, SOL_SOCKET, SO_SNDBUF, &unsent, sizeof unsent);
    const bool isFree = bind(m_socket, found->ai_addr, found->ai_addrlen) == 0 && listen(m_socket, SOMAXCONN) == 0;
    freeaddrinfo(found);
    if (isFree)
        m_daemon = MHD_start_daemon(
            MHD_USE_EPOLL | MHD_USE_NO_LISTEN_SOCKET | MHD_ALLOW_SUSPEND_RESUME, 0, nullptr, nullptr, &Library::Access,
            this, MHD_OPTION_NOTIFY_CONNECTION, &Library::Notify, this, MHD_OPTION_NOTIFY_COMPLETED, &Library::Complete,
            this, MHD_OPTION_CONNECTION_LIMIT, unsigned(m_maxConnections + m_maxAccepted),
            MHD_OPTION_CONNECTION_TIMEOUT, unsigned(IdleTimeout / Second), MHD_OPTION_CONNECTION_MEMORY_LIMIT, MaxHead,
            MHD_OPTION_SIGPIPE_HANDLED_BY_APP, 1, MHD_OPTION_END);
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
    for (size_t i = 0; i < m_count; ++i) m_workers.emplace_back([this] { Work(); });
}
void HttpListener::End() {
    {
        std::lock_guard lock(m_lock);
        m_ends = true;
    }
    m_changed.notify_all();
    for (std::thread& each : m_workers) each.join();
    m_workers.clear();
    {
        std::unique_lock lock(m_lock);
        m_changed.wait_for(lock, std::chrono::seconds(5), [this] { return m_uncommitted.empty(); });
    }
    OnCommitted(std::numeric_limits<int64_t>::max()); // suspended connections would block MHD_stop_daemon
    m_isDone = true;
    eventfd_write(m_wakeEvent, 1);
    if (m_thread.joinable()) m_thread.join();
    shutdown(m_socket, SHUT_RDWR);
    if (m_daemon) MHD_stop_daemon(std::exchange(m_daemon, nullptr));
}

void HttpListener::Serve() {
    (void)!nice(5); // of this thread only: battles have priority
    sigset_t pipe;
    sigemptyset(&pipe);
    sigaddset(&pipe, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe, nullptr); // from sendfile to a closed connection
    pollfd events[] = {{MHD_get_daemon_info(m_daemon, MHD_DAEMON_INFO_EPOLL_FD)->epoll_fd, POLLIN, 0},
                       {m_wakeEvent, POLLIN, 0},
                       {m_socket, POLLIN, 0}};
    while (!m_isDone) {
        MHD_UNSIGNED_LONG_LONG pause = 0;
        poll(events, std::size(events), MHD_get_timeout(m_daemon, &pause) ? int(std::min(pause, 500ull)) : 500);
        eventfd_t count;
        if (events[1].revents) eventfd_read(m_wakeEvent, &count);
        for (size_t i = 0; events[2].revents && i < m_maxAccepted; ++i) { // the library would accept only ten per call
            sockaddr_storage from;
            socklen_t size = sizeof from;
            const int client = accept4(m_socket, reinterpret_cast<sockaddr*>(&from), &size, SOCK_CLOEXEC);
            if (client < 0) break;
            MHD_add_connection(m_daemon, client, reinterpret_cast<sockaddr*>(&from), size);
        }
        MHD_run(m_daemon);
        while (!m_timeouts.empty() && m_timeouts.begin()->first < ServerClock::Steady())
            Disconnect(*m_timeouts.begin()->second);
    }
    for (int i = 0; i < 5; ++i) MHD_run(m_daemon); // sends the last answers
}

void HttpListener::Work() {
    (void)!nice(5);
    for (std::unique_lock lock(m_lock);;) {
        m_changed.wait(lock, [this] { return m_ends || !m_ready.empty(); });
        if (m_ready.empty()) return;
        std::string whose = std::move(m_ready.front());
        m_ready.pop_front();
        Queue& queue = m_queues[whose]; // not erased while Served > 0
        Client& client = *queue.Waiting.front();
        queue.Waiting.pop_front();
        if (++queue.Served < MaxServed && !queue.Waiting.empty()) m_ready.push_back(whose);
        lock.unlock();
        client.SetAnswer(m_handler(client.Request));
        lock.lock();
        if (queue.Served-- == MaxServed && !queue.Waiting.empty()) m_ready.push_back(whose);
        if (queue.Served == 0 && queue.Waiting.empty()) m_queues.erase(whose);
        if (client.Answer.Change > m_committed) {
            m_uncommitted.emplace(client.Answer.Change, &client);
            continue;
        }
        lock.unlock();
        Resume(client);
        lock.lock();
    }
}
void HttpListener::Resume(Client& client) {
    MHD_resume_connection(client.Request.Connection);
    eventfd_write(m_wakeEvent, 1);
}
void HttpListener::OnCommitted(int64_t change) {
    std::vector<Client*> clients;
    {
        std::lock_guard lock(m_lock);
        m_committed = std::max(m_committed, change);
        for (auto next = m_uncommitted.begin(); next != m_uncommitted.end() && next->first <= m_committed;) {
            clients.push_back(next->second);
            next = m_uncommitted.erase(next);
        }
    }
    for (Client* each : clients) Resume(*each);
    m_changed.notify_all(); // End waits for it
}

void HttpListener::SetTimeout(Client& client, int64_t time) {
    m_timeouts.erase({client.Until, &client});
    client.Until = time == Never ? Never : ServerClock::Steady() + time;
    m_timeouts.insert({client.Until, &client});
}
void HttpListener::Disconnect(Client& client) {
    const linger none{1, 0}; // reset: a proxy that doesn't read would keep its port occupied
    setsockopt(client.Socket, SOL_SOCKET, SO_LINGER, &none, sizeof none);
    shutdown(client.Socket, SHUT_RDWR); // libmicrohttpd notices, and closes the socket
    SetTimeout(client, Never);
}
void HttpListener::OnConnected(Client& client) {
    SetTimeout(client, IdleTimeout);
    m_clients[client.From].push_back(&client);
    if (m_timeouts.size() <= m_maxConnections) return;
    // Drops a random connection of the address with most of them. Dropping the oldest would let a flood push out all
    // others before their requests arrive.
    const auto sizeOf = [](const auto& each) { return each.second.size(); };
    const std::vector<Client*>& largest = std::ranges::max_element(m_clients, {}, sizeOf)->second;
    Disconnect(*largest[m_random() % largest.size()]);
}
void HttpListener::OnClosed(Client& client) {
    m_timeouts.erase({client.Until, &client});
    auto from = m_clients.find(client.From);
    std::erase(from->second, &client);
    if (from->second.empty()) m_clients.erase(from);
}

bool HttpListener::OnData(Client& client, std::string_view part, bool isHead) {
    if (isHead) {
        SetTimeout(client, IdleTimeout);
        // Clients never send chunked bodies, and libmicrohttpd would busy-wait over one with an endless chunk size.
        if (!client.Request.Header("Transfer-Encoding").empty()) return false;
        const bool isShort = client.Request.Path.size() <= MaxPath;
        if (isShort && std::strtoull(client.Request.Header("Content-Length").c_str(), nullptr, 10) <= MaxBody)
            return true;
        client.SetAnswer({isShort ? 413 : 414});
    }
    if (!part.empty()) {
        client.Request.Body += part;
        return client.Request.Body.size() <= MaxBody;
    }
    if (!client.Ready) {
        if (std::optional<HttpAnswer> answer = m_quick(client.Request)) {
            client.SetAnswer(*std::move(answer));
        } else {
            std::lock_guard lock(m_lock);
            if (m_ends) return false;
            SetTimeout(client, Never);
            MHD_suspend_connection(client.Request.Connection);
            Queue& queue = m_queues[client.Request.QueueKey];
            if (queue.Waiting.empty() && queue.Served < MaxServed) m_ready.push_back(client.Request.QueueKey);
            queue.Waiting.push_back(&client);
            m_changed.notify_one();
            return true; // called again once there is an answer
        }
    }
    m_sent(client.Request, client.Answer.Body.size());
    SetTimeout(client, client.Answer.File.empty() ? AnswerTimeout : FileTime);
    return MHD_queue_response(client.Request.Connection, unsigned(client.Answer.Http), client.Ready.get());
}

} // namespace server
