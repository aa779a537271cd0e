#pragma once
#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

namespace tools {

// Lines that outlive a program which is killed. A thread writes them down, all that have come meanwhile at once, so
// nobody waits for the disk himself. They stand in parts, files "NAME.1", "NAME.2", …, and the oldest can be forgotten.
class Journal {
  public:
    Journal(std::string name, int32_t part, std::function<void(int64_t)> onKept); // onKept: in its thread
    ~Journal();                                                                   // when all is written
    Journal(const Journal&) = delete;

    int64_t Add(std::string line);          // its number
    int64_t Kept() const { return m_kept; } // all up to this one are on the disk
    int32_t Begin();                        // another part from now on, unless this one is still empty; its number
    size_t Size();                          // of this part
    void Forget(int32_t before);            // the parts before this one

    static std::vector<int32_t> Parts(const std::string& name); // in their order
    static void Read(const std::string& name, int32_t part, const std::function<void(const std::string&)>& tell);

  private:
    struct Line {
        int32_t Part = 0;
        std::string Text;
    };
    void Work();
    bool Write(int32_t part, const std::string& text);

    const std::string m_name;
    const std::function<void(int64_t)> m_onKept;
    std::mutex m_lock;
    std::condition_variable m_added;
    std::vector<Line> m_lines; // not written yet
    int32_t m_part;
    size_t m_size = 0;
    bool m_isEmpty = true, m_ends = false;
    int64_t m_last = 0;
    std::atomic<int64_t> m_kept = 0;
    int m_file = -1, m_open = 0; // the thread's: a part, and its number
    bool m_fails = false;
    std::thread m_thread;
};

} // namespace tools
