#include <openssl/crypto.h>
#include <openssl/evp.h>

#include <algorithm>
#include <semaphore>

#include "tools/server/people/accounts.h"

// By a name and a password, and who guesses at them.
namespace tools {
namespace {
constexpr int HashedAtOnce = 3;  // passwords; the server's other threads are for the others
constexpr size_t MostPhones = 4; // of a player

} // namespace

std::string HashPassword(const std::string& password, const std::string& salt) {
    static std::counting_semaphore few(HashedAtOnce);
    unsigned char hash[32];
    few.acquire();
    PKCS5_PBKDF2_HMAC(password.data(), int(password.size()), reinterpret_cast<const unsigned char*>(salt.data()),
                      int(salt.size()), 100'000, EVP_sha256(), sizeof hash, hash);
    few.release();
    return Hex(hash, sizeof hash);
}

std::string Accounts::SaltOf(const std::string& name) const {
    auto found = m_logins.find(name);
    return found == m_logins.end() ? RandomToken() : found->second.Salt;
}
Accounts::Place Accounts::PlaceOf(const std::string& name, const Origin& from) const {
    auto login = m_logins.find(name);
    const std::string phone = HashOf(from.Phone);
    if (login != m_logins.end() && std::ranges::count(login->second.Phones, phone) > 0) return {phone, true, false};
    return {from.Address, false, !m_wrongOfName.Has(name, 1, m_clock.Now() * 1000)};
}
void Accounts::KeepPhone(const std::string& name, const std::string& phone) {
    std::vector<std::string>& his = m_logins[name].Phones;
    const std::string hash = HashOf(phone);
    if (phone.size() < 32 || (!his.empty() && his.front() == hash)) return;
    std::erase(his, hash);
    his.insert(his.begin(), hash);
    if (his.size() > MostPhones) his.pop_back();
    m_touchedLogins.insert(name);
}
const char* Accounts::WhyNot(const std::string& name, const Origin& origin) const {
    const Place from = PlaceOf(name, origin);
    const int64_t now = m_clock.Now() * 1000;
    const Allowances& his = from.IsGuessed ? m_wrongWhileGuessed : m_wrong;
    if (his.Has(name + " " + from.Name, 1, now) && m_wrongFrom.Has(from.Name, 1, now)) return nullptr;
    return from.IsGuessed ? OthersGuess : TooManyWrong;
}
Accounts::SignedIn Accounts::WithPassword(bool isLogin, const std::string& name, const std::string& salt,
                                          const std::string& hash, const Origin& origin) {
    auto found = m_logins.find(name);
    if (!isLogin) {
        if (!IsGoodName(name)) return Refused(BadName);
        if (IsTaken(name, 0)) return Refused(TakenName);
        Account& account = Create(name);
        account.Login = name;
        m_logins[name] = {account.Data.UserId, salt, hash, {}};
        m_touchedLogins.insert(name);
        KeepPhone(name, origin.Phone);
        return Enter(account, true);
    }
    if (const char* why = WhyNot(name, origin)) return Refused(why);
    const Place from = PlaceOf(name, origin);
    const std::string* right = found == m_logins.end() ? nullptr : &found->second.Hash;
    if (!right || hash.size() != right->size() || CRYPTO_memcmp(hash.data(), right->data(), hash.size()) != 0) {
        const int64_t now = m_clock.Now() * 1000;
        (from.IsGuessed ? m_wrongWhileGuessed : m_wrong).Take(name + " " + from.Name, 1, now);
        m_wrongFrom.Take(from.Name, 1, now);
        if (!from.IsKnown) m_wrongOfName.Take(name, 1, now);
        return Refused("Wrong name or password.");
    }
    KeepPhone(name, origin.Phone);
    return Enter(*Find(found->second.User), false);
}

} // namespace tools
