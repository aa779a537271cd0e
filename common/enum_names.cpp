#include "common/enum_names.h"

#include "common/text.h"

namespace common {
namespace {

// Removes the part up to the separator from the text and returns it.
std::string_view Next(std::string_view& text, char separator) {
    std::string_view part = text.substr(0, text.find(separator));
    text.remove_prefix(part.size() < text.size() ? part.size() + 1 : part.size());
    return Trim(part);
}

} // namespace

std::string EnumToText(const EnumNameList& names, int64_t value) {
    std::string_view rest = names.Names;
    for (int64_t each : names.Values) {
        std::string_view name = Next(rest, ',');
        if (each == value) return std::string(name);
    }
    return std::to_string(value);
}

bool EnumFromText(const EnumNameList& names, std::string_view text, int64_t* value) {
    int64_t joined = 0;
    do {
        std::string_view wanted = Next(text, '|'), rest = names.Names;
        bool found = false;
        for (int64_t each : names.Values) {
            if (Next(rest, ',') != wanted) continue;
            joined |= each;
            found = true;
            break;
        }
        if (!found) return false;
    } while (!text.empty());
    *value = joined;
    return true;
}

} // namespace common
