#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <unordered_map>
#include <vector>

#include "client/net/packets/match_packets.h"
#include "tools/server/base/blocks.h"

namespace tools {

// Knows what has really happened in a battle when its players' games say different things: he simulates it. He is a
// program of his own (tools/referee.cpp), which can be stopped at any time. One battle at a time, in time that nobody
// else needs, and not for ever. When there are no battles any more he looks at several.
class Referee {
  public:
    struct Verdict {
        int Tick = 0;
        uint64_t Checksum = 0;
        Block Snapshot;
        std::vector<client::BattleResult> Results; // of all ticks that were asked about; the last one's is this one's
        const client::BattleResult& Result() const { return Results.back(); }
    };
    enum class About : uint8_t { State, Result, Payments, Ticks, Count }; // Ticks: that older ones can go
    struct Question {
        const void* Asks = nullptr;   // for Forget
        std::set<std::string> Places; // from where the battle's people are
        About What = About::State;
        int Tick = 0;
        // As the program reads it, when its turn comes: part after part, and nothing at the end. All at once would hold
        // up the battles.
        std::function<Block()> Battle;
        std::function<void(const Verdict*)> Tell; // null: he can't say
        int64_t LastSeen = 0;                     // when these people last had his time
    };

    static constexpr int Unplayable = 2; // what the program ends with when the battle itself is at fault

    explicit Referee(std::string program);
    ~Referee();

    bool IsThere() const { return !m_program.empty(); }
    bool IsIdle() const { return m_questions.empty() && m_looks.empty(); }
    bool HasTimeFor(About what) const; // few such questions wait
    // At what he tells of just now: it takes too long, or can't be played. No honest battle is so.
    bool HasFailed() const { return m_hasFailed; }
    bool Ask(Question question); // false: he isn't, or has too much to do
    void Forget(const void* asks);
    void Advance();    // often
    size_t AtOnce = 1; // battles

  private:
    struct Look { // at a battle
        Question Asked;
        int64_t Begun = 0;
        int Process = 0, In = -1, Out = -1; // none yet: he is being told of it
    };
    void FindTurn(Question& question) const;
    void ChooseNext();
    bool Begin(Look& look);                    // false: he can't
    std::optional<bool> HasAnswer(Look& look); // false: he has ended without one
    void End(Look look, bool isAnswered);
    static void Stop(Look& look);
    void Count(const Look& look);

    std::string m_program;            // empty: none
    std::deque<Question> m_questions; // that wait
    std::vector<Look> m_looks;
    bool m_hasFailed = false;
    // Whoever makes him work without end waits behind those who seldom need him, also in his next battles and with
    // other accounts.
    std::unordered_map<std::string, int64_t> m_seen; // places, when
    int64_t m_looked[size_t(About::Count)] = {};     // microseconds that each kind has had
};

} // namespace tools
