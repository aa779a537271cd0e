#pragma once
#include <memory>
#include <string>
#include <string_view>

// Secrets that survive restarts: tokens that log the player in again. The system's own protected storage keeps them;
// where there is none they last until the program ends. Never among the settings, never in a log.
namespace engine::Credentials {

std::string Get(std::string_view key); // empty: none
void Set(std::string_view key, std::string_view secret);
void SetForGuest(std::string_view key, std::string_view secret); // kept in any case: he has no other way back
void Delete(std::string_view key);
void Save();         // waits until the system has them all
bool ArePermanent(); // false: in memory only

// The system's storage; a platform or a test brings its own. Called on one thread, never two at once. Each function may
// throw: from then on secrets stay in memory.
struct Store {
    virtual ~Store() = default;
    virtual std::string Get(const std::string& key) = 0; // empty: none
    virtual void Set(const std::string& key, const std::string& secret) = 0;
    virtual void SetForGuest(const std::string& key, const std::string& secret) { Set(key, secret); }
    virtual void Delete(const std::string& key) = 0;
};
void SetStore(std::unique_ptr<Store> store); // null: in memory only

} // namespace engine::Credentials
