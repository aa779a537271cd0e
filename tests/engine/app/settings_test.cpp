#include "engine/app/settings.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "common/log.h"
#include "common/safe_file.h"
#include "engine/app/credentials.h"
#include "engine/app/device.h"
#include "engine/app/guest_store.h"

namespace engine {
namespace {

struct SettingsTest : testing::Test {
    std::string file = testing::TempDir() + std::to_string(getpid()) + "settings_test.json";
    SettingsTest() {
        std::filesystem::remove(file);
        Settings::Open(file);
    }
    void Restart() {
        Settings::Save();
        Settings::Open(file);
    }
};

TEST_F(SettingsTest, StoreTextsAndNumbers) {
    EXPECT_FALSE(Settings::Has("Language"));
    EXPECT_EQ(Settings::GetText("Language", "en"), "en");
    Settings::SetText("Language", "\"中文\"\n");
    Settings::SetInt("GuideRank", -7);
    Settings::SetFloat("Volume", 0.1f);
    EXPECT_EQ(Settings::GetInt("GuideRank"), -7);
    Restart();
    EXPECT_EQ(Settings::GetText("Language"), "\"中文\"\n");
    EXPECT_EQ(Settings::GetInt("GuideRank", 1), -7);
    EXPECT_EQ(Settings::GetFloat("Volume"), 0.1f);
    EXPECT_EQ(Settings::GetInt("Language", 5), 5);
    Settings::Remove("GuideRank");
    Restart();
    EXPECT_EQ(Settings::GetInt("GuideRank", 1), 1);
    Settings::Clear();
    Restart();
    EXPECT_FALSE(Settings::Has("Language"));
}

TEST_F(SettingsTest, AreCompleteWhenTheProgramIsKilled) {
    Settings::SetText("Old", std::string(100000, 'a'));
    Settings::Save();
    for (int round = 0; round < 20; ++round) {
        pid_t child = fork();
        if (child == 0)
            for (int i = 0;; ++i) {
                std::string text(100000 + size_t(i % 1000), char('a' + i % 26));
                common::SafeFile::WriteNow(file, "{\"Old\": \"" + text + "\"}");
            }
        usleep(useconds_t(1000 + round * 523));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        Settings::Open(file);
        std::string text = Settings::GetText("Old");
        ASSERT_GE(text.size(), 100000u) << round;
        EXPECT_EQ(text.find_first_not_of(text[0]), text.npos) << round;
    }
}

// Two instances of the game write at the same time.
TEST_F(SettingsTest, ConcurrentWritersLeaveOneCompleteFile) {
    const pid_t child = fork();
    int lost = 0;
    for (int i = 0; i < 100; ++i)
        lost +=
            !common::SafeFile::WriteNow(file, std::string(size_t(child ? 100000 + i : 200000 - i), child ? 'a' : 'b'));
    if (child == 0) _exit(lost != 0);
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(lost, 0);
    EXPECT_EQ(status, 0);
    const std::string text = common::SafeFile::Read(file);
    EXPECT_EQ(text, text[0] == 'a' ? std::string(100099, 'a') : std::string(199901, 'b'));
    for (const char* rest : {".new", ".new2"}) EXPECT_FALSE(std::filesystem::exists(file + rest));
}

TEST_F(SettingsTest, ChangesOfAnotherInstanceAreKept) {
    for (const char* key : {"Sound", "Music", "HasName"}) Settings::SetInt(key, 1);
    Settings::Save();
    // Written by the other instance.
    common::SafeFile::WriteNow(file, R"({"Sound": "0", "HasName": "0", "Guest": "100001"})");
    Settings::SetInt("Volume", 5);
    Settings::Remove("HasName");
    Restart();
    EXPECT_EQ(common::SafeFile::Read(file).find("HasName"), std::string::npos);
    EXPECT_FALSE(Settings::Has("Music"));
    EXPECT_EQ(Settings::GetInt("Sound", 1), 0);
    EXPECT_EQ(Settings::GetInt("Guest"), 100001);
    EXPECT_EQ(Settings::GetInt("Volume"), 5);
}

TEST_F(SettingsTest, AreResetWhenTheFileIsDamaged) {
    std::ofstream(file) << "{\"A\": \"1\", \"B\"";
    common::SimLog::Init({}, {}, {}, {});
    Settings::Open(file);
    EXPECT_FALSE(Settings::Has("A"));
    common::SimLog::Reset();
    Settings::SetInt("C", 3);
    Restart();
    EXPECT_EQ(Settings::GetInt("C"), 3);
    EXPECT_TRUE(std::filesystem::exists(file + ".damaged"));
}

TEST_F(SettingsTest, ReplaceOnlyRegularFiles) {
    std::filesystem::remove(file);
    ASSERT_EQ(mkfifo(file.c_str(), 0600), 0);
    common::SimLog::Init({}, {}, {}, {});
    EXPECT_FALSE(common::SafeFile::WriteNow(file, "{}"));
    common::SafeFile::MarkDamaged(file);
    common::SimLog::Reset();
    EXPECT_TRUE(std::filesystem::is_fifo(file));
    std::filesystem::remove(file);
}

TEST_F(SettingsTest, AFailedWriteLeavesNoTemporaryFile) {
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit small{1 << 20, before.rlim_max};
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    common::SimLog::Init({}, {}, {}, {});
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isWritten = common::SafeFile::WriteNow(file, std::string(2 << 20, 'a'));
    setrlimit(RLIMIT_FSIZE, &before);
    common::SimLog::Reset();
    signal(SIGXFSZ, handler);
    EXPECT_FALSE(isWritten);
    EXPECT_FALSE(std::filesystem::exists(file + ".new"));
}

// Once a device can be written again, retrying an old text must not undo a newer one that is written at the same time.
TEST_F(SettingsTest, RetriesDontReplaceNewerTexts) {
    namespace fs = std::filesystem;
    const std::string folder = file + ".folder", link = file + ".link", settings = link + "/settings.json";
    fs::create_directory(folder);
    common::SimLog::Init({}, {}, {}, {});
    for (int round = 0; round < 100; ++round) {
        fs::remove(link);
        fs::create_symlink("/sys", link); // no files can be created there
        EXPECT_FALSE(common::SafeFile::WriteNow(settings, "old"));
        fs::remove(link);
        fs::create_symlink(folder, link);
        std::thread retry([] { common::SafeFile::RetryPending(); });
        EXPECT_TRUE(common::SafeFile::WriteNow(settings, "new"));
        retry.join();
        ASSERT_EQ(common::SafeFile::Read(settings), "new") << round;
    }
    common::SimLog::Reset();
    fs::remove_all(folder);
    fs::remove(link);
}

struct TestStore : Credentials::Store {
    explicit TestStore(std::map<std::string, std::string>& kept) : Kept(kept) {}
    std::map<std::string, std::string>& Kept;
    std::string Get(const std::string& key) override { return Kept[key]; }
    void Set(const std::string& key, const std::string& secret) override {
        if (secret == "locked") throw NoKeyringError("locked");
        Kept[key] = secret;
    }
    void Delete(const std::string& key) override { Kept.erase(key); }
};

TEST(Credentials, AreKeptInTheSystemsStorage) {
    std::map<std::string, std::string> kept{{"Refresh", "r1"}};
    Credentials::SetStore(std::make_unique<TestStore>(kept));
    EXPECT_EQ(Credentials::Get("Refresh"), "r1");
    EXPECT_EQ(Credentials::Get("Access"), "");
    Credentials::Set("Access", "a1");
    Credentials::Delete("Refresh");
    EXPECT_EQ(Credentials::Get("Access"), "a1");
    EXPECT_EQ(Credentials::Get("Refresh"), "");
    Credentials::Save();
    EXPECT_EQ(kept, (std::map<std::string, std::string>{{"Access", "a1"}}));
}

TEST(Credentials, AreKeptInMemoryWhenTheStorageFails) {
    std::map<std::string, std::string> kept;
    Credentials::SetStore(std::make_unique<TestStore>(kept));
    std::string told;
    common::SimLog::Init({}, [&](std::string_view line) { told = line; }, {}, {});
    Credentials::Set("Access", "locked");
    Credentials::Save();
    common::SimLog::Reset();
    EXPECT_FALSE(Credentials::ArePermanent());
    EXPECT_EQ(Credentials::Get("Access"), "locked");
    EXPECT_EQ(told, "Logins last until the program ends: locked");
    Credentials::SetStore(nullptr);
    EXPECT_EQ(Credentials::Get("Access"), "");
}

// Guests stay logged in without a keyring; players with a name can sign in again.
TEST(Credentials, GuestsStaySignedInWithoutAKeyring) {
    for (const char* name : {"DBUS_SESSION_BUS_ADDRESS", "XDG_RUNTIME_DIR"}) unsetenv(name);
    const std::string before = Device::DataFolder(),
                      folder = testing::TempDir() + std::to_string(getpid()) + "guest_test";
    std::filesystem::remove_all(folder);
    Device::SetDataFolder(folder);
    auto restart = [] {
        Credentials::Save();
        Credentials::SetStore(MakeDesktopStore());
    };
    restart();
    Credentials::SetForGuest("Session", "way back");
    Credentials::SetForGuest("Other", "more");
    Credentials::Set("Named", "a name's");
    restart();
    EXPECT_EQ(Credentials::Get("Session") + "," + Credentials::Get("Named"), "way back,");

    int files = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        EXPECT_EQ(file.status().permissions(), std::filesystem::perms(0600)) << file.path();
        const std::string text = common::SafeFile::Read(file.path());
        EXPECT_EQ(text.find("way back"), text.npos) << file.path();
        ++files;
    }
    EXPECT_GE(files, 1);

    Credentials::Set("Session", "a name's"); // the guest has registered a name
    restart();
    EXPECT_EQ(Credentials::Get("Session") + "," + Credentials::Get("Other"), ",more");
    std::ofstream(folder + "/guest", std::ios::app) << "x";
    restart();
    EXPECT_EQ(Credentials::Get("Other"), "") << "the file was modified";
    Credentials::SetForGuest("Session", "new");
    restart();
    EXPECT_EQ(Credentials::Get("Session"), "new");
    Credentials::SetStore(nullptr);
    Device::SetDataFolder(before);
    std::filesystem::remove_all(folder);
}

TEST(Credentials, DifferBetweenDataFolders) {
    const std::string before = Device::DataFolder(), folder = testing::TempDir() + std::to_string(getpid()) + "folder";
    std::map<std::string, std::string> keyring;
    auto start = [&](const std::string& name) {
        Device::SetDataFolder(folder + name);
        Credentials::SetStore(MakeDesktopStore(std::make_unique<TestStore>(keyring)));
    };
    start("1");
    Credentials::SetForGuest("Session", "first");
    start("2");
    EXPECT_EQ(Credentials::Get("Session"), "");
    Credentials::Set("Session", "second");
    Credentials::SetForGuest("Session", "locked"); // so the keyring keeps "second"
    start("2");
    EXPECT_EQ(Credentials::Get("Session"), "locked") << "the guest would get into another player's account";
    keyring.clear(); // people delete it if they have forgotten its password
    start("1");
    EXPECT_EQ(Credentials::Get("Session"), "first");
    Credentials::SetStore(nullptr);
    Device::SetDataFolder(before);
    for (const char* name : {"1", "2"}) std::filesystem::remove_all(folder + name);
}

// A player who cancels the question for the keyring's password may give it the next time.
TEST(Credentials, LockedKeyringsReturnOnlyWhatIsCurrent) {
    struct LockableStore : TestStore {
        using TestStore::TestStore;
        std::string Get(const std::string& key) override {
            if (Kept.contains("locked")) throw NoKeyringError("locked");
            return TestStore::Get(key);
        }
    };
    const std::string before = Device::DataFolder(), folder = testing::TempDir() + std::to_string(getpid()) + "locked";
    Device::SetDataFolder(folder);
    std::map<std::string, std::string> keyring;
    // What the next start finds.
    auto start = [&](bool isLocked) {
        keyring.erase("locked");
        if (isLocked) keyring["locked"] = "yes";
        Credentials::SetStore(MakeDesktopStore(std::make_unique<LockableStore>(keyring)));
        return Credentials::Get("Session");
    };
    keyring["Session " + folder] = "guest of an earlier version"; // which had no file for them
    EXPECT_EQ(start(true), "");
    Credentials::SetForGuest("Session", "new guest");
    EXPECT_EQ(start(true), "new guest");
    EXPECT_EQ(start(false), "guest of an earlier version");
    Credentials::Set("Session", "Bruno");
    EXPECT_EQ(start(true), "");
    Credentials::Set("Session", "Clara");
    EXPECT_EQ(start(false), "") << "Clara would get into Bruno's account";
    Credentials::Set("Session", "Clara");
    EXPECT_EQ(start(false), "Clara");
    EXPECT_EQ(start(true), "");
    Credentials::Delete("Session");
    EXPECT_EQ(start(false), "") << "Clara has signed out";
    Credentials::SetStore(nullptr);
    Device::SetDataFolder(before);
    std::filesystem::remove_all(folder);
}

TEST(Device, KeepsItsId) {
    std::string before = Device::DataFolder(), folder = testing::TempDir() + std::to_string(getpid()) + "device_test";
    std::filesystem::remove_all(folder);
    Device::SetDataFolder(folder);
    std::string id = Device::UniqueId();
    EXPECT_EQ(id.size(), 32u);
    EXPECT_EQ(Device::UniqueId(), id);
    std::filesystem::remove_all(folder);
    Device::SetDataFolder(folder);
    EXPECT_NE(Device::UniqueId(), id);
    Device::SetDataFolder(before);
    EXPECT_GT(Device::MemoryMegabytes(), 100);
}

TEST(Device, OpensOnlyWebAddresses) {
    std::string opened;
    Device::SetBrowser([&](const std::string& url) {
        opened = url;
        return true;
    });
    common::SimLog::Init({}, {}, {}, {});
    for (const char* url :
         {"file:///etc/passwd", "javascript:alert(1)", "https://a.b/ --flag", "", "-h", "https://a\nb"})
        EXPECT_FALSE(Device::OpenUrl(url)) << url;
    EXPECT_EQ(opened, "");
    EXPECT_TRUE(Device::OpenUrl("https://example.com/a?b=c"));
    EXPECT_EQ(opened, "https://example.com/a?b=c");
    common::SimLog::Reset();
    Device::SetBrowser(nullptr);
}

} // namespace
} // namespace engine
