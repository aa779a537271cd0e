#pragma once
#include <coroutine>
#include <exception>
#include <functional>
#include <list>
#include <memory>
#include <utility>

// Coroutines that run over several frames. A routine runs up to its first wait at once, then its RoutineHost resumes it
// in later frames:
//     Routine Fade(Panel& panel) {
//         for (; panel.Alpha > 0; panel.Alpha -= 0.1f) co_await Frames();
//         co_await Seconds(0.5);
//         co_await Close(panel);      // waits for another routine
//     }
namespace common {

struct Frames {
    explicit Frames(int count = 1) : Count(count) {}
    int Count;
};
struct Seconds {
    explicit Seconds(double length) : Length(length) {}
    double Length;
};
struct Until {
    explicit Until(std::function<bool()> isMet) : IsMet(std::move(isMet)) {}
    std::function<bool()> IsMet; // checked once per frame
};

class Routine {
  public:
    struct promise_type {
        // Whether the current wait is over; called with each frame's duration in seconds.
        std::function<bool(double)> IsOver;
        std::exception_ptr Error;

        Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
        std::suspend_never initial_suspend() const { return {}; }
        std::suspend_always final_suspend() const noexcept { return {}; }
        void return_void() const {}
        void unhandled_exception() { Error = std::current_exception(); }

        std::suspend_always await_transform(Frames wait);
        std::suspend_always await_transform(Seconds wait);
        std::suspend_always await_transform(Until wait);
        struct UnlessDone {
            bool IsDone;
            bool await_ready() const { return IsDone; }
            void await_suspend(std::coroutine_handle<>) const {}
            void await_resume() const {}
        };
        UnlessDone await_transform(Routine other);
    };

    Routine(Routine&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(m_handle, other.m_handle);
        return *this;
    }
    ~Routine() {
        if (m_handle) m_handle.destroy();
    }

    bool IsDone() const { return m_handle.done() && !m_handle.promise().Error; }
    // Runs one frame. False: the routine has ended. Rethrows its exception, once.
    bool Step(double seconds);

  private:
    explicit Routine(std::coroutine_handle<promise_type> handle) : m_handle(handle) {}

    std::coroutine_handle<promise_type> m_handle;
};

// Runs the routines of one owner and ends them with it. Exceptions are logged and end the routine. Routines may start
// and stop each other and themselves.
class RoutineHost {
  public:
    int Start(Routine routine); // returns its id
    void Stop(int id);
    void StopAll();
    bool IsRunning(int id) const;
    void Step(double seconds); // runs one frame, without routines that are started during it

  private:
    struct Entry {
        int Id; // 0: stopped
        Routine Running;
    };
    void Sweep();

    std::list<Entry> m_entries;
    int m_lastId = 0;
    bool m_stepping = false;
};

} // namespace common
