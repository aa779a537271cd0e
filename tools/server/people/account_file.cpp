#include "tools/server/people/account_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <thread>
#include <utility>

#include "common/errors.h"
#include "common/log.h"
#include "engine/app/safe_file.h"

namespace tools {

static constexpr int64_t Pause = 3'000'000;      // microseconds between two looks
static constexpr int64_t Share = 10;             // writing takes no more than a tenth of the time
static constexpr size_t LongJournal = 200 << 20; // bytes
static constexpr size_t AtOnce = 300;            // accounts or tokens that are copied at each call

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

AccountFile::AccountFile(std::string file, Accounts& accounts, std::function<void(int64_t)> onKept)
    : m_file(std::move(file)), m_accounts(accounts), m_lock(Lock(m_file)) {
    if (m_lock < 0) common::SimLog::Warn("{0} can't be written: what changes now is forgotten at the end", m_file);
    if (!Read(m_file)) Read(Older());
    m_part = m_copy.Part;
    int32_t next = m_part;
    for (const int32_t part : Journal::Parts(Changes())) {
        if (part < m_part) continue;
        next = part + 1;
        m_isNewer = true;
        Journal::Read(Changes(), part, [this](const std::string& change) {
            try {
                m_copy.Apply(change);
            } catch (const common::DataError& error) { // cut off when the server ended, at the latest
                common::SimLog::Warn("A change of the accounts can't be read: {0}", error.what());
            }
        });
    }
    m_accounts.Take(std::exchange(m_copy, {}));
    if (m_lock < 0) return;
    m_accounts.Watch();
    m_journal.emplace(Changes(), std::max(1, next), std::move(onKept));
}
AccountFile::~AccountFile() {
    if (m_writing.valid()) m_writing.wait();
    m_journal.reset();
    if (m_lock >= 0) close(m_lock);
}

bool AccountFile::Read(const std::string& file) {
    std::string text = engine::SafeFile::Read(file);
    if (text.empty()) return false;
    try {
        m_copy = common::FromJson<Accounts::Stored>(text);
    } catch (const common::DataError& error) {
        common::SimLog::Error("The accounts can't be read: {0}", error.what());
        if (m_lock >= 0) engine::SafeFile::Keep(file);
        return false;
    }
    if (file == m_file) m_written = HashOf(text);
    return true;
}

void AccountFile::Write(const Accounts::Stored& accounts) {
    std::string text = common::ToJson(accounts);
    const std::string hash = HashOf(text);
    if (hash == m_written) return;
    std::error_code error; // the first time there is none
    const std::string before = Older() + ".new";
    std::filesystem::remove(before, error);
    std::filesystem::create_hard_link(m_file, before, error);
    if (!error) std::filesystem::rename(before, Older(), error);
    const bool hasOlder = !error;
    if (!engine::SafeFile::WriteNow(m_file, text)) return;
    m_written = hash;
    if (hasOlder) m_journal->Forget(m_part);
    m_part = accounts.Part;
}

int64_t AccountFile::Note() {
    if (!m_journal) return 0;
    std::string change = m_accounts.NextChange();
    if (change.empty()) return 0;
    m_isNewer = true;
    return m_journal->Add(std::move(change));
}

void AccountFile::Keep(bool atOnce) {
    if (m_lock < 0) return;
    Note();
    if (atOnce) {
        if (m_writing.valid()) m_writing.wait();
        m_copy = {};
        m_copy.Part = m_journal->Begin();
        m_accounts.CopyTo(m_copy, SIZE_MAX);
        return Write(m_copy);
    }
    const int64_t now = ServerClock::Steady();
    if (m_writing.valid()) {
        if (m_writing.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return;
        m_writing.get();
        m_due = now + std::max(Pause, (now - m_begun) * Share);
    }
    if (!m_isCopying) {
        if (now < m_due && m_journal->Size() < LongJournal) return; // a long one would fill the disk, and delay a start
        if (!std::exchange(m_isNewer, false)) return;
    }
    if (!std::exchange(m_isCopying, true)) m_copy.Part = m_journal->Begin(); // what changes meanwhile stands there, too
    if (!m_accounts.CopyTo(m_copy, AtOnce)) return;
    m_isCopying = false;
    m_begun = now;
    m_writing = std::async(std::launch::async, [this, copy = std::exchange(m_copy, {})]() mutable {
        Write(copy);
        copy = {}; // else the battles would wait for that
    });
}

} // namespace tools
