#pragma once
#include <memory>
#include <unordered_map>

#include "client/framework/res_manager.h"
#include "client/tables/table.h"
#include "common/errors.h"
#include "common/log.h"
#include "common/ordered_map.h"
#include "common/task.h"
#include "engine/animation/clip.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/reflect/vectors.h"
#include "engine/render/material.h"
#include "engine/ui/sprite.h"
#include "lockstep/assets/asset.h"

// Implementation of tables, for their source files. Each needs the line CLIENT_TABLE(BuffAssetConfig).
namespace client {

struct KnownTable {
    std::string_view Name;
    const engine::Kind* Kind;
    std::function<void*()> Get; // null: not loaded
};
void AddKnownTable(KnownTable table);

template <class T>
struct LoadedTable {
    std::unique_ptr<T> Table;
    std::unique_ptr<T> Former; // the previous table, since results of look-ups may still be in use
    int Version = 0;           // incremented with each loaded table
    LoadedTable() {
        AddKnownTable({T::TypeName, &engine::KindOf<T>, [this]() -> void* { return Table.get(); }});
    }
    static LoadedTable& Get() {
        static LoadedTable loaded;
        return loaded;
    }
};

// Copies the asset, so that references stay valid after it is released.
template <class T>
void TakeTable(const T* asset) {
    LoadedTable<T>& loaded = LoadedTable<T>::Get();
    if (!asset || loaded.Table) return;
    loaded.Table = std::make_unique<T>(*asset);
    ++loaded.Version;
    ResManager::Instance().ReleaseAsset(T::Path);
    if constexpr (requires(T& table) { table.Init(); }) loaded.Table->Init();
}

template <class T>
T* ClientTable<T>::TryInstance() {
    LoadedTable<T>& loaded = LoadedTable<T>::Get();
    if (!loaded.Table) TakeTable(ResManager::Instance().LoadAssetSync<T>(T::Path));
    return loaded.Table.get();
}
template <class T>
T& ClientTable<T>::Instance() {
    if (T* table = TryInstance()) return *table;
    throw common::DataError("The table \"" + std::string(T::Path) + "\" can't be loaded.");
}
template <class T>
void ClientTable<T>::SetInstance(T table) {
    LoadedTable<T>& loaded = LoadedTable<T>::Get();
    loaded.Table = std::make_unique<T>(std::move(table));
    ++loaded.Version;
}
template <class T>
void ClientTable<T>::Clear() {
    LoadedTable<T>& loaded = LoadedTable<T>::Get();
    if (loaded.Table) loaded.Former = std::move(loaded.Table);
}
template <class T>
void ClientTable<T>::LoadAssetConfig(std::function<void()> back) {
    auto tell = [back = std::move(back)] {
        if (back) back();
    };
    if (LoadedTable<T>::Get().Table) return tell();
    ResManager::Instance().LoadAssetAsync<T>(T::Path, [tell](const T* asset) {
        try {
            TakeTable(asset);
        } catch (const std::exception& error) { // a failed table must not block the loading of a set
            common::SimLog::Exception(error);
        }
        tell();
    });
}

#define CLIENT_TABLE(Type) template class ClientTable<Type>;

// An index of a table, built on first use and again after the table was replaced.
//     struct Buffs { RowIndex<int32_t, AssetBuffData> ById; void Build(BuffAssetConfig& table) { … } };
//     IndexOf<Buffs, BuffAssetConfig>().ById.Get(id)
// If Build throws, the entries added so far remain.
template <class Index, class T>
Index& IndexOf() {
    static Index index;
    static int version = 0;
    T& table = ClientTable<T>::Instance();
    if (int now = LoadedTable<T>::Get().Version; version != now) {
        version = now;
        index = Index();
        index.Build(table);
    }
    return index;
}

template <class Row>
const Row& EmptyRow() {
    static const Row empty{};
    return empty;
}

// Qualified name of a list within its table, as "BattleAssetConfig.heads".
template <class T, class List>
std::string NameIn(const T& table, const List& list) {
    std::string name(T::TypeName);
    common::ForEachField(table, [&](std::string_view field, const auto& value) {
        if (static_cast<const void*>(&value) == static_cast<const void*>(&list)) name.append(".").append(field);
    });
    return name;
}

template <class Key, class Value>
void AddUnique(common::OrderedMap<Key, Value>& map, const Key& key, const Value& value, std::string_view field) {
    if (map.Contains(key))
        throw common::ArgumentError(common::Format("An item with the same key has already been added. Key: {0} ({1})",
                                                   common::FormatArg(key), field));
    map.Add(key, value);
}

// Rows by key, in the order of the table.
template <class Key, class Row>
class RowIndex : public common::OrderedMap<Key, const Row*> {
    using Base = common::OrderedMap<Key, const Row*>;

  public:
    // field: for errors, as "BuffAssetConfig.buffs.id"
    void Add(const Key& key, const Row& row, std::string_view field) {
        m_field = field;
        AddUnique<Key, const Row*>(*this, key, &row, field);
    }
    void Fill(const std::vector<Row>& rows, Key Row::* key, std::string_view field) {
        for (const Row& row : rows) Add(row.*key, row, field);
    }
    const Row* Find(const Key& key) const { // null: not found
        const Row* const* row = this->TryGet(key);
        return row ? *row : nullptr;
    }
    const Row& Get(const Key& key) const { // throws KeyNotFoundError, as "BuffAssetConfig.buffs.id: there is no 7"
        if (const Row* row = Find(key)) return *row;
        throw common::KeyNotFoundError(common::Format("{0}: there is no {1}", m_field, common::FormatArg(key)));
    }
    const Row& GetOrEmpty(const Key& key) const {
        const Row* row = Find(key);
        return row ? *row : EmptyRow<Row>();
    }

  private:
    std::string m_field;
};

// The first row with that value, or an empty record.
template <class Row, class Value>
const Row& FirstOrEmpty(const std::vector<Row>& rows, const Value& value, auto Row::* field) {
    for (const Row& row : rows)
        if (row.*field == value) return row;
    return EmptyRow<Row>();
}

// Logs a missing asset once, with the table's field that refers to it.
void LogMissingAsset(const engine::AssetPath& reference);
// Loads a referenced asset. Null if the reference is empty. A missing asset is logged and replaced by a placeholder.
template <class T>
const T* LoadNamed(const engine::Asset<T>& reference) {
    if (!reference.IsSet()) return nullptr;
    const T* asset = &engine::Load<T>(reference);
    if (engine::IsPlaceholder(*asset)) LogMissingAsset(reference);
    return asset;
}

// Instantiates a referenced template below the parent; null if the reference is empty. stays: keeps its world position.
engine::Object* InstantiateNamed(const ModelAsset& reference, engine::Object* parent, bool stays = false);
// Asynchronous version. Null if the parent was destroyed in the meantime.
common::Task<engine::Object*> InstantiateLater(ModelAsset reference, engine::Object* parent, bool stays = false);

// The simulation's assets, shared with running battles.
lockstep::AssetRegistry& SimAssets();
// A table of the simulation, as "DB/Combat/Invariant/AvatarConfig". Throws DataError if there is none.
template <class T>
T& SimTable(const std::string& path) {
    if (T* table = SimAssets().Find<T>(path)) return *table;
    throw common::DataError("There is no " + std::string(T::TypeName) + " in \"" + path + "\".");
}

} // namespace client
