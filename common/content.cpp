#include "common/content.h"

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <set>

#include "common/content_overrides.h"
#include "common/errors.h"

namespace common {

// Other threads may still read files, even while the program exits, so the text of a folder is never freed.
static const std::string& Interned(std::string folder) {
    static std::mutex mutex;
    static auto& folders = *new std::set<std::string>();
    std::lock_guard lock(mutex);
    return *folders.insert(std::move(folder)).first;
}
static std::atomic<const std::string*>& Folder() {
    static std::atomic<const std::string*> folder = [] {
        const char* variable = std::getenv("CONTENT_DIR");
        return &Interned(variable && *variable ? variable : SOURCE_CONTENT_DIR);
    }();
    return folder;
}

static std::mutex g_overridesLock;
static std::shared_ptr<const ContentOverrides> g_overrides;
static std::atomic<int> g_overridesVersion;

const std::string& ContentFolder() { return *Folder(); }

// Endings that asset keys may have and that are removed from them.
constexpr std::string_view TextEndings[] = {".json",   ".prefab",      ".asset", ".mat",
                                            ".shader", ".spriteatlas", ".anim",  ".controller"};

std::string AssetPath(std::string_view path) {
    std::string_view given = path;
    for (std::string_view start : {"Assets/", "Resources/"})
        if (path.starts_with(start)) path.remove_prefix(start.size());
    std::string_view file = path.substr(0, path.find('|')), name = path.substr(file.size());
    for (std::string_view ending : TextEndings) {
        if (!file.ends_with(ending)) continue;
        file.remove_suffix(ending.size());
        break;
    }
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
    if (!hasEnding) name += ".json";
    if (std::lock_guard lock(g_overridesLock); g_overrides) {
        auto it = g_overrides->find(name);
        if (it != g_overrides->end()) return it->second;
    }
    return ContentFolder() + "/" + name;
}
void SetContentOverrides(std::shared_ptr<const ContentOverrides> files) {
    std::lock_guard lock(g_overridesLock);
    g_overrides = std::move(files);
    ++g_overridesVersion;
}
std::shared_ptr<const ContentOverrides> GetContentOverrides() {
    std::lock_guard lock(g_overridesLock);
    return g_overrides;
}
int ContentOverridesVersion() { return g_overridesVersion; }
void SetContentFolder(std::string folder) { Folder() = &Interned(std::move(folder)); }

} // namespace common
