#include "server/accounts/passwords.h"

#include <openssl/evp.h>

#include <algorithm>
#include <semaphore>
#include <string_view>

#include "server/base/names.h"
#include "server/base/tokens.h"

namespace server {

static constexpr int MaxParallelHashes = 3; // leaves the server's other threads to other requests

// Common passwords, each between spaces, as FoldedName makes them.
static constexpr std::string_view Common =
    " 000000 111111 112233 11111111 121212 123123 123123123 123321 1234567 12345678 123456 123456789 1234567890 "
    "123456a 1234qwer 123qwe 1q2w3e 1q2w3e4r 1q2w3e4r5t 1qaz2wsx 222222 555555 654321 666666 7777777 87654321 "
    "888888 88888888 987654321 999999 a123456 aaaaaa aa123456 abc123 abcd1234 abcdef admin123 asdfgh asdfghjkl "
    "azerty baseball changeme dragon football iloveyou letmein master michael monkey p@ssw0rd passw0rd password "
    "password1 password12 password123 princess q1w2e3r4 qazwsx qqqqqq qwe123 qwer1234 qwerty qwerty1 qwerty12 "
    "qwerty123 qwerty12345 qwertyuiop secret shadow sunshine superman trustno1 welcome welcome1 zxcvbn zxcvbnm "
    "contraseña estrella mariposa tequiero любовь пароль привет йцукен йцукенг ";

bool IsValidPassword(const std::string& password) {
    const auto letters = std::ranges::count_if(password, [](char byte) { return (byte & 0xC0) != 0x80; });
    return letters >= 6 && letters <= 64 && Common.find(" " + FoldedName(password) + " ") == Common.npos;
}

std::string HashPassword(const std::string& password, const std::string& salt) {
    static std::counting_semaphore few(MaxParallelHashes);
    unsigned char hash[32];
    few.acquire();
    PKCS5_PBKDF2_HMAC(password.data(), int(password.size()), reinterpret_cast<const unsigned char*>(salt.data()),
                      int(salt.size()), 100'000, EVP_sha256(), sizeof hash, hash);
    few.release();
    return Hex(hash, sizeof hash);
}

} // namespace server
