#pragma once
#include "common/task.h"
#include "engine/scene/ref.h"

// An asynchronous method of a component. It runs at once up to its first wait. If the component is destroyed during a
// wait, the method ends there, so code after a co_await may safely use `this`.
//     ComponentTask<> PlayerView::LoadModel(int skin) { m_model = co_await LoadAsync<Object>(KeyOf(skin)); Bind(); }
// Code that awaits such a method continues when it ends early; if it expects a result, it gets an OwnerGoneError.
namespace engine {

struct OwnerGoneError : common::Error {
    using Error::Error;
};

template <class T>
struct ComponentPromise;
template <class T = void>
struct ComponentTask : common::Task<T> {
    using promise_type = ComponentPromise<T>;
    using common::Task<T>::Task;
};

namespace detail {

struct OwnerGone {}; // thrown where the task waits; only the promise catches it

template <class Awaiter>
struct WhileAlive { // checks after each wait that the component still exists
    Awaiter Inner;
    AnyRef Owner;
    bool await_ready() { return Inner.await_ready(); }
    auto await_suspend(std::coroutine_handle<> waiting) { return Inner.await_suspend(waiting); }
    decltype(auto) await_resume() {
        if (!Owner) throw OwnerGone();
        return Inner.await_resume();
    }
};

template <class T>
struct ComponentPromiseBase : common::TaskPromise<T> {
    template <class Self, class... Args>
    explicit ComponentPromiseBase(Self& self, Args&&...) : Owner(&self) {}

    ComponentTask<T> get_return_object() const { return ComponentTask<T>(this->State); }

    template <class Awaitable>
    auto await_transform(Awaitable&& awaited) {
        auto awaiter = std::forward<Awaitable>(awaited).operator co_await();
        return WhileAlive<decltype(awaiter)>{std::move(awaiter), Owner};
    }

    void unhandled_exception() {
        try {
            throw;
        } catch (const OwnerGone&) {
            IsGone = true;
        } catch (...) {
            this->Error = std::current_exception();
        }
    }
    std::suspend_never final_suspend() noexcept {
        auto state = this->State;
        if (!IsGone || std::is_void_v<T>) {
            state->Complete(std::move(this->Error));
            return {};
        }
        state->Complete(std::make_exception_ptr(OwnerGoneError("The component was destroyed.")));
        try { // marks the error as seen: without an awaiting caller it must not be logged
            state->Check();
        } catch (const OwnerGoneError&) {
        }
        return {};
    }

    AnyRef Owner;
    bool IsGone = false;
};

} // namespace detail

template <class T>
struct ComponentPromise : detail::ComponentPromiseBase<T> {
    using detail::ComponentPromiseBase<T>::ComponentPromiseBase;
};

} // namespace engine
