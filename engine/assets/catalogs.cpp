#include "engine/assets/catalogs.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

#include "common/content.h"
#include "common/file.h"
#include "common/json.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "common/text.h"
#include "engine/app/device.h"
#include "engine/assets/bundle.h"
#include "engine/assets/override_folders.h"
#include "engine/net/web.h"

namespace engine {

namespace fs = std::filesystem;
using common::JsonDocument;
using common::JsonValue;
using common::Task;
using common::Trim;

namespace {

constexpr int WebTimeout = 60000; // milliseconds

struct State {
    std::string DataFolder; // empty: Device::DataFolder()
    std::map<std::string, std::string, std::less<>> Properties;
    // Addresses of the catalog's hash file: on the server, and of the downloaded copy.
    std::string RemoteHash, LocalHash;
    std::string Hash; // of the catalog in use
    std::vector<std::shared_ptr<const LocationMap>> Maps;
    Catalogs::Transform Transform;
    std::set<std::string> Mounted; // folders of unpacked bundles in use
};
State& The() {
    static State state;
    return state;
}

void WriteCacheFile(const std::string& file, const std::string& text) {
    fs::create_directories(fs::path(file).parent_path());
    if (!common::SafeFile::WriteNow(file, text)) throw common::DataError(file + " can't be written");
}

std::string CatalogOf(std::string hashAddress) { // "…/catalog.hash" belongs to "…/catalog.json"
    size_t ending = hashAddress.rfind(".hash");
    return ending == hashAddress.npos ? "" : hashAddress.replace(ending, 5, ".json");
}

bool IsWeb(std::string_view address) { return address.starts_with("http://") || address.starts_with("https://"); }

Task<std::optional<std::string>> Fetch(std::string address) {
    if (!IsWeb(address)) co_return common::TryReadFile(address);
    WebRequest request{.Url = address, .Timeout = WebTimeout};
    WebReply reply = co_await SendWeb(request);
    if (reply.IsSuccess()) co_return std::move(reply.Body);
    common::SimLog::Warn("{0}: {1} {2}", address, reply.Status, reply.ErrorText);
    co_return std::nullopt;
}

// --- Reading

bool IsHash(std::string_view text) {
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

std::shared_ptr<const AssetLocation> ReadBundle(const JsonValue& json) {
    BundleOptions options;
    options.Name = json.At("Name").AsText();
    options.Hash = json.At("Hash").AsText();
    options.Crc = uint32_t(json.At("Crc").AsUInt(UINT32_MAX));
    options.Size = json.At("Size").AsInt(0);
    // The name and the hash become parts of file paths.
    if (options.Name.empty() || options.Name.find_first_of("/\\:.") != std::string::npos)
        json.At("Name").Fail("invalid bundle name");
    if (!IsHash(options.Hash)) json.At("Hash").Fail("expected 32 hexadecimal digits");
    auto bundle = std::make_shared<AssetLocation>();
    bundle->PrimaryKey = options.Name + "_" + options.Hash + ".bundle";
    bundle->InternalId = json.At("Address").AsText();
    bundle->ProviderId = "Bundle";
    bundle->Bundle = std::move(options);
    return bundle;
}

bool UseCatalog(const std::string& hashFile) {
    std::optional<std::string> hash = common::TryReadFile(hashFile), text = common::TryReadFile(CatalogOf(hashFile));
    if (!hash || !text) return false;
    try {
        if (HashOf(*text) != Trim(*hash)) throw common::DataError(hashFile + " doesn't match its catalog");
        The().Maps = {Catalogs::ReadCatalog(std::move(*text), CatalogOf(hashFile))};
        The().Hash = Trim(*hash);
        return true;
    } catch (const common::DataError& error) {
        common::SimLog::Error("A catalog is ignored: {0}", error.what());
        return false;
    }
}

void ReadSettings() {
    std::string file = Catalogs::PackageFolder() + "/settings.json";
    if (!fs::exists(file)) return;
    try {
        JsonDocument document = JsonDocument::Load(file);
        const JsonValue& places = document.Root().At("m_CatalogLocations").AsList();
        if (places.Count() < 2) places.Fail("expected two locations: the server's catalog and its local copy");
        The().RemoteHash = places[0].At("m_InternalId").AsText();
        The().LocalHash = places[1].At("m_InternalId").AsText();
    } catch (const common::DataError& error) {
        common::SimLog::Error("Catalogs can't be updated: {0}", error.what());
    }
}

} // namespace

// --- Places

std::string Catalogs::PackageFolder() { return common::ContentFolder() + "/aa"; }
static std::string DataFolder() { return The().DataFolder.empty() ? Device::DataFolder() : The().DataFolder; }
std::string Catalogs::CacheFolder() { return DataFolder() + "/" + std::string(CacheFolderName); }
void Catalogs::SetDataFolder(std::string folder) { The().DataFolder = std::move(folder); }
void Catalogs::SetProperty(std::string name, std::string value) {
    The().Properties.insert_or_assign(std::move(name), std::move(value));
}

std::string Catalogs::Resolve(std::string_view address) {
    std::string resolved;
    while (!address.empty()) {
        size_t open = address.find('{'), close = address.find('}', open);
        resolved += address.substr(0, open);
        if (close == address.npos) return resolved + std::string(open == address.npos ? "" : address.substr(open));
        std::string_view name = address.substr(open + 1, close - open - 1);
        auto property = The().Properties.find(name);
        if (name == "DataFolder")
            resolved += DataFolder();
        else if (name == "PackageFolder")
            resolved += PackageFolder();
        else if (property != The().Properties.end())
            resolved += property->second;
        else
            resolved += address.substr(open, close - open + 1); // unknown properties stay as they are
        address.remove_prefix(close + 1);
    }
    return resolved;
}

void Catalogs::SetTransform(Transform transform) { The().Transform = std::move(transform); }
std::string Catalogs::AddressOf(const AssetLocation& location) {
    return The().Transform ? The().Transform(location) : Resolve(location.InternalId);
}

// --- Catalogs

const std::vector<std::shared_ptr<const LocationMap>>& Catalogs::Maps() { return The().Maps; }

std::shared_ptr<const LocationMap> Catalogs::ReadCatalog(std::string text, std::string_view file) {
    JsonDocument document = JsonDocument::Parse(std::move(text), file);
    auto map = std::make_shared<LocationMap>();
    LocationList bundles;
    for (const JsonValue& each : document.Root().At("Bundles").AsList()) {
        bundles.push_back(ReadBundle(each));
        if (map->Contains(bundles.back()->PrimaryKey)) each.Fail("duplicate bundle");
        map->Add(bundles.back()->PrimaryKey, {bundles.back()});
    }
    for (const JsonValue& each : document.Root().At("Assets").AsObject()) {
        if (bundles.empty()) each.Fail("there are no bundles");
        auto asset = std::make_shared<AssetLocation>();
        asset->PrimaryKey = asset->InternalId = each.Name();
        asset->ProviderId = "Asset";
        asset->Dependencies = {bundles[each.AsUInt(bundles.size() - 1)]};
        map->Add(asset->PrimaryKey, {asset});
    }
    return map;
}

Task<> Catalogs::Initialize() {
    ReadSettings();
    if (!UseCatalog(Resolve(The().LocalHash)) && !UseCatalog(PackageFolder() + "/catalog.hash")) {
        The().Maps.clear();
        The().Hash.clear();
    }
    UnpackDownloads();
    co_return;
}

Task<std::optional<std::vector<std::string>>> Catalogs::CheckForUpdates() {
    std::string address = Resolve(The().RemoteHash);
    if (address.empty()) co_return std::nullopt;
    std::optional<std::string> hash = co_await Fetch(address);
    if (!hash || !IsHash(Trim(*hash))) co_return std::nullopt;
    std::vector<std::string> changed;
    if (Trim(*hash) != The().Hash) changed.push_back(fs::path(CatalogOf(address)).stem().string());
    co_return changed;
}

Task<bool> Catalogs::Update(std::vector<std::string> catalogs) {
    if (catalogs.empty()) co_return true;
    std::string address = Resolve(The().RemoteHash), kept = Resolve(The().LocalHash);
    std::optional<std::string> hash = co_await Fetch(address);
    std::optional<std::string> text = co_await Fetch(CatalogOf(address));
    if (!hash || !text) co_return false;
    try {
        if (HashOf(*text) != Trim(*hash)) throw common::DataError(address + " doesn't match its catalog");
        auto map = ReadCatalog(*text, CatalogOf(address));
        WriteCacheFile(CatalogOf(kept), *text);
        WriteCacheFile(kept, *hash);
        The().Maps = {map};
        The().Hash = Trim(*hash);
    } catch (const std::exception& error) {
        common::SimLog::Error("The catalog update failed: {0}", error.what());
        co_return false;
    }
    co_return true;
}

// --- Bundles

static std::string CachedFile(std::string_view name, std::string_view hash) {
    return Catalogs::CacheFolder() + "/" + std::string(name) + "/" + std::string(hash) + "/__data";
}

bool Catalogs::IsBundleCached(std::string_view name, std::string_view hash) {
    return fs::exists(CachedFile(name, hash));
}

void Catalogs::CacheBundle(const std::string& file, const BundleOptions& options) {
    std::string kept = CachedFile(options.Name, options.Hash);
    UnpackBundle(file, options, fs::path(kept).parent_path().string() + "/files");
    common::SafeFile::Copy(file, kept);
}

// The folder of the unpacked bundle; empty: the bundle is part of the package, missing or damaged. A missing or damaged
// bundle also clears isSound.
static std::string Unpacked(const AssetLocation& location, bool& isSound) {
    std::string address = Catalogs::AddressOf(location);
    if (address.starts_with(Catalogs::PackageFolder())) return "";
    if (!fs::is_regular_file(address)) {
        isSound = false;
        return "";
    }
    const BundleOptions& options = *location.Bundle;
    std::string folder = Catalogs::CacheFolder() + "/" + options.Name + "/" + options.Hash + "/files";
    try {
        // After a power failure, recently unpacked files may be empty: check them before their first use.
        const bool isThere = fs::exists(folder) && (The().Mounted.contains(folder) || IsUnpacked(options, folder));
        if (!isThere) UnpackBundle(address, options, folder);
        return folder;
    } catch (const std::exception& error) {
        common::SimLog::Error("A bundle is ignored: {0}", error.what());
        isSound = false;
        return "";
    }
}

bool Catalogs::UnpackDownloads() {
    bool isSound = true;
    std::set<std::string> folders;
    for (const auto& map : The().Maps)
        for (const auto& [key, locations] : *map)
            for (const auto& location : locations)
                if (location->Bundle) folders.insert(Unpacked(*location, isSound));
    folders.erase("");
    if (folders == The().Mounted) return isSound;
    for (const std::string& folder : The().Mounted) RemoveOverrideFolder(folder);
    for (const std::string& folder : folders) AddOverrideFolder(folder);
    The().Mounted = std::move(folders);
    return isSound;
}

} // namespace engine
