#pragma once
#include <string>
#include <string_view>

// AES in CBC mode, as the backend uses it; the key's length selects AES-128, -192 or -256. Encrypted texts are Base64.
// An empty password or vector means the configured one; the salt is ignored. Thread-safe.
namespace client::AES {

// The default key and initial vector: 32 and 16 characters, the same as the backend's. None are built in: InitConfig
// reads them from content/BackendCipher.json, {"Class": "BackendCipher", "password": "...", "initialVector": "..."}, if
// it exists.
void InitConfig();
void SetDefaults(std::string password, std::string initialVector);

std::string Encrypt(std::string_view plainText, std::string_view password = "", std::string_view salt = "",
                    std::string_view initialVector = "");
std::string EncryptToBytes(std::string_view plainText, std::string_view password = "", std::string_view salt = "",
                           std::string_view initialVector = "");
// Removes the zeros at the end. FormatError: not Base64; DataError: wrong key or damaged text.
std::string Decrypt(std::string_view cipherText, std::string_view password = "", std::string_view salt = "",
                    std::string_view initialVector = "");
std::string DecryptBytes(std::string_view cipherTextBytes, std::string_view password = "", std::string_view salt = "",
                         std::string_view initialVector = "");

} // namespace client::AES
namespace client::Base64 {
std::string Encode(std::string_view bytes);
std::string Decode(std::string_view text); // FormatError: not Base64
} // namespace client::Base64
