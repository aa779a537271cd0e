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

// Verifies battles by simulating them from their history, in a process of its own (tools/referee.cpp) with low priority
// and limited time. Simulates one battle at a time; the others wait in a queue with fair scheduling.
class Referee {
  public:
    struct Verdict {
        uint64_t Checksum = 0;
        Block Snapshot;
        std::vector<wire::BattleResult> Results; // at each requested tick; checksum and snapshot are of the last one
        int Tick() const { return Results.back().Tick; }
        bool IsEnd() const { return Results.back().IsEnd; }
    };
    struct Question {
        const void* Asks = nullptr;   // the caller, for Forget
        std::set<std::string> Places; // the players' addresses, for fair scheduling
        // Returns the next part of the battle in the referee's format; empty: there are no more. One part per Advance
        // is encoded, as all at once would delay the running battles.
        std::function<Block()> Battle;
        std::function<void(const Verdict*)> Tell; // called with the verdict; null: the simulation failed
    };

    explicit Referee(std::string program);
    ~Referee();

    bool IsThere() const { return !m_program.empty(); }
    bool IsIdle() const { return m_questions.empty() && !m_job; }
    bool Ask(Question question);   // false: there is no referee, or its queue is full
    void Forget(const void* asks); // cancels the questions of this caller
    void Advance();                // call it every few ms

  private:
    struct Job { // the current simulation
        Question Asked;
        std::string Place;     // the address that its time is charged to
        int64_t Begun = 0;     // microseconds
        int Process = 0;       // 0: not running
        int In = -1, Out = -1; // files for the process's standard input and output
    };
    void ChooseNext();
    void Begin();            // writes the next part of the battle, and after the last one starts the process
    Verdict Read() const;    // DataError: the process wrote none
    uint64_t Rules() const;  // checksum of the modification times of the program and the content
    void CheckRules() const; // InvalidOperationError: they have changed since the server started
    void Stop();

    std::string m_program;            // empty: no verification
    const uint64_t m_rules;           // Rules() when the server started
    std::deque<Question> m_questions; // waiting
    std::optional<Job> m_job;
    FairShare<std::string> m_turns; // addresses by used microseconds
};

} // namespace server
