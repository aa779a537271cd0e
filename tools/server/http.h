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
#include <unordered_map>
#include <vector>

#include "tools/server/complaints.h"
#include "tools/server/http_door.h"
#include "tools/server/limits.h"
#include "tools/server/services.h"

namespace tools {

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
    bool Bind(int port); // 0: any; false: it is taken
    int Port() const { return m_port; }
    void Start();
    void OnKept(int64_t change) { m_door.OnKept(change); } // from any thread: it is on the disk
    void Stop();

    struct Call; // a request with what the handlers need of it
    using Answer = HttpAnswer;
    enum class Access { Anybody, Player, Backend }; // Player: "user-token"; Backend: "Authorization: Bearer"
    using Handler = std::function<Answer(Call&)>;
    enum class Pace { Quick, Slow }; // Slow: it gives the lock back while it works for long

  private:
    void On(const std::string& method, const std::string& pattern, Access access, Pace pace, Handler handler);
    void On(const std::string& method, const std::string& pattern, Access access, Handler handler) {
        On(method, pattern, access, Pace::Quick, std::move(handler));
    }
    // What his reward is used up for waits until the referee has seen the battle, which mostly takes a second: else a
    // lie brings him what stays his. The game asks again by itself.
    void OnSpend(const char* path, Handler handler);
    struct Route {
        std::string Method, Path;          // or how it begins
        std::optional<std::regex> Pattern; // of a path with parts that differ
        Access Who;
        Pace How;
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
    std::optional<bool> HasFoughtWith(const std::string& hash); // of his secret; nothing: nobody knows him
    bool TakesFromReserve(const HttpRequest& request, const std::string& hash);
    void Know(Account& who, const HttpRequest& request, const std::vector<std::string>& hashes);
    void ExpectKey(const std::string& key);
    void Forget(int32_t user); // his account is gone
    Answer Welcome(const Accounts::SignedIn& who, const HttpRequest& request);
    static std::string TokenOf(const HttpRequest& request);
    static std::string SecretOf(const HttpRequest& request);
    bool MayCome(const HttpRequest& request, Allowances& newcomers); // and be given an account
    bool MakeRoomFor(const HttpRequest& request); // a guest's account of his address goes that was never used
    void KnowGuest(const Account& guest, const std::string& address);
    void Sleep(int64_t ms) const; // shorter when the server ends
    void AddSignIn();
    void AddAccounts();
    void AddProfiles();
    void AddPeople(); // whom a player knows
    void AddSquads();
    void AddRankings();
    void AddPrizes(); // and what is bought
    void AddLobby();
    const std::vector<int32_t>& OpenTeams(const std::string& queue);
    void AddMatchmaking();
    void AddFiles();
    void AddAdmin(Admin& admin);

    Services& m_services;
    std::vector<Route> m_routes;
    std::atomic<bool> m_ends = false;
    int m_port = 0;
    std::unordered_map<int32_t, int> m_lastCalls; // of each user, for the limit
    Allowances m_allowances, m_signIns;           // for the connections' thread alone
    // For each player when others of his address have used up all, and for all there who have never fought.
    Allowances m_reserves{100, 10}, m_novices;
    std::mutex m_knownLock;
    std::map<std::string, bool> m_known; // who has fought: by the hashes of their tokens and sessions
    LastOfEach m_hashes{4}, m_keys{2};   // anybody gets as many as he likes
    Allowances m_newGuests{200, 0.05};   // guests who have never been here,
    Allowances m_newNames{200, 0.05};    // and who have chosen a name and a password
    std::unordered_map<std::string, std::vector<int32_t>> m_guests; // the last of them, by address
    std::map<std::string, std::vector<int32_t>> m_openTeams;        // as they were listed last, by queue,
    int64_t m_openSince = 0;                                        // and when: microseconds
    Complaints m_complaints;
    int64_t m_second = 0;
    HttpDoor m_door; // ends first
};

} // namespace tools
