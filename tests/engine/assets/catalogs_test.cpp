#include "engine/assets/catalogs.h"

#include <gtest/gtest.h>
#include <httplib.h>
#include <zlib.h>

#include <fstream>
#include <thread>

#include "common/file.h"
#include "engine/animation/clip.h"
#include "engine/assets/bundle.h"
#include "engine/assets/override_folders.h"
#include "tests/engine/temp_content.h"

namespace engine {

using common::ReadFile, common::WriteFile;

namespace {

struct Bundles : testing::Test {
    TempContent Content;
    std::string Server = Content.Path("server"); // a local folder in place of a web server

    void SetUp() override {
        Catalogs::SetDataFolder(Content.Path("data"));
        Catalogs::SetProperty("Server", Server);
        Catalogs::SetTransform(nullptr);
        Content.Write("Text.txt", "old");
        Content.Write("aa/settings.json", R"({"m_CatalogLocations": [
            {"m_InternalId": "{Server}/catalog_2000.hash"}, {"m_InternalId": "{DataFolder}/bundles/catalog_2000.hash"}]})");
    }
    BundleOptions Publish(const std::string& text) {
        std::filesystem::create_directories(Server);
        BundleOptions made = WriteBundle(Server + "/texts.bundle", "texts", {{"Text.txt", text}});
        std::string catalog = R"({"Bundles": [{"Name": "texts", "Hash": ")" + made.Hash + R"(", "Crc": )" +
                              std::to_string(made.Crc) + R"(, "Size": )" + std::to_string(made.Size) +
                              R"(, "Address": "{Server}/texts.bundle"}], "Assets": {"Text.txt": 0}})";
        WriteFile(Server + "/catalog_2000.json", catalog);
        WriteFile(Server + "/catalog_2000.hash", HashOf(catalog) + "\n");
        return made;
    }
    static std::string Text() {
        std::string text = Load<TextAsset>("Assets/Text.txt").Text;
        Release("Text.txt");
        return text;
    }
};

TEST_F(Bundles, ReplaceThePackagesFilesOnceDownloaded) {
    BundleOptions made = Publish("new");
    Catalogs::Initialize();
    EXPECT_TRUE(Catalogs::Maps().empty() || !Catalogs::Maps()[0]->Contains("Text.txt"));
    EXPECT_EQ(Text(), "old");

    std::vector<std::string> changed = *Catalogs::CheckForUpdates().Result();
    EXPECT_EQ(changed, std::vector<std::string>{"catalog_2000"});
    EXPECT_TRUE(Catalogs::Update(changed).Result());
    EXPECT_TRUE(Catalogs::CheckForUpdates().Result()->empty());
    const LocationMap& map = *Catalogs::Maps()[0];
    const AssetLocation& bundle = *map["texts_" + made.Hash + ".bundle"][0];
    EXPECT_EQ(bundle.Bundle->Crc, made.Crc);
    EXPECT_EQ(map["Text.txt"][0]->Dependencies[0].get(), &bundle);
    EXPECT_EQ(Catalogs::AddressOf(bundle), Server + "/texts.bundle");

    EXPECT_TRUE(Catalogs::UnpackDownloads());
    EXPECT_EQ(Text(), "new");
    Catalogs::Initialize(); // the next start uses the newer catalog
    EXPECT_EQ(Text(), "new");
    EXPECT_FALSE(Catalogs::IsBundleCached("texts", made.Hash));
    Catalogs::CacheBundle(Server + "/texts.bundle", made);
    EXPECT_TRUE(Catalogs::IsBundleCached("texts", made.Hash));
}

TEST_F(Bundles, ProvideAssetsThatWereMissingBefore) {
    Content.Write("Swing.json", R"({"length": 1})");
    EXPECT_EQ(Load<TextAsset>("New.txt").Text, "");
    EXPECT_EQ(FindClip("Swing")->length, 1);
    EXPECT_EQ(FindClip("Wave"), nullptr);
    const std::string folder = Content.Path("newer");
    std::filesystem::create_directories(folder);
    WriteFile(folder + "/New.txt", "here");
    WriteFile(folder + "/Swing.json", R"({"length": 2})");
    WriteFile(folder + "/Wave.json", R"({"length": 3})");
    AddOverrideFolder(folder);
    EXPECT_EQ(Load<TextAsset>("New.txt").Text, "here");
    EXPECT_EQ(FindClip("Swing")->length, 2);
    EXPECT_EQ(FindClip("Wave")->length, 3);
    RemoveOverrideFolder(folder);
}

TEST_F(Bundles, CatalogsAreDownloadedOverHttp) {
    Publish("new");
    httplib::Server web;
    web.set_mount_point("/cdn", Server);
    web.set_keep_alive_max_count(1); // otherwise stop() waits for idle connections
    int port = web.bind_to_any_port("127.0.0.1");
    std::jthread thread([&] { web.listen_after_bind(); });
    Catalogs::SetProperty("Server", "http://127.0.0.1:" + std::to_string(port) + "/cdn");
    Catalogs::Initialize();
    auto wait = [](auto task) {
        for (int i = 0; i < 2000 && !task.IsDone(); ++i) {
            common::MainThread::Pump();
            std::this_thread::sleep_for(std::chrono::milliseconds(2));
        }
        return task.Result();
    };
    EXPECT_EQ(wait(Catalogs::CheckForUpdates())->size(), 1u);
    EXPECT_TRUE(wait(Catalogs::Update({"catalog_2000"})));
    EXPECT_FALSE(Catalogs::UnpackDownloads()); // the bundle itself isn't downloaded yet
    EXPECT_EQ(Text(), "old");
    web.stop();
    EXPECT_EQ(wait(Catalogs::CheckForUpdates()), std::nullopt);
}

TEST_F(Bundles, DamagedUnpackedFilesAreUnpackedAgain) {
    const BundleOptions made = Publish("new");
    const std::string file = Content.Path("data/bundles/texts/") + made.Hash + "/files/Text.txt";
    WriteFile(file, ""); // a power failure can leave empty files
    Catalogs::Initialize();
    EXPECT_TRUE(Catalogs::Update({"catalog_2000"}).Result());
    EXPECT_TRUE(Catalogs::UnpackDownloads());
    EXPECT_EQ(Text(), "new");
}

TEST_F(Bundles, DamagedOnesAreIgnored) {
    Publish("new");
    Catalogs::Initialize();
    EXPECT_TRUE(Catalogs::Update({"catalog_2000"}).Result());
    std::string bytes = ReadFile(Server + "/texts.bundle");
    bytes[bytes.size() / 2] ^= 1;
    WriteFile(Server + "/texts.bundle", bytes);
    EXPECT_FALSE(Catalogs::UnpackDownloads());
    EXPECT_EQ(Text(), "old");

    const std::string other = R"({"Bundles": [], "Assets": {}})"; // with the wrong hash
    WriteFile(Server + "/catalog_2000.json", other);
    EXPECT_FALSE(Catalogs::Update({"catalog_2000"}).Result());
    EXPECT_TRUE(Catalogs::Maps()[0]->Contains("Text.txt"));
    WriteFile(Content.Path("data/bundles/catalog_2000.json"), other);
    Catalogs::Initialize();
    EXPECT_TRUE(Catalogs::Maps().empty());
    std::filesystem::remove_all(Server);
    EXPECT_EQ(Catalogs::CheckForUpdates().Result(), std::nullopt);
}

// Creates a malicious archive by replacing the name of its only file with another one of the same length.
void Rename(const std::string& file, const std::string& name) {
    std::string tar(1 << 16, 0);
    gzFile in = gzopen(file.c_str(), "rb");
    tar.resize(size_t(gzread(in, tar.data(), unsigned(tar.size()))));
    gzclose(in);
    tar.replace(0, name.size(), name);
    tar.replace(148, 8, 8, ' '); // the header's checksum counts its own field as blanks
    unsigned sum = 0;
    for (int i = 0; i < 512; ++i) sum += uint8_t(tar[size_t(i)]);
    std::snprintf(&tar[148], 8, "%06o", sum);
    gzFile out = gzopen(file.c_str(), "wb");
    gzwrite(out, tar.data(), unsigned(tar.size()));
    gzclose(out);
}
TEST_F(Bundles, PathsOutsideTheFolderAreRefused) {
    std::string file = Content.Path("bad.bundle"), folder = Content.Path("unpacked");
    for (std::string path : {"../outside", "/outside", "a/../../outside", "a/./b"}) {
        EXPECT_THROW(WriteBundle(file, "bad", {{path, "x"}}), common::DataError) << path;
        WriteBundle(file, "bad", {{std::string(path.size(), 'a'), "x"}});
        EXPECT_NO_THROW(UnpackBundle(file, {}, folder));
        std::filesystem::remove_all(folder);
        Rename(file, path);
        EXPECT_THROW(UnpackBundle(file, {}, folder), common::DataError) << path;
        EXPECT_FALSE(std::filesystem::exists(folder));
        EXPECT_FALSE(std::filesystem::exists(Content.Path("outside")));
    }
}

TEST_F(Bundles, CanBeOpenedWithoutACatalog) {
    std::string file = Content.Path("skins.bundle");
    BundleOptions made = WriteBundle(file, "skins", {{"A/Face.txt", "smile"}});
    EXPECT_EQ(AssetBundle::Open(file, made.Crc + 1), nullptr);
    auto bundle = AssetBundle::Open(file, made.Crc);
    ASSERT_TRUE(bundle);
    EXPECT_EQ(bundle->Names(), std::vector<std::string>{"A/Face.txt"});
    EXPECT_EQ(bundle->Find<TextAsset>("A/Face.txt")->Text, "smile");
    EXPECT_EQ(bundle->Find<TextAsset>("B.txt"), nullptr);
}

} // namespace
} // namespace engine
