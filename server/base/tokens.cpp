#include "server/base/tokens.h"

#include <openssl/rand.h>
#include <openssl/sha.h>

#include <algorithm>
#include <utility>

#include "common/errors.h"

namespace server {

static constexpr int TokensPerSweep = 4; // tokens checked for expiry whenever one is issued

std::string Hex(const unsigned char* data, size_t size) {
    std::string out;
    for (size_t i = 0; i < size; ++i) {
        out += "0123456789abcdef"[data[i] >> 4];
        out += "0123456789abcdef"[data[i] & 15];
    }
    return out;
}
std::string HashOf(std::string_view token) {
    unsigned char hash[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(token.data()), token.size(), hash);
    return Hex(hash, sizeof hash);
}
std::string RandomToken() {
    unsigned char bytes[16];
    if (RAND_bytes(bytes, sizeof bytes) != 1)
        throw common::InvalidOperationError("The system's random generator failed.");
    return Hex(bytes, sizeof bytes);
}

std::string TokenBook::Issue(int64_t now, int64_t life, Token token, size_t limit, std::string* gone) {
    SweepOn(now);
    const std::vector<std::string>& hashes = m_byUser[token.User];
    if (hashes.size() >= limit) {
        const std::string oldest = *std::ranges::min_element(hashes, {}, [&](const std::string& hash) {
            const Token& each = m_all.at(hash);
            return std::pair(token.Phone.empty() || each.Phone != token.Phone, each.Until);
        });
        Erase(oldest);
        if (gone) *gone = oldest;
    }
    std::string text = RandomToken(), hash = HashOf(text);
    m_byUser[token.User].push_back(hash);
    Changed.push_back(hash);
    token.Until = now + life;
    m_all[std::move(hash)] = std::move(token);
    return text;
}

Token* TokenBook::Find(const std::string& hash, int64_t now) {
    auto found = m_all.find(hash);
    if (found == m_all.end()) return nullptr;
    if (m_neverExpire || now < found->second.Until) return &found->second;
    Erase(hash);
    return nullptr;
}

void TokenBook::Erase(const std::string& hash) {
    auto found = m_all.find(hash);
    if (found == m_all.end()) return;
    auto owner = m_byUser.find(found->second.User);
    std::erase(owner->second, hash);
    if (owner->second.empty()) m_byUser.erase(owner);
    m_all.erase(found);
    Changed.push_back(hash);
}

void TokenBook::RevokeAll(int32_t user) {
    auto hashes = m_byUser.extract(user);
    if (!hashes) return;
    for (const std::string& hash : hashes.mapped()) m_all.erase(hash);
    std::ranges::move(hashes.mapped(), std::back_inserter(Changed));
}

void TokenBook::RevokeSignIn(int32_t user, const std::string& signIn) {
    auto hashes = m_byUser.find(user);
    if (hashes == m_byUser.end()) return;
    for (const std::string& hash : std::vector(hashes->second))
        if (const std::string& from = m_all.at(hash).SignIn; from == signIn || from.empty()) Erase(hash);
}

void TokenBook::Set(Tokens all) {
    m_all = std::move(all);
    m_byUser.clear();
    for (const auto& [hash, token] : m_all) m_byUser[token.User].push_back(hash);
}

// Removes expired tokens, a few at a time.
void TokenBook::SweepOn(int64_t now) {
    if (m_neverExpire) return;
    for (int i = 0; i < TokensPerSweep && !m_all.empty(); ++i) {
        auto next = m_all.upper_bound(m_swept);
        if (next == m_all.end()) next = m_all.begin();
        m_swept = next->first;
        if (next->second.Until <= now) Erase(m_swept);
    }
}

void SecretBook::Set(const std::string& identity, std::string secret) {
    const std::lock_guard lock(m_lock);
    m_all[identity] = std::move(secret);
}
void SecretBook::Erase(const std::string& identity) {
    const std::lock_guard lock(m_lock);
    m_all.erase(identity);
}
void SecretBook::Clear() {
    const std::lock_guard lock(m_lock);
    m_all.clear();
}
std::string SecretBook::Find(const std::string& identity) const {
    const std::lock_guard lock(m_lock);
    const auto found = m_all.find(identity);
    return found == m_all.end() ? "" : found->second;
}

} // namespace server
