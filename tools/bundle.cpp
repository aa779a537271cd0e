#include "engine/assets/bundle.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <map>

#include "common/content.h"
#include "common/file.h"
#include "common/json_record.h"
#include "engine/audio/sound_library.h"
#include "tools/command_line.h"

// Packs the content for downloads: one bundle per folder, and a catalog that maps assets to bundles.
namespace fs = std::filesystem;
using engine::BundleFile;
using engine::BundleOptions;

namespace {

constexpr const char* Help = R"(bundle SERVER_FOLDER [PACKAGE_FOLDER] [OPTION...]
SERVER_FOLDER gets the files that the game downloads. PACKAGE_FOLDER gets those that are installed with it: the content
unpacked, and its catalog in aa/.
  --content FOLDER   instead of the source tree's
  --version V        version of the game to which the content belongs (1.0.0); older games load it, too
  --resources N      the content's own version, which must grow with each release (the seconds since 1970)
  --address TEXT     URL of SERVER_FOLDER
)";

struct Options {
    std::string Server, Package;
    std::string Version = "1.0.0", Resources = std::to_string(std::time(nullptr));
    std::string Address = "{DUV.GameSetting.ASSETS_CDN_URL}"; // URL of SERVER_FOLDER; the game fills in its setting
};

Options ReadOptions(int count, char** texts) {
    Options options;
    tools::CommandLine line(Help);
    line.Text("--version", &options.Version).Text("--resources", &options.Resources);
    line.Text("--address", &options.Address).Value("--content", &common::SetContentFolder);
    const std::vector<std::string> folders = line.Read(count, texts);
    if (folders.empty() || folders.size() > 2) throw common::ArgumentError("bundle SERVER_FOLDER [PACKAGE_FOLDER]");
    options.Server = folders[0];
    if (folders.size() == 2) options.Package = folders[1];
    return options;
}

// "Packages/Prefabs/UI/Kit.json" goes into "packages-prefabs", "UI/Kit.json" into "ui", "Settings.json" into "base".
std::string BundleOf(const std::string& path) {
    size_t end = path.find('/');
    if (end == path.npos) return "base";
    if (path.starts_with("Packages/") && path.find('/', end + 1) != path.npos) end = path.find('/', end + 1);
    std::string name = path.substr(0, end);
    for (char& c : name) c = c == '/' || c == '.' ? '-' : char(std::tolower(static_cast<unsigned char>(c)));
    return name;
}

std::map<std::string, std::vector<BundleFile>> ReadContent() {
    std::map<std::string, std::vector<BundleFile>> bundles;
    fs::path content = common::ContentFolder();
    std::vector<std::string> paths;
    for (const fs::directory_entry& each : fs::recursive_directory_iterator(content))
        if (each.is_regular_file() && each.path().extension() != ".md")
            paths.push_back(fs::relative(each.path(), content).generic_string());
    std::sort(paths.begin(), paths.end());
    for (const std::string& path : paths) {
        if (path.starts_with("aa/")) continue;
        std::string bytes = common::ReadFile(content / path);
        if (path.ends_with(".json")) common::JsonDocument::Parse(bytes, path); // throws if malformed
        bundles[BundleOf(path)].push_back({path, std::move(bytes)});
    }
    return bundles;
}

std::string WriteCatalog(const std::map<std::string, std::vector<BundleFile>>& bundles, const Options& options) {
    common::JsonWriter json;
    json.Object().Name("Bundles").List();
    for (const auto& [name, files] : bundles) {
        BundleOptions made = engine::WriteBundle(options.Server + "/" + name + ".bundle", name, files);
        json.Object(true).Name("Name").Value(name).Name("Hash").Value(made.Hash).Name("Crc").Value(made.Crc);
        json.Name("Size").Value(made.Size).Name("Address").Value(options.Address + "/" + name + ".bundle").End();
        std::printf("%-24s %5zu files %9lld bytes\n", name.c_str(), files.size(), static_cast<long long>(made.Size));
    }
    json.End().Name("Assets").Object();
    int number = 0;
    for (const auto& [name, files] : bundles) {
        for (const BundleFile& file : files) json.Name(file.Path).Value(number);
        ++number;
    }
    return json.End().End().Text();
}

std::string VersionFile(const Options& options) {
    char date[32];
    std::time_t now = std::time(nullptr);
    std::strftime(date, sizeof(date), "%Y-%m-%d %H:%M:%S", std::gmtime(&now));
    common::JsonWriter json(true);
    json.Object().Name("Date").Value(date).Name("AppVer").Value(options.Version);
    return json.Name("ResVer").Value(options.Resources).End().Text();
}

std::string SettingsFile(const Options& options, const std::string& hash) {
    common::JsonWriter json;
    json.Object().Name("m_SettingsHash").Value(hash).Name("m_CatalogLocations").List();
    json.Object(true).Name("m_InternalId").Value(options.Address + "/catalog_2000.hash").End();
    std::string kept = "{DataFolder}/" + std::string(engine::Catalogs::CacheFolderName) + "/catalog_2000.hash";
    json.Object(true).Name("m_InternalId").Value(kept).End();
    return json.End().End().Text();
}

// Stores the synthesized sounds, so that phones needn't synthesize them.
void WriteSounds(const std::string& package) {
    const std::string recipes = common::ContentFile("Sounds/Sounds");
    if (!fs::exists(recipes)) return;
    engine::SoundLibrary sounds;
    sounds.Load(recipes);
    sounds.RenderAll();
    common::WriteFile(package + "/" + engine::RenderedSoundsFile, sounds.CacheContent());
}

// The version of the rules, and a hash of their files without comments.
std::string RulesOf(const std::map<std::string, std::vector<BundleFile>>& bundles) {
    std::string rules;
    for (const char* name : {"db", "graphs", "maps", "planners"})
        if (const auto found = bundles.find(name); found != bundles.end())
            for (const BundleFile& file : found->second) {
                if (!file.Path.ends_with(".json")) continue;
                rules += file.Path + common::ToCompactText(common::JsonDocument::Parse(file.Bytes, file.Path).Root());
            }
    const auto config = common::JsonDocument::Load(common::ContentFile("BaseConfig"));
    return std::to_string(config.Root().At("version").AsInt()) + " " + engine::HashOf(rules);
}
// Players with different rules must not meet in a battle.
void CheckVersion(const std::string& released, const std::string& rules) {
    if (released != rules && released.substr(0, released.find(' ')) == rules.substr(0, rules.find(' ')))
        throw common::ArgumentError("The rules differ from those in SERVER_FOLDER: raise `version` in BaseConfig.json");
}

void Run(const Options& options) {
    auto bundles = ReadContent();
    const std::string rules = RulesOf(bundles), rulesFile = options.Server + "/rules.txt";
    if (fs::exists(rulesFile)) CheckVersion(common::ReadFile(rulesFile), rules);
    fs::create_directories(options.Server);
    std::string catalog = WriteCatalog(bundles, options), hash = engine::HashOf(catalog);
    common::WriteFile(options.Server + "/catalog_2000.json", catalog);
    common::WriteFile(options.Server + "/catalog_2000.hash", hash);
    common::WriteFile(options.Server + "/version.txt", VersionFile(options));
    common::WriteFile(rulesFile, rules);
    if (options.Package.empty()) return;
    for (const auto& [name, files] : bundles)
        for (const BundleFile& file : files) common::WriteFile(options.Package + "/" + file.Path, file.Bytes);
    WriteSounds(options.Package);
    common::WriteFile(options.Package + "/aa/catalog.json", catalog);
    common::WriteFile(options.Package + "/aa/catalog.hash", hash);
    common::WriteFile(options.Package + "/aa/version.txt", VersionFile(options));
    common::WriteFile(options.Package + "/aa/settings.json", SettingsFile(options, hash));
}

} // namespace

int main(int count, char** args) {
    try {
        Run(ReadOptions(count, args));
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}
