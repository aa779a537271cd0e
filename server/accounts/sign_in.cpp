#include <openssl/crypto.h>

#include <algorithm>

#include "server/accounts/accounts.h"
#include "server/accounts/passwords.h"

// Sign-in by name and password.
namespace server {

static constexpr size_t MaxDevices = 4;       // remembered per player
static constexpr size_t MinDeviceLength = 32; // shorter secrets could be guessed

std::string Accounts::SaltOf(const std::string& name, const Origin& from) const {
    auto found = m_logins.find(name);
    if (found != m_logins.end()) return found->second.Salt;
    // The same for all requests of a device, as a sign-up may be repeated before the first one is hashed.
    return from.Device.size() < MinDeviceLength ? RandomToken() : HashOf(name + from.Device);
}
bool Accounts::IsKnownDevice(const std::string& name, const Origin& from) const {
    auto login = m_logins.find(name);
    return login != m_logins.end() && std::ranges::count(login->second.Phones, HashOf(from.Device)) > 0;
}
std::string Accounts::AttemptKey(const std::string& name, const Origin& from) const {
    return name + " " + (IsKnownDevice(name, from) ? HashOf(from.Device) : from.Address);
}
bool Accounts::MayTrySignIn(const std::string& name, const Origin& from) const {
    return m_failedSignIns.CanConsume(AttemptKey(name, from), 1, m_clock.Now() * 1000);
}
void Accounts::RememberDevice(const std::string& name, const std::string& device) {
    std::vector<std::string>& devices = m_logins[name].Phones;
    const std::string hash = HashOf(device);
    if (device.size() < MinDeviceLength || (!devices.empty() && devices.front() == hash)) return;
    std::erase(devices, hash);
    devices.insert(devices.begin(), hash);
    if (devices.size() > MaxDevices) devices.pop_back();
    m_touchedLogins.insert(name);
}
Accounts::SignedIn Accounts::SignInWithPassword(bool isLogin, const std::string& name, const std::string& salt,
                                                const std::string& hash, const Origin& from) {
    // A sign-up repeated on the same device signs in, as the answer to the first one may have got lost.
    if (!isLogin && !IsKnownDevice(name, from)) {
        if (IsNameTaken(name, 0)) return Refused(TakenName);
        Account& account = Create(name);
        account.Login = name;
        m_logins[name] = {account.Data.UserId, salt, hash, {}};
        m_touchedLogins.insert(name);
        RememberDevice(name, from.Device);
        return StartSession(account, true, from.Device);
    }
    if (!MayTrySignIn(name, from)) return Refused(TooManyWrong);
    auto found = m_logins.find(name);
    const std::string* right = found == m_logins.end() ? nullptr : &found->second.Hash;
    if (!right || hash.size() != right->size() || CRYPTO_memcmp(hash.data(), right->data(), hash.size()) != 0) {
        m_failedSignIns.TryConsume(AttemptKey(name, from), 1, m_clock.Now() * 1000);
        return Refused(isLogin ? "Wrong name or password." : TakenName);
    }
    RememberDevice(name, from.Device);
    return StartSession(*Find(found->second.User), false, from.Device);
}

} // namespace server
