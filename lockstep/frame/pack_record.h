#pragma once
#include "lockstep/frame/serializer.h"

// Serializes a record for the network: its fields in the order of its RECORD line, without padding.
namespace lockstep {
namespace detail {
template <class T>
constexpr bool IsVector = false;
template <class T>
constexpr bool IsVector<std::vector<T>> = true;
} // namespace detail

// The least number of bits that a packed value takes.
template <class T>
constexpr size_t MinPackedBits() {
    if constexpr (std::is_same_v<T, bool>)
        return 1;
    else if constexpr (common::IsRecord<T>)
        return T::WithFields([](auto... f) { return (size_t(0) + ... + MinPackedBits<typename decltype(f)::Type>()); });
    else if constexpr (detail::IsVector<T> || std::is_same_v<T, std::string>)
        return 32;
    else
        return sizeof(T) * 8;
}

template <class T>
void Pack(BitPacker& stream, T& value);

template <common::IsRecord T>
void PackFields(BitPacker& stream, T& record) {
    common::ForEachField(record, [&](std::string_view, auto& field) { Pack(stream, field); });
    if constexpr (HasLimits<T>)
        if (!stream.Writing() && !record.IsWithinLimits()) throw common::DataError("a value out of range");
}

template <class T>
void Pack(BitPacker& stream, T& value) {
    if constexpr (requires { value.Serialize(stream); }) { // custom serialization
        value.Serialize(stream);
    } else if constexpr (common::IsRecord<T>) {
        PackFields(stream, value);
    } else if constexpr (detail::IsVector<T>) {
        const int32_t count = stream.Count(value.size(), MinPackedBits<typename T::value_type>());
        if (!stream.Writing()) value = T(size_t(count));
        for (auto& element : value) Pack(stream, element);
    } else {
        stream.Serialize(value);
    }
}

} // namespace lockstep
