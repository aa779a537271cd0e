#pragma once
#include <bit>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

#include "common/errors.h"
#include "common/record.h"

// Stores records as binary files in the program's data folder:
//     BinarySerialize::Serialize("Replays/last.dat", replay);   auto replay = BinarySerialize::Deserialize<Replay>(...)
// Each file starts with the name of its record. A damaged or truncated file, or one of another record, throws
// DataError.
namespace client::BinarySerialize {

// "a\b.dat" becomes "a" and "/b.dat".
void FormatPath(std::string& path, std::string& name);

namespace detail {

template <class T>
void Write(std::string& out, const T& value) {
    if constexpr (std::is_enum_v<T>) {
        Write(out, std::underlying_type_t<T>(value));
    } else if constexpr (std::is_arithmetic_v<T>) {
        for (size_t i = 0; i < sizeof(T); ++i) {
            if constexpr (std::is_same_v<T, float>)
                out += char(std::bit_cast<uint32_t>(value) >> 8 * i);
            else if constexpr (std::is_same_v<T, double>)
                out += char(std::bit_cast<uint64_t>(value) >> 8 * i);
            else
                out += char(uint64_t(value) >> 8 * i);
        }
    } else if constexpr (common::IsRecord<T>) {
        common::ForEachField(value, [&](std::string_view, const auto& field) { Write(out, field); });
    } else { // a string or vector
        Write(out, uint32_t(value.size()));
        for (const auto& item : value) Write<std::remove_cvref_t<decltype(item)>>(out, item);
    }
}

struct Reader {
    std::string_view Left;
    uint64_t Number(size_t bytes) {
        if (Left.size() < bytes) throw common::DataError("the file is truncated");
        uint64_t number = 0;
        for (size_t i = 0; i < bytes; ++i) number |= uint64_t(uint8_t(Left[i])) << 8 * i;
        Left.remove_prefix(bytes);
        return number;
    }
};
template <class T>
void Read(Reader& in, T& value) {
    if constexpr (std::is_enum_v<T>) {
        value = T(in.Number(sizeof(T)));
    } else if constexpr (std::is_same_v<T, float>) {
        value = std::bit_cast<float>(uint32_t(in.Number(4)));
    } else if constexpr (std::is_same_v<T, double>) {
        value = std::bit_cast<double>(in.Number(8));
    } else if constexpr (std::is_arithmetic_v<T>) {
        value = T(in.Number(sizeof(T)));
    } else if constexpr (common::IsRecord<T>) {
        common::ForEachField(value, [&](std::string_view, auto& field) { Read(in, field); });
    } else {
        value.clear();
        for (uint64_t left = in.Number(4); left > 0; --left) {
            if (in.Left.empty()) throw common::DataError("the file is truncated");
            typename T::value_type item{};
            Read(in, item);
            value.push_back(std::move(item));
        }
    }
}

void WriteFile(std::string path, std::string_view typeName, std::string_view bytes);
std::string ReadFile(std::string path, std::string_view typeName);
[[noreturn]] void Fail(const std::exception& error);

} // namespace detail

template <common::IsRecord T>
void Serialize(const std::string& path, const T& data) {
    std::string bytes;
    detail::Write(bytes, data);
    detail::WriteFile(path, T::TypeName, bytes);
}
template <common::IsRecord T>
T Deserialize(const std::string& path) {
    std::string bytes = detail::ReadFile(path, T::TypeName);
    detail::Reader in{bytes};
    T data{};
    try {
        detail::Read(in, data);
        if (!in.Left.empty()) throw common::DataError("the file is too long");
    } catch (const common::DataError& error) {
        detail::Fail(error);
    }
    return data;
}

} // namespace client::BinarySerialize
