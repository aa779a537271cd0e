#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

struct MHD_Connection;
struct MHD_Daemon;

namespace server {

// A completely received request.
struct HttpRequest {
    std::string Method, Path, Body;
    std::string Address;  // of the client
    std::string QueueKey; // owner of its queue: the client's address, or the token's hash of a known player
    MHD_Connection* Connection = nullptr;

    std::string Header(const char* name) const; // case-insensitive name; empty: absent
    std::string Query(const char* name) const;  // argument of the URL; empty: absent
};

struct HttpAnswer {
    int Http = 200;
    std::string Body = {};
    std::string Type = "application/json";
    std::string File = {}; // sent in place of Body, without reading it into memory
    // How the answer ends. For fault injection: Closed also closes the connection, Cut does so in the middle of the
    // body.
    enum class End { Whole, Closed, Cut } How = End::Whole;
    int64_t Change = 0;                    // account change that must be on the disk before this is sent; 0: none
    std::function<HttpAnswer()> Work = {}; // slow part of the call, for the worker thread; returns the answer
};

// HTTP server. One thread does the I/O of all connections, and worker threads get only completely received requests, so
// a slow client doesn't delay others.
class HttpListener {
  public:
    using Quick = std::function<std::optional<HttpAnswer>(HttpRequest&)>; // on the I/O thread; nullopt: Handler does
    using Handler = std::function<HttpAnswer(const HttpRequest&)>;        // on a worker thread; never throws
    using Sent = std::function<void(const HttpRequest&, size_t bytes)>;   // on the I/O thread
    HttpListener(size_t threads, Quick quick, Handler handler, Sent sent);
    ~HttpListener();
    // Port 0: any. False: errno says why. Behind a proxy the client's address is that of X-Forwarded-For.
    bool Bind(const std::string& address, int port, bool isBehindProxy = false);
    int Port() const;
    void Start();
    void OnCommitted(int64_t change); // all changes up to this one are on the disk
    void End();                       // after all pending answers

  private:
    struct Client;
    struct Library; // callbacks of libmicrohttpd

    void Serve(); // I/O thread
    void Work();  // worker thread
    void Resume(Client& client);
    void OnConnected(Client& client);
    void OnClosed(Client& client);
    void SetTimeout(Client& client, int64_t time); // microseconds until it is disconnected
    void Disconnect(Client& client);
    bool OnData(Client& client, std::string_view part, bool isHead); // false: disconnect

    const Quick m_quick;
    const Handler m_handler;
    const Sent m_sent;
    const size_t m_count;
    const int m_socket;    // listening
    const int m_wakeEvent; // eventfd: an answer is ready, or the workers have ended
    MHD_Daemon* m_daemon = nullptr;
    bool m_isBehindProxy = false;
    size_t m_maxConnections = 0, m_maxAccepted = 0; // connections in all, and per poll
    // Used only by the I/O thread.
    std::unordered_map<std::string, std::vector<Client*>> m_clients; // by address
    std::set<std::pair<int64_t, Client*>> m_timeouts;                // by time in microseconds
    std::minstd_rand m_random{std::random_device{}()};

    std::thread m_thread; // I/O thread

    std::mutex m_lock;
    std::condition_variable m_changed;
    // Requests by owner. Queues take turns, and each gets only some of the workers: a long one delays only its owner.
    struct Queue {
        std::deque<Client*> Waiting;
        int Served = 0; // requests at workers
    };
    std::unordered_map<std::string, Queue> m_queues;
    std::deque<std::string> m_ready;               // owners of queues that may get another worker
    std::multimap<int64_t, Client*> m_uncommitted; // answered, by the change that has to be on the disk first
    int64_t m_committed = 0;                       // last change on the disk
    bool m_ends = false;
    std::vector<std::thread> m_workers;
    std::atomic<bool> m_isDone = false; // all workers have ended
};

} // namespace server
