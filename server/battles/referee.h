#pragma once
#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "server/base/blocks.h"
#include "server/base/fair_share.h"
#include "wire/match_packets.h"

namespace server {

// Knows what has really happened in a battle: he simulates it. He is a program of his own (tools/referee.cpp), which
// can be stopped at any time, and looks at one battle at a time, in time that nobody else needs, and not for ever.
class Referee {
  public:
    struct Verdict {
        uint64_t Checksum = 0;
        Block Snapshot;
        std::vector<wire::BattleResult> Results; // of all ticks that were asked about; the rest is of the last one
        int Tick() const { return Results.back().Tick; }
        bool IsEnd() const { return Results.back().IsEnd; }
    };
    struct Question {
        const void* Asks = nullptr;   // for Forget
        std::set<std::string> Places; // from where the battle's people are: who has had least of his time comes next
        // As the program reads it, when its turn comes: part after part, and nothing at the end. All at once would hold
        // up the battles.
        std::function<Block()> Battle;
        std::function<void(const Verdict*)> Tell; // null: he can't say
    };

    explicit Referee(std::string program);
    ~Referee();

    bool IsThere() const { return !m_program.empty(); }
    bool IsIdle() const { return m_questions.empty() && !m_look; }
    bool Ask(Question question); // false: he isn't, or has too much to do
    void Forget(const void* asks);
    void Advance(); // often

  private:
    struct Look { // at a battle
        Question Asked;
        std::string Place; // whose turn it is
        int64_t Begun = 0;
        int Process = 0, In = -1, Out = -1; // none yet: he is being told of it
    };
    void ChooseNext();
    void Begin();            // or the next part of what he has to know first
    Verdict Read() const;    // DataError: there is none
    uint64_t Rules() const;  // checksum of the modification times of the program and the content
    void CheckRules() const; // InvalidOperationError: they have changed since the server started
    void Stop();

    std::string m_program;            // empty: none
    const uint64_t m_rules;           // at the start
    std::deque<Question> m_questions; // that wait
    std::optional<Look> m_look;
    FairShare<std::string> m_turns; // of places, by microseconds
};

} // namespace server
