#include "client/tables/table_load.h"

#include <optional>
#include <set>

#include "lockstep/frame/component.h"
#include "sim/model/register_components.h"
#include "sim/setup/offline_battle.h"

namespace client {

static std::vector<KnownTable>& KnownTables() {
    static std::vector<KnownTable> tables;
    return tables;
}
void AddKnownTable(KnownTable table) { KnownTables().push_back(std::move(table)); }

// Path of an asset reference within a value, as ".tasks[3].sprite"; nullopt: not found.
static std::optional<std::string> PathIn(const engine::Kind& kind, void* value, const void* part) {
    auto* bytes = static_cast<std::byte*>(value);
    if (kind.Form == engine::Form::Asset && value == part) return "";
    if (kind.Form == engine::Form::Record)
        for (const engine::Member& field : kind.Members())
            if (field.Type)
                if (auto place = PathIn(*field.Type, bytes + field.Offset, part))
                    return "." + std::string(field.Name) + *place;
    if (kind.Form == engine::Form::List) {
        const std::span<std::byte> items = kind.Items(value);
        for (size_t i = 0; i < items.size() / kind.Element->Size; ++i)
            if (auto place = PathIn(*kind.Element, items.data() + i * kind.Element->Size, part))
                return "[" + std::to_string(i) + "]" + *place;
    }
    return {};
}
void LogMissingAsset(const engine::AssetPath& reference) {
    static std::set<std::string> told;
    if (!told.insert(reference.Path).second) return;
    for (const KnownTable& table : KnownTables())
        if (void* loaded = table.Get())
            if (auto place = PathIn(*table.Kind, loaded, &reference))
                return common::SimLog::Warn("{0}{1} names \"{2}\", which is missing", table.Name, *place,
                                            reference.Path);
    common::SimLog::Warn("A table names \"{0}\", which is missing", reference.Path);
}

static engine::Keep KeepOf(bool stays) { return stays ? engine::Keep::World : engine::Keep::Local; }

engine::Object* InstantiateNamed(const ModelAsset& reference, engine::Object* parent, bool stays) {
    const engine::Object* model = LoadNamed(reference);
    return model ? &engine::Instantiate(*model, parent, KeepOf(stays)) : nullptr;
}
common::Task<engine::Object*> InstantiateLater(ModelAsset reference, engine::Object* parent, bool stays) {
    if (!reference.IsSet()) co_return nullptr;
    engine::Ref<engine::Object> under = parent;
    const engine::Object* model = co_await engine::LoadAsync<engine::Object>(reference.Path);
    if (parent && !under) co_return nullptr;
    co_return &engine::Instantiate(*model, under.Get(), KeepOf(stays));
}

lockstep::AssetRegistry& SimAssets() {
    // Tables refer to templates, which need the component types.
    lockstep::ComponentRegistry::Initialize(&sim::RegisterComponents);
    return *sim::SharedAssets();
}

} // namespace client
