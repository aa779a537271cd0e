#include <filesystem>
#include <map>
#include <optional>

#include "common/content.h"
#include "common/errors.h"
#include "common/json.h"
#include "sim/graphs/sd_names.h"

// Tables whose rows can be referenced by name in state-graph nodes.
namespace sim {
namespace {

using common::JsonValue;

struct Named {
    std::string_view FieldEnding, What, Table;
};
constexpr Named Tables[] = {
    {"BuffId", "buff", "DB/Combat/Invariant/BuffConfig"},
    {"EffectId", "effect", "Packages/Configs/EffectAssetConfig"}, // a client table; only its row names are read
    {"AbilityId", "ability", "DB/Combat/Invariant/AbilityConfig"},
    {"NpcId", "NPC", "DB/Combat/Invariant/NpcConfig"},
    {"PropId", "prop", "DB/Combat/Invariant/Prop/PropConfig"},
    {"tacId", "tactical prop", "DB/Combat/Invariant/Prop/TacticalPropConfig"},
    {"WeaponId", "weapon", "DB/Combat/Invariant/Prop/WeaponConfig"},
};

// Row names of a table file. Each thread caches the file, and reads it again when it has changed.
const std::multimap<std::string, int32_t>& RowsOf(const std::string& table) {
    struct Rows {
        std::filesystem::file_time_type Time;
        std::multimap<std::string, int32_t> Ids;
    };
    thread_local std::map<std::string, Rows> read;
    const std::string file = common::ContentFile(table);
    std::error_code missing; // ignored: loading the file reports the error
    const auto time = std::filesystem::last_write_time(file, missing);
    auto found = read.find(file);
    if (found != read.end() && found->second.Time == time) return found->second.Ids;
    Rows rows{time, {}};
    const common::JsonDocument document = common::JsonDocument::Load(file);
    for (const JsonValue& list : document.Root())
        for (const JsonValue& row : list)
            if (const JsonValue *name = row.Find("Name"), *id = row.Find("Id"); name && id)
                rows.Ids.emplace(name->AsText(), int32_t(id->AsInt(INT32_MIN, INT32_MAX)));
    return read.insert_or_assign(file, std::move(rows)).first->second.Ids;
}

// For modifiers, the table depends on the node's Type.
std::optional<std::pair<std::string_view, std::string>> TableOf(const JsonValue& node, std::string_view field) {
    const std::string_view nodeClass = node.At("Class").AsText();
    if (nodeClass.find("Filter") != nodeClass.npos && (field == "id" || field == "Id" || field == "InputId")) {
        const JsonValue* type = node.Find("Type");
        const std::string name(type ? type->AsText() : "Harm");
        return std::pair("modifier", "DB/Combat/Invariant/Filter/" + name + "FilterConfig");
    }
    for (const Named& each : Tables)
        if (field.ends_with(each.FieldEnding)) return std::pair(each.What, std::string(each.Table));
    return std::nullopt;
}

} // namespace

int32_t ReadNamedId(const JsonValue& node, const JsonValue& field) {
    const auto table = TableOf(node, field.Name());
    if (!table) field.Fail("a number is wanted, or another node's output, written as \"Node.Output\"");
    const auto& rows = RowsOf(table->second);
    const std::string name(field.AsText());
    const size_t count = rows.count(name);
    if (count == 0) field.Fail("there is no " + std::string(table->first) + " \"" + name + "\"");
    if (count > 1) field.Fail("the name \"" + name + "\" is not unique: use the id");
    return rows.find(name)->second;
}

} // namespace sim
