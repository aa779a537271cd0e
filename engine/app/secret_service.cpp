#include "engine/app/secret_service.h"

#include <libsecret/secret.h>

#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <future>
#include <thread>

namespace engine {
namespace {

// A search by the schema's name finds nothing in a locked keyring, and doesn't ask the player to unlock it.
constexpr auto ByKeyAlone = SECRET_SCHEMA_DONT_MATCH_NAME;
const SecretSchema Schema = {
    "game.battle.Login", ByKeyAlone, {{"key", SECRET_SCHEMA_ATTRIBUTE_STRING}}, 0, 0, 0, 0, 0, 0, 0, 0};

constexpr std::chrono::seconds Timeout{60}; // time for the player to unlock the keyring

// The library can block forever if a call is cancelled. So calls are never cancelled: each runs on a detached thread,
// and only the wait for its result has a timeout.
std::string Ask(std::function<std::string(GError*&)> call) {
    std::packaged_task<std::string()> task([call = std::move(call)] {
        GError* error = nullptr;
        std::string answer = call(error);
        if (!error) return answer;
        const std::string problem = error->message;
        g_error_free(error);
        throw NoKeyringError(problem);
    });
    std::future<std::string> answer = task.get_future();
    std::thread(std::move(task)).detach();
    if (answer.wait_for(Timeout) == std::future_status::timeout)
        throw NoKeyringError("the keyring wasn't unlocked in time");
    return answer.get();
}

struct SecretService : Credentials::Store {
    std::string Get(const std::string& key) override {
        return Ask([key](GError*& error) -> std::string {
            if (gchar* found = secret_password_lookup_sync(&Schema, nullptr, &error, "key", key.c_str(), nullptr)) {
                const std::string secret = found;
                secret_password_free(found); // also erases the memory
                return secret;
            }
            if (error) return "";
            // An entry in a keyring that stays locked must not be taken for a missing one and be replaced.
            GList* locked =
                secret_password_search_sync(&Schema, SECRET_SEARCH_NONE, nullptr, &error, "key", key.c_str(), nullptr);
            if (!locked) return "";
            g_list_free_full(locked, g_object_unref);
            throw NoKeyringError("the keyring stays locked");
        });
    }
    void Set(const std::string& key, const std::string& secret) override {
        Ask([key, secret](GError*& error) {
            secret_password_store_sync(&Schema, SECRET_COLLECTION_DEFAULT, key.c_str(), secret.c_str(), nullptr, &error,
                                       "key", key.c_str(), nullptr);
            return "";
        });
    }
    void Delete(const std::string& key) override {
        Ask([key](GError*& error) {
            secret_password_clear_sync(&Schema, nullptr, &error, "key", key.c_str(), nullptr);
            return "";
        });
    }
};

} // namespace

std::unique_ptr<Credentials::Store> MakeSecretService() {
    // Without a session bus, the library would start one and block.
    const char *bus = std::getenv("DBUS_SESSION_BUS_ADDRESS"), *folder = std::getenv("XDG_RUNTIME_DIR");
    if ((!bus || !*bus) && !(folder && std::filesystem::exists(std::string(folder) + "/bus"))) return nullptr;
    return std::make_unique<SecretService>();
}

} // namespace engine
