#include "client/framework/singleton.h"

#include <gtest/gtest.h>

#include "client/framework/pool_base.h"
#include "client/framework/serialization.h"
#include "client/framework/snowflake.h"
#include "client/framework/time_utils.h"
#include "common/json_record.h"
#include "engine/reflect/register.h"

namespace client {

struct Plain : Singleton<Plain> {
    int Inits = 0;
    void Init() override { ++Inits; }
};
struct PlainOfFramework : Framework::Singleton<PlainOfFramework> {};
struct Lasting : UGlobalSingleton<Lasting> {
    int Inits = 0;
    void Init() override { ++Inits; }
};
struct LastingOfFramework : Framework::UGlobalSingleton<LastingOfFramework> {};
struct Newest : SingletonMono<Newest> {};
COMPONENT(Lasting, engine::Component)
COMPONENT(LastingOfFramework, engine::Component)
COMPONENT(Newest, engine::Component)

TEST(Singletons, ThereIsOneOfEach) {
    EXPECT_EQ(&Plain::Instance(), &Plain::Instance());
    EXPECT_EQ(Plain::Instance().Inits, 1);
    EXPECT_THROW(Plain(), SingletonException);
    PlainOfFramework::Instance();
    EXPECT_THROW(PlainOfFramework(), SingletonException);
    // Both variants of persistent singletons are components of one object.
    EXPECT_EQ(&Lasting::Instance(), &Lasting::Instance());
    EXPECT_EQ(Lasting::Instance().Inits, 1);
    EXPECT_EQ(&Lasting::Instance().Owner(), &LastingOfFramework::Instance().Owner());
    EXPECT_EQ(Lasting::Instance().Owner().Name, "UGlobalGameObject");
}

TEST(Singletons, TheNewestComponentReplacesTheOneBefore) {
    engine::Object& object = engine::NewObject("Views");
    object.Add<Newest>();
    Newest& second = object.Add<Newest>();
    engine::Scene::Step(0);
    EXPECT_EQ(Newest::Instance, &second);
    EXPECT_EQ(object.GetAll<Newest>().size(), 1u);
    object.Destroy();
    engine::Scene::Step(0);
    EXPECT_FALSE(Newest::Instance);
}

struct Crates : DictPoolBase<int, std::string> {
    int Made = 0;
    std::string RootName() const override { return "Crates"; }
    int CreateItem(const std::string& key) override { return int(key.size()) * 100 + ++Made; }
    void DeleteItem(const int&, const std::string&) override {}
};

TEST(Pools, ReuseReturnedItems) {
    Crates crates;
    int first = crates.GetItem("box", 5000), second = crates.GetItem("box", 5000);
    EXPECT_NE(first, second);
    EXPECT_EQ(crates.GetItem("barrel", 5000), 603); // each key has its own pool
    crates.RecycleItem(first, "box");
    EXPECT_EQ(crates.GetItem("box", 5000), first);
    EXPECT_EQ(crates.Made, 3);
    ASSERT_TRUE(crates.RootObj());
    EXPECT_EQ(crates.RootObj()->Name, "Crates");
}

TEST(Serialization, PairsKeysAndValuesUpToTheShorterList) {
    using Map = Serialization<std::string, int>;
    auto map = common::FromJson<Map>(R"({"keys": ["a", "b", "c"], "values": [1, 2]})").ToDictionary();
    EXPECT_EQ(map.Count(), 2);
    EXPECT_EQ(map["b"], 2);
    EXPECT_EQ(common::ToJson(Map(std::map<std::string, int>{{"x", 1}, {"y", 2}})),
              R"({"keys":["x","y"],"values":[1,2]})");
    EXPECT_THROW(common::FromJson<Map>(R"({"keys": ["a", "a"], "values": [1, 2]})").ToDictionary(),
                 common::ArgumentError);
}

TEST(Snowflake, NumbersGrowAndNeverRepeat) {
    int64_t now = 1'700'000'000'000;
    TimeUtils::SetClock([&] { return now; });
    Snowflake flake(3, 7);
    int64_t last = flake.NextId();
    EXPECT_EQ(last >> 12 & 31, 3);
    EXPECT_EQ(last >> 17 & 31, 7);
    for (int i = 0; i < 4000; ++i) {
        int64_t next = flake.NextId();
        ASSERT_GT(next, last);
        last = next;
    }
    now -= 5;
    EXPECT_THROW(flake.NextId(), common::InvalidOperationError);
    TimeUtils::SetClock({});
    EXPECT_THROW(Snowflake(32, 0), common::ArgumentError);
    EXPECT_THROW(Snowflake(0, -1), common::ArgumentError);
}

TEST(TimeUtils, TellsTimesInUtc) {
    TimeUtils::SetClock([] { return 1'700'000'000'123; });
    EXPECT_EQ(TimeUtils::GetTimeStr(0), "1970-01-01 00:00:00");
    EXPECT_EQ(TimeUtils::GetTimeStr(TimeUtils::NowTimeStamp()), "2023-11-14 22:13:20");
    EXPECT_EQ(TimeUtils::GetTimeStr(TimeUtils::GetTargetTimeStamp(5, 0, 0)), "2023-11-14 05:00:00"); // also when past
    TimeUtils::SetClock({});
}

} // namespace client
