#pragma once
#include <sys/socket.h>
#include <sys/un.h>

#include <span>
#include <string>
#include <vector>

#include "lockstep/session/relay.h"
#include "server/base/options.h"
#include "server/base/throttled_log.h"
#include "wire/match_packets.h"

namespace server {

// Runs tools/referee.cpp, which simulates battles with low priority. It has loaded the content, and splits off a
// process for each battle: that takes a millisecond and 2 MB, and a faulty battle can't affect others.
class RefereeProgram {
  public:
    RefereeProgram(const ServerOptions& options, std::vector<std::string> maps);
    ~RefereeProgram() { Stop(); }
    bool IsEnabled() const { return !m_file.empty(); } // whether battles are simulated
    void Start();                                      // before the first battle, to load the content
    int Connect();                                     // a socket to a new process; -1: it can't be started
    void Stop();                                       // and the processes of all battles

    const int64_t Timeout, RetryInterval; // microseconds, see ServerOptions
    int Battles = 0;                      // simulated so far

  private:
    std::string m_file;                     // empty: battles aren't simulated
    const std::vector<std::string> m_maps;  // loaded at its start
    int m_process = 0;                      // 0: not running
    sockaddr_un m_address{AF_UNIX, {}};     // where it accepts battles
    socklen_t m_size = sizeof(sa_family_t); // of m_address
    ThrottledLog m_log;
};

// Simulates a battle while it is fought, and tells its relay the right checksums and states.
class Referee {
  public:
    Referee(RefereeProgram& program, lockstep::SessionRelay& battle, std::string map, std::vector<std::byte> setup);
    ~Referee() { Stop(); }
    // Passes on the ticks: once a second, or at once if the relay wants the state or the caller the result. Call it
    // often.
    void Advance(bool isWanted);
    const wire::BattleResult& Result() const { return m_result; } // the latest one
    // No process runs after several failures in a row: the latest result has to do.
    bool HasFailed() const { return m_socket < 0 && (m_tries >= MaxTries || !m_program.IsEnabled()); }

  private:
    static constexpr int MaxTries = 5;

    void Start(); // from the latest state
    void Stop();
    bool Send(std::span<const std::byte> message); // false: the process has too much to do
    void Read();

    RefereeProgram& m_program;
    lockstep::SessionRelay& m_battle;
    const std::string m_map;
    const std::vector<std::byte> m_setup;
    const int m_offset;                      // ticks; battles that began together don't pass them on together
    int m_socket = -1;                       // the socket to the process; -1: not running
    int m_tries = 0;                         // processes started since the latest state
    int64_t m_nextStart = 0;                 // microseconds, by ServerClock::Steady()
    int64_t m_silentSince = 0;               // microseconds; when an expected answer was first missing; 0: none is
    int m_sentTick = 1, m_requestedTick = 0; // the last tick passed on; the last one whose result was asked for
    wire::BattleResult m_result{false, {}, 1, {}}; // frames start on tick 1
};

} // namespace server
