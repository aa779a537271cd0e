#include "engine/app/secret_service.h"

#include <libsecret/secret.h>

#include <cstdlib>
#include <filesystem>

namespace engine {
namespace {

const SecretSchema Schema = {
    "game.battle.Login", SECRET_SCHEMA_NONE, {{"key", SECRET_SCHEMA_ATTRIBUTE_STRING}}, 0, 0, 0, 0, 0, 0, 0, 0};

void Check(GError* error) {
    if (!error) return;
    std::string text = error->message;
    const bool isMissing =
        error->domain == G_DBUS_ERROR || (error->domain == G_IO_ERROR && error->code != G_IO_ERROR_CANCELLED);
    g_error_free(error);
    if (isMissing) throw NoKeyringError(text);
    throw common::InvalidOperationError(text);
}

struct SecretService : Credentials::Store {
    GCancellable* Cancelled = g_cancellable_new();
    ~SecretService() override { g_object_unref(Cancelled); }
    void GiveUp() override { g_cancellable_cancel(Cancelled); }

    std::string Get(const std::string& key) override {
        GError* error = nullptr;
        gchar* found = secret_password_lookup_sync(&Schema, Cancelled, &error, "key", key.c_str(), nullptr);
        Check(error);
        std::string secret = found ? found : "";
        if (found) secret_password_free(found); // wipes it
        return secret;
    }
    void Set(const std::string& key, const std::string& secret) override {
        GError* error = nullptr;
        secret_password_store_sync(&Schema, SECRET_COLLECTION_DEFAULT, key.c_str(), secret.c_str(), Cancelled, &error,
                                   "key", key.c_str(), nullptr);
        Check(error);
    }
    void Delete(const std::string& key) override {
        GError* error = nullptr;
        secret_password_clear_sync(&Schema, Cancelled, &error, "key", key.c_str(), nullptr);
        Check(error);
    }
};

} // namespace

std::unique_ptr<Credentials::Store> MakeSecretService() {
    // Without a session bus the library would start one for itself, and wait.
    const char *bus = std::getenv("DBUS_SESSION_BUS_ADDRESS"), *folder = std::getenv("XDG_RUNTIME_DIR");
    if ((!bus || !*bus) && !(folder && std::filesystem::exists(std::string(folder) + "/bus"))) return nullptr;
    return std::make_unique<SecretService>();
}

} // namespace engine
