#include "engine/app/guest_store.h"

#include <openssl/evp.h>
#include <openssl/rand.h>

#include <cstdlib>

#include "common/errors.h"
#include "common/file.h"
#include "common/json_record.h"
#include "common/log.h"
#include "common/safe_file.h"
#include "engine/app/device.h"

namespace engine {
namespace {

constexpr size_t NonceSize = 12, TagSize = 16;

// What the keyring has under the key of a secret.
enum class Keyring {
    Unknown, // perhaps a guest's secret: earlier versions stored them only there
    Current, // the secret, or nothing if it was deleted
    Outdated // an older one, perhaps another player's
};

struct Secret {
    std::string Key, Value; // without a value: not a guest's
    Keyring InKeyring = Keyring::Unknown;
    RECORD(Secret, 0, Key, Value, InKeyring)
};

unsigned char* Bytes(std::string& text) { return reinterpret_cast<unsigned char*>(text.data()); }

// AES-GCM, which detects modifications. Throws DataError.
std::string Cipher(bool isWriting, const std::string& key, std::string& nonce, std::string& tag, std::string text) {
    std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> state(EVP_CIPHER_CTX_new(), &EVP_CIPHER_CTX_free);
    std::string out(text.size(), 0);
    const int writes = isWriting;
    int size = 0;
    bool ok = state && EVP_CipherInit_ex(state.get(), EVP_aes_256_gcm(), nullptr,
                                         reinterpret_cast<const unsigned char*>(key.data()), Bytes(nonce), writes) == 1;
    if (!isWriting) ok = ok && EVP_CIPHER_CTX_ctrl(state.get(), EVP_CTRL_GCM_SET_TAG, TagSize, Bytes(tag)) == 1;
    ok = ok && EVP_CipherUpdate(state.get(), Bytes(out), &size, Bytes(text), int(text.size())) == 1;
    unsigned char rest[EVP_MAX_BLOCK_LENGTH];
    ok = ok && EVP_CipherFinal_ex(state.get(), rest, &size) == 1;
    if (isWriting) ok = ok && EVP_CIPHER_CTX_ctrl(state.get(), EVP_CTRL_GCM_GET_TAG, TagSize, Bytes(tag)) == 1;
    if (!ok) throw common::DataError("the guest's login file can't be encrypted or decrypted");
    return out;
}

std::string KeyOf(const std::string& device) {
    const std::string id = "guest " + device;
    std::string key(32, 0);
    EVP_Digest(id.data(), id.size(), Bytes(key), nullptr, EVP_sha256(), nullptr);
    return key;
}

struct GuestFile {
    // Keyed by an id in the data folder, so the folder can be moved to another machine.
    const std::string File = Device::DataFolder() + "/guest", Key = KeyOf(Device::UniqueId());

    std::vector<Secret> Read() const {
        const std::string text = common::SafeFile::Read(File);
        if (text.size() < NonceSize + TagSize) return {};
        std::string nonce = text.substr(0, NonceSize), tag = text.substr(NonceSize, TagSize);
        // Files of older versions are encrypted with the machine's id.
        for (const std::string& key : {Key, KeyOf(common::TryReadFile("/etc/machine-id").value_or(""))}) {
            try {
                return common::FromJson<std::vector<Secret>>(
                    Cipher(false, key, nonce, tag, text.substr(NonceSize + TagSize)));
            } catch (const common::DataError&) { // damaged, or encrypted with another key
            }
        }
        common::SafeFile::MarkDamaged(File);
        return {};
    }
    Secret Get(const std::string& key) const {
        for (const Secret& each : Read())
            if (each.Key == key) return each;
        return {key, "", Keyring::Unknown};
    }
    void Set(const Secret& secret) const {
        const Secret before = Get(secret.Key);
        if (secret.Value == before.Value && secret.InKeyring == before.InKeyring) return;
        std::vector<Secret> all = Read();
        std::erase_if(all, [&](const Secret& each) { return each.Key == secret.Key; });
        all.push_back(secret);
        std::string nonce(NonceSize, 0), tag(TagSize, 0);
        if (RAND_bytes(Bytes(nonce), NonceSize) != 1) throw common::DataError("no random numbers available");
        const std::string text = Cipher(true, Key, nonce, tag, common::ToJson(all));
        common::SafeFile::WriteNow(File, nonce + tag + text);
    }
};

// The keyring is shared by all games of the user. A game with another data folder (XDG_DATA_HOME) has another player,
// so the folder becomes part of its keys.
std::string PlayerInKeyring() {
    const char* home = std::getenv("HOME");
    const std::string& folder = Device::DataFolder();
    return home && folder == std::string(home) + "/.local/share/battle" ? "" : " " + folder;
}

class DesktopStore : public Credentials::Store {
  public:
    explicit DesktopStore(std::unique_ptr<Store> keyring) : m_keyring(std::move(keyring)) {}
    std::string Get(const std::string& key) override {
        const Secret own = m_file.Get(key);
        std::string found;
        if (own.InKeyring != Keyring::Outdated) AskKeyring([&] { found = m_keyring->Get(key + m_player); });
        return found.empty() ? own.Value : found;
    }
    void Set(const std::string& key, const std::string& secret) override {
        const bool isKept = AskKeyring([&] { m_keyring->Set(key + m_player, secret); });
        Write({key, "", isKept ? Keyring::Current : Keyring::Outdated});
    }
    void SetForGuest(const std::string& key, const std::string& secret) override {
        Write({key, secret, Keyring::Outdated});
    }
    void Delete(const std::string& key) override {
        const bool isGone = AskKeyring([&] { m_keyring->Delete(key + m_player); });
        Write({key, "", isGone ? Keyring::Current : Keyring::Outdated});
    }

  private:
    void Write(Secret secret) {
        // Once the keyring is unlocked again, the guest of an earlier version gets their account back.
        if (!m_hasKeyring && m_file.Get(secret.Key).InKeyring == Keyring::Unknown) secret.InKeyring = Keyring::Unknown;
        m_file.Set(secret);
    }
    template <class Call>
    bool AskKeyring(Call call) { // false: there is no keyring, or it stays locked
        if (!m_hasKeyring) return false;
        try {
            call();
        } catch (const NoKeyringError&) {
            m_hasKeyring = false;
        }
        return m_hasKeyring;
    }
    const std::unique_ptr<Store> m_keyring;
    const std::string m_player = PlayerInKeyring();
    bool m_hasKeyring = m_keyring != nullptr;
    const GuestFile m_file;
};

} // namespace

std::unique_ptr<Credentials::Store> MakeDesktopStore(std::unique_ptr<Credentials::Store> keyring) {
    return std::make_unique<DesktopStore>(std::move(keyring));
}

} // namespace engine
