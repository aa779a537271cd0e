#include "server/base/blocks.h"

#include <unistd.h>

#include <cstdint>
#include <cstring>

#include "common/errors.h"

namespace server {

void AddBlock(Block& file, std::span<const std::byte> bytes) {
    const uint32_t size = uint32_t(bytes.size());
    const auto head = std::as_bytes(std::span(&size, 1));
    file.insert(file.end(), head.begin(), head.end());
    file.insert(file.end(), bytes.begin(), bytes.end());
}

std::vector<Block> ReadBlocks(int file) {
    Block all;
    std::byte part[65536];
    for (ssize_t size; (size = pread(file, part, sizeof part, off_t(all.size()))) > 0;)
        all.insert(all.end(), part, part + size);
    std::vector<Block> blocks;
    for (std::span<const std::byte> rest = all; !rest.empty();) {
        uint32_t size = 0;
        if (rest.size() < sizeof size) throw common::DataError("a block is truncated");
        std::memcpy(&size, rest.data(), sizeof size);
        rest = rest.subspan(sizeof size);
        if (size > rest.size()) throw common::DataError("a block is truncated");
        blocks.emplace_back(rest.begin(), rest.begin() + size);
        rest = rest.subspan(size);
    }
    return blocks;
}

} // namespace server
