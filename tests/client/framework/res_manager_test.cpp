#include "client/framework/res_manager.h"

#include <gtest/gtest.h>

#include "common/content.h"
#include "common/errors.h"
#include "common/task.h"
#include "engine/scene/object.h"
#include "tests/content_folder.h"

namespace client {
using engine::Object;
using engine::TextAsset;

// All assets are released before and after each test, since the manager lives as long as the process.
class ResManagerTest : public testing::Test {
  protected:
    ResManagerTest() {
        common::SetContentFolder(SourceContentFolder);
        Res.ReleaseAll();
    }
    ~ResManagerTest() override { Res.ReleaseAll(); }
    static void Frames() {
        for (int i = 0; i < 50; ++i) {
            common::MainThread::Pump();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    ResManager& Res = ResManager::Instance();
    const std::string Key = "Assets/Scenes/Load.json", Other = "Assets/Layers.json", Missing = "Assets/Nowhere.json";
    int Owner = 0, SecondOwner = 0;
};

TEST_F(ResManagerTest, AnAssetStaysLoadedWhileItHasReferences) {
    // An owner is counted once, however often it loads; a load without an owner is counted each time.
    const TextAsset* text = Res.LoadAssetSync<TextAsset>(Key, &Owner);
    ASSERT_TRUE(text);
    EXPECT_EQ(Res.LoadAssetSync<TextAsset>(Key, &Owner), text);
    EXPECT_EQ(Res.RefCount(Key), 1);
    Res.LoadAssetSync<TextAsset>(Key);
    Res.LoadAssetSync<TextAsset>(Key);
    Res.LoadAssetSync<TextAsset>(Key, "Shop");
    EXPECT_EQ(Res.RefCount(Key), 4);
    Res.ReleaseAsset(&Owner);
    Res.ReleaseAsset(std::string("Shop"));
    Res.ReleaseAsset(Key);
    EXPECT_EQ(Res.RefCount(Key), 1);
    Res.ReleaseAsset(Key);
    EXPECT_EQ(Res.RefCount(Key), 0);
    // Releasing what isn't held changes nothing.
    Res.ReleaseAsset(Key);
    Res.ReleaseAsset(&SecondOwner);
    Res.ReleaseAsset(nullptr);
    EXPECT_EQ(Res.RefCount(Key), 0);
}

TEST_F(ResManagerTest, AReleaseByKeyDoesNotAffectLaterLoads) {
    Res.LoadAssetSync<TextAsset>(Key, &Owner);
    Res.ReleaseAsset(Key); // held by an owner only
    EXPECT_EQ(Res.RefCount(Key), 0);
    Res.LoadAssetSync<TextAsset>(Key, &SecondOwner);
    Res.ReleaseAsset(&Owner); // refers to the first load
    EXPECT_EQ(Res.RefCount(Key), 1);
    EXPECT_TRUE(Res.LoadAssetSync<TextAsset>(Key, &SecondOwner));
}

TEST_F(ResManagerTest, AfterReleasingAllEachOwnersNextLoadCounts) {
    Res.LoadAssetSync<TextAsset>(Key, &Owner);
    Res.LoadAssetSync<TextAsset>(Key);
    Res.ReleaseAll();
    EXPECT_EQ(Res.RefCount(Key), 0);
    Res.LoadAssetSync<TextAsset>(Key, &Owner);
    Res.LoadAssetSync<TextAsset>(Key, &SecondOwner);
    Res.ReleaseAsset(&SecondOwner);
    EXPECT_EQ(Res.RefCount(Key), 1);
    EXPECT_TRUE(Res.LoadAssetSync<TextAsset>(Key, &Owner));
}

TEST_F(ResManagerTest, EachCallerOfALoadIsCalledBackOnce) {
    std::vector<const TextAsset*> heard;
    auto hear = [&](const TextAsset* text) { heard.push_back(text); };
    Res.LoadAssetAsync<TextAsset>(Other, hear, &Owner);
    Res.LoadAssetAsync<TextAsset>(Other, hear, &SecondOwner);
    Res.LoadAssetAsync<TextAsset>(Other, hear);
    EXPECT_TRUE(heard.empty());
    Res.ReleaseAsset(&SecondOwner); // released before it is loaded
    Frames();
    ASSERT_EQ(heard.size(), 2u);
    EXPECT_TRUE(heard[0] && heard[0] == heard[1]);
    Res.LoadAssetAsync<TextAsset>(Other, hear); // loaded already: calls back immediately
    EXPECT_EQ(heard.size(), 3u);
    EXPECT_EQ(Res.RefCount(Other), 3);
    Res.LoadAssetAsync<TextAsset>(Missing, hear);
    Frames();
    ASSERT_EQ(heard.size(), 4u);
    EXPECT_FALSE(heard[3]);
}

TEST_F(ResManagerTest, OneInstanceForEachKey) {
    Object* first = Res.InstantiateSync("Assets/UI/Kit|Badge");
    ASSERT_TRUE(first);
    EXPECT_EQ(Res.InstantiateSync("Assets/UI/Kit|Badge"), first);
    EXPECT_FALSE(Res.InstantiateSync(Missing));
    EXPECT_THROW(Res.LoadAssetSync<TextAsset>("Assets/UI/Kit|Badge"), common::InvalidCastError);
}

} // namespace client
