#pragma once
#include <condition_variable>
#include <mutex>

namespace tools {

// Whoever touches the server's state holds it. Those who answer requests queue for it; the thread that serves the
// battles has to wait for the one who holds it just now, however many there are.
class ServerLock {
  public:
    void lock() {
        std::unique_lock lock(m_mutex);
        m_free.wait(lock, [this] { return !m_isHeld && !m_battlesWait; });
        m_isHeld = true;
    }
    void LockForBattles() {
        std::unique_lock lock(m_mutex);
        m_battlesWait = true;
        m_freeForBattles.wait(lock, [this] { return !m_isHeld; });
        m_battlesWait = false;
        m_isHeld = true;
    }
    void unlock() {
        std::lock_guard lock(m_mutex);
        m_isHeld = false;
        m_battlesWait ? m_freeForBattles.notify_one() : m_free.notify_one();
    }

  private:
    std::mutex m_mutex;
    std::condition_variable m_free, m_freeForBattles;
    bool m_isHeld = false, m_battlesWait = false;
};

} // namespace tools
