#pragma once
#include <string>
#include <string_view>

// The cipher that the backend shares: AES in CBC mode, the key's length chooses the kind. Texts travel as Base64. An
// empty password or vector stands for the configured one; the salt counts for nothing. From any thread.
namespace client::AES {

// The key and the initial vector: 32 and 16 characters, as the backend has them. None are built in: they lie in
// content/BackendCipher.json, {"Class": "BackendCipher", "password": "...", "initialVector": "..."}, if anywhere.
void InitConfig();
void SetDefaults(std::string password, std::string initialVector);

std::string Encrypt(std::string_view plainText, std::string_view password = "", std::string_view salt = "",
                    std::string_view initialVector = "");
std::string EncryptToBytes(std::string_view plainText, std::string_view password = "", std::string_view salt = "",
                           std::string_view initialVector = "");
// Without the zeros at its end. FormatError: no Base64; DataError: a wrong key or a damaged text.
std::string Decrypt(std::string_view cipherText, std::string_view password = "", std::string_view salt = "",
                    std::string_view initialVector = "");
std::string DecryptBytes(std::string_view cipherTextBytes, std::string_view password = "", std::string_view salt = "",
                         std::string_view initialVector = "");

} // namespace client::AES
namespace client::Base64 {
std::string Encode(std::string_view bytes);
std::string Decode(std::string_view text); // FormatError
} // namespace client::Base64
