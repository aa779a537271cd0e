#include <gtest/gtest.h>

#include "client/bridge/battle.h"
#include "client/screens/offline_battle.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/entity_view_pool.h"
#include "client/views/interactables.h"
#include "client/views/world_objects.h"
#include "common/content.h"
#include "engine/animation/animator.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "lockstep/session/dispatcher.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"
#include "tests/content_folder.h"

namespace client {

// What stands and lies on a map, in a whole battle.
struct Things : testing::Test {
    engine::Application app{{.Title = "Things", .Headless = true}};
    std::unique_ptr<OfflineBattleScene> battle;

    void Begin(const char* map) {
        common::SetContentFolder(SourceContentFolder);
        battle = std::make_unique<OfflineBattleScene>(
            OfflineBattleOptions{.Map = map, .Players = 2, .Seed = 3, .Steered = true});
        Play(3);
    }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) app.Frame(1 / 30.);
    }
    template <class T>
    static std::vector<lockstep::EntityHandle> Entities() {
        std::vector<lockstep::EntityHandle> found;
        for (auto [entity, part] : Battle::Frame().All<T>()) found.push_back(entity);
        return found;
    }
};

TEST_F(Things, TheOrchardShowsItsFruitAndHowFullItsBasketsAre) {
    Begin("Orchard");
    ASSERT_EQ(Entities<sim::FruitGenerator>().size(), 3u);
    for (const auto bush : Entities<sim::FruitGenerator>()) EXPECT_TRUE(EntityViewUpdaterPool::ViewOf(bush));
    const auto baskets = Entities<sim::VersusSettle>();
    ASSERT_EQ(baskets.size(), 2u);
    const auto shown = [&](lockstep::EntityHandle basket) {
        std::string names;
        for (const char* name : {"Empty", "Few", "Half", "Filled", "Heap"})
            if (EntityViewUpdaterPool::ViewOf(basket)->Owner().Find(name)->IsActive()) names += name;
        return names;
    };
    sim::ParamUtils::ChangeNodeValue(&Battle::Frame(), baskets[1], "Full", 2, false);
    Play(2);
    EXPECT_EQ(shown(baskets[0]), "Empty");
    EXPECT_EQ(shown(baskets[1]), "Half");
}

TEST_F(Things, ABrokenBarrelLeavesItsWreck) {
    Begin("Yard");
    std::vector<lockstep::EntityHandle> barrels;
    for (const auto each : Entities<sim::Damageable>())
        if (!Battle::Frame().Has<sim::Avatar>(each)) barrels.push_back(each);
    ASSERT_EQ(barrels.size(), 2u);
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(barrels[0]);
    ASSERT_TRUE(view);
    engine::Object& stand = *view->Owner().Parent();
    ASSERT_TRUE(stand.Get<DilapidatedDamageable>());
    const engine::Object& wreck = *stand.Find("Remains/Wreck");
    EXPECT_FALSE(wreck.IsActive());
    const glm::vec3 place = view->Owner().WorldPosition();
    Battle::Frame().Destroy(barrels[0]);
    Play(5);
    EXPECT_FALSE(view->Owner().IsActive());
    EXPECT_TRUE(wreck.IsActiveInScene());
    EXPECT_LT(glm::distance(wreck.WorldPosition(), place), 0.1f);
    EXPECT_TRUE(EntityViewUpdaterPool::ViewOf(barrels[1])->Owner().IsActiveInScene());
}

TEST_F(Things, AMachineMovesUntilItCanBeUsedAgain) {
    Begin("Harbour");
    std::map<int, const engine::Animator*> machines;
    for (const MoleView* each : engine::Scene::Find("Things")->AllBelow<MoleView>())
        machines[each->machineView->id] = each->animator.Get();
    ASSERT_EQ(machines.size(), 3u);
    const auto runs = [&](int id) { return machines[id]->Get(engine::IdOfParameter("run")) != 0; };
    sim::Frame& frame = Battle::Frame();
    frame.Resolve(frame.Global()->MachineDict).Set(2, {frame.Number() + 10, 0, 1});
    sim::EventOnMachineTrigger event;
    event.MachineId = 2;
    lockstep::SimEventDispatcher::Deliver(event);
    Play(3);
    EXPECT_TRUE(runs(2));
    EXPECT_FALSE(runs(1));
    Play(12);
    EXPECT_FALSE(runs(2));
}

} // namespace client
