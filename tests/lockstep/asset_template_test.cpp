#include <gtest/gtest.h>

#include "common/json.h"
#include "common/log.h"
#include "lockstep/assets/entity_template.h"
#include "lockstep/assets/map.h"
#include "lockstep/frame/core_systems.h"
#include "tests/content_folder.h"
#include "tests/lockstep/frame_fixture.h"

namespace lockstep::tests {
namespace {

class TemplateTest : public ::testing::Test {
  protected:
    TemplateTest() {
        common::SimLog::Init({}, {}, [this](std::string_view line) { Log += std::string(line) + "\n"; }, {});
    }
    ~TemplateTest() override { common::SimLog::Reset(); }
    EntityHandle Make(std::string_view components, const TemplateContext& context = {}) {
        EntityTemplate kind;
        kind.Read(common::JsonDocument::Parse("{\"Components\": {" + std::string(components) + "}}", "f").Root());
        EntityHandle entity = Frame.Create();
        kind.Materialize(Frame, entity, context);
        return entity;
    }

    std::string Log;
    Session Game;
    FrameCore Frame{Game.Context};
};

TEST_F(TemplateTest, SetsGivenFieldsAndZeroesOthers) {
    EntityHandle e = Make(R"("Health": {"Max": 50}, "Pose3D": {"Position": [1, 2, 3]})");
    EXPECT_EQ(Frame.Get<Health>(e).Max, 50);
    EXPECT_EQ(Frame.Get<Health>(e).Value, 0);
    EXPECT_EQ(Frame.Get<Pose3D>(e).Position, (FixedVector3{1, 2, 3}));
    EXPECT_FALSE(Frame.Has<Bag>(e));
}

TEST_F(TemplateTest, MakesCollectionsOnEachFrameAnew) {
    const char* bag = R"("Bag": {
        "Numbers": [3, 1, 2],
        "Items": [{"Key": 5, "Value": {"Id": 50, "Weight": 0.5}}, {"Key": 5, "Value": {"Id": 51}}, {"Key": 4, "Value": {}}],
        "Groups": [{"Key": 1, "Value": [{"Id": 7}, {"Id": 8}]}, {"Key": 2, "Value": []}]
    })";
    const Bag first = Frame.Get<Bag>(Make(bag)), second = Frame.Get<Bag>(Make(bag));
    EXPECT_NE(first.Numbers.Ptr, second.Numbers.Ptr);
    for (const Bag& each : {first, second}) {
        auto numbers = Frame.Resolve(each.Numbers);
        EXPECT_EQ(std::vector<int32_t>(numbers.begin(), numbers.end()), (std::vector<int32_t>{3, 1, 2}));
        EXPECT_EQ(numbers.Capacity(), 3);
        auto items = Frame.Resolve(each.Items);
        EXPECT_EQ(items.Count(), 2);
        EXPECT_EQ(items[5].Id, 50); // the first of two values for the same key
        EXPECT_EQ(items[5].Weight, FixedNum::Half());
        auto groups = Frame.Resolve(each.Groups);
        EXPECT_EQ(Frame.Resolve(groups[1])[1].Id, 8);
        EXPECT_FALSE(groups[2]);
    }
    EXPECT_EQ(Log,
              "A template gives a dictionary the same key twice; the first value stays\n"
              "A template gives a dictionary the same key twice; the first value stays\n");
    const Bag empty = Frame.Get<Bag>(Make(R"("Bag": {"Numbers": [], "Items": []})"));
    EXPECT_FALSE(empty.Numbers || empty.Items || empty.Groups);
}

TEST_F(TemplateTest, ResolvesMapEntities) {
    std::vector<EntityHandle> made{Frame.Create(), Frame.Create()};
    EXPECT_EQ(Frame.Get<Link>(Make(R"("Link": {"Other": 2})", {&made})).Other, made[1]);
    EXPECT_FALSE(Frame.Get<Link>(Make(R"("Link": {"Other": 0})", {&made})).Other);
    EXPECT_FALSE(Frame.Get<Link>(Make(R"("Link": {"Other": 3})", {&made})).Other);
    EXPECT_FALSE(Frame.Get<Link>(Make(R"("Link": {"Other": 1})")).Other);
}

TEST_F(TemplateTest, RejectsUnknownComponentsAndFields) {
    struct {
        const char *Components, *Error;
    } const cases[] = {
        {R"("Helth": {})", "f:1: Components.Helth: there is no such component"},
        {R"("Health": {"Min": 1})", "f:1: Components.Health.Min: there is no such field"},
        {R"("Bag": {"Items": [{"Key": 1}]})", "f:1: Components.Bag.Items[0]: Value is missing"},
        {R"("Bag": {"Items": [{"Key": 1, "Value": {}, "X": 1}]})",
         "f:1: Components.Bag.Items[0].X: there is no such field"},
        {R"("Link": {"Other": -1})", "f:1: Components.Link.Other: -1 is not between 0 and 2147483647"},
    };
    for (const auto& c : cases) {
        try {
            Make(c.Components);
            ADD_FAILURE() << c.Components;
        } catch (const common::DataError& error) {
            EXPECT_STREQ(error.what(), c.Error);
        }
    }
}

TEST(MapEntities, AreCreatedAtTheirPositions) {
    SetContentFolder(TestContentFolder);
    AssetRegistry assets;
    std::vector<std::unique_ptr<SystemBase>> systems;
    systems.push_back(CreateEntityTemplateSystem());
    auto settings = Session::Make(std::move(systems), 1, 7);
    settings.Map = assets.Find<SimMap>("Maps/Small");
    FrameSharedContext context(std::move(settings));
    FrameCore frame(context);
    frame.Start();
    TickInputs inputs;
    inputs.Tick = 1;
    frame.Simulate(inputs, false);
    ASSERT_EQ(frame.CountOf<MapEntityLink>(), int(context.Config().Map->Entities.size()));
    for (auto [entity, link] : frame.All<MapEntityLink>())
        EXPECT_EQ(frame.Get<Pose3D>(entity).Position, context.Config().Map->Entities[size_t(link->Index) - 1].Position);
    EXPECT_EQ(frame.CountOf<PhysicsCollider3D>(), 2);
}

} // namespace
} // namespace lockstep::tests
