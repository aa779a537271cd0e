#pragma once
#include <httplib.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <unordered_map>
#include <vector>

namespace tools {

// An HTTP server that gives a thread only to requests that have wholly arrived. The library's own gives one to each
// connection, so that a few that send slowly, or are kept for later, hold up everybody.
class HttpDoor final : public httplib::Server {
  public:
    explicit HttpDoor(size_t threads);
    ~HttpDoor() override;
    void Widen(); // once it listens: more callers may come at the same moment
    void End();   // once it doesn't any more: nobody is being answered afterwards

  private:
    struct Caller {
        int Socket = -1;
        std::string Address;
        int Port = 0;
        std::string In;    // of the next request
        int64_t Since = 0; // when it began, or the last one ended; microseconds
    };
    class Stream;

    bool process_and_close_socket(socket_t socket) override;
    void Wait(Caller caller);
    Caller Take(int socket); // from those who wait
    void Run();
    bool Read(Caller& caller) const; // false: he has gone
    void Answer(Caller caller);
    void SendAwaySlow();

    const int m_watch; // epoll
    std::atomic<bool> m_ends = false;
    std::mutex m_lock;
    std::unordered_map<int, Caller> m_waiting;                       // by socket
    std::unordered_map<std::string, std::vector<int>> m_fromAddress; // their sockets
    std::unique_ptr<httplib::ThreadPool> m_pool;
    std::thread m_thread;
};

} // namespace tools
