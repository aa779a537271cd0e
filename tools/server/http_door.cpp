#include "tools/server/http_door.h"

#include <arpa/inet.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "tools/server/clock.h"

namespace tools {
namespace {

constexpr int64_t RequestTime = 10'000'000, IdleTime = 30'000'000; // microseconds
constexpr int64_t AnswerTime = 60'000'000;
constexpr size_t MostOfAnAddress = 100; // that wait; the oldest goes
constexpr size_t MaxHead = 16 * 1024, MaxRequest = 128 * 1024;
constexpr int Backlog = 512;

// The library's threads would wait for what comes from a connection; here nothing has to be waited for.
class AtOnce final : public httplib::TaskQueue {
  public:
    void enqueue(std::function<void()> run) override { run(); }
    void shutdown() override {}
};

// Whether all is there that the library reads. Without a length it reads no body.
bool IsWhole(const std::string& request) {
    const size_t end = request.find("\r\n\r\n");
    if (end == std::string::npos) return request.size() > MaxHead; // it will refuse that
    size_t length = 0;
    for (size_t line = request.find("\r\n"); line < end; line = request.find("\r\n", line + 2))
        if (strncasecmp(&request[line + 2], "Content-Length:", 15) == 0)
            length = size_t(std::strtoul(&request[line + 17], nullptr, 10));
    return length > MaxRequest || request.size() >= end + 4 + length || request.size() > MaxRequest;
}

} // namespace

// One caller: what he has sent, and the way back to him.
class HttpDoor::Stream final : public httplib::Stream {
  public:
    explicit Stream(Caller& caller) : m_caller(caller), m_until(ServerClock::Steady() + AnswerTime) {}
    bool is_readable() const override { return m_read < m_caller.In.size(); }
    bool is_writable() const override { return ServerClock::Steady() < m_until; }
    ssize_t read(char* to, size_t size) override {
        size = std::min(size, m_caller.In.size() - m_read);
        std::memcpy(to, m_caller.In.data() + m_read, size);
        m_read += size;
        return ssize_t(size);
    }
    ssize_t write(const char* from, size_t size) override {
        return is_writable() ? send(m_caller.Socket, from, size, MSG_NOSIGNAL) : -1;
    }
    void get_remote_ip_and_port(std::string& ip, int& port) const override {
        ip = m_caller.Address, port = m_caller.Port;
    }
    void get_local_ip_and_port(std::string&, int&) const override {}
    socket_t socket() const override { return m_caller.Socket; }
    size_t Taken() const { return m_read; }

  private:
    Caller& m_caller;
    const int64_t m_until;
    size_t m_read = 0;
};

HttpDoor::HttpDoor(size_t threads)
    : m_watch(epoll_create1(EPOLL_CLOEXEC)), m_pool(std::make_unique<httplib::ThreadPool>(threads)) {
    new_task_queue = [] { return new AtOnce; };
    m_thread = std::thread([this] { Run(); });
}
HttpDoor::~HttpDoor() {
    End();
    close(m_watch);
}
void HttpDoor::End() {
    if (m_ends.exchange(true)) return;
    m_thread.join();
    m_pool->shutdown();
    for (const auto& [socket, caller] : m_waiting) close(socket);
    m_waiting.clear(), m_fromAddress.clear();
}
void HttpDoor::Widen() { ::listen(svr_sock_, Backlog); }

// Somebody has come.
bool HttpDoor::process_and_close_socket(socket_t socket) {
    sockaddr_in from{};
    socklen_t size = sizeof from;
    getpeername(socket, reinterpret_cast<sockaddr*>(&from), &size);
    char address[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
    const timeval patience{5, 0}; // with whoever doesn't take his answer
    setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &patience, sizeof patience);
    Wait({socket, address, ntohs(from.sin_port), {}, ServerClock::Steady()});
    return true;
}

void HttpDoor::Wait(Caller caller) {
    const int socket = caller.Socket;
    std::lock_guard lock(m_lock);
    std::vector<int>& others = m_fromAddress[caller.Address];
    if (others.size() >= MostOfAnAddress)
        close(
            Take(*std::ranges::min_element(others, {}, [this](int each) { return m_waiting.at(each).Since; })).Socket);
    others.push_back(socket);
    m_waiting[socket] = std::move(caller);
    epoll_event event{EPOLLIN | EPOLLRDHUP, {}};
    event.data.fd = socket;
    epoll_ctl(m_watch, EPOLL_CTL_ADD, socket, &event);
}

HttpDoor::Caller HttpDoor::Take(int socket) {
    Caller caller = std::move(m_waiting.extract(socket).mapped());
    auto from = m_fromAddress.find(caller.Address);
    std::erase(from->second, socket);
    if (from->second.empty()) m_fromAddress.erase(from);
    return caller;
}

bool HttpDoor::Read(Caller& caller) const {
    char part[16384];
    const ssize_t size = recv(caller.Socket, part, sizeof part, MSG_DONTWAIT);
    if (size <= 0) return size < 0 && (errno == EAGAIN || errno == EINTR);
    if (caller.In.empty()) caller.Since = ServerClock::Steady();
    caller.In.append(part, size_t(size));
    return true;
}

void HttpDoor::Run() {
    epoll_event events[64];
    int64_t looked = 0;
    while (!m_ends) {
        const int count = epoll_wait(m_watch, events, std::size(events), 50);
        std::lock_guard lock(m_lock);
        for (int i = 0; i < count; ++i) {
            auto found = m_waiting.find(events[i].data.fd);
            if (found == m_waiting.end()) continue;
            const bool isHere = Read(found->second);
            if (isHere && !IsWhole(found->second.In)) continue;
            epoll_ctl(m_watch, EPOLL_CTL_DEL, found->first, nullptr);
            auto caller = std::make_shared<Caller>(Take(found->first));
            if (isHere)
                m_pool->enqueue([this, caller] { Answer(std::move(*caller)); });
            else
                close(caller->Socket);
        }
        if (ServerClock::Steady() - looked < 500'000) continue;
        looked = ServerClock::Steady();
        SendAwaySlow();
    }
}

void HttpDoor::SendAwaySlow() {
    const int64_t now = ServerClock::Steady();
    std::vector<int> slow;
    for (const auto& [socket, caller] : m_waiting)
        if (now - caller.Since >= (caller.In.empty() ? IdleTime : RequestTime)) slow.push_back(socket);
    for (int socket : slow) close(Take(socket).Socket);
}

void HttpDoor::Answer(Caller caller) {
    static thread_local const int comesSecond = nice(5); // this thread alone: battles go first
    (void)comesSecond;
    Stream stream(caller);
    bool isClosed = false;
    const bool isDone = process_request(stream, false, isClosed, nullptr);
    if (!isDone || isClosed || m_ends) {
        shutdown(caller.Socket, SHUT_RDWR);
        close(caller.Socket);
        return;
    }
    caller.In.erase(0, stream.Taken());
    if (!caller.In.empty() && IsWhole(caller.In)) return Answer(std::move(caller)); // he didn't wait for the answer
    caller.Since = ServerClock::Steady();
    Wait(std::move(caller));
}

} // namespace tools
