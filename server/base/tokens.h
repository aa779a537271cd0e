#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "common/json_record.h"

namespace server {

struct Token {
    int32_t User = 0;
    int64_t Until = 0;
    std::string Replaces = {}; // a refresh token that ends as soon as this one is used
    std::string SignIn = {};   // the session token's hash with which he came; empty: from before that was kept
    int64_t Since = 0;         // when he came with it, in ms since 1970
    std::string Phone = {};    // of a session: where he typed his password, as a hash of that phone's secret
    std::string Secret = {};   // of an access token: proves it over UDP, and is never stored; empty: not known yet
    RECORD(Token, 0, User, Until, Replaces, SignIn, Since, Phone)
};
// By the token's hash: finding one tells nothing about those that nearly fit, and nobody can read them here.
using Tokens = std::map<std::string, Token>;

std::string RandomToken(); // 128 bits of the system's, as hex
std::string HashOf(std::string_view token);
std::string Hex(const unsigned char* data, size_t size);

// All tokens of one kind. What it does takes as long with many people as with few.
class TokenBook {
  public:
    explicit TokenBook(bool areLasting = false) : m_areLasting(areLasting) {} // lasting: none gets too old
    // Gives a new one to whom it names. Of too many his oldest goes, the same phone's before others: it may ask for his
    // password at each start. Its hash is told.
    std::string Give(int64_t now, int64_t life, Token token, size_t most, std::string* gone = nullptr);
    Token* Find(const std::string& hash, int64_t now); // null: unknown or too old
    void Erase(const std::string& hash);
    void Forget(int32_t user); // all of his
    void EndSignIn(int32_t user, const std::string& signIn);
    const Tokens& All() const { return m_all; }
    void Set(Tokens all);
    std::vector<std::string> Changed; // the hashes of those that came and went

  private:
    void SweepOn(int64_t now);

    const bool m_areLasting;
    Tokens m_all;
    std::map<int32_t, std::vector<std::string>> m_byUser; // none that moves all of them when it grows
    std::string m_swept;                                  // the last one that was looked at
};

} // namespace server
