#pragma once
#include <charconv>
#include <concepts>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "common/enum_names.h"
#include "common/json_content.h"
#include "common/record.h"

// Converts records to and from JSON by their RECORD line:
//     std::string text = ToJson(request);   auto answer = FromJson<Answer>(body);
// Members have the names of the fields, or those from R::JsonName(field). Enumerations are written as numbers, and read
// from numbers or names. An empty std::optional is null. Reading ignores letter case and unknown members. Fields
// whose member is missing or null keep their value, but null empties a std::optional.
namespace common {

// A field with any JSON value, kept as text.
struct JsonText {
    std::string Text = "null";
};

std::string ToCompactText(const JsonValue& value);
const JsonValue* FindIgnoringCase(const JsonValue& object, std::string_view name); // null: no such member
std::string LowerFirst(std::string_view name);                                     // "UserId" -> "userId"

template <class R>
std::string JsonNameOf(std::string_view field) {
    if constexpr (requires { R::JsonName(field); })
        return std::string(R::JsonName(field));
    else
        return std::string(field);
}

template <class T>
concept JsonOptional = std::same_as<T, std::optional<typename T::value_type>>;
template <class T>
concept JsonMap = requires { typename T::mapped_type; };

template <class T>
void WriteJson(JsonWriter& out, const T& value) {
    if constexpr (std::same_as<T, JsonText>) {
        out.Literal(value.Text);
    } else if constexpr (std::is_enum_v<T>) {
        out.Value(int64_t(value));
    } else if constexpr (std::is_arithmetic_v<T> || std::convertible_to<T, std::string_view>) {
        out.Value(value);
    } else if constexpr (JsonOptional<T>) {
        value ? WriteJson(out, *value) : void(out.Null());
    } else if constexpr (JsonMap<T>) {
        out.Object();
        for (const auto& [key, item] : value) {
            if constexpr (std::integral<std::remove_cvref_t<decltype(key)>>)
                out.Name(std::to_string(key));
            else
                out.Name(key);
            WriteJson(out, item);
        }
        out.End();
    } else if constexpr (IsRecord<T>) {
        out.Object();
        ForEachField(value, [&](std::string_view name, const auto& field) {
            out.Name(JsonNameOf<T>(name));
            WriteJson(out, field);
        });
        out.End();
    } else {
        out.List();
        for (const auto& item : value) WriteJson<std::remove_cvref_t<decltype(item)>>(out, item);
        out.End();
    }
}

template <class T>
void ReadJson(const JsonValue& in, T& value) {
    if constexpr (std::same_as<T, JsonText>) {
        value.Text = ToCompactText(in);
    } else if constexpr (JsonOptional<T>) {
        if (in.IsNull()) return value.reset();
        ReadJson(in, value.emplace());
    } else if (in.IsNull()) {
        return;
    } else if constexpr (std::same_as<T, bool>) {
        value = in.AsBool();
    } else if constexpr (std::is_enum_v<T>) {
        using Number = std::underlying_type_t<T>;
        if constexpr (requires { EnumNames(value); }) {
            int64_t number = 0;
            if (in.IsText() && !EnumFromText(EnumNames(value), in.Text(), &number)) in.Fail("no such value");
            if (in.IsText()) return void(value = T(number));
        }
        value = T(in.AsInt(std::numeric_limits<Number>::min(), std::numeric_limits<Number>::max()));
    } else if constexpr (std::integral<T>) {
        value = T(in.AsInt(std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    } else if constexpr (std::floating_point<T>) {
        value = T(in.AsDouble());
    } else if constexpr (std::same_as<T, std::string>) {
        value = in.AsText();
    } else if constexpr (JsonMap<T>) {
        value.clear();
        for (const JsonValue& item : in.AsObject()) {
            typename T::key_type key{};
            if constexpr (std::integral<typename T::key_type>) {
                const char* end = item.Name().data() + item.Name().size();
                if (std::from_chars(item.Name().data(), end, key).ptr != end) item.Fail("a number is wanted as name");
            } else {
                key = item.Name();
            }
            ReadJson(item, value[key]);
        }
    } else if constexpr (IsRecord<T>) {
        in.AsObject();
        ForEachField(value, [&](std::string_view name, auto& field) {
            if (const JsonValue* member = FindIgnoringCase(in, JsonNameOf<T>(name))) ReadJson(*member, field);
        });
    } else if constexpr (std::is_arithmetic_v<typename T::value_type>) {
        value.clear();
        for (const JsonValue* number : NumberList(in).Items) ReadJson(*number, value.emplace_back());
    } else {
        value.clear();
        for (const JsonValue& item : in.AsList()) ReadJson(item, value.emplace_back());
    }
}

template <class T>
std::string ToJson(const T& value) {
    JsonWriter out(true);
    WriteJson(out, value);
    return out.Text();
}
template <class T>
T FromJson(std::string text) { // DataError for invalid JSON or values
    JsonDocument document = JsonDocument::Parse(std::move(text), "message");
    T value{};
    ReadJson(document.Root(), value);
    return value;
}

} // namespace common
