#include "common/content.h"

#include <cstdlib>

#include "common/errors.h"

namespace common {

static std::string& Folder() {
    static std::string folder = [] {
        const char* variable = std::getenv("CONTENT_DIR");
        return std::string(variable && *variable ? variable : SOURCE_CONTENT_DIR);
    }();
    return folder;
}

const std::string& ContentFolder() { return Folder(); }

std::string AssetPath(std::string_view path) {
    std::string_view given = path;
    if (path.starts_with("Resources/")) path.remove_prefix(10);
    std::string_view file = path.substr(0, path.find('|')), name = path.substr(file.size());
    if (file.ends_with(".json")) file.remove_suffix(5);
    bool safe = !file.empty() && file.find_first_of(std::string_view("\\:\0", 3)) == file.npos;
    for (size_t start = 0; safe && start <= file.size();) {
        std::string_view step = file.substr(start, file.find('/', start) - start);
        safe = !step.empty() && step != "." && step != "..";
        start += step.size() + 1;
    }
    if (!safe) throw DataError("\"" + std::string(given) + "\" is no path of the content folder");
    return std::string(file) + std::string(name);
}

std::string ContentFile(std::string_view path) {
    std::string name = AssetPath(path.substr(0, path.find('|')));
    bool hasEnding = name.find('.', name.rfind('/') + 1) != name.npos;
    return Folder() + "/" + name + (hasEnding ? "" : ".json");
}
void SetContentFolder(std::string folder) { Folder() = std::move(folder); }

} // namespace common
