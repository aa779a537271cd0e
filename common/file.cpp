#include "common/file.h"

#include <cstdio>
#include <filesystem>
#include <memory>

#include "common/errors.h"

namespace common {

using OpenFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

std::optional<std::string> TryReadFile(const std::string& file) {
    OpenFile in(std::fopen(file.c_str(), "rb"), &std::fclose);
    if (!in) return {};
    std::string bytes;
    char buffer[1 << 16];
    while (size_t count = std::fread(buffer, 1, sizeof buffer, in.get())) bytes.append(buffer, count);
    if (std::ferror(in.get())) return {}; // fopen also opens folders, but reading them fails
    return bytes;
}

std::string ReadFile(const std::string& file) {
    if (auto bytes = TryReadFile(file)) return std::move(*bytes);
    throw DataError(file + " can't be read");
}

void WriteFile(const std::string& file, std::string_view bytes) {
    const std::filesystem::path folder = std::filesystem::path(file).parent_path();
    if (!folder.empty()) std::filesystem::create_directories(folder);
    OpenFile out(std::fopen(file.c_str(), "wb"), &std::fclose);
    const bool isWritten = out && std::fwrite(bytes.data(), 1, bytes.size(), out.get()) == bytes.size();
    if (!isWritten || std::fclose(out.release()) != 0) throw DataError(file + " can't be written");
}

} // namespace common
