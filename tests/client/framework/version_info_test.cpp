#include "client/framework/version_info.h"

#include <gtest/gtest.h>

#include <ctime>

#include "client/framework/asset_catalog_ex.h"
#include "client/framework/file_utility.h"
#include "client/framework/game_setting.h"
#include "engine/app/device.h"
#include "tests/engine/temp_content.h"

namespace client {

TEST(VersionInfo, NumbersCompareAsVersions) {
    const std::pair<const char*, int64_t> cases[] = {{"1.2.3", 1000200030},
                                                     {"1_2_3", 1000200030},
                                                     {"1.10.0", 1001000000},
                                                     {"1.9.9", 1000900090},
                                                     {"1.2", 1000200},
                                                     {"2", 2000},
                                                     {"", 0},
                                                     {"none", 0}};
    for (const auto& [text, number] : cases) EXPECT_EQ(VersionInfo::GetVersionNum(text), number) << text;
}

// A server sends them, and must not be able to block the game.
TEST(VersionInfo, LongTextsAreReadInTime) {
    std::string text;
    while (text.size() < 300'000) text += "1.";
    const std::clock_t begun = std::clock();
    VersionInfo::GetVersionNum(text);
    EXPECT_LT(std::clock() - begun, 2 * CLOCKS_PER_SEC);
}

class VersionFiles : public testing::Test {
  protected:
    VersionFiles() {
        engine::Device::SetDataFolder(Content.Path("data"));
        Forget();
    }
    ~VersionFiles() override {
        engine::Device::SetDataFolder(DataFolder);
        Forget();
    }
    static void Forget() {
        VersionInfo::Forget();
        AssetCatalogEx::Clear();
    }
    static void Write(const std::string& file, const std::string& version, const std::string& resources) {
        FileUtility::SafeWriteAllText(file,
                                      R"({"Date":"","AppVer":")" + version + R"(","ResVer":")" + resources + "\"}");
        VersionInfo::Forget();
    }
    const std::string DataFolder = engine::Device::DataFolder(); // restored after the test
    TempContent Content;
};

TEST_F(VersionFiles, TellWhetherAnUpdateIsNeeded) {
    const std::string local = GameSetting::ASSETS_VERSION_INFO_LOCAL(),
                      remote = GameSetting::ASSETS_VERSION_INFO_REMOTE();
    EXPECT_EQ(VersionInfo::NeedUpdate(), -1); // there are no version files
    struct Case {
        const char *Local, *LocalRes, *Remote, *RemoteRes;
        int Answer;
    };
    for (const Case& each : {Case{"1.2.3", "5", "1.2.3", "6", 1}, Case{"1.2.3", "5", "1.2.3", "5", 0},
                             Case{"1.2.3", "5", "1.2.4", "0", 1}, Case{"1.2.4", "5", "1.2.3", "6", 1},
                             Case{"1.2.3", "5", "none", "6", -1}, Case{"1.2.3", "5", "1.2.4", "six", -1}}) {
        Write(local, each.Local, each.LocalRes);
        Write(remote, each.Remote, each.RemoteRes);
        EXPECT_EQ(VersionInfo::NeedUpdate(), each.Answer) << each.Remote << "." << each.RemoteRes;
    }
    FileUtility::SafeWriteAllText(remote, "<html>");
    VersionInfo::ForgetRemote();
    EXPECT_EQ(VersionInfo::NeedUpdate(), -1);
    Write(remote, "1.3.0", "7");
    EXPECT_EQ(VersionInfo::NeedUpdate(), 1);
    VersionInfo::UpdateVersion();
    VersionInfo::Forget();
    EXPECT_EQ(VersionInfo::LocalVersion(), "1.3.0");
}

TEST_F(VersionFiles, ANewerProgramUsesItsPackagedContent) {
    const std::string local = GameSetting::ASSETS_VERSION_INFO_LOCAL();
    Content.Write("aa/catalog.hash", "new hash");
    Content.Write("aa/catalog.json", "new catalog");
    auto start = [&](const char* packaged, const char* here) {
        Write(GameSetting::ASSETS_VERSION_INFO_DEFAULT(), packaged, "1");
        here ? Write(local, here, "1") : void(FileUtility::SafeDeleteFile(local));
        FileUtility::SafeWriteAllText(AssetCatalogEx::HashPath(), "old hash");
        VersionInfo::UpdateLocalVersionByDefault();
        return VersionInfo::LocalVersion() + " " + *FileUtility::SafeReadAllText(AssetCatalogEx::HashPath());
    };
    EXPECT_EQ(start("1.3.0", "1.2.9"), "1.3.0 new hash");
    EXPECT_EQ(*FileUtility::SafeReadAllText(AssetCatalogEx::CatalogPath()), "new catalog");
    EXPECT_EQ(start("1.2.0", "1.2.9"), "1.2.9 old hash"); // the downloaded content is newer
    EXPECT_EQ(start("1.2.0", nullptr), "1.2.0 new hash"); // the first start
    FileUtility::SafeWriteAllText(local, "rubbish");
    VersionInfo::Forget();
    EXPECT_EQ(VersionInfo::LocalVersion(), "1.2.0"); // a damaged version file counts as missing
}

} // namespace client
