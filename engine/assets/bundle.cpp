#include "engine/assets/bundle.h"

#include <archive.h>
#include <archive_entry.h>
#include <openssl/evp.h>
#include <unistd.h>
#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>

#include "common/content.h"
#include "common/file.h"
#include "common/format.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "engine/assets/override_folders.h"

namespace engine {

namespace fs = std::filesystem;
using common::DataError;

constexpr int64_t MaxUnpacked = int64_t(2) << 30; // bytes; limits what a malicious archive can unpack

namespace {

uint32_t CrcOf(std::string_view bytes) {
    return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
}

// Hash of a list of files with their names, in the given order.
class ContentHash {
  public:
    ContentHash() : m_state(EVP_MD_CTX_new(), &EVP_MD_CTX_free) {
        if (!m_state || !EVP_DigestInit_ex(m_state.get(), EVP_sha256(), nullptr))
            throw common::InvalidOperationError("no hash function");
    }
    void Add(std::string_view bytes) {
        uint64_t size = bytes.size(); // length prefix: keeps different lists of files from hashing alike
        EVP_DigestUpdate(m_state.get(), &size, sizeof(size));
        EVP_DigestUpdate(m_state.get(), bytes.data(), bytes.size());
    }
    std::string Take() {
        unsigned char digest[EVP_MAX_MD_SIZE];
        EVP_DigestFinal_ex(m_state.get(), digest, nullptr);
        std::string text;
        for (int i = 0; i < 16; ++i) {
            text += "0123456789abcdef"[digest[i] >> 4];
            text += "0123456789abcdef"[digest[i] & 15];
        }
        return text;
    }

  private:
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> m_state;
};

using Archive = std::unique_ptr<archive, int (*)(archive*)>;
using Entry = std::unique_ptr<archive_entry, void (*)(archive_entry*)>;

void Check(int result, archive* of, const std::string& file) {
    if (result < ARCHIVE_WARN) throw DataError(common::Format("{0}: {1}", file, archive_error_string(of)));
}

BundleFile ReadEntry(archive* from, archive_entry* entry, int64_t room, const std::string& file) {
    BundleFile found{archive_entry_pathname(entry) ? archive_entry_pathname(entry) : "", {}};
    common::AssetPath(found.Path); // refuses a path outside the content folder
    if (archive_entry_filetype(entry) != AE_IFREG) throw DataError(file + ": " + found.Path + " is not a regular file");
    char part[65536];
    for (;;) {
        la_ssize_t count = archive_read_data(from, part, sizeof(part));
        Check(int(std::min<la_ssize_t>(count, 0)), from, file);
        if (count <= 0) return found;
        found.Bytes.append(part, size_t(count));
        if (int64_t(found.Bytes.size()) > room) throw DataError(file + " holds too much");
    }
}

} // namespace

std::string HashOf(std::string_view bytes) {
    ContentHash hash;
    hash.Add(bytes);
    return hash.Take();
}

BundleOptions WriteBundle(const std::string& file, std::string name, const std::vector<BundleFile>& files) {
    Archive out(archive_write_new(), &archive_write_free);
    Entry entry(archive_entry_new(), &archive_entry_free);
    archive_write_add_filter_gzip(out.get());
    archive_write_set_format_pax_restricted(out.get());
    archive_write_set_options(out.get(), "gzip:!timestamp,gzip:compression-level=9");
    Check(archive_write_open_filename(out.get(), file.c_str()), out.get(), file);
    ContentHash hash;
    for (const BundleFile& each : files) {
        common::AssetPath(each.Path);
        archive_entry_clear(entry.get());
        archive_entry_set_pathname(entry.get(), each.Path.c_str());
        archive_entry_set_size(entry.get(), int64_t(each.Bytes.size()));
        archive_entry_set_filetype(entry.get(), AE_IFREG);
        archive_entry_set_perm(entry.get(), 0644);
        Check(archive_write_header(out.get(), entry.get()), out.get(), file);
        if (archive_write_data(out.get(), each.Bytes.data(), each.Bytes.size()) != la_ssize_t(each.Bytes.size()))
            Check(ARCHIVE_FATAL, out.get(), file);
        hash.Add(each.Path);
        hash.Add(each.Bytes);
    }
    Check(archive_write_close(out.get()), out.get(), file);
    std::string bytes = common::ReadFile(file);
    return {hash.Take(), CrcOf(bytes), std::move(name), int64_t(bytes.size())};
}

void UnpackBundle(const std::string& file, const BundleOptions& options, const std::string& folder) {
    std::string bytes = common::ReadFile(file);
    if (options.Size && int64_t(bytes.size()) != options.Size) throw DataError(file + " has the wrong size");
    if (options.Crc && CrcOf(bytes) != options.Crc) throw DataError(file + " is damaged");

    Archive in(archive_read_new(), &archive_read_free);
    archive_read_support_filter_gzip(in.get());
    archive_read_support_format_tar(in.get());
    Check(archive_read_open_memory(in.get(), bytes.data(), bytes.size()), in.get(), file);
    fs::path whole = folder, part = folder + ".part"; // renamed to its final name only when complete
    fs::remove_all(part);
    fs::create_directories(part);
    try {
        ContentHash hash;
        int64_t room = MaxUnpacked;
        archive_entry* entry = nullptr;
        for (;;) {
            int result = archive_read_next_header(in.get(), &entry);
            if (result == ARCHIVE_EOF) break;
            Check(result, in.get(), file);
            BundleFile found = ReadEntry(in.get(), entry, room, file);
            room -= int64_t(found.Bytes.size());
            hash.Add(found.Path);
            hash.Add(found.Bytes);
            try {
                common::WriteFile(part / found.Path, found.Bytes);
            } catch (...) {
                common::SafeFile::ReportWriteFailure(errno); // the unpacked files need more disk space than the archive
                throw;
            }
        }
        if (!options.Hash.empty() && hash.Take() != options.Hash) throw DataError(file + " has the wrong content hash");
        fs::remove_all(whole);
        fs::rename(part, whole);
    } catch (...) {
        std::error_code ignored;
        fs::remove_all(part, ignored);
        throw;
    }
}

static std::vector<std::string> NamesIn(const std::string& folder) {
    std::vector<std::string> names;
    for (const fs::directory_entry& each : fs::recursive_directory_iterator(folder))
        if (each.is_regular_file()) names.push_back(fs::relative(each.path(), folder).generic_string());
    std::sort(names.begin(), names.end());
    return names;
}

bool IsUnpacked(const BundleOptions& options, const std::string& folder) {
    ContentHash hash;
    for (const std::string& name : NamesIn(folder)) {
        hash.Add(name);
        hash.Add(common::TryReadFile(folder + "/" + name).value_or(""));
    }
    return hash.Take() == options.Hash;
}

// --- Bundles opened by code

std::shared_ptr<AssetBundle> AssetBundle::Open(const std::string& file, uint32_t crc) {
    static int number = 0;
    std::shared_ptr<AssetBundle> bundle(new AssetBundle);
    std::string name = common::Format("{0}-{1}", getpid(), ++number);
    bundle->m_folder = (fs::temp_directory_path() / ("bundle-" + name)).string();
    bundle->m_prefix = "Opened/" + name + "/";
    try {
        UnpackBundle(file, {.Hash = {}, .Crc = crc, .Name = {}}, bundle->m_folder);
    } catch (const std::exception& error) {
        common::SimLog::Error("{0}", error.what());
        return nullptr;
    }
    AddOverrideFolder(bundle->m_folder, bundle->m_prefix);
    return bundle;
}

AssetBundle::~AssetBundle() {
    if (m_folder.empty()) return;
    RemoveOverrideFolder(m_folder);
    std::error_code ignored;
    fs::remove_all(m_folder, ignored);
}

std::vector<std::string> AssetBundle::Names() const { return NamesIn(m_folder); }

} // namespace engine
