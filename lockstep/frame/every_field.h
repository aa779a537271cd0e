#pragma once
#include <utility>

#include "lockstep/frame/serializer.h"

// A field that a RECORD line leaves out would be in no snapshot and no checksum, and nobody would see why a battle came
// apart. Whoever registers state of the frame asks here, so that it doesn't compile.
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

// Whether the lines of a record, and of those within it, name every field: as many values can begin it, and not one
// more. (A class with a base or a constructor of its own can't be counted so.)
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
