#include "client/framework/aes.h"

#include <openssl/evp.h>

#include <algorithm>
#include <memory>
#include <mutex>

#include "common/errors.h"
#include "engine/assets/assets.h"
#include "engine/reflect/register.h"
#include "engine/scene/template.h"

namespace client {

std::string Base64::Encode(std::string_view bytes) {
    std::string text((bytes.size() + 2) / 3 * 4 + 1, '\0'); // EVP_EncodeBlock appends a zero
    int size = EVP_EncodeBlock(reinterpret_cast<uint8_t*>(text.data()), reinterpret_cast<const uint8_t*>(bytes.data()),
                               int(bytes.size()));
    text.resize(size_t(size));
    return text;
}

std::string Base64::Decode(std::string_view text) {
    size_t filling = std::min(text.size() - std::min(text.size(), text.find('=')), size_t(3));
    std::string bytes(text.size() / 4 * 3, '\0');
    bool isSound = text.size() % 4 == 0 && filling < 3 && text.find_first_of(" \t\r\n") == text.npos &&
                   text.substr(text.size() - filling).find_first_not_of('=') == text.npos &&
                   EVP_DecodeBlock(reinterpret_cast<uint8_t*>(bytes.data()),
                                   reinterpret_cast<const uint8_t*>(text.data()), int(text.size())) >= 0;
    if (!isSound) throw common::FormatError("The text is not Base64.");
    return bytes.substr(0, bytes.size() - filling);
}

namespace {

struct Defaults {
    std::mutex Lock;
    std::string Password, Vector;
};
Defaults& The() {
    static Defaults defaults;
    return defaults;
}

std::string Run(bool isEncrypting, std::string_view in, std::string_view password, std::string_view initialVector) {
    std::string key(password), vector(initialVector);
    {
        std::lock_guard lock(The().Lock);
        if (key.empty()) key = The().Password;
        if (vector.empty()) vector = The().Vector;
    }
    const EVP_CIPHER* kind = key.size() == 32   ? EVP_aes_256_cbc()
                             : key.size() == 24 ? EVP_aes_192_cbc()
                             : key.size() == 16 ? EVP_aes_128_cbc()
                                                : nullptr;
    if (!kind) throw common::ArgumentError("The key has " + std::to_string(key.size()) + " bytes, not 16, 24 or 32.");
    if (vector.size() != 16) throw common::ArgumentError("The initial vector must have 16 bytes.");

    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
    std::string out(in.size() + 16, '\0');
    auto* to = reinterpret_cast<uint8_t*>(out.data());
    int size = 0, rest = 0;
    bool isDone =
        EVP_CipherInit_ex(cipher.get(), kind, nullptr, reinterpret_cast<const uint8_t*>(key.data()),
                          reinterpret_cast<const uint8_t*>(vector.data()), isEncrypting) == 1 &&
        EVP_CipherUpdate(cipher.get(), to, &size, reinterpret_cast<const uint8_t*>(in.data()), int(in.size())) == 1 &&
        EVP_CipherFinal_ex(cipher.get(), to + size, &rest) == 1;
    if (!isDone) throw common::DataError("The key is wrong or the text is damaged.");
    out.resize(size_t(size + rest));
    return out;
}

} // namespace

struct BackendCipher {
    std::string password, initialVector;
    RECORD(BackendCipher, 0, password, initialVector)
};
void AES::InitConfig() {
    constexpr const char* Path = "BackendCipher";
    if (!engine::IsAsset(Path)) return;
    auto cipher = engine::ReadData<BackendCipher>(Path);
    SetDefaults(std::move(cipher.password), std::move(cipher.initialVector));
}
void AES::SetDefaults(std::string password, std::string initialVector) {
    std::lock_guard lock(The().Lock);
    The().Password = std::move(password);
    The().Vector = std::move(initialVector);
}

std::string AES::EncryptToBytes(std::string_view plainText, std::string_view password, std::string_view,
                                std::string_view initialVector) {
    return Run(true, plainText, password, initialVector);
}
std::string AES::DecryptBytes(std::string_view cipherTextBytes, std::string_view password, std::string_view,
                              std::string_view initialVector) {
    return Run(false, cipherTextBytes, password, initialVector);
}

std::string AES::Encrypt(std::string_view plainText, std::string_view password, std::string_view salt,
                         std::string_view initialVector) {
    return Base64::Encode(EncryptToBytes(plainText, password, salt, initialVector));
}
std::string AES::Decrypt(std::string_view cipherText, std::string_view password, std::string_view salt,
                         std::string_view initialVector) {
    std::string text(cipherText);
    std::replace(text.begin(), text.end(), ' ', '+'); // form decoding turns + into a space
    text = DecryptBytes(Base64::Decode(text), password, salt, initialVector);
    text.erase(text.find_last_not_of('\0') + 1);
    return text;
}

} // namespace client
