#include "engine/assets/assets.h"

#include <gtest/gtest.h>

#include <thread>

#include "common/log.h"
#include "engine/reflect/register.h"
#include "engine/scene/scene.h"
#include "tests/engine/temp_content.h"

namespace engine {
namespace {

struct Price {
    int coins = 3;
    RECORD(Price, 0, coins)
};
struct Sound { // loaded on a background thread
    std::string Notes;
};
int SoundsRead = 0;
std::unique_ptr<Sound> ReadSound(const std::string& key) {
    if (!IsAsset(key)) throw common::DataError("silence");
    ++SoundsRead;
    return std::make_unique<Sound>(Sound{key});
}
const bool IsSoundKnown =
    AddAssetReader<Sound>(&ReadSound, [] { return std::make_unique<Sound>(Sound{"beep"}); }, ReadOn::AnyThread);

void PumpUntil(const std::function<bool()>& isMet) {
    for (int i = 0; i < 2000 && !isMet(); ++i) {
        common::MainThread::Pump();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    EXPECT_TRUE(isMet());
}

struct Assets : testing::Test {
    TempContent Content;
    void SetUp() override { common::MainThread::Pump(); }
    void TearDown() override { Scene::Quit(); }
};

TEST_F(Assets, AreCachedUntilTheLastRelease) {
    Content.Write("Price.json", R"({"coins": 5})");
    const Price& price = Load<Price>("Assets/Price.asset");
    EXPECT_EQ(price.coins, 5);
    Content.Write("Price.json", R"({"coins": 6})");
    ClearTemplates();
    EXPECT_EQ(&Load<Price>("Price"), &price);
    Release("Price");
    EXPECT_EQ(Load<Price>("Price").coins, 5);
    Release("Price");
    Release("Assets/Price.asset");
    Release("Price"); // a release too many has no effect
    EXPECT_EQ(Load<Price>("Price").coins, 6);
    Release("Price");
    Content.Write("Other.json", R"({"Class": "Cost", "coins": 5})");
    EXPECT_THROW(Load<Price>("Other"), common::InvalidCastError);
}

TEST_F(Assets, OneFileIsCountedApartForEachClass) {
    const std::string old = R"({"coins": 5})", changed = R"({"coins": 6})";
    for (bool isText : {true, false}) {
        Content.Write("Price.json", old);
        ClearTemplates();
        const auto& text = Load<TextAsset>("Price.json");
        const auto& price = Load<Price>("Price.json");
        Content.Write("Price.json", changed);
        ClearTemplates();
        isText ? ReleaseAsset(&text) : ReleaseAsset(&price);
        EXPECT_EQ(Load<TextAsset>("Price.json").Text, isText ? changed : old);
        EXPECT_EQ(Load<Price>("Price.json").coins, isText ? 5 : 6);
        for (int i = 0; i < 3; ++i) Release("Price.json");
    }
}

TEST_F(Assets, AreReplacedByAPlaceholderAndLoggedOnceWhenMissing) {
    int64_t errors = common::SimLog::ErrorCount();
    EXPECT_EQ(Load<Sound>("Missing.wav").Notes, "beep");
    EXPECT_EQ(Load<Sound>("Missing.wav").Notes, "beep");
    EXPECT_EQ(Load<Object>("../../etc/passwd").Name, "Missing");
    EXPECT_EQ(common::SimLog::ErrorCount(), errors + 2);
    EXPECT_EQ(TryLoad<Sound>("Late.wav"), nullptr);
    Content.Write("Late.wav", "");
    EXPECT_EQ(TryLoad<Sound>("Late.wav")->Notes, "Late.wav"); // each call tries again
    Release("Late.wav");
    EXPECT_EQ(common::SimLog::ErrorCount(), errors + 2);
}

TEST_F(Assets, ConcurrentLoadsReadTheFileOnce) {
    Content.Write("Bell.wav", "");
    Content.Write("Node.json", R"({"Name": "Node"})");
    int read = SoundsRead;
    AssetHandle first = StartLoad<Sound>("Bell.wav"), second = StartLoad<Sound>("Assets/Bell.wav");
    EXPECT_FALSE(first.IsDone());
    int calls = 0;
    second.OnDone([&](const AssetHandle& handle) { calls += handle.Get<Sound>()->Notes == "Bell.wav"; });
    PumpUntil([&] { return first.IsDone() && second.IsDone(); });
    EXPECT_EQ(calls, 1);
    EXPECT_EQ(SoundsRead, read + 1);
    EXPECT_THROW(first.Get<Object>(), common::InvalidCastError);
    first.Release();
    EXPECT_FALSE(first.IsValid());
    EXPECT_EQ(first.Get<Sound>(), nullptr);
    EXPECT_NE(second.Get<Sound>(), nullptr);
    second.Release();

    auto task = LoadAsync<Sound>("Nothing.wav");
    PumpUntil([&] { return task.IsDone(); });
    EXPECT_EQ(task.Result()->Notes, "beep");

    Object& parent = NewObject("parent");
    AssetHandle node = StartInstantiate("Node", &parent), late = StartInstantiate("Node", &parent);
    EXPECT_EQ(node.Instance(), nullptr);
    node.Wait();
    ASSERT_NE(node.Instance(), nullptr);
    EXPECT_EQ(node.Instance()->Parent(), &parent);
    node.Release();
    Scene::Step(0.01f);
    EXPECT_EQ(parent.Children().size(), 1u); // the other instance
    late.Release();
}

TEST_F(Assets, ReleasingOneOfSeveralPendingLoadsKeepsTheAssetForTheOthers) {
    Content.Write("Bell.wav", "");
    AssetHandle early = StartLoad<Sound>("Bell.wav"), inCallback = StartLoad<Sound>("Bell.wav");
    AssetHandle last = StartLoad<Sound>("Bell.wav");
    early.Release();
    inCallback.OnDone([&](const AssetHandle&) { inCallback.Release(); });
    PumpUntil([&] { return last.IsDone(); });
    EXPECT_NE(last.Get<Sound>(), nullptr);
    const int read = SoundsRead;
    Load<Sound>("Bell.wav");
    EXPECT_EQ(SoundsRead, read) << "still cached";
    Release("Bell.wav");
    last.Release();
    Load<Sound>("Bell.wav");
    EXPECT_EQ(SoundsRead, read + 1) << "released by all";
    Release("Bell.wav");
}

} // namespace
} // namespace engine
