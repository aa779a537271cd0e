#pragma once
#include <functional>
#include <future>
#include <optional>
#include <string>

#include "tools/server/people/accounts.h"
#include "tools/server/people/journal.h"

namespace tools {

// Keeps the accounts while the server is off. Of several servers with one file only the first one writes it. What has
// changed since the file was written stands in a journal beside it; and there is the file of before, with its part of
// the journal, in case that the newest is damaged.
class AccountFile {
  public:
    // Reads it; one that can't be read is moved out of the way. onKept is told, by another thread, which changes have
    // come to the disk.
    AccountFile(
        std::string file, Accounts& accounts, std::function<void(int64_t)> onKept = [](int64_t) {});
    ~AccountFile(); // when all is written
    AccountFile(const AccountFile&) = delete;

    // Whoever calls these holds the server's lock, and never for long.
    // What has changed since the last call. Its number; 0: nothing has.
    int64_t Note();
    bool IsKept(int64_t change) const { return !m_journal || change <= m_journal->Kept(); }
    // All, every few seconds: a part of the accounts is copied at each call, and a thread writes them down.
    void Keep(bool atOnce = false);

  private:
    bool Read(const std::string& file); // false: it isn't there, or damaged
    void Write(const Accounts::Stored& accounts);
    std::string Older() const { return m_file + ".before"; }
    std::string Changes() const { return m_file + ".changes"; }

    std::string m_file;
    Accounts& m_accounts;
    int m_lock;              // below 0: another server has it
    Accounts::Stored m_copy; // as far as it has come
    bool m_isCopying = false;
    bool m_isNewer = false;         // something has changed since that copy began
    std::string m_written;          // a hash of it; while the thread writes, it is the thread's, as is the next
    int32_t m_part = 0;             // of the journal, with which that goes on which stands in the file
    int64_t m_due = 0, m_begun = 0; // microseconds
    std::optional<Journal> m_journal;
    std::future<void> m_writing;
};

} // namespace tools
