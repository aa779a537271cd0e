#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace client {

// Hashes of whole files as hexadecimal digits; empty for a missing file.
namespace HashUtil {
std::string GetMD5(const std::string& fileName);
std::string GetSHA1(const std::string& fileName);
std::string GetCRC32(const std::string& fileName);
} // namespace HashUtil

// The standard CRC-32, incremental or in one call: Crc32::Compute("abc") is 0x352441c2.
class Crc32 {
  public:
    static constexpr uint32_t DefaultPolynomial = 0xEDB88320, DefaultSeed = 0xFFFFFFFF;

    Crc32() : Crc32(DefaultPolynomial, DefaultSeed) {}
    Crc32(uint32_t polynomial, uint32_t seed);
    void Initialize() { hash = seed; }
    void HashCore(std::string_view bytes);
    std::array<uint8_t, 4> HashFinal() const; // most significant byte first
    uint32_t Value() const { return ~hash; }

    static uint32_t Compute(std::string_view buffer);
    static uint32_t Compute(uint32_t seed, std::string_view buffer);
    static uint32_t Compute(uint32_t polynomial, uint32_t seed, std::string_view buffer);

  private:
    uint32_t hash, seed;
    std::shared_ptr<const std::array<uint32_t, 256>> table; // null: zlib's, for the default polynomial
};

} // namespace client
