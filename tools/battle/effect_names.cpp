#include "tools/battle/effect_names.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "common/content.h"
#include "common/json.h"

namespace tools {
namespace {

constexpr const char* Table = "Packages/Configs/EffectAssetConfig.json";

bool NamesEffect(std::string_view field) {
    return field.ends_with("ffectId") || field.ends_with("ffectID") || field == "NoticeEffect" ||
           field == "RunningEffect";
}

void CollectUnknown(const common::JsonValue& value, const std::set<std::string_view>& known,
                    std::vector<std::string>& unknown) {
    for (const common::JsonValue& each : value) CollectUnknown(each, known, unknown);
    const bool isNone = value.Text() == "0" || value.Text().starts_with('-');
    if (value.IsNumber() && NamesEffect(value.Name()) && !isNone && !known.contains(value.Text()))
        unknown.push_back(value.Location() + ": there is no effect " + std::string(value.Text()) + " in " + Table);
}

} // namespace

std::vector<std::string> FindUnknownEffects(const std::vector<std::string>& folders) {
    namespace fs = std::filesystem;
    const fs::path content = common::ContentFolder();
    if (!fs::exists(content / Table)) return {}; // content for the simulation only
    const common::JsonDocument table = common::JsonDocument::Load(content / Table);
    std::set<std::string_view> known;
    for (const common::JsonValue& effect : table.Root().At("effects")) known.insert(effect.At("Id").Text());

    std::vector<std::string> unknown;
    for (const std::string& folder : folders)
        for (const auto& file : fs::recursive_directory_iterator(content / folder))
            if (file.path().extension() == ".json")
                CollectUnknown(common::JsonDocument::Load(file.path()).Root(), known, unknown);
    std::ranges::sort(unknown);
    return unknown;
}

} // namespace tools
