#include <gtest/gtest.h>
#include <httplib.h>
#include <unistd.h>
#include <zlib.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "client/framework/aes.h"
#include "client/framework/asset_catalog_ex.h"
#include "client/framework/downloader.h"
#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "client/framework/http_requests.h"
#include "client/framework/lua_manager.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"

using namespace client;

namespace {

uint32_t CrcOf(const std::string& text) {
    return uint32_t(crc32_z(0, reinterpret_cast<const Bytef*>(text.data()), text.size()));
}

// A test server for assets, and an empty data folder.
struct Downloads : testing::Test {
    Downloads() {
        m_server.set_keep_alive_max_count(1); // else stop() waits for idle connections
        m_server.Get("/cdn/(.*)", [this](const httplib::Request& request, httplib::Response& reply) {
            ++Requests;
            int running = ++m_running;
            if (running > MaxAtOnce) MaxAtOnce = running;
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            std::string name = request.matches[1];
            if (name.starts_with("bad")) reply.status = 500;
            reply.set_content(Damaged-- > 0 ? "damaged" : name, "text/plain");
            --m_running;
        });
        m_server.Post(
            "/form", [](const httplib::Request& request, httplib::Response& reply, const httplib::ContentReader& read) {
                std::string text;
                auto begin = [&](const auto& part) {
                    text += ";" + part.name + "|" + part.filename + "|" + part.content_type + "|";
                    return true;
                };
                auto add = [&](const char* data, size_t size) {
                    text.append(data, size);
                    return true;
                };
                request.is_multipart_form_data() ? read(begin, add) : read(add);
                reply.set_content(text, "text/plain");
            });
        Url = "http://127.0.0.1:" + std::to_string(m_server.bind_to_any_port("127.0.0.1"));
        m_thread = std::thread([this] { m_server.listen_after_bind(); });
        while (!m_server.is_running()) std::this_thread::yield(); // before that stop() has no effect
        GameSetting::ASSETS_CDN_URL = Url + "/cdn";
        engine::Catalogs::SetDataFolder(Folder);
        Restart();
    }
    ~Downloads() override {
        m_server.stop();
        m_thread.join();
        GameSetting::ASSETS_CDN_URL.clear();
        engine::Catalogs::SetDataFolder("");
        engine::Catalogs::SetTransform(nullptr);
        Restart();
        std::filesystem::remove_all(Folder);
    }
    static void Restart() { // clears the caches, as in a new process
        Downloader::ClearCachedList();
        AssetCatalogEx::Clear();
    }
    template <class Fn>
    static bool Until(Fn&& isMet) {
        for (int i = 0; i < 5000 && !isMet(); ++i) {
            engine::Scene::Step(0.001f);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        return isMet();
    }
    std::shared_ptr<DownloadItem> Item(const std::string& name, const std::string& hash) const {
        return std::make_shared<DownloadItem>(Url + "/cdn/" + name, "", hash, CrcOf(name), name.size());
    }
    static bool Load(const DownloadItems& items) {
        DownloadResult result = Downloader::CreateDownload(items);
        EXPECT_TRUE(Until([&] { return result.IsDone(); }));
        return result.IsSuccess();
    }
    std::string Stored(const std::string& name, const std::string& hash) const { // the cached text; "none": not cached
        std::string url = Url + "/cdn/" + name;
        if (!Downloader::IsUrlCached(url, hash, CrcOf(name))) return "none";
        return FileUtility::SafeReadAllText(Downloader::GetUrlCachedPath(url, hash)).value_or("missing");
    }

    const std::string Folder =
        (std::filesystem::temp_directory_path() / ("downloads_test" + std::to_string(getpid()))).string();
    std::string Url;
    std::atomic<int> Requests = 0, MaxAtOnce = 0, Damaged = 0;

  private:
    httplib::Server m_server;
    std::thread m_thread;
    std::atomic<int> m_running = 0;
};

TEST_F(Downloads, KeepThreeVersionsAndLoadNothingTwice) {
    auto a = Item("a.bundle", "h1");
    EXPECT_TRUE(Load({a, Item("a.bundle", "h1"), Item("b.bundle", "h1")})); // the first is listed twice
    EXPECT_EQ(Requests, 2);
    Restart();
    EXPECT_EQ(Stored("a.bundle", "h1"), "a.bundle");
    EXPECT_TRUE(Load({Item("a.bundle", "h1")}));
    EXPECT_EQ(Requests, 2);
    for (const char* hash : {"h2", "h3", "h4"}) EXPECT_TRUE(Load({Item("a.bundle", hash)}));
    EXPECT_EQ(Stored("a.bundle", "h1"), "none");
    for (const char* hash : {"h2", "h3", "h4"}) EXPECT_EQ(Stored("a.bundle", hash), "a.bundle");
    EXPECT_EQ(FileUtility::GetFilesCount(Folder + "/bundles/a"), 3);
    for (const char* hash : {"h1", "h4"})
        FileUtility::SafeWriteAllText(Folder + "/bundles/a/" + hash + "/files/Text.txt", "unpacked");
    Restart();
    EXPECT_EQ(Stored("a.bundle", "h4"), "a.bundle");
    EXPECT_FALSE(FileUtility::DirExists(Folder + "/bundles/a/h1")); // its version isn't cached any more
    EXPECT_TRUE(FileUtility::DirExists(Folder + "/bundles/a/h4/files"));
    EXPECT_FALSE(DownloadResult().IsDone());
}

// A file that was cut off by a crash is detected at the next start, and downloaded again.
TEST_F(Downloads, SurviveTruncationAtAnyByte) {
    ASSERT_TRUE(Load({Item("a.bundle", "h1")}));
    const std::string url = Url + "/cdn/a.bundle", file = Downloader::GetUrlCachedPath(url, "h1");
    for (const std::string& cut : {file, Downloader::CachedFile()}) {
        const std::string whole = *FileUtility::SafeReadAllBytes(cut);
        for (size_t size = 0; size <= whole.find_last_not_of('\n'); ++size) {
            std::filesystem::resize_file(cut, size);
            Restart();
            ASSERT_EQ(Stored("a.bundle", "h1"), "none") << cut << " " << size;
            if (size % 16 == 0 || cut == file) {
                ASSERT_TRUE(Load({Item("a.bundle", "h1")}));
                ASSERT_EQ(Stored("a.bundle", "h1"), "a.bundle");
            }
            FileUtility::SafeWriteAllBytes(cut, whole);
        }
    }
    std::filesystem::remove(file);
    FileUtility::SafeWriteAllText(file + ".part7", "a.b"); // of an interrupted download
    Restart();
    EXPECT_EQ(Stored("a.bundle", "h1"), "none");
    EXPECT_FALSE(FileUtility::FileExists(file + ".part7"));
}

TEST_F(Downloads, RetryTwiceAndThenAbortTheBatch) {
    Damaged = 2;
    EXPECT_TRUE(Load({Item("a.bundle", "h1")}));
    EXPECT_EQ(Requests, 3);
    EXPECT_EQ(Stored("a.bundle", "h1"), "a.bundle");

    Requests = 0;
    const DownloadItems bad{Item("bad.bundle", "h")};
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(Load(bad)); // the player tries again
    EXPECT_EQ(Requests, 6);

    DownloadItems items;
    for (int i = 0; i < 12; ++i) items.push_back(Item((i == 2 ? "bad" : "c") + std::to_string(i) + ".bundle", "h"));
    EXPECT_FALSE(Load(items));
    EXPECT_LE(MaxAtOnce, Downloader::DownloadCount);
    EXPECT_EQ(Stored("c0.bundle", "h"), "c0.bundle");
    EXPECT_EQ(Stored("bad2.bundle", "h"), "none");
    for (const char* hash : {"../../x", "a/b"}) EXPECT_FALSE(Load({Item("d.bundle", hash)})) << hash;
    EXPECT_FALSE(Load({Item("../../e.bundle", "h")}));
    struct Case {
        uint64_t Size;
        int32_t Timeout;
    };
    for (const Case& c : {Case{0, 0}, Case{1000, 20}, Case{3'000'000, 29}, Case{50'000'000, 120}})
        EXPECT_EQ(DownloadItem("x", "", "", 0, c.Size).Timeout(), c.Timeout);
}

TEST_F(Downloads, BundleAddressesPreferTheCache) {
    engine::AssetLocation bundle;
    bundle.PrimaryKey = "a_00ff.bundle";
    bundle.InternalId = "{Server}/a.bundle";
    EXPECT_EQ(AssetCatalogEx::RedirectAddresses(bundle), bundle.InternalId); // without bundle data
    bundle.Bundle = engine::BundleOptions{"00ff", CrcOf("a.bundle"), "a", 8};
    engine::LocationList wanted = {std::make_shared<engine::AssetLocation>(bundle)}, missing;
    EXPECT_EQ(AssetCatalogEx::RedirectAddresses(bundle), Url + "/cdn/a.bundle");
    EXPECT_EQ(AssetCatalogEx::GetDownloadResourceLocations(wanted, missing), 8u);
    EXPECT_EQ(missing.size(), 1u);

    ASSERT_TRUE(Load({std::make_shared<DownloadItem>(AssetCatalogEx::RedirectAddresses(bundle), "", "00ff",
                                                     bundle.Bundle->Crc, 8)}));
    EXPECT_EQ(FileUtility::SafeReadAllText(AssetCatalogEx::RedirectAddresses(bundle)), "a.bundle");
    EXPECT_EQ(AssetCatalogEx::GetDownloadResourceLocations(wanted, missing), 0u);
    EXPECT_TRUE(missing.empty());
}

TEST_F(Downloads, RequestsReportThroughTheirCallbacks) {
    HTTPManager& web = HTTPManager::Instance();
    std::string heard;
    auto hear = [&](const engine::WebReply& reply) { heard = std::to_string(reply.Status) + reply.Body; };
    auto wait = [&] {
        EXPECT_TRUE(Until([&] { return !heard.empty(); }));
        return std::exchange(heard, "");
    };
    web.SendHttpRequest(Url + "/form", "get", {{"a", "1"}, {"b", "2"}}, hear); // everything but "GET" is a POST
    EXPECT_EQ(wait(), "200a=1&b=2&");
    web.SendHttpRequest(Url + "/cdn/x?", "GET", {{"a", "1"}}, hear);
    EXPECT_EQ(wait(), "200x");
    web.Get(Url + "/nowhere", {}, hear);
    EXPECT_TRUE(wait().starts_with("404"));
    web.TouchFile(Url + "/cdn/x", hear);
    EXPECT_EQ(wait(), "200");
    float progress = 0;
    web.UploadFile(Url + "/form", "UE5H", "", "", "eu", hear, [&](float part, uint64_t, uint64_t) { progress = part; });
    EXPECT_EQ(wait(), "200;picture|avatar.png|image/png|PNG;server|||eu");
    EXPECT_EQ(progress, 1);
    int64_t code = 0;
    web.GetAssetBundle(Url + "/nowhere", {}, [&](int64_t status, const std::string&) { code = status; });
    EXPECT_TRUE(Until([&] { return code == 404; }));
}

TEST_F(Downloads, ScriptsDecryptAnswers) {
    LuaManager::Instance().InitLuaEnv();
    AES::SetDefaults("0123456789abcdef", "fedcba9876543210");
    auto coins = [&](const std::string& path) {
        auto& scripts = *LuaManager::Instance().LuaEnv();
        scripts.Run("coins = nil HTTPManager.Instance:Get('" + Url + path + R"(', nil, function(reply)
            local answer = HTTPManager.DecodeResult(reply)
            coins = answer and answer.Coins[1] or 'none' end))");
        EXPECT_TRUE(Until([&] { return !scripts.Global("coins").IsNil(); }));
        return scripts.Global("coins").As<std::string>();
    };
    EXPECT_EQ(coins("/cdn/%22" + AES::Encrypt(R"({"Coins": [5]})") + "%22"), "5");
    EXPECT_EQ(coins("/nowhere"), "none");
    AES::SetDefaults("", "");
    engine::Scene::Quit(); // also destroys the script host
}

} // namespace
