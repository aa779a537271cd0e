#pragma once
#include <cstdint>
#include <functional>
#include <iosfwd>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Files and folders. Failures are logged and returned as false or nothing, not thrown. Files are replaced atomically:
// an interrupted write leaves the old one. Thread-safe.
namespace client::FileUtility {

bool FileExists(const std::string& path);
bool DirExists(const std::string& path);
bool CheckFileDir(const std::string& filePath); // creates the file's folder; throws if it can't
// Whether the text, appended to a folder's path, stays inside that folder: "a/b.txt" does, "../b" doesn't.
bool StaysInside(std::string_view path);

bool SafeWriteAllBytes(const std::string& outFile, std::string_view outBytes);
bool SafeWriteAllLines(const std::string& outFile, const std::vector<std::string>& outLines);
bool SafeWriteAllText(const std::string& outFile, std::string_view text);
std::optional<std::string> SafeReadAllBytes(const std::string& inFile);
std::optional<std::vector<std::string>> SafeReadAllLines(const std::string& inFile);
std::optional<std::string> SafeReadAllText(const std::string& inFile);
std::string SafeReadAllBase64(const std::string& inFile); // ArgumentNullError: there is no such file

bool SafeClearDir(const std::string& folderPath);
bool SafeDeleteDir(const std::string& folderPath);
bool SafeDeleteFiles(const std::string& folderPath, std::string_view reg); // a pattern such as "*.tmp"; recursive
bool SafeDeleteFile(const std::string& filePath);
bool SafeRenameFile(const std::string& sourceFileName, const std::string& destFileName);
bool SafeCopyFile(const std::string& fromFile, const std::string& toFile);
bool SafeCopyDir(const std::string& fromDir, const std::string& toDir, std::string_view reg);
int GetFilesCount(const std::string& path);
std::optional<std::string> GetFileNameFromUrl(std::string_view url); // "a/b/c.txt" gives "/c"

} // namespace client::FileUtility

// Files packed into the program on phones, where they have no path in the file system.
namespace client::AndroidAsset {
// Set by the platform: reads a file by its path in the package. Unset: there are none.
extern std::function<std::optional<std::string>(const std::string& relativePath)> Reader;
std::optional<std::string> LoadFile(std::string path);
std::optional<std::string> LoadTextFile(const std::string& path);
} // namespace client::AndroidAsset

namespace client::GZipUtil {
std::string CompressString(std::string_view text);
std::string DecompressString(std::string_view data); // DataError: damaged or truncated
void CopyTo(std::istream& src, std::ostream& dest);
} // namespace client::GZipUtil
