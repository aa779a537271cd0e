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

// The latest texts of each user, up to a limit.
class RecentPerUser {
  public:
    explicit RecentPerUser(size_t max) : m_max(max) {}
    std::string Add(int32_t user, const std::string& text) { // returns the text that is dropped for it; empty: none
        std::deque<std::string>& texts = m_all[user];
        texts.push_back(text);
        if (texts.size() <= m_max) return {};
        std::string first = std::move(texts.front());
        texts.pop_front();
        return first;
    }
    std::deque<std::string> Remove(int32_t user) { // returns all texts of the user
        auto texts = m_all.extract(user);
        return texts.empty() ? std::deque<std::string>() : std::move(texts.mapped());
    }

  private:
    const size_t m_max;
    std::map<int32_t, std::deque<std::string>> m_all;
};

// The game's HTTP API. The paths of its services don't overlap, so one address serves all of them.
class HttpService {
  public:
    HttpService(Services& services, Admin& admin);
    ~HttpService();
    bool Bind(int port); // 0: any port; false: see errno
    int Port() const { return m_port; }
    void Start();
    void OnCommitted(int64_t change) { m_listener.OnCommitted(change); } // thread-safe; the change is stored
    void Stop();

    struct Call; // a request and what its handler needs
    using Answer = HttpAnswer;
    enum class Access { Anybody, Player }; // Player: only signed-in ones; changes of their account are stored
    using Handler = std::function<Answer(Call&)>;

  private:
    void On(const std::string& method, const std::string& pattern, Access access, Handler handler);
    // Adds a POST call that spends something. A new day, which renews daily offers, starts before it.
    void OnSpend(const char* path, Handler handler);
    struct Route {
        std::string Method, Path;          // for a path with a pattern, its fixed beginning
        std::optional<std::regex> Pattern; // for paths with variable parts
        HttpService::Access Access;
        Handler Run;
    };
    Answer Serve(const HttpRequest& request);
    // On the listener's thread: answers ticket requests from the cache, and applies the rate limits to all others.
    // Nothing: a worker thread calls Serve.
    std::optional<Answer> AnswerAtOnce(HttpRequest& request);
    void OnSent(const HttpRequest& request, size_t bytes);
    // Answers ticket requests, by which clients poll for a match, from the cache. Nothing: a cache miss.
    std::optional<Answer> AnswerFromCache(const HttpRequest& request);
    // Runs a call on the main thread. Without a fault rule it looks for one that matches; if that delays the answer, it
    // returns before doing anything else.
    Answer Handle(const HttpRequest& request, const std::smatch& parts, const Route& route,
                  std::optional<FaultRule>& rule);
    bool IsKnown(const std::string& hash); // whether the hash is of a player's token
    void AddKnownHashes(int32_t user, const std::vector<std::string>& hashes);
    RateLimiter& LimiterOf(const HttpRequest& request);
    void OnAccountDeleted(int32_t user);
    Answer AnswerSignIn(const Accounts::SignedIn& in);
    static std::string TokenOf(const HttpRequest& request);
    static std::string SecretOf(const HttpRequest& request);
    std::string BaseUrl(const Call& call) const;       // under which the client has reached this server
    bool MayCreateAccount(const HttpRequest& request); // rate limit for new accounts
    void Sleep(int64_t ms) const;                      // returns early when the server ends
    bool AddReport(const Call& call, const std::string& kind, std::string text); // false: the address has sent too many
    void AddSignIn();
    void AddAccount();
    void AddProfile();
    void AddPrizes(); // store, chests, levels and tasks
    void AddPeople(); // friends and rankings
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
    // Rate limits on the listener's thread: for each player, and for all requests of an address without a known token.
    RateLimiter m_ofPlayers{300, 30}, m_ofAddresses{10'000, 400};
    // Sign-ins by password per address, which a whole school may share. Hashing a password is slow.
    RateLimiter m_passwords{2000, 4};
    std::mutex m_knownLock;
    std::unordered_set<std::string> m_known; // hashes of access and session tokens
    RecentPerUser m_hashes{4}; // the ones in m_known by user; limited, as clients can get any number of tokens
    RateLimiter m_newAccounts{5000, 0.2}; // by address
    // By kind and address, as only the latest thousand of each kind are kept. A game sends several events per battle.
    RateLimiter m_reports{50, 1 / 60.}, m_events{300, 1};
    std::map<std::string, std::vector<int32_t>> m_openTeams; // room ids by queue, as last listed
    int64_t m_openSince = 0;                                 // time at which m_openTeams was listed, in microseconds
    ThrottledLog m_log;
    HttpListener m_listener; // last, so that it is destroyed first
};

} // namespace server
