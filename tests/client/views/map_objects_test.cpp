#include <gtest/gtest.h>

#include <algorithm>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/bridge/world_camera.h"
#include "client/effects/animation_triggers.h"
#include "client/hud/ui_other_player_info.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/views/building_view.h"
#include "client/views/interactables.h"
#include "client/views/mode_marks.h"
#include "client/views/player_view.h"
#include "client/views/prop_views.h"
#include "client/views/scene_chunk.h"
#include "client/views/world_objects.h"
#include "common/content.h"
#include "engine/animation/animator.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/audio/audio.h"
#include "engine/render/camera.h"
#include "engine/render/scene_passes.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/canvas.h"
#include "lockstep/session/dispatcher.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/graphs/param_utils.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/machine.h"
#include "sim/tables/birth_config.h"
#include "tests/content_folder.h"

namespace client {

// Props, buildings, interactables and other objects on the maps, in running battles.
struct MapObjects : testing::Test {
    engine::Application app{{.Title = "Things", .Headless = true}};
    std::unique_ptr<OfflineBattleScene> battle;

    void Begin(const char* map) {
        common::SetContentFolder(SourceContentFolder);
        battle = std::make_unique<OfflineBattleScene>(
            OfflineBattleOptions{.Map = map, .Players = 2, .Seed = 3, .Steered = true});
        Play(3);
    }
    void Play(int frames, int ticks = 1) { // ticks per frame
        for (int i = 0; i < frames; ++i) app.Frame(ticks / 30.);
    }
    template <class T>
    static std::vector<lockstep::EntityHandle> Entities() {
        std::vector<lockstep::EntityHandle> found;
        for (auto [entity, part] : VorlanTools::GetFrame()->All<T>()) found.push_back(entity);
        return found;
    }
};

TEST_F(MapObjects, OrchardShowsFruitAndTheFillLevelOfBaskets) {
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
    sim::ParamUtils::ChangeNodeValue(&*VorlanTools::GetFrame(), baskets[1], "Fill level", 2, false);
    Play(2);
    EXPECT_EQ(shown(baskets[0]), "Empty");
    EXPECT_EQ(shown(baskets[1]), "Half");
}

// Enemies may wait at the respawn point.
TEST_F(MapObjects, RespawnedCharactersAreInvulnerableForAWhile) {
    Begin("Orchard");
    const lockstep::EntityHandle fallen = Entities<sim::Avatar>().front();
    auto body = [&]() -> sim::Damageable& { return VorlanTools::GetFrame()->Get<sim::Damageable>(fallen); };
    auto state = [&] { return VorlanTools::GetFrame()->Get<sim::CombatFsm>(fallen).State; };
    for (int i = 0; i < 1500 && VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming; ++i) Play(1);
    body().Health = body().ReplyHealth = 0;
    for (int i = 0; i < 300 && state() != sim::CombatState::Death; ++i) Play(1);
    ASSERT_EQ(state(), sim::CombatState::Death);
    for (int i = 0; i < 300 && state() == sim::CombatState::Death; ++i) Play(1);
    Play(60);
    EXPECT_GE(body().LockHealth, body().MaxHealth);
    Play(90);
    EXPECT_EQ(body().LockHealth, 0);
}

TEST_F(MapObjects, DestroyedBarrelsLeaveAWreck) {
    Begin("Yard");
    std::vector<lockstep::EntityHandle> barrels;
    for (const auto each : Entities<sim::Damageable>())
        if (!VorlanTools::GetFrame()->Has<sim::Avatar>(each)) barrels.push_back(each);
    ASSERT_EQ(barrels.size(), 2u);
    const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(barrels[0]);
    ASSERT_TRUE(view);
    engine::Object& stand = *view->Owner().Parent();
    ASSERT_TRUE(stand.Get<DilapidatedDamageable>());
    const engine::Object& wreck = *stand.Find("Remains/Wreck");
    EXPECT_FALSE(wreck.IsActive());
    const glm::vec3 place = view->Owner().WorldPosition();
    VorlanTools::GetFrame()->Destroy(barrels[0]);
    Play(5);
    EXPECT_FALSE(view->Owner().IsActive());
    EXPECT_TRUE(wreck.IsActiveInScene());
    EXPECT_LT(glm::distance(wreck.WorldPosition(), place), 0.1f);
    EXPECT_TRUE(EntityViewUpdaterPool::ViewOf(barrels[1])->Owner().IsActiveInScene());
}

TEST_F(MapObjects, MachinesAreAnimatedDuringTheirCooldown) {
    Begin("Harbour");
    std::map<int, const engine::Animator*> machines;
    for (const MoleView* each : engine::Scene::Find("Things")->AllBelow<MoleView>())
        machines[each->machineView->id] = each->animator.Get();
    ASSERT_EQ(machines.size(), 5u);
    const auto runs = [&](int id) { return machines[id]->Get(engine::IdOfParameter("run")) != 0; };
    sim::Frame& frame = *VorlanTools::GetFrame();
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

TEST_F(MapObjects, MapPartsAreLoadedOnceWhenThePlayerIsNear) {
    Begin("Yard");
    const std::unique_ptr<engine::Object> area(&engine::ReadTemplate(R"({"GameSceneAssetLoad": {
        "assetReference": "Packages/Prefabs/Models/Things|Harbour mist", "centerX": 200, "centerZ": 200, "radius": 20,
        "lines": [{"startX": 180, "startZ": 200, "endX": 220, "endZ": 200}, {"startX": 220, "startZ": 200, "endX": 200, "endZ": 240},
                  {"startX": 200, "startZ": 240, "endX": 180, "endZ": 200}]}})",
                                                                     "test"));
    engine::Object& chunk = engine::Instantiate(*area);
    auto& place = VorlanTools::GetFrame()->Get<lockstep::Pose3D>(CameraFollow::Followed()).Position;
    const auto home = place;
    const struct {
        int X, Z;
        size_t Made;
    } steps[] = {
        {205, 225, 0}, {205, 190, 0}, {205, 210, 1}, {0, 0, 1}, {205, 210, 1}}; // loaded only within both shapes
    for (const auto& step : steps) {
        place = {step.X, 0, step.Z};
        chunk.Get<GameSceneAssetLoad>()->CheckIn();
        place = home;
        Play(3);
        EXPECT_EQ(chunk.Children().size(), step.Made) << step.X << ", " << step.Z;
        EXPECT_EQ(GameSceneAssetLoad::HasLoadEnd(), step.Made > 0);
    }
}

TEST_F(MapObjects, ProgressRingsAreAboveTheirObjectAtTheScreenSides) {
    Begin("Harbour");
    const engine::Camera& camera = *WorldCamera;
    auto sign = UIMachineInfo::GetInfo();
    for (const float side : {-8.f, 0.f, 8.f}) {
        const glm::vec3 thing = CameraFollow::Instance->PlayerPosition() + glm::vec3(side, 0, 0);
        sign->UpdatePos(thing, {0, 1.6f, 0});
        const glm::vec2 foot = engine::Screen::ToCanvas(glm::vec2(camera.WorldToScreen(thing)));
        EXPECT_TRUE(sign->Owner().IsActive());
        EXPECT_NEAR(sign->Owner().Rect->Position.x, foot.x, 20) << side;
    }
    UIMachineInfo::RecycleInfo(sign);
}

// The progress ring appears and disappears in time, also at a low frame rate.
TEST_F(MapObjects, LootBoxesHideTheirProgressWhenThePlayerLeaves) {
    Begin("Harbour");
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) Play(1);
    const lockstep::EntityHandle self = CameraFollow::Self();
    const lockstep::FixedVector3 home = VorlanTools::GetFrame()->Get<lockstep::Pose3D>(self).Position;
    constexpr int Slow = 3; // id of the box that takes longest to open
    const int box = sim::PropBoxUtils::GeneratePropBox(*VorlanTools::GetFrame(), home + lockstep::FixedVector3(1, 0, 0),
                                                       Slow, {}, 0);
    const auto stand = [&](int away, int ticks) {
        for (int passed = 0; passed < 28; passed += ticks) {
            VorlanTools::GetFrame()->Get<lockstep::Pose3D>(self).Position = home - lockstep::FixedVector3(away, 0, 0);
            Play(1, ticks);
        }
        return sim::PropBoxUtils::CheckPropBoxState(*VorlanTools::GetFrame(), box);
    };
    const auto signs = [] {
        int shown = 0;
        for (const auto* sign : engine::Scene::Find("MainUINode")->AllBelow<UIPropBoxInfo>())
            shown += sign->Owner().IsActiveInScene() && sign->node->IsActive();
        return shown;
    };
    for (int i = 0; i < 20 && stand(3, 1) != 0; ++i) continue; // until it can be opened
    for (const int ticks : {1, 7})
        for (const bool isBeside : {false, true, false}) {
            EXPECT_EQ(stand(isBeside ? 0 : 3, ticks), isBeside);
            EXPECT_EQ(signs(), isBeside) << ticks;
        }
}

TEST_F(MapObjects, RoundRoofsOpenAboveThePlayer) {
    Begin("Yard");
    const glm::vec3 place = CameraFollow::Instance->PlayerPosition();
    const std::unique_ptr<engine::Object> hut(&engine::ReadTemplate(R"({"RoundBuildingView": {"buildingTops": ["#Top"],
        "buildingBottoms": ["#Rooms"], "inRadius": 3, "outRadius": 4}, "Children": [{"Name": "Top"}, {"Name": "Rooms"}]})",
                                                                    "test"));
    engine::Object* huts[] = {&engine::Instantiate(*hut), &engine::Instantiate(*hut)};
    const struct {
        float Away;
        bool IsOpen;
    } steps[] = {{6, false}, {2, true}, {3.5f, true}, {5, false}, {3.5f, false}};
    for (int ticks : {1, 2}) // at a low frame rate, no building may be skipped
        for (const auto& step : steps) {
            for (engine::Object* made : huts) made->Position = place + glm::vec3(step.Away, 0, 0);
            Play(12, ticks); // each building is checked every ten ticks
            for (engine::Object* made : huts) {
                EXPECT_EQ(made->Find("Top")->IsActive(), !step.IsOpen) << step.Away;
                EXPECT_EQ(made->Find("Rooms")->IsActive(), step.IsOpen) << step.Away;
                EXPECT_EQ(BuildingView::IsCovered(made->Position), !step.IsOpen) << step.Away;
            }
        }
}

// A roof hides characters behind the house, except while their shots reveal them, as in tall grass.
TEST_F(MapObjects, FiringEnemiesAreVisibleThroughRoofs) {
    Begin("Harbour");
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) Play(1);
    const BuildingView* house = nullptr;
    for (const BuildingView* each : BuildingView::BuildingViews)
        if (each->inPoints.empty() && (!house || each->inData.Extents.z < house->inData.Extents.z)) house = each;
    ASSERT_TRUE(house);
    const auto behind = [&](float east) { // north of the house; east: distance from its corner
        const glm::vec3 corner(house->inData.Extents.x / 2, 0, house->inData.Extents.z / 2 - 1);
        return ToSim(house->Owner().Position + house->inData.Center + corner + glm::vec3(east, 0, 0));
    };
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto all = Entities<sim::Avatar>();
    const lockstep::EntityHandle foe = all[0] == self ? all[1] : all[0];
    VorlanTools::GetFrame()->Get<sim::AIAgent>(foe).AIType = sim::AvatarAIType::Unmanaged; // doesn't act
    for (const bool shoots : {false, true, false}) {
        sim::Frame& frame = *VorlanTools::GetFrame();
        frame.Get<sim::AvatarInvisible>(foe).ManifestDuration = shoots ? frame.Number() + 60 : 0;
        for (int i = 0; i < 15; ++i) {
            frame.Get<lockstep::Pose3D>(self).Position = behind(4);
            frame.Get<lockstep::Pose3D>(foe).Position = behind(-2);
            Play(1);
        }
        int panels = 0;
        for (const auto* info : engine::Scene::Find("MainUINode")->AllBelow<UIOtherPlayerInfo>())
            panels += info->Owner().IsActiveInScene();
        EXPECT_FALSE(house->IsHidden());
        EXPECT_EQ(panels, shoots);
        const auto* body = PlayerView::GetView(foe)->Owner().GetBelow<engine::CharacterModel>();
        EXPECT_EQ(body->SharedMaterial().RenderQueue >= engine::SceneFeature::FoundFrom, shoots);
    }
}

// Sails are as high as the camera, and a character may fly over a ship.
TEST_F(MapObjects, SailsFadeNearThePlayer) {
    Begin("Harbour");
    auto& place = VorlanTools::GetFrame()->Get<lockstep::Pose3D>(CameraFollow::Self()).Position;
    const glm::vec2 mast(-29.8f, -93.5f); // of the brig
    const auto isHidden = [&] {
        for (const BuildingView* view : BuildingView::BuildingViews)
            if (glm::distance(glm::vec2(view->Owner().Position.x, view->Owner().Position.z), mast) < 1)
                return view->IsHidden();
        ADD_FAILURE() << "no view for the sails";
        return false;
    };
    for (const auto& [z, isNear] : {std::pair{-60, false}, {-84, true}, {-93, true}, {-60, false}}) {
        place = {-30, 0, z};
        Play(12); // each building is checked every ten ticks
        EXPECT_EQ(isHidden(), isNear) << z;
    }
}

// UIGameModel and UIMapNode in a template hide its object in some modes and scenes.
TEST_F(MapObjects, ModeMarksHideObjectsByModeAndScene) {
    Begin("Harbour"); // mode Battle, scene HarbourGame
    const struct {
        const char* Lists;
        bool Shows, ShowsInFruitMode;
    } marks[] = {{R"("UIGameModel": {})", true, true},
                 {R"("UIGameModel": {"hideList": ["Battle", "Reward"]})", false, true},
                 {R"("UIGameModel": {"showList": ["Battle"], "hideList": ["Battle", "Versus"]})", true, false},
                 {R"("UIMapNode": {"hideList": ["HarbourGame"]})", false, false},
                 {R"("UIMapNode": {"hideList": ["QuarryGame"]})", true, true}};
    std::vector<engine::Object*> made;
    for (const auto& mark : marks) {
        const std::unique_ptr<engine::Object> node(&engine::ReadTemplate(std::string("{") + mark.Lists + "}", "test"));
        made.push_back(&engine::Instantiate(*node));
        EXPECT_EQ(made.back()->IsActive(), mark.Shows) << mark.Lists;
    }
    const sim::GameModel before = std::exchange(*sim::BirthConfig::GameModel1, sim::GameModel::Versus);
    UIGameModel::CheckAllNodes();
    UIMapNode::CheckAllNodes();
    sim::BirthConfig::GameModel1 = before;
    for (size_t i = 0; i < made.size(); ++i)
        EXPECT_EQ(made[i]->IsActive(), marks[i].ShowsInFruitMode) << marks[i].Lists;
}

TEST_F(MapObjects, SingleUseTeleportsDisappearAfterwards) {
    Begin("Harbour");
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) Play(1);
    for (const bool isEternal : {true, false}) {
        TeleportView* ferry = nullptr;
        for (TeleportView* view : engine::Scene::Find("HarbourGame")->AllBelow<TeleportView>(engine::Which::All))
            if (view->isEternal == isEternal) ferry = view;
        ASSERT_TRUE(ferry);
        EXPECT_TRUE(ferry->canUseNode->IsActive());
        const glm::vec3 place = ferry->Owner().WorldPosition();
        for (int i = 0; i < 90; ++i) {
            if (i < 70) VorlanTools::GetFrame()->Get<lockstep::Pose3D>(CameraFollow::Self()).Position = ToSim(place);
            Play(1);
        }
        EXPECT_EQ(ferry->canUseNode->IsActive(), isEternal);
        Play(400); // until the character has arrived
    }
}

TEST_F(MapObjects, TurretsUnfoldAndAreHeardWhenTheyFire) {
    Begin("Yard");
    Object& gun = Instantiate(engine::Load<Object>("Views/LittleGun"));
    gun.Position = CameraFollow::Instance->PlayerPosition();
    auto& moves = *gun.GetBelow<AnimationTrigger>();
    Play(1);
    EXPECT_LT(moves.Owner().Scale.y, 0.9f);
    Play(20);
    EXPECT_EQ(moves.Owner().Scale, glm::vec3(1));
    engine::Audio::TakePlayedSounds();
    moves.PlayWithIndex(1, true, false, 0);
    Play(3);
    EXPECT_TRUE(std::ranges::any_of(engine::Audio::TakePlayedSounds(),
                                    [](const auto& sound) { return sound.Clip.starts_with("Pistol"); }));
    gun.Destroy();
}

// The HUD is kept between battles, and the next one may have another mode.
TEST_F(MapObjects, PointsAreShownAfterABattleInAnotherMode) {
    for (const char* map : {"Quarry", "Harbour", "Quarry"}) {
        Begin(map);
        while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(10);
        EXPECT_EQ(engine::Scene::Find("InfoNode")->FindActiveBelow("Points") != nullptr, map == std::string("Quarry"));
        battle.reset();
        Play(2);
    }
}

} // namespace client
