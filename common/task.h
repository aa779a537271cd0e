#pragma once
#include <atomic>
#include <coroutine>
#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "common/errors.h"

// Asynchronous functions as coroutines. A function that returns a Task<T> runs up to its first wait at once, and
// continues after each wait on the main thread:
//     Task<std::string> Fetch() { auto reply = co_await Get(url); co_return reply.Text; }
// Dropping a task doesn't cancel it; if it then fails, its exception is logged.
// GCC 12 destroys some arguments of an awaited call twice: aggregates in braces, and lambdas with captures. For these,
// store the task before awaiting it.
namespace common {

namespace MainThread {
// Runs the work on the main thread, at the first Pump after `delay` milliseconds. Thread-safe.
void Post(std::function<void()> work, int32_t delay = 0);
// Runs all work that is due. Called by the frame loop, whose thread becomes the main thread.
void Pump();
bool IsCurrent();
} // namespace MainThread

// The state shared by a task and the coroutines that wait for it.
class TaskState {
  public:
    TaskState() = default;
    TaskState(const TaskState&) = delete;
    ~TaskState();
    bool IsDone() const { return m_done.load(std::memory_order_acquire); }
    // Resumes the waiting coroutines: at once on the main thread, else at its next Pump.
    void Complete(std::exception_ptr error = nullptr);
    bool Wait(std::coroutine_handle<> waiting); // false: completed already, doesn't wait
    void Check();                               // rethrows the task's exception, which then isn't logged any more

  private:
    std::atomic<bool> m_done{false};
    bool m_errorSeen = false;
    std::exception_ptr m_error;
    std::vector<std::coroutine_handle<>> m_waiting;
};

template <class T>
struct TaskResult : TaskState {
    std::optional<T> Value;
};
template <>
struct TaskResult<void> : TaskState {};

template <class T>
struct TaskPromise;

template <class T = void>
class Task {
    using State = std::shared_ptr<TaskResult<T>>;
    template <bool Takes>
    struct Awaiter;

  public:
    using promise_type = TaskPromise<T>;

    explicit Task(State state) : m_state(std::move(state)) {}

    bool IsDone() const { return m_state->IsDone(); }
    // The result of a completed task; rethrows its exception.
    std::add_lvalue_reference_t<T> Result() const {
        if (!IsDone()) throw InvalidOperationError("The task has not ended.");
        m_state->Check();
        if constexpr (!std::is_void_v<T>) return *m_state->Value;
    }

    // Several coroutines may wait for one task and get copies of the result. `co_await Fetch()` moves the result
    // instead.
    auto operator co_await() const& { return Awaiter<false>{m_state}; }
    auto operator co_await() && { return Awaiter<true>{std::move(m_state)}; }

  private:
    template <bool Takes>
    struct Awaiter {
        State Awaited;
        bool await_ready() const { return Awaited->IsDone(); }
        bool await_suspend(std::coroutine_handle<> waiting) const { return Awaited->Wait(waiting); }
        T await_resume() const {
            Awaited->Check();
            if constexpr (std::is_void_v<T>)
                return;
            else if constexpr (Takes)
                return std::move(*Awaited->Value);
            else
                return *Awaited->Value;
        }
    };

    State m_state;
};

template <class T>
struct TaskPromiseBase {
    std::shared_ptr<TaskResult<T>> State = std::make_shared<TaskResult<T>>();
    std::exception_ptr Error;

    Task<T> get_return_object() const { return Task<T>(State); }
    std::suspend_never initial_suspend() const { return {}; }
    std::suspend_never final_suspend() noexcept {
        State->Complete(std::move(Error));
        return {};
    }
    void unhandled_exception() { Error = std::current_exception(); }
};
template <class T>
struct TaskPromise : TaskPromiseBase<T> {
    template <class Value>
    void return_value(Value&& value) {
        this->State->Value.emplace(std::forward<Value>(value));
    }
};
template <>
struct TaskPromise<void> : TaskPromiseBase<void> {
    void return_void() const {}
};

// Creates a task whose result is set by a callback. If the source is destroyed without a result, the task fails.
template <class T = void>
class TaskSource {
  public:
    TaskSource() = default;
    TaskSource(TaskSource&&) = default;
    ~TaskSource() {
        if (m_state && !m_state->IsDone())
            SetError(std::make_exception_ptr(InvalidOperationError("The task was given up.")));
    }

    Task<T> GetTask() const { return Task<T>(m_state); }
    template <class... Arg>
    void SetResult(Arg&&... value) {
        if constexpr (!std::is_void_v<T>) m_state->Value.emplace(std::forward<Arg>(value)...);
        m_state->Complete();
    }
    void SetError(std::exception_ptr error) { m_state->Complete(std::move(error)); }

  private:
    std::shared_ptr<TaskResult<T>> m_state = std::make_shared<TaskResult<T>>();
};

// Completes after a number of milliseconds, at a Pump.
Task<> Delay(int32_t milliseconds);

} // namespace common
