#pragma once
#include <functional>
#include <type_traits>
#include <utility>

namespace client {

// A function that a higher layer sets; unset, it does nothing and returns a default value.
template <class F>
struct Hook;
template <class R, class... A>
struct Hook<R(A...)> : std::function<R(A...)> {
    using std::function<R(A...)>::function;
    R operator()(A... args) const {
        if (*this) return std::function<R(A...)>::operator()(std::forward<A>(args)...);
        if constexpr (!std::is_void_v<R>) return R();
    }
};

} // namespace client
