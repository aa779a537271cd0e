#pragma once
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <thread>

#include "tools/server/services.h"

namespace httplib {
struct Request;
struct Response;
} // namespace httplib

namespace tools {

class Admin;
class HttpDoor;

// Everything that the game asks over HTTP. Paths of different services don't meet, so one address serves them all.
class HttpService {
  public:
    HttpService(Services& services, Admin& admin);
    ~HttpService();
    bool Bind(int port); // 0: any; false: it is taken
    int Port() const { return m_port; }
    void Start();
    void Stop();

    struct Call; // a request with what the handlers need of it
    struct Answer {
        int Http = 200;
        std::string Body;
        std::string Type = "application/json";
    };
    enum class Access { Anybody, Player, Backend }; // Player: "user-token"; Backend: "Authorization: Bearer"
    using Handler = std::function<Answer(Call&)>;

  private:
    void On(const std::string& method, const std::string& pattern, Access access, Handler handler);
    void Serve(const httplib::Request& request, httplib::Response& reply, Access access, const Handler& handler);
    void Sleep(int64_t ms) const; // shorter when the server ends
    void AddSignIn();
    void AddAccounts();
    void AddProfiles();
    void AddPeople(); // whom a player knows or measures himself with
    void AddPrizes(); // and what is bought
    void AddLobby();
    void AddMatchmaking();
    void AddFiles();
    void AddAdmin(Admin& admin);

    Services& m_services;
    std::unique_ptr<HttpDoor> m_server;
    std::thread m_thread;
    std::atomic<bool> m_ends = false;
    int m_port = 0;
    std::map<std::string, int> m_lastCalls; // of each user, or of an address without one, for the limit
    int64_t m_second = 0;
};

} // namespace tools
