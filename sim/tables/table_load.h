#pragma once
#include <functional>
#include <memory>
#include <tuple>
#include <unordered_map>

#include "common/errors.h"
#include "lockstep/assets/place.h"
#include "lockstep/assets/read.h"
#include "lockstep/frame/frame.h"
#include "sim/tables/table.h"

// What the tables' loads have in common. For their own sources only.
namespace sim {

// One line per table: how its file is read, and that content may name it.
#define TABLE_ASSET(Type) \
    REGISTER_ASSET(Type); \
    void Type::Read(const common::JsonValue& json) { ReadValue(json, *this); }

const SimMap& MapOf(FrameCore& f); // InvalidOperationError when the frame has none
[[noreturn]] void FailWithoutTable(FrameCore& f, const std::string& path, std::string_view className);
// The table with a path; DataError when there is none. It keeps the assets it came with.
template <class T>
std::shared_ptr<T> FindTable(FrameCore& f, const std::string& path) {
    T* table = f.Assets().Find<T>(path);
    if (!table) FailWithoutTable(f, path, T::TypeName);
    return {f.Context().Config().Assets, table};
}
template <class T>
std::shared_ptr<T> FindInvariantTable(FrameCore& f, std::string_view name) {
    return FindTable<T>(f, "Resources/DB/Combat/Invariant/" + std::string(name));
}
// The table of that class for the scene of the frame's map.
template <class T>
std::shared_ptr<T> FindSceneTable(FrameCore& f);
std::string ScenePath(FrameCore& f, std::string_view name);
template <class T>
std::shared_ptr<T> FindSceneTable(FrameCore& f) {
    return FindTable<T>(f, ScenePath(f, T::TypeName));
}

namespace detail {
// Finds a field by its address: "Weapons[3].GraphIds[0]".
template <class T>
bool FindField(const T& value, const void* field, std::string& path) {
    size_t size = path.size();
    if constexpr (common::IsRecord<T>) {
        bool found = false;
        common::ForEachField(value, [&](std::string_view name, const auto& each) {
            if (found) return;
            path.append(size ? "." : "").append(name);
            found = FindField(each, field, path);
            if (!found) path.resize(size);
        });
        return found;
    } else if constexpr (lockstep::detail::IsStdVector<T>) {
        for (size_t i = 0; i < value.size(); ++i) {
            path.append("[").append(std::to_string(i)).append("]");
            if (FindField(value[i], field, path)) return true;
            path.resize(size);
        }
    }
    return static_cast<const void*>(&value) == field;
}
} // namespace detail

// Where a field of a table's record stands in the table's file, for errors.
template <class Table>
std::string PlaceOf(const Table& table, const void* field) {
    std::string path;
    detail::FindField(table, field, path);
    return lockstep::PlaceOf(table, path);
}

// The field that a load works on: an error is told with its place.
inline thread_local const void* LoadingField = nullptr;

// Lists of numbers that a record writes as text. The barred ones take "|" between them too.
std::vector<int32_t> ParseInts(const std::string& field);
std::vector<int32_t> ParseBarred(const std::string& field);

// Inside a catch block: throws the same kind of error again, with the place in front of its text.
[[noreturn]] void FailAt(const std::string& place);
[[noreturn]] void FailWithKey(std::string_view message, std::string_view key); // KeyNotFoundError

inline std::string KeyText(int32_t key) { return std::to_string(key); }
inline const std::string& KeyText(const std::string& key) { return key; }

// The records of a table by a key of theirs. False until it is built; it keeps the table.
template <class T, class K = int32_t>
class TableIndex {
  public:
    TableIndex() = default;
    explicit TableIndex(std::shared_ptr<const SimAsset> table) : m_table(std::move(table)) {}

    explicit operator bool() const { return m_table != nullptr; }
    void Add(const K& key, const T& record) {
        if (!m_records.emplace(key, &record).second)
            throw common::ArgumentError("An item with the same key has already been added. Key: " + KeyText(key));
    }
    bool TryAdd(const K& key, const T& record) { return m_records.emplace(key, &record).second; }
    void Set(const K& key, const T& record) { m_records[key] = &record; }
    const T* Find(const K& key) const { // null: none
        auto found = m_records.find(key);
        return found == m_records.end() ? nullptr : found->second;
    }
    // KeyNotFoundError with the message and the key behind it.
    const T& Get(const K& key, std::string_view message) const {
        if (const T* found = Find(key)) return *found;
        FailWithKey(message, KeyText(key));
    }
    // For tables that answer an empty record.
    const T& GetOrEmpty(const K& key) const {
        static const T empty{};
        const T* found = Find(key);
        return found ? *found : empty;
    }

  private:
    std::shared_ptr<const SimAsset> m_table;
    std::unordered_map<K, const T*> m_records;
};

// Enters each record under its key, and completes it. A key that comes twice fails.
template <class T, class K, class R, class Table, class Fn>
TableIndex<T, K> BuildIndex(const std::shared_ptr<Table>& table, std::vector<T>& records, K R::*key, Fn&& complete) {
    TableIndex<T, K> index(table);
    for (T& record : records) try {
            LoadingField = &(record.*key);
            index.Add(record.*key, record);
            complete(record);
        } catch (const common::Error&) {
            FailAt(PlaceOf(*table, LoadingField));
        }
    return index;
}
template <class T, class K, class R, class Table>
TableIndex<T, K> BuildIndex(const std::shared_ptr<Table>& table, std::vector<T>& records, K R::*key) {
    return BuildIndex(table, records, key, [](T&) {});
}

// A list of a loaded table; an empty one before that.
template <class Table, class T>
const std::vector<T>& RecordsOf(const std::shared_ptr<const Table>& table, std::vector<T> Table::*records) {
    static const std::vector<T> none;
    return table ? (*table).*records : none;
}

// Everything static that a table's load writes, but for what is PerScene. A load that fails, or a test, puts all of it
// back to what it was before any load.
class TableStatics {
  public:
    template <class... T>
    explicit TableStatics(T&... statics) {
        All().push_back([&statics..., values = std::tuple<T...>(statics...)] { std::tie(statics...) = values; });
    }
    static void ResetAll() {
        for (const auto& reset : All()) reset();
    }

  private:
    static std::vector<std::function<void()>>& All();
};

} // namespace sim
