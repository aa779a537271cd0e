#pragma once
#include <array>
#include <concepts>
#include <limits>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "common/enum_names.h"
#include "common/json.h"
#include "common/record.h"
#include "lockstep/frame/handles.h"
#include "lockstep/math/quaternion.h"

// Reads typed values from content files by their RECORD lines: ReadValue(json, weaponTable). Missing fields keep their
// value; unknown ones are an error with file, line and field.
//
// Formats:
//     FixedNum                  1.5 or "1.5": parsed as text, without floats
//     texts                     "...", or for those that hold a list [[31001, 60], [33001, 2]]
//     vectors                   [1, 2.5, 0]
//     rotations                 [0, 90, 0] in degrees, [x, y, z, w], or "Identity"
//     enumerations              a name of its ENUM_NAMES line ("A|B" for flags), or the number
//     asset links               "Path/Of/Asset", "Path/Of/File|Name", or the id as a number; null: none; or the
//                               asset itself, {"Class": ..., ...fields}
//     std::vector, std::array   [ ... ]
//     maps                      {"Key": value, ...}, or [{"Key": key, "Value": value}, ...]
// For other types, declare a function ReadValue(const common::JsonValue&, T&) next to the type.
namespace common {
template <class K, class V>
class OrderedMap;
}
namespace lockstep {

using common::JsonValue;

void ReadValue(const JsonValue& json, bool& value);
void ReadValue(const JsonValue& json, Bool32& value);
void ReadValue(const JsonValue& json, std::string& value);
void ReadValue(const JsonValue& json, FixedNum& value);
void ReadValue(const JsonValue& json, FixedVector2& value);
void ReadValue(const JsonValue& json, FixedVector3& value);
void ReadValue(const JsonValue& json, FixedQuaternion& value);
void ReadValue(const JsonValue& json, AssetId& value);
void ReadValue(const JsonValue& json, AssetLink& value);
void ReadValue(const JsonValue& json, PlayerSlot& value); // the player's index
// Only in entity templates: the index + 1 of a map entity; 0: none.
void ReadValue(const JsonValue& json, EntityHandle& value);
template <class T>
void ReadValue(const JsonValue& json, T& value);

// Whether a link also loads the asset. False for asset classes that only the client has.
template <class Asset>
inline constexpr bool LoadsWithLinks = true;
class EntityViewAsset;
template <>
inline constexpr bool LoadsWithLinks<EntityViewAsset> = false;

namespace detail {

// A record's field without its type, so that ReadFields is compiled only once.
struct FieldReader {
    std::string_view Name;
    size_t Offset;
    void (*Read)(const JsonValue&, void*);
};
inline size_t OffsetOf(const void* record, const void* field) {
    return size_t(static_cast<const char*>(field) - static_cast<const char*>(record));
}
void ReadFields(const JsonValue& json, void* record, std::span<const FieldReader> fields);
int64_t ReadEnum(const JsonValue& json, const common::EnumNameList& names, int64_t low, int64_t high);
AssetId ReadLink(const JsonValue& json, bool load);
void CheckArrayLength(const JsonValue& json, size_t length);
void ReadBits(const JsonValue& json, std::span<uint64_t> words, int length);

template <class T>
void ReadErased(const JsonValue& json, void* value) {
    ReadValue(json, *static_cast<T*>(value));
}
// The common interface of std::map and OrderedMap.
template <class T>
struct MapOf : std::false_type {};
template <class T>
requires requires { typename T::mapped_type; }
struct MapOf<T> : std::true_type {
    using Key = typename T::key_type;
    static auto& At(T& map, const Key& key) { return map[key]; }
    static void Clear(T& map) { map.clear(); }
};
template <class K, class V>
struct MapOf<common::OrderedMap<K, V>> : std::true_type {
    using Key = K;
    static V& At(common::OrderedMap<K, V>& map, const K& key) { return map.GetOrAdd(key); }
    static void Clear(common::OrderedMap<K, V>& map) { map.Clear(); }
};
template <class T>
constexpr bool IsStdVector = false;
template <class T>
constexpr bool IsStdVector<std::vector<T>> = true;
template <class T>
constexpr bool IsStdArray = false;
template <class T, size_t N>
constexpr bool IsStdArray<std::array<T, N>> = true;
template <class T>
constexpr bool IsAssetRef = false;
template <class A>
constexpr bool IsAssetRef<AssetRef<A>> = true;
template <class A>
constexpr bool LoadsLink(const AssetRef<A>*) {
    return LoadsWithLinks<A>;
}

// Parses the member name of an object as a map's key.
int64_t ReadIntKey(const JsonValue& json, int64_t low, int64_t high);

} // namespace detail

template <class T>
void ReadValue(const JsonValue& json, T& value) {
    if constexpr (std::is_enum_v<T>) {
        using Limits = std::numeric_limits<std::underlying_type_t<T>>;
        if constexpr (requires { EnumNames(value); })
            value = T(detail::ReadEnum(json, EnumNames(value), int64_t(Limits::min()), int64_t(Limits::max())));
        else
            value = T(json.AsInt(int64_t(Limits::min()), int64_t(Limits::max())));
    } else if constexpr (std::is_same_v<T, uint64_t>) {
        value = json.AsUInt();
    } else if constexpr (std::is_integral_v<T>) {
        value = T(json.AsInt(std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
    } else if constexpr (detail::IsAssetRef<T>) {
        value.Id = detail::ReadLink(json, detail::LoadsLink(&value));
    } else if constexpr (common::IsRecord<T>) {
        static const std::vector<detail::FieldReader> fields = [&] {
            std::vector<detail::FieldReader> list;
            common::ForEachField(value, [&]<class F>(std::string_view name, F& field) {
                list.push_back({name, detail::OffsetOf(&value, &field), &detail::ReadErased<F>});
            });
            return list;
        }();
        detail::ReadFields(json, &value, fields);
    } else if constexpr (detail::IsStdVector<T>) {
        value.clear();
        value.resize(json.AsList().Count());
        for (size_t i = 0; i < value.size(); ++i) ReadValue(json[i], value[i]);
    } else if constexpr (detail::IsStdArray<T>) {
        detail::CheckArrayLength(json, value.size());
        for (size_t i = 0; i < value.size() && i < json.Count(); ++i) ReadValue(json[i], value[i]);
    } else if constexpr (detail::MapOf<T>::value) {
        using Map = detail::MapOf<T>;
        using Key = typename Map::Key;
        Map::Clear(value);
        if (!json.IsList()) json.AsObject();
        for (const JsonValue& entry : json) {
            Key key{};
            if (json.IsList())
                ReadValue(entry.At("Key"), key);
            else if constexpr (std::is_integral_v<Key>)
                key = Key(detail::ReadIntKey(entry, std::numeric_limits<Key>::min(), std::numeric_limits<Key>::max()));
            else if constexpr (std::is_same_v<Key, std::string>)
                key = entry.Name();
            else
                json.AsList();
            ReadValue(json.IsList() ? entry.At("Value") : entry, Map::At(value, key));
        }
    } else if constexpr (requires { T::Length, T::HashSeed, value.Words; }) {
        detail::ReadBits(json, value.Words, T::Length);
    } else {
        static_assert(common::IsRecord<T>, "a record needs its RECORD line, another type a ReadValue of its own");
    }
}

} // namespace lockstep
