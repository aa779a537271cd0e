#include "tools/server/account_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "common/errors.h"
#include "common/log.h"

namespace tools {

static constexpr int64_t Pause = 3'000'000; // microseconds between two looks

// The file itself is replaced with each change, so it can't be the one that is locked. A game that has just been closed
// may still be writing.
static int Lock(const std::string& file) {
    const int lock = open((file + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    for (int tries = 20; lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) != 0; --tries) {
        if (tries == 0) return close(lock), -1;
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    return lock;
}

AccountFile::AccountFile(std::string file, Accounts& accounts)
    : m_file(std::move(file)), m_accounts(accounts), m_lock(Lock(m_file)), m_written(engine::SafeFile::Read(m_file)) {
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
