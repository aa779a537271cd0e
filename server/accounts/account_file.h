#pragma once
#include <SQLiteCpp/Database.h>

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <thread>

#include "server/accounts/accounts.h"

namespace server {

// Keeps the accounts while the server is off, in an SQLite database: a row for each account, squad, sign-in and token.
// A thread writes down what has changed, all that has come meanwhile at once, so nobody waits for the disk himself.
class AccountFile {
  public:
    // Reads it. InvalidOperationError: another server has it, it can't be read or written, or it is damaged; it stays
    // as it was. onKept is told, by the thread, which changes have come to the disk.
    AccountFile(const std::string& file, Accounts& accounts, std::function<void(int64_t)> onKept);
    ~AccountFile(); // when all is written
    AccountFile(const AccountFile&) = delete;

    int64_t Add(Accounts::Rows changes); // their number; 0: they can't be written just now
    bool IsKept(int64_t change) const { return change <= m_kept; }

  private:
    struct Claim { // only of servers: others may read it meanwhile, for a backup
        explicit Claim(const std::string& file);
        ~Claim();
        const int File;
    };
    Accounts::Stored Read();
    void Begin(); // a new one
    void Work();
    bool Write(const Accounts::Rows& changes);

    const Claim m_claim;
    SQLite::Database m_data;
    const std::function<void(int64_t)> m_onKept;
    std::mutex m_lock;
    std::condition_variable m_added;
    Accounts::Rows m_changes; // that the thread hasn't taken yet
    bool m_ends = false;
    int64_t m_last = 0;
    std::atomic<int64_t> m_kept = 0;
    std::atomic<bool> m_fails = false;
    std::thread m_thread;
};

} // namespace server
