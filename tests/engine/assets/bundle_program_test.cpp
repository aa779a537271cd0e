#include <gtest/gtest.h>

#include "engine/assets/assets.h"
#include "engine/assets/catalogs.h"
#include "tests/engine/temp_content.h"

// End to end: the program that packs the content, and a game that updates itself from its output.
namespace engine {

TEST(BundleProgram, TheGameCanInstallItsBundles) {
    TempContent content;
    std::string server = content.Path("server"), package = content.Path("package");
    auto pack = [&](const std::string& more) {
        std::string command = std::string("'" BUNDLE_PROGRAM "' --content '") + common::ContentFolder() + "' " +
                              server + " " + more + " --address '{Server}' > /dev/null";
        return std::system(command.c_str());
    };
    content.Write("BaseConfig.json", R"({"version": 1})");
    content.Write("DB/Speeds.json", R"({"Walk": 3})");
    content.Write("UI/Kit.json", R"({"Name": "Old"})");
    content.Write("Packages/Prefabs/UI/Node.json", R"({"Template": "UI/Kit"})");
    ASSERT_EQ(pack(package), 0);
    content.Write("UI/Kit.json", R"({"Name": "New"})");
    ASSERT_EQ(pack("--resources 2"), 0);
    EXPECT_NE(pack("--nonsense 2"), 0);
    content.Write("DB/Speeds.json", R"({"Walk": 4})");
    EXPECT_NE(pack("--resources 3"), 0) << "players with different rules would meet in a battle";

    common::SetContentFolder(package); // acts as the installed package
    ClearTemplates();
    Catalogs::SetDataFolder(content.Path("data"));
    Catalogs::SetProperty("Server", server);
    Catalogs::Initialize();
    EXPECT_EQ(Template("Assets/Packages/Prefabs/UI/Node.prefab").Name, "Old");
    std::vector<std::string> changed = *Catalogs::CheckForUpdates().Result();
    ASSERT_EQ(changed.size(), 1u);
    ASSERT_TRUE(Catalogs::Update(changed).Result());
    ASSERT_TRUE(Catalogs::UnpackDownloads());
    EXPECT_EQ(Template("Assets/Packages/Prefabs/UI/Node.prefab").Name, "New");
}

} // namespace engine
