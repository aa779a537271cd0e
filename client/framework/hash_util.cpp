#include "client/framework/hash_util.h"

#include <openssl/evp.h>
#include <zlib.h>

#include <fstream>
#include <iostream>

#include "common/errors.h"
#include "common/format.h"

namespace client {

// Reads the file in blocks. False: it can't be opened.
template <class Fn>
static bool ReadInParts(const std::string& fileName, Fn&& take) {
    std::ifstream in(fileName, std::ios::binary);
    if (!in) return false;
    std::string part(1 << 16, '\0');
    while (in) {
        in.read(part.data(), std::streamsize(part.size()));
        take(std::string_view(part.data(), size_t(in.gcount())));
    }
    if (in.bad()) throw common::DataError(fileName + " can't be read");
    return true;
}

static std::string Hex(const uint8_t* bytes, size_t count) {
    std::string text;
    for (size_t i = 0; i < count; ++i) {
        text += "0123456789abcdef"[bytes[i] >> 4];
        text += "0123456789abcdef"[bytes[i] & 15];
    }
    return text;
}

static std::string Digest(const std::string& fileName, const EVP_MD* kind) {
    std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> state(EVP_MD_CTX_new(), &EVP_MD_CTX_free);
    if (EVP_DigestInit_ex(state.get(), kind, nullptr) != 1)
        throw common::NotSupportedError("the hash algorithm is not available");
    auto take = [&](std::string_view part) { EVP_DigestUpdate(state.get(), part.data(), part.size()); };
    if (!ReadInParts(fileName, take)) return "";
    uint8_t digest[EVP_MAX_MD_SIZE];
    unsigned size = 0;
    EVP_DigestFinal_ex(state.get(), digest, &size);
    return Hex(digest, size);
}

std::string HashUtil::GetMD5(const std::string& fileName) { return Digest(fileName, EVP_md5()); }

std::string HashUtil::GetSHA1(const std::string& fileName) {
    std::string hash = Digest(fileName, EVP_sha1());
    if (hash.empty()) std::cout << common::Format("{0}文件找不到！", fileName) << std::endl;
    return hash;
}

std::string HashUtil::GetCRC32(const std::string& fileName) {
    Crc32 crc;
    if (!ReadInParts(fileName, [&](std::string_view part) { crc.HashCore(part); })) return "";
    return Hex(crc.HashFinal().data(), 4);
}

// --- Crc32

Crc32::Crc32(uint32_t polynomial, uint32_t seed) : hash(seed), seed(seed) {
    if (polynomial == DefaultPolynomial) return; // zlib has a table for it
    auto made = std::make_shared<std::array<uint32_t, 256>>();
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t entry = i;
        for (int bit = 0; bit < 8; ++bit) entry = entry & 1 ? entry >> 1 ^ polynomial : entry >> 1;
        (*made)[i] = entry;
    }
    table = std::move(made);
}

void Crc32::HashCore(std::string_view bytes) {
    if (!table) {
        hash = ~uint32_t(crc32_z(~hash, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
        return;
    }
    for (char byte : bytes) hash = (*table)[(hash ^ uint8_t(byte)) & 0xFF] ^ hash >> 8;
}

std::array<uint8_t, 4> Crc32::HashFinal() const {
    uint32_t value = Value();
    return {uint8_t(value >> 24), uint8_t(value >> 16), uint8_t(value >> 8), uint8_t(value)};
}

uint32_t Crc32::Compute(std::string_view buffer) { return Compute(DefaultSeed, buffer); }
uint32_t Crc32::Compute(uint32_t seed, std::string_view buffer) { return Compute(DefaultPolynomial, seed, buffer); }
uint32_t Crc32::Compute(uint32_t polynomial, uint32_t seed, std::string_view buffer) {
    Crc32 crc(polynomial, seed);
    crc.HashCore(buffer);
    return crc.Value();
}

} // namespace client
