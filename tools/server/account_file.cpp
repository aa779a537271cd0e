#include "tools/server/account_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "common/errors.h"
#include "common/log.h"

namespace tools {

static constexpr int64_t Pause = 3'000'000; // microseconds between two looks
static constexpr int64_t Share = 10;        // writing takes no more than a tenth of the time
static constexpr size_t AtOnce = 300;       // accounts or tokens that are copied at each call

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
    if (m_writing.valid()) m_writing.wait();
    if (m_lock >= 0) close(m_lock);
}

void AccountFile::Write(const Accounts::Stored& accounts) {
    std::string text = common::ToJson(accounts);
    if (text == m_written) return;
    if (engine::SafeFile::WriteNow(m_file, text)) m_written = std::move(text);
}

void AccountFile::Keep(bool atOnce) {
    if (m_lock < 0) return;
    if (atOnce) {
        if (m_writing.valid()) m_writing.wait();
        m_copy = {};
        m_accounts.CopyTo(m_copy, SIZE_MAX);
        return Write(m_copy);
    }
    const int64_t now = ServerClock::Steady();
    if (m_writing.valid()) {
        if (m_writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        m_writing.get();
        m_due = now + std::max(Pause, (now - m_begun) * Share);
    }
    if (now < m_due || !m_accounts.CopyTo(m_copy, AtOnce)) return;
    m_begun = now;
    m_writing = std::async(std::launch::async, [this, copy = std::exchange(m_copy, {})] { Write(copy); });
}

} // namespace tools
