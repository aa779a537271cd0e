#include "lockstep/assets/location.h"

#include <filesystem>

#include "common/errors.h"
#include "common/json.h"
#include "lockstep/assets/asset.h"

namespace lockstep {
namespace {

using common::JsonValue;

// The innermost existing value on a JSON path.
const JsonValue& Towards(const JsonValue& from, std::string_view path) {
    for (const JsonValue& each : from) {
        std::string step = each.Path();
        std::string_view rest = path.substr(std::min(step.size(), path.size()));
        if (path.starts_with(step) && (rest.empty() || rest[0] == '.' || rest[0] == '[')) return Towards(each, path);
    }
    return from;
}

const JsonValue* FindText(const JsonValue& from, std::string_view text) {
    if (from.IsText() && from.Text() == text) return &from;
    for (const JsonValue& each : from)
        if (const JsonValue* found = FindText(each, text)) return found;
    return nullptr;
}

// Calls tell(value, rest) with the value at a field, or the innermost one around it and the rest of the path.
template <class Fn>
std::string InFile(const SimAsset& asset, std::string_view field, Fn&& tell) {
    size_t bar = asset.Path.find('|');
    std::string path = bar == asset.Path.npos ? std::string() : asset.Path.substr(bar + 1);
    if (!field.empty()) path.append(path.empty() ? "" : ".").append(field);
    try {
        if (std::string file = ContentFile(asset.Path); std::filesystem::is_regular_file(file)) {
            common::JsonDocument json = common::JsonDocument::Load(file);
            if (json.Root().Find("Assets")) path.insert(0, "Assets.");
            const JsonValue& found = Towards(json.Root(), path);
            return tell(found, std::string_view(path).substr(found.Path().size()));
        }
    } catch (const common::DataError&) { // the file has changed since it was loaded
    }
    return path.empty() ? asset.Path : asset.Path.substr(0, bar) + ": " + path;
}

} // namespace

std::string LocationOf(const SimAsset& asset, std::string_view field) {
    return InFile(asset, field, [](const JsonValue& found, std::string_view rest) {
        return found.Location() + (found.Path().empty() && !rest.empty() ? ": " : "") + std::string(rest);
    });
}

std::string LocationOfText(const SimAsset& asset, std::string_view text) {
    return InFile(asset, {}, [&](const JsonValue& found, std::string_view) {
        const JsonValue* place = FindText(found, text);
        return (place ? *place : found).Location();
    });
}

} // namespace lockstep
