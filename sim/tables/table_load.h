#pragma once
#include <functional>
#include <memory>
#include <tuple>
#include <unordered_map>

#include "common/errors.h"
#include "lockstep/assets/location.h"
#include "lockstep/assets/read.h"
#include "lockstep/frame/frame.h"
#include "sim/tables/table.h"

// Shared functions for loading tables. Include it only in their source files.
namespace sim {

// Registers a table as an asset, and defines how its file is read.
#define TABLE_ASSET(Type) \
    REGISTER_ASSET(Type); \
    void Type::Read(const common::JsonValue& json) { ReadValue(json, *this); }

const SimMap& MapOf(FrameCore& f); // throws InvalidOperationError if the frame has no map
[[noreturn]] void FailWithoutTable(FrameCore& f, const std::string& path, std::string_view className);
// Finds the table with a path; throws DataError if there is none. The pointer keeps the asset registry alive.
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
// Finds the table with that class for the scene of the frame's map.
template <class T>
std::shared_ptr<T> FindSceneTable(FrameCore& f);
std::string ScenePath(FrameCore& f, std::string_view name);
template <class T>
std::shared_ptr<T> FindSceneTable(FrameCore& f) {
    return FindTable<T>(f, ScenePath(f, T::TypeName));
}
// Finds the table with that class for the frame's rules (SimulationSettings::MapName), which scenes with the same map
// don't share.
std::string RulesPath(FrameCore& f, std::string_view name);
template <class T>
std::shared_ptr<T> FindRulesTable(FrameCore& f) {
    return FindTable<T>(f, RulesPath(f, T::TypeName));
}

namespace detail {
// Finds the path of a field from its address, as in "Weapons[3].GraphIds[0]".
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

// Location of a table field in the table's file, for error messages.
template <class Table>
std::string LocationOf(const Table& table, const void* field) {
    std::string path;
    detail::FindField(table, field, path);
    return lockstep::LocationOf(table, path);
}

// The field that is being loaded; errors report its location.
inline thread_local const void* LoadingField = nullptr;

// Parse number lists that a row stores as text. ParseBarred also accepts "|" as a separator.
std::vector<int32_t> ParseInts(const std::string& field);
std::vector<int32_t> ParseBarred(const std::string& field);

// Call in a catch block: rethrows an error of the same type, with the location before its text.
[[noreturn]] void FailAt(const std::string& place);
[[noreturn]] void FailWithKey(std::string_view message, std::string_view key); // throws KeyNotFoundError

inline std::string KeyText(int32_t key) { return std::to_string(key); }
inline const std::string& KeyText(const std::string& key) { return key; }

// Index of a table's rows by key. Converts to false until it is built. Keeps the table alive.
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
    const T* Find(const K& key) const { // null: not found
        auto found = m_records.find(key);
        return found == m_records.end() ? nullptr : found->second;
    }
    // Throws KeyNotFoundError with the message and the key if not found.
    const T& Get(const K& key, std::string_view message) const {
        if (const T* found = Find(key)) return *found;
        FailWithKey(message, KeyText(key));
    }
    // Returns an empty row if not found.
    const T& GetOrEmpty(const K& key) const {
        static const T empty{};
        const T* found = Find(key);
        return found ? *found : empty;
    }

  private:
    std::shared_ptr<const SimAsset> m_table;
    std::unordered_map<K, const T*> m_records;
};

// Indexes the rows by key and calls `complete` for each. Throws if a key occurs twice.
template <class T, class K, class R, class Table, class Fn>
TableIndex<T, K> BuildIndex(const std::shared_ptr<Table>& table, std::vector<T>& records, K R::* key, Fn&& complete) {
    TableIndex<T, K> index(table);
    for (T& record : records) try {
            LoadingField = &(record.*key);
            index.Add(record.*key, record);
            complete(record);
        } catch (const common::Error&) {
            FailAt(LocationOf(*table, LoadingField));
        }
    return index;
}
template <class T, class K, class R, class Table>
TableIndex<T, K> BuildIndex(const std::shared_ptr<Table>& table, std::vector<T>& records, K R::* key) {
    return BuildIndex(table, records, key, [](T&) {});
}

// Rows of a table; empty if the table isn't loaded.
template <class Table, class T>
const std::vector<T>& RecordsOf(const std::shared_ptr<const Table>& table, std::vector<T> Table::* records) {
    static const std::vector<T> none;
    return table ? (*table).*records : none;
}

// Registers the static variables that loading a table sets, except for PerScene ones. ResetAll restores their initial
// values, after a failed load or for tests.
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
