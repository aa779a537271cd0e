#pragma once
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace common {

// Writes a file atomically, in a background thread. Only the newest text is written, so each file needs a SafeFile of
// its own. After a crash the file has either its old or its new contents, as a complete temporary file replaces it.
class SafeFile {
  public:
    SafeFile() = default;
    ~SafeFile(); // waits until all is written
    void Write(const std::string& file, std::string text);
    void Wait();
    bool IsIdle(); // nothing is left to write

    static std::string Read(const std::string& file); // empty: no file
    static void MarkDamaged(const std::string& file); // renames an unreadable file to FILE.damaged
    static bool WriteNow(const std::string& file, const std::string& text); // false: failed and logged
    static void Copy(const std::string& from, const std::string& to);       // atomic; throws on failure
    // Renames a complete temporary file; 0 or an errno.
    static int Commit(const std::string& part, const std::string& file);
    // For files that can be recreated: writes only if enough disk space is left for others.
    static bool WriteCache(const std::string& file, const std::string& text);

    // If the disk is full or write access is missing, small files are kept in memory. RetryPending retries them.
    static void RetryPending();
    static inline std::atomic<void (*)(bool isFull)> OnWriteFailure = nullptr; // called on any thread
    // Calls OnWriteFailure if the errno means a full disk or missing access; for code that writes files itself.
    static void ReportWriteFailure(int error);

  private:
    void Work();
    std::mutex m_lock;
    std::condition_variable m_changed;
    std::thread m_worker; // started by the first Write
    std::string m_file, m_text;
    bool m_isWanted = false, m_isBusy = false, m_isEnding = false;
};

} // namespace common
