#include "sim/tables/table_load.h"

#include <filesystem>

#include "common/content.h"
#include "lockstep/assets/map.h"
#include "sim/tables/arguments.h"
#include "sim/tables/config_utils.h"

namespace sim {

const SimMap& MapOf(FrameCore& f) {
    if (!f.Map()) throw common::InvalidOperationError("The tables of a scene need a map");
    return *f.Map();
}

std::string ScenePath(FrameCore& f, std::string_view name) {
    const std::string ofRules = RulesPath(f, name); // replaces the map's table
    if (std::filesystem::exists(common::ContentFile(ofRules))) return ofRules;
    return ConfigUtils::GetVariableResPath(MapOf(f).SceneName, name);
}

std::string RulesPath(FrameCore& f, std::string_view name) {
    return ConfigUtils::GetVariableResPath(f.Settings() ? f.Settings()->MapName : std::string(), name);
}

void FailWithoutTable(FrameCore& f, const std::string& path, std::string_view className) {
    if (const SimAsset* other = f.Assets().Find(path))
        throw common::DataError(LocationOf(*other, "Class") + ": a " + std::string(className) + " belongs here");
    throw common::DataError("There is no table " + common::ContentFile(path));
}

std::vector<int32_t> ParseInts(const std::string& field) {
    LoadingField = &field;
    return CombatUtils::ParseIntArguments(field);
}
std::vector<int32_t> ParseBarred(const std::string& field) {
    LoadingField = &field;
    std::string text = field;
    std::replace(text.begin(), text.end(), '|', ',');
    return CombatUtils::ParseIntArguments(text);
}

void FailAt(const std::string& place) {
    auto text = [&](const std::exception& error) { return place + ": " + error.what(); };
    try {
        throw;
    } catch (const common::FormatError& error) {
        throw common::FormatError(text(error));
    } catch (const common::OverflowError& error) {
        throw common::OverflowError(text(error));
    } catch (const common::KeyNotFoundError& error) {
        throw common::KeyNotFoundError(text(error));
    } catch (const common::ArgumentError& error) {
        throw common::ArgumentError(text(error));
    } catch (const common::IndexOutOfRangeError& error) {
        throw common::IndexOutOfRangeError(text(error));
    }
}

void FailWithKey(std::string_view message, std::string_view key) {
    throw common::KeyNotFoundError(std::string(message).append(key));
}

std::vector<std::function<void()>>& TableStatics::All() {
    static std::vector<std::function<void()>> all;
    return all;
}

} // namespace sim
