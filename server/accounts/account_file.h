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

// Stores the accounts in an SQLite database: a row for each account, squad, sign-in, token and report. A thread of its
// own writes the changes, all that have accumulated in one transaction, so the main thread never waits for the disk.
class AccountFile {
  public:
    // Loads the accounts. InvalidOperationError: the file is locked by another server, damaged, or can't be read or
    // written; it isn't changed then. After each write, and each second without one, the thread calls onKept
    // with the number of the last stored change. mustStore: refuses a new file that can't be written, too.
    AccountFile(const std::string& file, Accounts& accounts, std::function<void(int64_t)> onKept,
                bool mustStore = false);
    ~AccountFile(); // writes all changes first
    AccountFile(const AccountFile&) = delete;

    // Returns the number of the change, for IsCommitted; 0: the disk can't be written now, so there is nothing to wait
    // for.
    int64_t Add(Accounts::Rows changes);
    bool IsCommitted(int64_t change) const { return change <= m_committed; }

  private:
    struct FileLock { // locks the file against other servers; backup programs can still read it
        explicit FileLock(const std::string& file);
        ~FileLock();
        const int File;
    };
    bool HasRoom() const;
    void UseWriteAheadLog();
    Accounts::Stored Read();
    void CreateTables();
    void Begin(); // creates the tables of a new file
    void Work();
    bool Write(const Accounts::Rows& changes);

    const FileLock m_fileLock;
    SQLite::Database m_data;
    bool m_isNew = false;       // has no tables: the first write creates them, so that players can start on a full disk
    bool m_isExclusive = false; // no other program can read the file
    const std::function<void(int64_t)> m_onCommitted;
    std::mutex m_lock;
    std::condition_variable m_added;
    Accounts::Rows m_changes; // not taken by the thread yet
    bool m_ends = false;
    int64_t m_last = 0; // number of the last change
    // Number of the last change on the disk. While writing fails it rises all the same, so that no answer is delayed.
    std::atomic<int64_t> m_committed = 0;
    std::atomic<bool> m_fails = false; // the last write failed
    std::thread m_thread;
};

} // namespace server
