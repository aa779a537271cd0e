#pragma once
#include <utility>

#include "lockstep/frame/serializer.h"

// Compile-time check that RECORD lines name every field. A field left out would be missing in snapshots and checksums,
// and frames would diverge without a checksum mismatch. Use it where frame state is registered.
namespace lockstep {
namespace detail {

struct Anything {
    template <class T>
    operator T() const;
};
template <class R, size_t... Each>
constexpr bool BeginsWith(std::index_sequence<Each...>) {
    return requires { R{(void(Each), Anything())...}; };
}

} // namespace detail

// Whether the RECORD lines of a type and of its fields' types name every field: the type must be initializable with
// exactly as many values. (Works for aggregates only.)
template <class T>
constexpr bool NamesEveryField() {
    if constexpr (detail::IsArray<T>::value) {
        return NamesEveryField<typename T::value_type>();
    } else if constexpr (detail::IsListRef<T>::value) {
        return NamesEveryField<typename T::Element>();
    } else if constexpr (detail::IsDictionaryRef<T>::value) {
        return NamesEveryField<typename T::Key>() && NamesEveryField<typename T::Value>();
    } else if constexpr (common::IsRecord<T>) {
        static_assert(std::is_aggregate_v<T>);
        constexpr size_t named = T::WithFields([](auto... field) { return sizeof...(field); });
        static_assert(detail::BeginsWith<T>(std::make_index_sequence<named>()) &&
                          !detail::BeginsWith<T>(std::make_index_sequence<named + 1>()),
                      "the RECORD line of this type leaves out a field");
        return T::WithFields([](auto... field) { return (NamesEveryField<typename decltype(field)::Type>() && ...); });
    } else {
        return true;
    }
}

} // namespace lockstep
