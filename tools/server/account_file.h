#pragma once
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
    void Keep(bool atOnce = false); // what has changed, every few seconds; whoever calls holds the server's lock

  private:
    std::string m_file;
    Accounts& m_accounts;
    int m_lock; // below 0: another server has it
    std::string m_written;
    int64_t m_due = 0;
    engine::SafeFile m_writer;
};

} // namespace tools
