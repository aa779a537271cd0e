#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <functional>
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

// A request that has wholly arrived.
struct HttpRequest {
    std::string Method, Path, Body;
    std::string Address; // from where it came
    std::string Whose;   // he waits behind himself alone: that address, or a player who is known
    MHD_Connection* Connection = nullptr;

    std::string Header(const char* name) const; // letter case doesn't matter; empty: not there
    std::string Query(const char* name) const;  // of what stands behind the path's question mark
};

struct HttpAnswer {
    int Http = 200;
    std::string Body = {};
    std::string Type = "application/json";
    std::string File = {}; // goes in the place of body and type, without being read into memory
    enum class End { Whole, Closed, Cut } How = End::Whole; // Cut: after half of the body
    int64_t Change = 0;                                     // that he confirms: it leaves when that is on the disk
    std::function<HttpAnswer()> Work = {};                  // which takes long, and finds the answer
};

// Answers HTTP. One thread serves all connections and gives the others only requests that have wholly arrived: who
// sends slowly, or takes his answer slowly, holds up nobody.
class HttpListener {
  public:
    using Quick = std::function<std::optional<HttpAnswer>(HttpRequest&)>; // at once; nothing: the other one does
    using Handler = std::function<HttpAnswer(const HttpRequest&)>;        // may take its time; it throws nothing
    using Sent = std::function<void(const HttpRequest&, size_t bytes)>;   // on the same thread as Quick
    HttpListener(size_t threads, Quick quick, Handler handler, Sent sent);
    ~HttpListener();
    // 0: any port; false: errno tells why not. Behind a proxy all come from this machine, and it tells whose a request
    // is.
    bool Bind(const std::string& address, int port, bool isBehindProxy = false);
    int Port() const;
    void Start();
    void OnKept(int64_t change); // all up to this one are on the disk
    void End();                  // nobody is being answered afterwards

  private:
    struct Caller;
    struct Library; // what it calls

    void Serve();        // the connections
    void AnswerOthers(); // in each of the other threads
    void Resume(Caller& caller);
    void Come(Caller& caller);
    void Go(Caller& caller);
    void Give(Caller& caller, int64_t time); // microseconds until he is sent away
    void SendAway(Caller& caller);
    bool Take(Caller& caller, std::string_view part, bool isHead); // false: he is sent away

    const Quick m_quick;
    const Handler m_handler;
    const Sent m_sent;
    const size_t m_count;
    const int m_socket; // on which they come
    const int m_bell;   // wakes the one thread when another has an answer, or all have ended
    MHD_Daemon* m_daemon = nullptr;
    bool m_isBehindProxy = false;
    size_t m_most = 0, m_mostAtOnce = 0;                             // connections, and those that come in a turn
    std::unordered_map<std::string, std::vector<Caller*>> m_callers; // by address; like the next for the one thread
    std::set<std::pair<int64_t, Caller*>> m_order;                   // by when their time ends
    std::minstd_rand m_lot{std::random_device{}()};
    std::thread m_thread;

    std::mutex m_lock;
    std::condition_variable m_wake;
    // Who wait for an answer, by whose they are: each line has its turn, and only some of the threads, so that a long
    // one holds up only its owner.
    struct Line {
        std::deque<Caller*> Waiting;
        int Served = 0; // at this moment
    };
    std::unordered_map<std::string, Line> m_lines;
    std::deque<std::string> m_turns;             // of those who wait and may have another thread
    std::multimap<int64_t, Caller*> m_confirmed; // by the change that isn't on the disk yet
    int64_t m_kept = 0;                          // the last one that is
    bool m_ends = false;
    std::vector<std::thread> m_others;
    std::atomic<bool> m_isDone = false; // they have answered all that came before the end
};

} // namespace server
