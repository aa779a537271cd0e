#include "client/setup/hot_update_manager.h"
#include "client/tables/base_config.h"
#include "client/tables/lobby_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "engine/ui/sprite.h"
#include "tests/client/setup/update_fixture.h"

namespace client {

using tests::FindText;

class HotUpdateTest : public UpdateFixture {};

TEST_F(HotUpdateTest, DownloadsNewContentAfterThePlayerAgrees) {
    const int32_t before = BaseConfig::Version();
    std::string base = common::ReadFile(Content.Path("source/BaseConfig.json"));
    const std::string version = "\"version\": ";
    ASSERT_NE(base.find(version), base.npos);
    common::WriteFile(Content.Path("source/BaseConfig.json"), base.insert(base.find(version) + version.size(), "7"));
    Pack("2", "new", "");
    Start();
    ASSERT_TRUE(Shows("Update"));
    EXPECT_EQ(News(), "old");
    EXPECT_EQ(Result->TotalSize, 0u); // no download without consent
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_GT(Result->TotalSize, 0u);
    EXPECT_EQ(Result->Current, Result->TotalSize);
    EXPECT_EQ(News() + News("Maps/"), "newnew");
    EXPECT_EQ(StoredVersion(), "1.0.0.2");
    EXPECT_GT(BaseConfig::Version(), before) << "players with different content aren't matched";

    Start(); // up to date: no question
    ASSERT_TRUE(IsDone());
    EXPECT_FALSE(FindText("Update"));
    EXPECT_EQ(News(), "new");
}

// The launch screen has already cached some texts, sprites and tables.
TEST_F(HotUpdateTest, ReloadsTextsSpritesAndTables) {
    auto read = [](const char* key) { return MultilingualAssetConfig::GetContentByKey(key); };
    ASSERT_NE(read("Lobby_Play"), "Lobby_Play");
    const glm::vec2 size = engine::Sprites::Get("Heart").Size;
    ASSERT_FALSE(LobbyAssetConfig::GetMilestonesList().empty());
    auto change = [&](const std::string& file, const std::string& before, const std::string& after) {
        std::string text = common::ReadFile(Content.Path("source/") + file);
        const size_t at = text.find(before);
        ASSERT_NE(at, text.npos) << file;
        common::WriteFile(Content.Path("source/") + file, text.replace(at, before.size(), after));
    };
    change("Packages/Texts/English.json", "\"Lobby_Play\":", "\"Lobby_PlayNew\": \"SOON\", \"Lobby_Play\":");
    change("UI/Look.json", "\"Heart\": [", "\"Heart\": [[32, 16], ");
    change("Packages/Configs/LobbyAssetConfig.json", "\"milestonesList\": [",
           "\"milestonesList\": [{\"id\": 0, \"totalNum\": 1}, ");
    Pack("3", "new", "");
    Start();
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(read("Lobby_PlayNew"), "SOON");
    EXPECT_NE(engine::Sprites::Get("Heart").Size, size);
    EXPECT_EQ(LobbyAssetConfig::GetMilestonesList().front().totalNum, 1);
}

TEST_F(HotUpdateTest, AGameRunFromItsSourcesIsNotUpdated) {
    common::SetContentFolder(Content.Path("source"));
    Start();
    ASSERT_TRUE(IsDone());
    EXPECT_FALSE(FindText("Update"));
}

TEST_F(HotUpdateTest, ARevertedUpdateIsRevertedOnTheClient) {
    Start();
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News(), "new");
    Pack("3", "old", ""); // part of the installed package: no download needed
    Start();
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(Result->TotalSize, 0u);
    EXPECT_EQ(StoredVersion(), "1.0.0.3");
    EXPECT_EQ(News(), "old");
}

TEST_F(HotUpdateTest, AnInvalidVersionFileCanBeRetried) {
    Server->Admin(R"({"On": "/cdn/version.txt", "Do": "rubbish", "Times": 0})");
    Start();
    ASSERT_TRUE(Shows("The version can't be checked. Please try again."));
    Press("Retry");
    ASSERT_TRUE(Shows("The version can't be checked. Please try again."));
    Server->Admin(R"({"Act": "clear"})");
    Press("Retry");
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News(), "new");
}

TEST_F(HotUpdateTest, AMissingVersionFileAsksThePlayer) {
    HotUpdateManager::VersionTimeout = 1;
    for (const char* how : {R"("silence")", R"("refuse", "Http": 404)"}) {
        Server->Admin(std::string(R"({"On": "/cdn/version.txt", "Times": 0, "Do": )") + how + "}");
        Start();
        ASSERT_TRUE(Shows("The version can't be checked. Please try again.")) << how;
        Server->Admin(R"({"Act": "clear"})");
        Press("Retry");
        ASSERT_TRUE(Shows("Update")) << how;
    }
    HotUpdateManager::VersionTimeout = 15;
}

TEST_F(HotUpdateTest, AFullDeviceStartsWithItsCurrentContent) {
    std::filesystem::create_directories(GameSetting::ASSETS_VERSION_INFO_REMOTE()); // so no file can be written there
    Start();
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News(), "old");
    EXPECT_EQ(StoredVersion(), "1.0.0.1");
}

TEST_F(HotUpdateTest, AFailedCatalogDownloadChangesNothing) {
    for (const char* rule : {R"({"On": "/cdn/catalog", "Do": "rubbish", "Times": 0})", // the check for updates fails
                             R"({"On": "/cdn/catalog_2000.json", "Do": "cut", "Times": 0})"}) { // the download fails
        Server->Admin(rule);
        Start();
        Press("Update");
        ASSERT_TRUE(IsDone()) << rule;
        EXPECT_EQ(News(), "old");
        EXPECT_EQ(StoredVersion(), "1.0.0.1") << rule;
        Server->Admin(R"({"Act": "clear"})");
    }
    Start(); // the next start checks again
    Press("Update");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News(), "new");
    EXPECT_EQ(StoredVersion(), "1.0.0.2");
}

TEST_F(HotUpdateTest, AnInterruptedDownloadIsResumed) {
    Server->Admin(R"({"On": "/cdn/sounds.bundle", "Do": "cut", "Times": 0})");
    Start();
    Press("Update");
    ASSERT_TRUE(Shows("The download failed. Please try again later!"));
    EXPECT_EQ(StoredVersion(), "1.0.0.1");
    EXPECT_EQ(News("Sounds/"), "old");

    Start(); // the game was closed during the download
    Press("Update");
    ASSERT_TRUE(Shows("The download failed. Please try again later!"));
    Server->Admin(R"({"Act": "clear"})");
    Press("Retry");
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News() + News("Sounds/"), "newnew");
    EXPECT_EQ(StoredVersion(), "1.0.0.2");
}

TEST_F(HotUpdateTest, AnInterruptedUpdateKeepsThePreviousOne) {
    Start();
    Press("Update");
    ASSERT_TRUE(IsDone());
    Pack("3", "newer", "");
    Server->Admin(R"({"On": "/cdn/sounds.bundle", "Do": "cut", "Times": 0})");
    Start();
    Press("Update");
    ASSERT_TRUE(Shows("The download failed. Please try again later!"));
    Forget(); // simulates a new process, before it loads any asset
    engine::Catalogs::SetTransform({});
    HotUpdateManager::UseEarlierDownloads();
    EXPECT_EQ(News() + News("Sounds/"), "newnew");
}

TEST_F(HotUpdateTest, FilesEmptiedByAPowerFailureAreRestored) {
    Start();
    Press("Update");
    ASSERT_TRUE(IsDone());
    const std::string bundles = Content.Path("data/bundles");
    for (const auto& entry : std::filesystem::recursive_directory_iterator(bundles))
        if (entry.is_regular_file() && entry.path().parent_path() != bundles) common::WriteFile(entry.path(), "");
    Start();
    ASSERT_TRUE(IsDone());
    EXPECT_FALSE(FindText("Update")) << "the version is current";
    EXPECT_EQ(News(), "new");
}

TEST_F(HotUpdateTest, WithoutAServerThePackageIsUsed) {
    Start();
    GameSetting::SetServerUrl("");
    Result = UpdateManager::Instance().CheckHotUpdate();
    ASSERT_TRUE(IsDone());
    EXPECT_EQ(News(), "old");
    EXPECT_EQ(StoredVersion(), "1.0.0.1");
}

} // namespace client
