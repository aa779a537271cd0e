#pragma once
#include <memory>
#include <string>
#include <string_view>

// Secrets that survive restarts, such as the tokens that keep the player logged in. They are kept in the system's
// protected storage, or without one in memory until the program ends. Never put them into settings or logs.
namespace engine::Credentials {

std::string Get(std::string_view key); // empty: none
void Set(std::string_view key, std::string_view secret);
// Persisted even without the system's storage: a guest has no other way to log in again.
void SetForGuest(std::string_view key, std::string_view secret);
void Delete(std::string_view key);
void Save();         // blocks until everything is stored
bool ArePermanent(); // false: without storage, so everything is only in memory

// The system's storage; platforms and tests provide their own. Called from one thread only. After an exception from any
// of these functions, secrets are kept in memory only.
struct Store {
    virtual ~Store() = default;
    virtual std::string Get(const std::string& key) = 0; // empty: none
    virtual void Set(const std::string& key, const std::string& secret) = 0;
    virtual void SetForGuest(const std::string& key, const std::string& secret) { Set(key, secret); }
    virtual void Delete(const std::string& key) = 0;
};
void SetStore(std::unique_ptr<Store> store); // null: in memory only

} // namespace engine::Credentials
