#include "common/safe_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>
#include <shared_mutex>

#include "common/file.h"
#include "common/log.h"

namespace common {

namespace {
struct Pending { // files that couldn't be written, to be retried
    std::mutex Lock;
    std::map<std::string, std::string> Texts; // by file
    std::shared_mutex Retry;                  // exclusive while they are retried
};
Pending& AllPending() {
    static auto& pending = *new Pending; // never destroyed, as other threads may write while the program exits
    return pending;
}
bool IsFull(int error) { return error == ENOSPC || error == EDQUOT; }
bool CantWrite(int error) { return IsFull(error) || error == EACCES || error == EPERM || error == EROFS; }
constexpr size_t MaxPendingBytes = 1 << 20;  // bytes of a file; larger ones aren't retried
constexpr uintmax_t ReservedSpace = 8 << 20; // bytes that WriteCache leaves free for more important files
} // namespace

std::string SafeFile::Read(const std::string& file) {
    {
        std::lock_guard lock(AllPending().Lock);
        if (auto waits = AllPending().Texts.find(file); waits != AllPending().Texts.end()) return waits->second;
    }
    return common::TryReadFile(file).value_or("");
}

// Renaming would replace a device or folder by a plain file.
static bool IsReplaceable(const std::string& file) {
    std::error_code ignored;
    std::filesystem::file_status status = std::filesystem::status(file, ignored);
    return !std::filesystem::exists(status) || std::filesystem::is_regular_file(status);
}

void SafeFile::MarkDamaged(const std::string& file) {
    if (!IsReplaceable(file)) return;
    std::error_code ignored;
    std::filesystem::rename(file, file + ".damaged", ignored);
}

// Opens the temporary file that will replace the file. A second instance of the game that writes at the same time gets
// another one, by a file lock. Files left by a killed process are reused.
static int OpenNext(const std::string& file, std::string& next) {
    for (int number = 1;;) {
        next = file + ".new" + (number > 1 ? std::to_string(number) : "");
        const int handle = open(next.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
        if (handle < 0) return handle;
        using Entry = struct stat;
        Entry opened{}, there{};
        const bool isTaken = flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        if (!isTaken && fstat(handle, &opened) == 0 && stat(next.c_str(), &there) == 0 && opened.st_ino == there.st_ino)
            return handle;
        close(handle);
        if (isTaken) ++number; // else the other process has just renamed it: tries again
    }
}

static int Sync(const std::string& path) { // 0, or an errno
    const int handle = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (handle < 0) return errno;
    const int problem = fsync(handle) == 0 ? 0 : errno;
    close(handle);
    return problem;
}
// A renamed file is only durable once its folder is synced, too.
static void SyncFolderOf(const std::string& file) { Sync(std::filesystem::path(file).parent_path()); }

static int Replace(const std::string& file, const std::string& text) { // 0, or an errno
    std::string next;
    const int handle = OpenNext(file, next);
    if (handle < 0) return errno;
    int problem = ftruncate(handle, 0) == 0 ? 0 : errno;
    for (size_t written = 0; written < text.size() && problem == 0;) {
        ssize_t count = write(handle, text.data() + written, text.size() - written);
        if (count > 0)
            written += size_t(count);
        else if (count == 0 || errno != EINTR)
            problem = count == 0 ? ENOSPC : errno;
    }
    if (problem == 0 && fsync(handle) != 0) problem = errno;
    if (problem == 0 && std::rename(next.c_str(), file.c_str()) != 0) problem = errno;
    if (problem != 0) std::remove(next.c_str()); // frees the space
    close(handle);                               // releases the file lock
    return problem;
}

static bool WriteOrQueue(const std::string& file, const std::string& text) {
    if (!IsReplaceable(file)) {
        common::SimLog::Error("{0} is no file that can be replaced", file);
        return false;
    }
    const int problem = Replace(file, text);
    {
        std::lock_guard lock(AllPending().Lock);
        if (CantWrite(problem) && text.size() <= MaxPendingBytes)
            AllPending().Texts[file] = text;
        else
            AllPending().Texts.erase(file);
    }
    if (problem == 0) {
        SyncFolderOf(file);
        return true;
    }
    common::SimLog::Error("{0} can't be written: {1}", file, std::string(std::strerror(problem)));
    SafeFile::ReportWriteFailure(problem);
    return false;
}

bool SafeFile::WriteNow(const std::string& file, const std::string& text) {
    std::shared_lock lock(AllPending().Retry);
    return WriteOrQueue(file, text);
}

int SafeFile::Commit(const std::string& part, const std::string& file) {
    if (const int problem = Sync(part)) return problem;
    if (std::rename(part.c_str(), file.c_str()) != 0) return errno;
    SyncFolderOf(file);
    return 0;
}

void SafeFile::Copy(const std::string& from, const std::string& to) {
    namespace fs = std::filesystem;
    const std::string part = to + ".part";
    try {
        fs::copy_file(from, part, fs::copy_options::overwrite_existing);
        if (const int problem = Commit(part, to)) throw fs::filesystem_error(to, {problem, std::generic_category()});
    } catch (const fs::filesystem_error& error) {
        std::error_code ignored;
        fs::remove(part, ignored);
        ReportWriteFailure(error.code().value());
        throw;
    }
}

bool SafeFile::WriteCache(const std::string& file, const std::string& text) {
    std::error_code error;
    const auto room = std::filesystem::space(std::filesystem::path(file).parent_path(), error);
    return !error && room.available >= text.size() + ReservedSpace && WriteNow(file, text);
}

void SafeFile::RetryPending() {
    std::unique_lock retry(AllPending().Retry); // or an old text could replace a newer one that is written meanwhile
    std::map<std::string, std::string> texts;
    {
        std::lock_guard lock(AllPending().Lock);
        texts = AllPending().Texts;
    }
    for (const auto& [file, text] : texts) WriteOrQueue(file, text);
}

void SafeFile::ReportWriteFailure(int error) {
    if (auto tell = OnWriteFailure.load(); tell && CantWrite(error)) tell(IsFull(error));
}

void SafeFile::Write(const std::string& file, std::string text) {
    std::lock_guard lock(m_lock);
    m_file = file;
    m_text = std::move(text);
    m_isWanted = true;
    if (!m_worker.joinable()) m_worker = std::thread([this] { Work(); });
    m_changed.notify_all();
}

void SafeFile::Wait() {
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return !m_isWanted && !m_isBusy; });
}

bool SafeFile::IsIdle() {
    std::lock_guard lock(m_lock);
    return !m_isWanted && !m_isBusy;
}

void SafeFile::Work() {
    std::unique_lock lock(m_lock);
    while (true) {
        m_changed.wait(lock, [this] { return m_isWanted || m_isEnding; });
        if (!m_isWanted) return;
        m_isWanted = false;
        m_isBusy = true;
        std::string file = m_file, text = std::move(m_text);
        lock.unlock();
        WriteNow(file, text); // logs a failure, and may keep the text for a retry
        lock.lock();
        m_isBusy = false;
        m_changed.notify_all();
    }
}

SafeFile::~SafeFile() {
    {
        std::lock_guard lock(m_lock);
        m_isEnding = true;
    }
    m_changed.notify_all();
    if (m_worker.joinable()) m_worker.join();
}

} // namespace common
