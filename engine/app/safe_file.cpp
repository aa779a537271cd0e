#include "engine/app/safe_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "common/file.h"
#include "common/log.h"

namespace engine {

std::string SafeFile::Read(const std::string& file) { return common::TryReadFile(file).value_or(""); }

// Renaming puts a plain file in the place of whatever was there: a device or folder must not go that way.
static bool IsReplaceable(const std::string& file) {
    std::error_code ignored;
    std::filesystem::file_status status = std::filesystem::status(file, ignored);
    return !std::filesystem::exists(status) || std::filesystem::is_regular_file(status);
}

void SafeFile::Keep(const std::string& file) {
    if (!IsReplaceable(file)) return;
    std::error_code ignored;
    std::filesystem::rename(file, file + ".damaged", ignored);
}

static bool WriteToDisk(const std::string& file, const std::string& text) {
    int handle = open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (handle < 0) return false;
    size_t written = 0;
    while (written < text.size()) {
        ssize_t count = write(handle, text.data() + written, text.size() - written);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) break;
        written += size_t(count);
    }
    bool isSafe = written == text.size() && fsync(handle) == 0;
    return close(handle) == 0 && isSafe;
}

bool SafeFile::WriteNow(const std::string& file, const std::string& text) {
    if (!IsReplaceable(file)) {
        common::SimLog::Error("{0} is no file that can be replaced", file);
        return false;
    }
    std::string next = file + ".new";
    if (WriteToDisk(next, text) && std::rename(next.c_str(), file.c_str()) == 0) {
        // The folder tells where the file's bytes lie.
        int folder = open(std::filesystem::path(file).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (folder >= 0) {
            fsync(folder);
            close(folder);
        }
        return true;
    }
    common::SimLog::Error("{0} can't be written: {1}", file, std::string(std::strerror(errno)));
    return false;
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

void SafeFile::Work() {
    std::unique_lock lock(m_lock);
    while (true) {
        m_changed.wait(lock, [this] { return m_isWanted || m_isEnding; });
        if (!m_isWanted) return;
        m_isWanted = false;
        m_isBusy = true;
        std::string file = m_file, text = std::move(m_text);
        lock.unlock();
        WriteNow(file, text);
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

} // namespace engine
