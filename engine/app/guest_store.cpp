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

struct Secret {
    std::string Key, Value;
    RECORD(Secret, 0, Key, Value)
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
    std::string Get(const std::string& key) const {
        for (const Secret& each : Read())
            if (each.Key == key) return each.Value;
        return "";
    }
    void Set(const std::string& key, const std::string& value) const { // an empty value deletes it
        std::vector<Secret> all = Read();
        const size_t before = all.size();
        std::erase_if(all, [&](const Secret& each) { return each.Key == key; });
        if (value.empty() && all.size() == before) return;
        if (!value.empty()) all.push_back({key, value});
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
        std::string found = m_file.Get(key); // first: a keyring that was locked may have older secrets
        if (found.empty()) AskKeyring([&] { found = m_keyring->Get(key + m_player); });
        return found;
    }
    void Set(const std::string& key, const std::string& secret) override {
        AskKeyring([&] { m_keyring->Set(key + m_player, secret); });
        m_file.Set(key, "");
    }
    void SetForGuest(const std::string& key, const std::string& secret) override { m_file.Set(key, secret); }
    void Delete(const std::string& key) override {
        AskKeyring([&] { m_keyring->Delete(key + m_player); });
        m_file.Set(key, "");
    }

  private:
    template <class Call>
    void AskKeyring(Call call) {
        if (!m_hasKeyring) return;
        try {
            call();
        } catch (const NoKeyringError&) { // there is none, or it stays locked
            m_hasKeyring = false;
        }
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
