#include <map>

#include "client/hud/knapsack_control.h"
#include "client/hud/ui_map.h"
#include "client/input/desk_key.h"
#include "client/screens/ui_set.h"
#include "client/tables/game_mode_asset_config.h"
#include "engine/scene/scene.h"
#include "engine/ui/layout.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "tests/client/covered_buttons.h"
#include "tests/client/hud/hud_test.h"

namespace client {

// Plays each mode from the start until the player has died and watches others.
struct EveryMode : HudTest {
    void Play(float seconds) {
        for (int i = 0; i < int(seconds * 30); ++i) {
            if (sim::Frame* frame = VorlanTools::GetFrame(); frame && m_isSafe)
                if (auto* body = frame->TryGet<sim::Damageable>(CameraFollow::Self())) body->InvincibleTime = 2;
            app.Frame(1 / 30.);
        }
    }
    static std::string SharedKeys() { // controls that have the same key
        std::map<std::string, std::string> controls;
        std::string shared;
        for (const auto* key : engine::Scene::Find("MainUINode")->AllBelow<DeskKey>()) {
            if (!key->IsLive() || !engine::ShowsInScene(key->Owner())) continue;
            const auto [first, isNew] = controls.emplace(key->key, key->Owner().Path());
            if (!isNew) shared += key->key + ": " + first->second + ", " + key->Owner().Path() + "\n";
        }
        return shared;
    }
    void Look(const char* when) {
        Play(0.7f); // until opening animations have ended
        EXPECT_EQ(CoveredButtons(), "") << when;
    }
    void PutThingsInReach(sim::Frame& frame) {
        const auto at = frame.Get<lockstep::Pose3D>(CameraFollow::Self()).Position.XZ();
        const int weapons[] = {13003, 14001, 14002, 16001, 12002, 13001};
        for (int i = 0; i < int(std::size(weapons)); ++i)
            sim::FrameExtensions::AddPropNode(frame, at, {.InstId = 9000 + i, .PropId = weapons[i], .Value = 20});
    }
    void Fall(sim::Frame& frame) {
        const lockstep::EntityHandle self = CameraFollow::Self();
        m_isSafe = false;
        for (int i = 0; i < 2; ++i) { // players with teammates are knocked down first
            auto& body = frame.Get<sim::Damageable>(self);
            body.InvincibleTime = 0;
            for (auto [entity, avatar] : frame.All<sim::Avatar>())
                if (entity != self)
                    sim::CombatUtils::ReceiveDamage(frame, self, {sim::HarmSource::Weapon, 99999, false, {}, entity}, 0,
                                                    0, true);
            Look("knocked down or dead");
        }
    }
    bool m_isSafe = true;
};

TEST_F(EveryMode, NoButtonIsCovered) {
    std::vector<OfflineBattleOptions> battles{{.Map = "Yard", .Players = 1}};
    for (const GameModeData& mode : GameModeAssetConfig::Instance().modes)
        battles.push_back({.Players = 0, .Mode = mode.id});
    for (const OfflineBattleOptions& each : battles) {
        SCOPED_TRACE("mode " + std::to_string(each.Mode));
        m_isSafe = true;
        app.Frame(0);
        OfflineBattleScene battle(each);
        Look("while the battle loads");
        for (int i = 0; i < 20 && VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming; ++i) {
            Play(2);
            if (i % 4 == 0) Look("before the fight");
        }
        ASSERT_EQ(VorlanTools::GetFrame()->GameStatus(), sim::GameStatus::Gaming);
        Play(5);
        ASSERT_TRUE(engine::Scene::Find("InputNode")) << "the battle has no controls; see the log above";
        Look("at the start");
        PutThingsInReach(*VorlanTools::GetFrame());
        Look("with items in reach");
        EXPECT_EQ(SharedKeys(), "");
        KnapsackControl::Open();
        Look("with the backpack");
        UIMap::Show();
        Look("with the map");
        UIMap::Hide();
        Look("with the map closed again");
        if (each.Mode) Fall(*VorlanTools::GetFrame());
    }
}

} // namespace client
