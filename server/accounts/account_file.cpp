#include "server/accounts/account_file.h"

#include <SQLiteCpp/Statement.h>
#include <SQLiteCpp/Transaction.h>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <utility>

#include "common/errors.h"
#include "common/log.h"
#include "common/safe_file.h"

namespace server {

static constexpr int Format = 1;  // of the tables, as PRAGMA user_version
static constexpr int UsesWal = 2; // SQLite's file format version for write-ahead logs
static constexpr const char* Tables[] = {"Accounts", "Squads",   "Logins",   "Platforms", "Access",    "Refresh",
                                         "Sessions", "Progress", "Feedback", "Crashes",   "Analytics", "Completions"};
static bool IsReport(std::string_view table) {
    static constexpr std::string_view Reports[] = {"Feedback", "Crashes", "Analytics", "Completions"};
    return std::ranges::count(Reports, table) > 0;
}

AccountFile::FileLock::FileLock(const std::string& file)
    : File(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    if (File < 0) throw common::InvalidOperationError(std::strerror(errno));
    // Locks a byte that the database never reaches: in home folders on a file server, flock would lock out SQLite, too.
    struct flock lock{.l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = int64_t(1) << 62, .l_len = 1, .l_pid = 0};
    const auto tryLock = [&] {
        // Older servers hold flock. Here it is released before SQLite opens the file.
        if (flock(File, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return false;
        flock(File, LOCK_UN);
        return fcntl(File, F_OFD_SETLK, &lock) == 0;
    };
    // A server that is shutting down may still write, so the lock is tried for two seconds.
    for (int tries = 20; !tryLock(); --tries) {
        if (tries == 0) {
            close(File);
            throw common::InvalidOperationError("another server uses it");
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
}
AccountFile::FileLock::~FileLock() { close(File); }

AccountFile::AccountFile(const std::string& file, Accounts& accounts, std::function<void(int64_t)> onKept,
                         bool mustStore) try
    : m_fileLock(file), m_data(file, SQLite::OPEN_READWRITE, 5000), m_onCommitted(std::move(onKept)) {
    // A full disk has no room for the index of a write-ahead log, without which the file can't even be read. With
    // exclusive access the index is in memory.
    m_isExclusive = !HasRoom();
    if (m_isExclusive) m_data.exec("PRAGMA locking_mode = EXCLUSIVE");
    accounts.Load(Read());
    // Fails if the file can't be locked for writing, as on some Windows shares.
    if (m_isNew && mustStore && !m_isExclusive) SQLite::Transaction(m_data, SQLite::TransactionBehavior::EXCLUSIVE);
    if (!m_isNew) UseWriteAheadLog(); // changes the file, so Read checks it first
    m_data.exec("PRAGMA synchronous = FULL");
    m_thread = std::thread([this] { Work(); });
} catch (const std::exception& error) {
    throw common::InvalidOperationError("The accounts in " + file + " can't be used: " + error.what());
}
AccountFile::~AccountFile() {
    {
        std::lock_guard lock(m_lock);
        m_ends = true;
    }
    m_added.notify_one();
    m_thread.join();
    m_data.tryExec("PRAGMA journal_mode = DELETE"); // leaves a single file, without -wal
}
bool AccountFile::HasRoom() const { return std::filesystem::space(m_data.getFilename()).available >= 1 << 20; }
// Makes commits faster. On a full disk the mode can't change.
void AccountFile::UseWriteAheadLog() {
    if (const int problem = m_data.tryExec("PRAGMA journal_mode = WAL"); problem != SQLITE_OK && problem != SQLITE_FULL)
        throw SQLite::Exception(m_data.getHandle(), problem);
}

// Older servers stored everything in one JSON file.
static std::filesystem::path JsonOf(const SQLite::Database& data) {
    return std::filesystem::path(data.getFilename()).replace_extension("json");
}

Accounts::Stored AccountFile::Read() {
    // The write-ahead log of a killed server. If a backup has replaced the file, the log would corrupt it.
    const std::string late = m_data.getFilename() + "-wal";
    // SQLite ignores an empty log; a program that only reads may leave one.
    if (std::filesystem::exists(late) && !std::filesystem::is_empty(late) &&
        m_data.getHeaderInfo().fileFormatWriteVersion != UsesWal)
        throw common::DataError(late + " belongs to another file, and is in the way");
    m_isNew = std::filesystem::is_empty(m_data.getFilename()) && !std::filesystem::exists(JsonOf(m_data));
    if (m_isNew) return {};
    SQLite::Transaction reading(m_data, SQLite::TransactionBehavior::IMMEDIATE); // fails if the file is read-only
    const int format = m_data.execAndGet("PRAGMA user_version").getInt();
    if (format > Format) throw common::DataError("they are from a newer server");
    if (format == 0) Begin();
    Accounts::Stored stored;
    for (const std::string table : Tables) {
        if (!m_data.tableExists(table)) continue; // the file of an older server: a full disk has no room for the table
        for (SQLite::Statement row(m_data, "SELECT id, json FROM " + table); row.executeStep();)
            stored.Put(table, row.getColumn(0), row.getColumn(1));
    }
    // A damaged index doesn't affect reading, but it would affect writing. It can be rebuilt from the rows.
    auto isSound = [this] { return m_data.execAndGet("PRAGMA quick_check(1)").getString() == "ok"; };
    if (!isSound()) {
        m_data.exec("REINDEX");
        if (!isSound()) throw common::DataError("the file is damaged");
    }
    stored.LastUser = std::max(stored.LastUser, m_data.execAndGet("SELECT max(seq) FROM sqlite_sequence").getInt());
    reading.commit();
    return stored;
}
void AccountFile::CreateTables() {
    for (const std::string table : Tables) { // AUTOINCREMENT: ids of deleted accounts aren't reused
        const char* id = table == "Accounts" ? "INTEGER PRIMARY KEY AUTOINCREMENT" : "TEXT PRIMARY KEY";
        m_data.exec("CREATE TABLE IF NOT EXISTS " + table + "(id " + id + ", json TEXT NOT NULL)");
    }
}
void AccountFile::Begin() {
    m_data.exec("PRAGMA user_version = " + std::to_string(Format));
    CreateTables();
    const std::string old = common::SafeFile::Read(JsonOf(m_data));
    if (old.empty()) return;
    for (const std::string table : Tables) {
        SQLite::Statement copy(m_data, "INSERT INTO " + table +
                                           " SELECT coalesce(value ->> '$.Data.userId', value ->> '$.Id', key), value"
                                           " FROM json_each(?, '$." +
                                           table + "')");
        copy.bindNoCopy(1, old);
        copy.exec();
    }
    SQLite::Statement last(m_data, "UPDATE sqlite_sequence SET seq = ? ->> '$.LastUser'");
    last.bindNoCopy(1, old);
    last.exec();
}

int64_t AccountFile::Add(Accounts::Rows changes) {
    std::lock_guard lock(m_lock);
    for (auto& [row, text] : changes)
        if (!m_fails || !IsReport(row.first)) m_changes[row] = std::move(text); // or they would fill the memory
    if (m_fails) return 0;
    m_added.notify_one();
    return ++m_last;
}

void AccountFile::Work() {
    Accounts::Rows all; // not written yet; a failed write is repeated each second
    for (std::unique_lock lock(m_lock);;) {
        m_added.wait_for(lock, std::chrono::seconds(1), [this] { return m_ends || (!m_changes.empty() && !m_fails); });
        const bool ends = m_ends;
        const int64_t last = m_last;
        Accounts::Rows changes = std::exchange(m_changes, {});
        lock.unlock();
        changes.merge(all);
        all = std::move(changes);
        if (!all.empty() && Write(all)) all.clear();
        m_committed = last;
        m_onCommitted(last);
        if (ends) return;
        lock.lock();
    }
}

bool AccountFile::Write(const Accounts::Rows& changes) {
    try {
        // Waits for the locks of other programs. A transaction that begins by reading would fail at once.
        SQLite::Transaction writing(m_data, SQLite::TransactionBehavior::IMMEDIATE);
        m_isNew ? Begin() : CreateTables(); // files of older servers lack some
        for (const auto& [row, text] : changes) {
            const auto& [table, id] = row;
            SQLite::Statement change(m_data, text.empty() ? "DELETE FROM " + table + " WHERE id = ?"
                                                          : "REPLACE INTO " + table + " VALUES(?, ?)");
            change.bind(1, id);
            if (!text.empty()) change.bind(2, text);
            change.exec();
        }
        writing.commit();
        if (m_isExclusive && HasRoom()) { // lets other programs read the file again, as for a backup
            m_data.exec("PRAGMA journal_mode = DELETE; PRAGMA locking_mode = NORMAL");
            m_isExclusive = false;
            UseWriteAheadLog();
        }
        if (std::exchange(m_isNew, false)) UseWriteAheadLog();
    } catch (const std::exception& error) {
        if (!m_fails.exchange(true))
            common::SimLog::Error("{0} can't be written, so changes of accounts may be lost: {1}", m_data.getFilename(),
                                  std::string(error.what()));
        const auto* problem = dynamic_cast<const SQLite::Exception*>(&error);
        common::SafeFile::ReportWriteFailure(problem && problem->getErrorCode() == SQLITE_FULL ? ENOSPC : EACCES);
        return false;
    }
    if (m_fails.exchange(false)) common::SimLog::Warn("{0} is complete again", m_data.getFilename());
    return true;
}

} // namespace server
