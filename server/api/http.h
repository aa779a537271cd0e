#pragma once
#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <regex>
#include <string>
#include <unordered_set>
#include <vector>

#include "server/accounts/services.h"
#include "server/base/limits.h"
#include "server/base/throttled_log.h"
#include "server/network/http_listener.h"

namespace server {

class Admin;

// The last few of what each person was given.
class LastOfEach {
  public:
    explicit LastOfEach(size_t most) : m_most(most) {}
    std::string Add(int32_t user, const std::string& text) { // gives the one that has to go; empty: none
        std::deque<std::string>& his = m_all[user];
        his.push_back(text);
        if (his.size() <= m_most) return {};
        std::string first = std::move(his.front());
        his.pop_front();
        return first;
    }
    std::deque<std::string> Forget(int32_t user) { // gives all that he had
        auto his = m_all.extract(user);
        return his.empty() ? std::deque<std::string>() : std::move(his.mapped());
    }

  private:
    const size_t m_most;
    std::map<int32_t, std::deque<std::string>> m_all;
};

// Everything that the game asks over HTTP. Paths of different services don't meet, so one address serves them all.
class HttpService {
  public:
    HttpService(Services& services, Admin& admin);
    ~HttpService();
    bool Bind(int port); // 0: any; false: errno tells why not
    int Port() const { return m_port; }
    void Start();
    void OnKept(int64_t change) { m_listener.OnKept(change); } // from any thread: it is on the disk
    void Stop();

    struct Call; // a request with what the handlers need of it
    using Answer = HttpAnswer;
    enum class Access { Anybody, Player, Backend }; // Player: "user-token"; Backend: "Authorization: Bearer"
    using Handler = std::function<Answer(Call&)>;

  private:
    void On(const std::string& method, const std::string& pattern, Access access, Handler handler);
    void OnSpend(const char* path, Handler handler); // what uses up a reward; some of it is there again on a new day
    struct Route {
        std::string Method, Path;          // or how it begins
        std::optional<std::regex> Pattern; // of a path with parts that differ
        Access Who;
        Handler Run;
    };
    Answer Serve(const HttpRequest& request);
    // By the connections' own thread: it counts what an address asks, whether there is an answer or not.
    std::optional<Answer> AnswerAtOnce(HttpRequest& request);
    void OnSent(const HttpRequest& request, size_t bytes);
    // Who waits for a battle, and asks whether there is one; nothing: he has to ask the long way.
    std::optional<Answer> TellWaiting(const HttpRequest& request);
    // No rule yet: it takes the one that holds. One that delays the answer: nothing else has been done.
    Answer Ask(const HttpRequest& request, const std::smatch& parts, const Route& route,
               std::optional<FaultRule>& rule);
    bool IsKnown(const std::string& hash); // of somebody's secret
    void Know(int32_t user, const std::vector<std::string>& hashes);
    RateLimiter& LimiterOf(const HttpRequest& request);
    void Forget(int32_t user); // his account is gone
    Answer Welcome(const Accounts::SignedIn& who);
    static std::string TokenOf(const HttpRequest& request);
    static std::string SecretOf(const HttpRequest& request);
    bool MayCome(const HttpRequest& request); // and be given an account
    void Sleep(int64_t ms) const;             // shorter when the server ends
    void AddSignIn();
    void AddAccount();
    void AddProfile();
    void AddPrizes(); // and what is bought
    void AddPeople(); // whom a player knows
    void AddSquads();
    void AddLobby();
    const std::vector<int32_t>& OpenTeams(const std::string& queue);
    void AddMatchmaking();
    void AddFiles();
    void AddAdmin(Admin& admin);

    Services& m_services;
    std::vector<Route> m_routes;
    std::atomic<bool> m_ends = false;
    int m_port = 0;
    // What each player may ask, and all at an address together who aren't known: for the connections' thread.
    RateLimiter m_ofPlayers{300, 30}, m_ofStrangers{10'000, 400};
    RateLimiter m_passwords{2000, 4}; // from an address, where a whole school may be: checking one takes long
    std::mutex m_knownLock;
    std::unordered_set<std::string> m_known;                 // hashes of players' tokens and sessions
    LastOfEach m_hashes{4};                                  // anybody gets as many as he likes
    RateLimiter m_newcomers{5000, 0.2};                      // accounts that an address may make
    std::map<std::string, std::vector<int32_t>> m_openTeams; // as they were listed last, by queue,
    int64_t m_openSince = 0;                                 // and when: microseconds
    ThrottledLog m_log;
    HttpListener m_listener; // ends first
};

} // namespace server
