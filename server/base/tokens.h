#pragma once
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "common/json_record.h"

namespace server {

struct Token {
    int32_t User = 0;
    int64_t Until = 0;         // expiry by ServerClock::Now(); ms since 1970 where it is stored
    std::string Replaces = {}; // hash of the refresh token that ends with the first use of this one
    std::string SignIn = {};   // hash of the session token it came from; empty: issued by an old version
    int64_t Since = 0;         // time of the sign-in, ms since 1970
    std::string Phone = {};    // of a session: hash of the device's secret, if the user signed in there by password
    RECORD(Token, 0, User, Until, Replaces, SignIn, Since, Phone)
};
// By hash: the tokens themselves are never stored, and the duration of a look-up reveals nothing about them.
using Tokens = std::map<std::string, Token>;

std::string RandomToken(); // 128 random bits in hex
std::string HashOf(std::string_view token);
std::string Hex(const unsigned char* data, size_t size);

// All tokens of one kind. Its operations don't slow down with the number of users.
class TokenBook {
  public:
    explicit TokenBook(bool neverExpire = false) : m_neverExpire(neverExpire) {}
    // Issues a new token for token.User, and returns it. If the user has `limit` already, the oldest one is revoked,
    // and `gone` gets its hash. Those of the same device go first: a device that signs in by password at each start
    // must not end the sessions of others.
    std::string Issue(int64_t now, int64_t life, Token token, size_t limit, std::string* gone = nullptr);
    Token* Find(const std::string& hash, int64_t now); // null: unknown or expired
    void Erase(const std::string& hash);
    void RevokeAll(int32_t user);
    void RevokeSignIn(int32_t user, const std::string& signIn); // revokes those that came from this session token
    const Tokens& All() const { return m_all; }
    void Set(Tokens all);
    std::vector<std::string> Changed; // hashes of issued and revoked tokens, to be stored

  private:
    void SweepOn(int64_t now);

    const bool m_neverExpire;
    Tokens m_all;
    std::map<int32_t, std::vector<std::string>> m_byUser; // no hash map: rehashing would stall the server
    std::string m_swept;                                  // hash that SweepOn checked last
};

// The secrets of access tokens' pre-shared keys, by identity. They are never stored. Thread-safe, as UDP ports with a
// thread look them up there.
class SecretBook {
  public:
    void Set(const std::string& identity, std::string secret);
    void Erase(const std::string& identity);
    void Clear();
    std::string Find(const std::string& identity) const; // empty: unknown

  private:
    mutable std::mutex m_lock;
    std::unordered_map<std::string, std::string> m_all;
};

} // namespace server
