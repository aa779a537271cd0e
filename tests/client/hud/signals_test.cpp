#include <cmath>
#include <glm/trigonometric.hpp>
#include <map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/hud/ui_mini_map_shot_control.h"
#include "client/hud/ui_signal_control.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/app/input.h"
#include "engine/scene/scene.h"
#include "engine/ui/layout.h"
#include "engine/ui/pointer.h"
#include "engine/ui/rectangle.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/runtime/transform_utils.h"
#include "tests/client/hud/hud_test.h"

namespace client {

static int Shown(const Ref<Object>& parent) {
    int shown = 0;
    for (const Object* child : parent->Children()) shown += child->IsActive();
    return shown;
}

// Moves two other players next to each other, away from the player's hero, so that they fight.
static void PlaceOthersTogether(sim::Frame& frame) {
    const lockstep::EntityHandle self = CameraFollow::Self();
    int place = 0;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (entity != self && frame.Get<sim::CombatFsm>(entity).State != sim::CombatState::Death && place < 2)
            sim::TransformUtils::SetPosition(frame, entity,
                                             sim::TransformUtils::Position(frame, self) + ToSim({place++ * 3, 0, -15}));
}

// Off-screen indicators don't exceed their maximum numbers, stay on the screen, and disappear with their panel.
TEST_F(HudTest, SignalsStayWithinTheirLimitsAndTheScreen) {
    GameData::BattleOpenNewbieTip = true;
    int feet = 0, shots = 0, boxes = 0, guns = 0;
    for (int round = 0; round < 4; ++round) {
        app.Frame(0);
        OfflineBattleScene battle({.Players = 22, .Seed = 1 + round, .Steered = false});
        UISignalControl* panel = nullptr;
        Sight::SetAutoScout(round % 2 == 1); // in every other battle the footsteps of all players are heard
        for (int i = 0; i < 30 * 90; ++i) {
            app.Frame(1 / 30.);
            const Object* signals = engine::Scene::Find("Signals");
            if (signals) panel = signals->Get<UISignalControl>();
            if (i % 5 || HasFailure() || !signals) continue;
            sim::Frame& frame = *VorlanTools::GetFrame();
            if (i % 600 == 0) PlaceOthersTogether(frame);
            EXPECT_LE(Shown(panel->footTran), panel->footMaxNum);
            EXPECT_LE(Shown(panel->shotTran), panel->showNum);
            if (!CameraFollow::IsFollowSelf()) {
                EXPECT_EQ(Shown(panel->footTran) + Shown(panel->teamFootTran), 0);
            }
            feet += Shown(panel->footTran);
            shots += Shown(panel->shotTran);
            guns += Shown(panel->gunTran);
            const glm::vec2 half = engine::SizeOf(panel->Owner()) / 2.f;
            for (const auto& parent : {panel->footTran, panel->shotTran, panel->gunTran})
                for (const Object* sign : parent->Children())
                    if (sign->IsActive()) {
                        EXPECT_LE(std::abs(sign->Rect->Position.x), half.x) << sign->Name;
                        EXPECT_LE(std::abs(sign->Rect->Position.y), half.y) << sign->Name;
                    }
            if (!UISignalControl::BoxInstId) continue;
            ++boxes;
            const sim::PropBox* box = sim::FrameExtensions::GetPropBox(frame, UISignalControl::BoxInstId);
            ASSERT_TRUE(box);
            EXPECT_FALSE(box->CanPick);
            const glm::vec3 at = ToScene(RoomData::GetData(CameraFollow::Followed())->Point);
            EXPECT_LE(glm::distance(ToScene(box->Vector2), glm::vec2(at.x, at.z)), panel->boxMaxDistance);
        }
        UISignalControl::Hide();
        for (const auto& parent : {panel->footTran, panel->teamFootTran, panel->shotTran, panel->gunTran})
            EXPECT_EQ(Shown(parent), 0);
    }
    GameData::BattleOpenNewbieTip = false;
    Sight::SetAutoScout(false);
    app.Frame(0);
    EXPECT_GT(feet, 0);
    EXPECT_GT(shots, 0);
    EXPECT_GT(guns, 0);
    EXPECT_GT(boxes, 0);
}

TEST_F(BattleTest, EachShotPlacesItsGunSoundIndicatorAnew) {
    const auto own = sim::TransformUtils::Position(Frame(), self);
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foe = entity;
    sim::TransformUtils::SetPosition(Frame(), foe, own + ToSim({0, 0, -30})); // out of sight
    float places[2] = {};
    for (const int i : {0, 1}) {
        Frame().Get<sim::WeaponContainer>(foe).GunSoundTick = 0;
        sim::WeaponUtils::MarkGunSound(Frame(), foe, own + ToSim({i == 0 ? -15.f : 15.f, 0, -20}));
        Play(1);
        for (const auto* sign : UISignalControl::Find()->gunTran->AllBelow<UIGunSoundItem>())
            if (sign->Owner().IsActive() && sign->Entity == foe) places[i] = sign->Owner().Rect->Position.x;
    }
    EXPECT_LT(places[0], -100);
    EXPECT_GT(places[1], 100);
}

TEST_F(HudTest, BothMapsShowFruitAndBaskets) {
    app.Frame(0);
    OfflineBattleScene battle({.Map = "Orchard", .Players = 10});
    for (int i = 0; i < 900 && VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming; ++i) app.Frame(0.1);
    app.Frame(0.1);
    EXPECT_EQ(Shown(engine::Scene::Find("Goals")), 5);
}

TEST_F(HudTest, IndicatorsOfNeighbouringTeamMatesDontOverlap) {
    app.Frame(0);
    OfflineBattleScene battle({.Map = "Orchard", .Players = 10});
    for (int i = 0; i < 900 && VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming; ++i) app.Frame(0.1);
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto* panel = engine::Scene::Find("Signals")->Get<UISignalControl>();
    const auto far = frame.Get<lockstep::Pose3D>(self).Position + lockstep::FixedVector3(40, 0, 3);
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (entity != self) frame.Get<lockstep::Pose3D>(entity).Position = far;
    app.Frame(0.1);
    std::vector<glm::vec2> places;
    for (const auto* mate : panel->teamFootTran->AllBelow<UITeamFootItem>())
        places.push_back(mate->Owner().Get<UIFootItem>()->Target());
    EXPECT_EQ(places.size(), 4u);
    for (size_t i = 0; i < places.size(); ++i)
        for (size_t j = 0; j < i; ++j) EXPECT_GT(glm::distance(places[i], places[j]), 46) << i << " and " << j;

    // While the teammates move among each other, their indicators rarely swap places.
    int jumps = 0;
    std::map<const UIFootItem*, glm::vec2> before;
    for (int i = 0; i < 300; ++i) {
        float turn = 0.02f * float(i);
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (entity != self)
                frame.Get<lockstep::Pose3D>(entity).Position = far + ToSim(glm::vec3(0, 0, 3 * std::sin(turn++)));
        app.Frame(1 / 30.);
        for (const auto* mate : panel->teamFootTran->AllBelow<UITeamFootItem>()) {
            const auto* sign = mate->Owner().Get<UIFootItem>();
            const auto [known, isNew] = before.try_emplace(sign, sign->Target());
            jumps += glm::distance(std::exchange(known->second, sign->Target()), sign->Target()) > 60;
        }
    }
    EXPECT_LT(jumps, 60);
}

TEST_F(HudTest, ControlsDontCoverTheIndicatorsOfTeamMates) {
    app.Frame(0);
    OfflineBattleScene battle({.Players = 0, .Mode = 2});
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
    sim::Frame& frame = *VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto own = frame.Get<lockstep::Pose3D>(self).Position;
    const auto* panel = engine::Scene::Find("Signals")->Get<UISignalControl>();
    const engine::Object& stick = *engine::Scene::Find("MoveBack");
    int signs = 0;
    for (int angle = 0; angle < 720; angle += 10) {
        engine::Input::SetUsesTouch(angle < 360);
        const float turn = glm::radians(float(angle));
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (entity != self && CameraFollow::IsFlag(sim::SquadUtils::Flag(frame, entity), true))
                frame.Get<lockstep::Pose3D>(entity).Position =
                    own + ToSim(glm::vec3(std::cos(turn), 0, std::sin(turn)) * 40.f);
        for (int i = 0; i < 3; ++i) app.Frame(1e-4); // without a tick
        for (const auto* mate : panel->teamFootTran->AllBelow<UITeamFootItem>()) {
            const glm::vec2 at = engine::LocalToScreen(panel->Owner(), mate->Owner().Get<UIFootItem>()->Target());
            const engine::Object* over = engine::Pointers::At(at);
            EXPECT_TRUE(!over || over->Name == "Move") << over->Name << " at " << angle; // Move: the area of the stick
            const bool isInStick = engine::BoxOf(stick).Contains(engine::ScreenToLocal(stick, at));
            EXPECT_FALSE(isInStick && engine::Input::UsesTouch()) << angle;
            ++signs;
        }
    }
    EXPECT_GT(signs, 72);
}

} // namespace client
