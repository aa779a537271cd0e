#pragma once
#include <span>
#include <vector>

namespace server {

// Byte blocks with a length prefix: the file format between the server and its referee process.
using Block = std::vector<std::byte>;
void AddBlock(Block& file, std::span<const std::byte> bytes);
std::vector<Block> ReadBlocks(int file); // reads from the start of the file; DataError: it is truncated

template <class Text>
std::span<const std::byte> BytesOf(const Text& text) {
    return std::as_bytes(std::span(text.data(), text.size()));
}

} // namespace server
