#pragma once
#include <future>
#include <string>

#include "engine/app/safe_file.h"
#include "tools/server/accounts.h"

namespace tools {

// Keeps the accounts while the server is off. Of several servers with one file only the first one writes it.
class AccountFile {
  public:
    AccountFile(std::string file, Accounts& accounts); // reads it; one that can't be read is moved out of the way
    ~AccountFile();                                    // when all is written
    AccountFile(const AccountFile&) = delete;
    // What has changed, every few seconds; whoever calls holds the server's lock, and never for long: a part of the
    // accounts is copied at each call, and a thread writes them down.
    void Keep(bool atOnce = false);

  private:
    void Write(const Accounts::Stored& accounts);

    std::string m_file;
    Accounts& m_accounts;
    int m_lock;                     // below 0: another server has it
    Accounts::Stored m_copy;        // as far as it has come
    std::string m_written;          // while the thread writes, it is the thread's
    int64_t m_due = 0, m_begun = 0; // microseconds
    std::future<void> m_writing;
};

} // namespace tools
