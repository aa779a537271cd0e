/*
 * Wraps file operations so that callers get a result instead of an exception, reads files packed
 * with the Android app, and compresses text with gzip. The Safe functions check their paths, then
 * run the work in Try, which logs an exception and returns false; the helpers Write and Read throw
 * for that reason. Operations on whole folders collect their files with FilesIn and hand them one
 * by one to the functions for single files. Reading text picks between the file system and
 * AndroidAsset by the path.
 */
#include "client/framework/file_utility.h"

#include <fnmatch.h>
#include <zlib.h>

#include <array>
#include <filesystem>
#include <istream>

#include "client/framework/aes.h"
#include "common/errors.h"
#include "common/file.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "engine/app/device.h"

namespace client {
namespace fs = std::filesystem;
using common::SimLog::Error, common::SimLog::Info;

namespace {

// Runs a file operation. Returns false after an exception, which is logged with `text`, its message as the last
// argument.
template <class Fn, class... Args>
bool Try(Fn&& action, const char* text, const Args&... args) {
    try {
        action();
        return true;
    } catch (const std::exception& error) {
        // The message follows the caller's arguments, so its placeholder is {1} after one path and
        // {2} after two.
        Error(text, args..., std::string(error.what()));
        return false;
    }
}

void MakeWritable(const fs::path& path) { // removes the read-only attribute
    std::error_code ignored;
    // The error code keeps a failure here from throwing, so it doesn't end the caller's operation
    // by itself.
    fs::permissions(path, fs::perms::owner_write, fs::perm_options::add, ignored);
}

void Write(const std::string& file, std::string_view bytes) {
    FileUtility::CheckFileDir(file);
    // Turns the false of WriteNow into an exception, so that Try logs it like the other failures.
    // The folder is created beforehand.
    if (!common::SafeFile::WriteNow(file, std::string(bytes))) throw common::Error("it can't be written");
}

std::string Read(const std::string& file) {
    if (auto bytes = common::TryReadFile(file)) return std::move(*bytes);
    throw common::Error("it can't be read");
}

bool IsSameFile(const std::string& a, const std::string& b) {
    std::error_code ignored;
    // Comparing the normalized paths needs no existing file: "a/./b" equals "a/b". Only then is
    // the file system asked, which also recognizes links to the same file; if that fails, the
    // files count as different.
    return fs::path(a).lexically_normal() == fs::path(b).lexically_normal() || fs::equivalent(a, b, ignored);
}

// Returns the complete list before anything is done with it, so callers can delete or add files
// without disturbing the iteration. The pattern is matched against the file name alone, not its
// folders. Throws if the folder can't be read, so it is called inside Try.
std::vector<fs::path> FilesIn(const std::string& folder, std::string_view reg) {
    std::vector<fs::path> files;
    // fnmatch needs a terminated string, which a string_view doesn't promise.
    const std::string pattern(reg);
    for (const auto& entry : fs::recursive_directory_iterator(folder))
        if (!entry.is_directory() && fnmatch(pattern.c_str(), entry.path().filename().c_str(), FNM_NOESCAPE) == 0)
            files.push_back(entry.path());
    return files;
}

} // namespace

namespace FileUtility {

bool FileExists(const std::string& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}
bool DirExists(const std::string& path) {
    std::error_code ignored;
    return fs::is_directory(path, ignored);
}

bool CheckFileDir(const std::string& filePath) {
    if (filePath.empty()) return false;
    // A bare name such as "a.txt" has no parent folder, so there is nothing to create. A folder
    // that can't be created throws.
    if (fs::path folder = fs::path(filePath).parent_path(); !folder.empty()) fs::create_directories(folder);
    return true;
}

bool StaysInside(std::string_view path) {
    // The length of 2 is explicit because the second character searched for is a zero, at which
    // the literal would otherwise end.
    if (path.empty() || path.front() == '/' || path.find_first_of(std::string_view("\\\0", 2)) != path.npos)
        return false;
    for (const fs::path& part : fs::path(path))
        if (part == "..") return false;
    return true;
}

// --- Writing and reading

bool SafeWriteAllBytes(const std::string& outFile, std::string_view outBytes) {
    if (outFile.empty()) return false;
    return Try([&] { Write(outFile, outBytes); }, "SafeWriteAllBytes failed! path = {0} with err = {1}", outFile);
}
bool SafeWriteAllLines(const std::string& outFile, const std::vector<std::string>& outLines) {
    if (outFile.empty()) return false;
    std::string text;
    // The last line gets its line break too; SafeReadAllLines doesn't turn that into an extra
    // empty line.
    for (const std::string& line : outLines) text += line + "\n";
    return Try([&] { Write(outFile, text); }, "SafeWriteAllLines failed! path = {0} with err = {1}", outFile);
}
bool SafeWriteAllText(const std::string& outFile, std::string_view text) {
    if (outFile.empty()) return false;
    return Try([&] { Write(outFile, text); }, "SafeWriteAllText failed! path = {0} with err = {1}", outFile);
}

std::optional<std::string> SafeReadAllBytes(const std::string& inFile) {
    // A missing file gives an empty optional without a log entry, a failed read gives one with it.
    // An existing empty file gives an empty string.
    if (!FileExists(inFile)) return {};
    std::optional<std::string> bytes;
    Try([&] { bytes = Read(inFile); }, "SafeReadAllBytes failed! path = {0} with err = {1}", inFile);
    return bytes;
}

std::optional<std::vector<std::string>> SafeReadAllLines(const std::string& inFile) {
    if (!FileExists(inFile)) return {};
    std::optional<std::vector<std::string>> lines;
    auto read = [&] {
        const std::string text = Read(inFile);
        // Created only after the read succeeded, so a failure leaves the optional empty, while an
        // empty file gives a list with no lines.
        lines.emplace();
        for (size_t at = 0; at < text.size();) {
            size_t end = std::min(text.find_first_of("\r\n", at), text.size());
            lines->push_back(text.substr(at, end - at));
            // Skips "\r\n" as one break. In "a\r\nb" the first line ends at 1 and the next starts
            // at 3. Without a final break, end is the text's size and at moves past it, which ends
            // the loop.
            at = text.compare(end, 2, "\r\n") == 0 ? end + 2 : end + 1;
        }
    };
    Try(read, "SafeReadAllLines failed! path = {0} with err = {1}", inFile);
    return lines;
}

std::optional<std::string> SafeReadAllText(const std::string& inFile) {
    const bool isPacked = engine::Device::GetPlatform() == engine::Platform::Android && inFile.starts_with("jar:");
    // A packed file isn't visible to the file system, so the check for existence is left out for
    // it.
    if (!isPacked && !FileExists(inFile)) return {};
    std::optional<std::string> text;
    auto read = [&] {
        text = isPacked ? AndroidAsset::LoadTextFile(inFile) : Read(inFile);
        // Drops the three bytes of a UTF-8 byte order mark. The test of isPacked must come first,
        // since a packed file that wasn't found leaves text empty.
        if (!isPacked && text->starts_with("\xEF\xBB\xBF")) text->erase(0, 3);
    };
    Try(read, "SafeReadAllText failed! path = {0} with err = {1}", inFile);
    return text;
}

std::string SafeReadAllBase64(const std::string& inFile) {
    std::optional<std::string> bytes = SafeReadAllBytes(inFile);
    // Throws where the other readers return an empty optional, for a missing file as well as an
    // unreadable one.
    if (!bytes) throw common::ArgumentNullError("inArray");
    return Base64::Encode(*bytes);
}

// --- Deleting, moving, copying

bool SafeClearDir(const std::string& folderPath) {
    if (folderPath.empty()) return false;
    auto clear = [&] {
        // Creating the folder again means that it exists afterwards even if it didn't before.
        fs::remove_all(folderPath);
        fs::create_directories(folderPath);
    };
    return Try(clear, "SafeClearDir failed! path = {0} with err = {1}", folderPath);
}

bool SafeDeleteDir(const std::string& folderPath) {
    if (folderPath.empty()) return false;
    // A folder that doesn't exist counts as deleted.
    return Try([&] { fs::remove_all(folderPath); }, "SafeDeleteDir failed! path = {0} with err: {1}", folderPath);
}

bool SafeDeleteFiles(const std::string& folderPath, std::string_view reg) {
    if (!DirExists(folderPath)) return false;
    auto deleteAll = [&] {
        // SafeDeleteFile logs its own failures, so one file that can't be deleted doesn't stop the
        // rest. The folders stay.
        for (const fs::path& file : FilesIn(folderPath, reg)) SafeDeleteFile(file);
    };
    return Try(deleteAll, "SafeDeleteFiles failed! path = {0} with err: {1}", folderPath);
}

bool SafeDeleteFile(const std::string& filePath) {
    if (filePath.empty()) return false;
    if (!FileExists(filePath)) return true;
    return Try([&] { fs::remove(filePath); }, "SafeDeleteFile failed! path = {0} with err: {1}", filePath);
}

bool SafeRenameFile(const std::string& sourceFileName, const std::string& destFileName) {
    if (sourceFileName.empty()) return false;
    // With no source file there is nothing to move, which counts as success here, unlike in
    // SafeCopyFile.
    if (!FileExists(sourceFileName) || IsSameFile(sourceFileName, destFileName)) return true;
    auto move = [&] {
        MakeWritable(sourceFileName);
        fs::rename(sourceFileName, destFileName); // replaces an existing file
    };
    return Try(move, "SafeRenameFile failed! path = {0} with err: {1}", sourceFileName);
}

bool SafeCopyFile(const std::string& fromFile, const std::string& toFile) {
    if (!FileExists(fromFile)) return false;
    // Checked before the copy, so a file is never copied onto itself.
    if (IsSameFile(fromFile, toFile)) return true;
    auto copy = [&] {
        CheckFileDir(toFile);
        common::SafeFile::Copy(fromFile, toFile);
        MakeWritable(toFile);
    };
    return Try(copy, "SafeCopyFile failed! formFile = {0}, toFile = {1}, with err = {2}", fromFile, toFile);
}

bool SafeCopyDir(const std::string& fromDir, const std::string& toDir, std::string_view reg) {
    if (!DirExists(fromDir)) return false;
    auto copy = [&] {
        // Keeps the subfolders: copying "a" to "x" puts "a/b/c.txt" at "x/b/c.txt".
        for (const fs::path& file : FilesIn(fromDir, reg))
            SafeCopyFile(file, fs::path(toDir) / file.lexically_relative(fromDir));
    };
    return Try(copy, "SafeCopyDir failed! fromDir = {0}, toDir = {1}, with err = {2}", fromDir, toDir);
}

int GetFilesCount(const std::string& path) {
    int count = 0;
    try {
        // Counts everything but folders, at all depths. An error ends the count, and what was
        // counted so far is returned: 0 for a missing folder.
        for (const auto& entry : fs::recursive_directory_iterator(path)) count += !entry.is_directory();
    } catch (const std::exception& error) {
        Error("{0}", std::string(error.what()));
    }
    return count;
}

std::optional<std::string> GetFileNameFromUrl(std::string_view url) {
    size_t slash = url.rfind('/'), point = url.rfind('.');
    // The last point must come after the last slash: "a.b/c" has its only point in a folder name
    // and gives nothing.
    if (slash == url.npos || point == url.npos || point < slash) return {};
    return std::string(url.substr(slash, point - slash));
}

} // namespace FileUtility

// --- Packed files

std::function<std::optional<std::string>(const std::string&)> AndroidAsset::Reader;

std::optional<std::string> AndroidAsset::LoadFile(std::string path) {
    const std::string folder = engine::Device::PackageFolder() + "/";
    Info("{0} {1}", engine::Device::PackageFolder(), path);
    // Cuts the package folder out of the path, which leaves the part inside it: with "/p/",
    // "/p/a/b.txt" becomes "a/b.txt". Other paths go to the Reader unchanged.
    if (size_t at = path.find(folder); at != path.npos) path.erase(at, folder.size());
    Info("AndroidAsset loadFile->{0}", path);
    return Reader ? Reader(path) : std::nullopt;
}
std::optional<std::string> AndroidAsset::LoadTextFile(const std::string& path) { return LoadFile(path); }

// --- Compression

std::string GZipUtil::CompressString(std::string_view text) {
    // Adding 16 to the window bits makes zlib write a gzip header and trailer instead of its own.
    constexpr int GZip = 16 + MAX_WBITS;
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, GZip, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw common::InvalidOperationError("The text can't be compressed.");
    // deflateBound gives an upper limit for the compressed size, so one call with Z_FINISH has
    // enough room. The string is cut to the real size afterwards.
    std::string data(deflateBound(&stream, text.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream.avail_in = uInt(text.size());
    stream.next_out = reinterpret_cast<Bytef*>(data.data());
    stream.avail_out = uInt(data.size());
    deflate(&stream, Z_FINISH);
    data.resize(stream.total_out);
    deflateEnd(&stream);
    return data;
}

std::string GZipUtil::DecompressString(std::string_view data) {
    z_stream stream{};
    if (inflateInit2(&stream, 16 + MAX_WBITS) != Z_OK)
        throw common::InvalidOperationError("The data can't be decompressed.");
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
    stream.avail_in = uInt(data.size());
    std::string text;
    std::array<char, 1 << 15> part;
    int state = Z_OK;
    // Each round unpacks up to 32768 bytes. Input that ends too early makes inflate return an
    // error instead of Z_STREAM_END, which ends the loop; empty input does the same.
    while (state == Z_OK) {
        stream.next_out = reinterpret_cast<Bytef*>(part.data());
        stream.avail_out = uInt(part.size());
        state = inflate(&stream, Z_NO_FLUSH);
        // avail_out is the room left in the buffer, so the difference is what this round produced.
        text.append(part.data(), part.size() - stream.avail_out);
        if (state == Z_STREAM_END && stream.avail_in > 0) state = inflateReset(&stream); // another gzip member follows
    }
    // Comes before the throw, so the stream's memory is released on failure too.
    inflateEnd(&stream);
    if (state != Z_STREAM_END) throw common::DataError("The compressed data is damaged or cut short.");
    return text;
}

void GZipUtil::CopyTo(std::istream& src, std::ostream& dest) {
    std::array<char, 4096> part;
    while (src) {
        src.read(part.data(), part.size());
        // The last read usually falls short and puts the stream in a failed state, but gcount
        // still tells how much arrived: 10000 bytes are written as 4096, 4096 and 1808.
        dest.write(part.data(), src.gcount());
    }
}

} // namespace client
