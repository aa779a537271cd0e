#include "tools/server/account_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "common/errors.h"
#include "common/log.h"

namespace tools {

static constexpr int64_t Pause = 3'000'000; // microseconds between two looks

AccountFile::AccountFile(std::string file, Accounts& accounts)
    : m_file(std::move(file)), m_accounts(accounts), m_written(engine::SafeFile::Read(m_file)) {
    // The file itself is replaced with each change, so it can't be the one that is locked.
    m_lock = open((m_file + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (m_lock >= 0 && flock(m_lock, LOCK_EX | LOCK_NB) != 0) close(m_lock), m_lock = -1;
    if (m_lock < 0) common::SimLog::Warn("{0} can't be written: what changes now is forgotten at the end", m_file);
    if (m_written.empty()) return;
    try {
        m_accounts.Read(m_written);
    } catch (const common::DataError& error) {
        common::SimLog::Error("The accounts can't be read: {0}", error.what());
        if (m_lock >= 0) engine::SafeFile::Keep(m_file);
        m_written.clear();
    }
}
AccountFile::~AccountFile() {
    m_writer.Wait();
    if (m_lock >= 0) close(m_lock);
}

void AccountFile::Keep(bool atOnce) {
    int64_t now = ServerClock::Steady();
    if (m_lock < 0 || (!atOnce && now < m_due)) return;
    m_due = now + Pause;
    std::string text = m_accounts.ToText();
    if (text == m_written) return;
    m_written = std::move(text);
    m_writer.Write(m_file, m_written);
}

} // namespace tools
