#pragma once
#include <span>
#include <vector>

namespace server {

// Pieces of bytes in a file, each behind its length: how the server and its referee talk.
using Block = std::vector<std::byte>;
void AddBlock(Block& file, std::span<const std::byte> bytes);
std::vector<Block> ReadBlocks(int file); // from its beginning; DataError: it breaks off

template <class Text>
std::span<const std::byte> BytesOf(const Text& text) {
    return std::as_bytes(std::span(text.data(), text.size()));
}

} // namespace server
