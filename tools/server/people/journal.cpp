#include "tools/server/people/journal.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <utility>

#include "common/log.h"

namespace tools {

namespace fs = std::filesystem;

static std::string FileOf(const std::string& name, int32_t part) { return name + "." + std::to_string(part); }
static fs::path FolderOf(const std::string& name) {
    const fs::path folder = fs::path(name).parent_path();
    return folder.empty() ? "." : folder;
}

Journal::Journal(std::string name, int32_t part, std::function<void(int64_t)> onKept)
    : m_name(std::move(name)), m_onKept(std::move(onKept)), m_part(part), m_thread([this] { Work(); }) {}
Journal::~Journal() {
    {
        std::lock_guard lock(m_lock);
        m_ends = true;
    }
    m_added.notify_one();
    m_thread.join();
    if (m_file >= 0) close(m_file);
}

int64_t Journal::Add(std::string line) {
    std::lock_guard lock(m_lock);
    m_size += line.size();
    m_lines.push_back({m_part, std::move(line)});
    m_isEmpty = false;
    m_added.notify_one();
    return ++m_last;
}
int32_t Journal::Begin() {
    std::lock_guard lock(m_lock);
    if (!std::exchange(m_isEmpty, true)) ++m_part;
    m_size = 0;
    return m_part;
}
size_t Journal::Size() {
    std::lock_guard lock(m_lock);
    return m_size;
}
void Journal::Forget(int32_t before) {
    std::error_code ignored;
    for (const int32_t part : Parts(m_name))
        if (part < before) fs::remove(FileOf(m_name, part), ignored);
}

void Journal::Work() {
    for (std::unique_lock lock(m_lock);;) {
        m_added.wait(lock, [this] { return m_ends || !m_lines.empty(); });
        if (m_lines.empty()) return;
        const std::vector<Line> lines = std::exchange(m_lines, {});
        const int64_t last = m_last;
        lock.unlock();
        bool isKept = true;
        for (auto next = lines.begin(); next != lines.end();) {
            const int32_t part = next->Part;
            std::string text = "\n"; // ends what may have been cut off before
            for (; next != lines.end() && next->Part == part; ++next) text += next->Text, text += '\n';
            isKept &= Write(part, text);
        }
        if (!isKept && !m_fails)
            common::SimLog::Error("{0} can't be written, so what players win may be lost: {1}", m_name,
                                  std::string(std::strerror(errno)));
        m_fails = !isKept;
        m_kept = last; // or nobody would be answered any more
        m_onKept(last);
        lock.lock();
    }
}

bool Journal::Write(int32_t part, const std::string& text) {
    if (m_open != part) {
        if (m_file >= 0) close(m_file);
        m_open = part;
        m_file = open(FileOf(m_name, part).c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
        const int folder = open(FolderOf(m_name).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
        if (folder >= 0) fsync(folder), close(folder); // it tells where the file's bytes lie
    }
    if (m_file < 0) return m_open = 0, false; // perhaps the next time
    for (size_t written = 0; written < text.size();) {
        const ssize_t count = write(m_file, text.data() + written, text.size() - written);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        written += size_t(count);
    }
    return fdatasync(m_file) == 0;
}

std::vector<int32_t> Journal::Parts(const std::string& name) {
    std::vector<int32_t> parts;
    const std::string begin = fs::path(name).filename().string() + ".";
    std::error_code error;
    for (const auto& each : fs::directory_iterator(FolderOf(name), error)) {
        const std::string file = each.path().filename().string();
        if (!file.starts_with(begin)) continue;
        int32_t part = 0;
        const auto [end, problem] = std::from_chars(file.data() + begin.size(), file.data() + file.size(), part);
        if (problem == std::errc() && end == file.data() + file.size()) parts.push_back(part);
    }
    std::ranges::sort(parts);
    return parts;
}
void Journal::Read(const std::string& name, int32_t part, const std::function<void(const std::string&)>& tell) {
    std::ifstream file(FileOf(name, part), std::ios::binary); // it may be larger than the memory
    for (std::string line; std::getline(file, line);)
        if (!line.empty()) tell(line);
}

} // namespace tools
