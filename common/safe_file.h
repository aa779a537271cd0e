#pragma once
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <string>
#include <thread>

namespace common {

// Writes a file in the background, the newest text only. Whoever ends the program at any moment leaves the file as it
// was or as it should be: the new one is complete on the disk before it takes the old one's place.
class SafeFile {
  public:
    SafeFile() = default;
    ~SafeFile(); // when all is written
    void Write(const std::string& file, std::string text);
    void Wait();
    bool IsWritten(); // the last text, or there was none

    static std::string Read(const std::string& file); // empty: there is none
    static void Keep(const std::string& file);        // moves a file that can't be read out of the way
    static bool WriteNow(const std::string& file, const std::string& text); // false: logged
    static void Copy(const std::string& from, const std::string& to);       // whole, or it throws and all is as before
    static int Place(const std::string& part, const std::string& file);     // of a complete one; 0, or an errno
    // What can be made again: only if room stays for what can't.
    static bool WriteSpare(const std::string& file, const std::string& text);

    // Without room on the device, or the right to write there, small files wait here until somebody has helped.
    static void WriteWaiting();
    static inline std::atomic<void (*)(bool isFull)> WhenStuck = nullptr; // is called from any thread
    static void TellIfStuck(int error); // by whoever writes files of his own: his errno

  private:
    void Work();
    std::mutex m_lock;
    std::condition_variable m_changed;
    std::thread m_worker; // from the first write on
    std::string m_file, m_text;
    bool m_isWanted = false, m_isBusy = false, m_isEnding = false, m_isWritten = true;
};

} // namespace common
