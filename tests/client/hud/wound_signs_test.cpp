#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/view_tools.h"
#include "client/tables/battle_asset_config.h"
#include "engine/app/device.h"
#include "engine/scene/scene.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "lockstep/session/dispatcher.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/prototype_config.h"
#include "tests/client/hud/hud_test.h"

namespace client {

// Who is hurt sees what did it, not what its maker holds in his hand.
TEST_F(BattleTest, WoundsShowWhatHurts) {
    sim::Frame& frame = Frame();
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (entity != self) foe = entity;
    auto& arms = frame.Get<sim::WeaponContainer>(foe);
    for (sim::WeaponInst* gun : {&arms.First, &arms.Second, &arms.Default}) gun->WeaponId = 12001;
    const lockstep::FixedVector3 place = sim::TransformUtils::Position(frame, self);
    const lockstep::EntityHandle jar = frame.Create(sim::PrototypeConfig::GetPrototype("Thrown"));
    sim::TransformUtils::SetPosition(frame, jar, place);
    sim::TacticalProp thrown;
    thrown.Id = 23001;
    thrown.CreateTime = frame.Number();
    thrown.LandingTime = frame.Number() + 300;
    thrown.Initiator = foe;
    frame.Set(jar, thrown);
    Play(2);
    struct {
        sim::HarmSource Source;
        const char* Picture;
        bool HasSide;
    } cases[] = {{sim::HarmSource::TacticalProp, "TarJar", false},
                 {sim::HarmSource::Buff, "Flame", false},
                 {sim::HarmSource::Poison, "Poison", false},
                 {sim::HarmSource::Weapon, "Pistol", true}};
    const engine::Object* signs = engine::Scene::Find("Wounds");
    ASSERT_TRUE(signs);
    for (const auto& each : cases) {
        sim::EventAvatarPropertyChange harm;
        harm.Source = foe;
        harm.Target = CameraFollow::Followed();
        harm.Type = sim::RecoverType::Health;
        harm.Val = -10;
        harm.HarmSource = each.Source;
        lockstep::SimEventDispatcher::Deliver(harm);
        int shown = 0;
        for (const engine::Object* sign : signs->Children())
            if (sign->IsActive() && sign->Find("Icon")->Get<engine::Image>()->sprite == each.Picture) {
                ++shown;
                EXPECT_EQ(sign->Find("Turn")->IsActive(), each.HasSide) << each.Picture;
            }
        EXPECT_EQ(shown, 1) << each.Picture;
    }
    for (const sim::NpcData& monster : sim::NpcConfig::NpcLookup())
        EXPECT_TRUE(BattleAssetConfig::Instance().GetSprite("Npc_" + std::to_string(monster.Id))) << monster.Name;
}

// Neither hides what the fight is about: him or the one who shoots.
TEST_F(BattleTest, WoundsLeaveBothInSight) {
    sim::Frame& frame = Frame();
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        if (entity != self) foe = entity;
    const engine::Object* signs = engine::Scene::Find("Wounds");
    ASSERT_TRUE(signs);
    const auto isLeftFree = [&](lockstep::EntityHandle entity, glm::vec2 sign) {
        const glm::vec3 place = EntityViewUpdaterPool::ViewOf(entity)->Owner().WorldPosition();
        return glm::distance(UIViewTools::GetViewPoint(*signs, place + glm::vec3(0, 1, 0)), sign) > 80;
    };
    for (const float way : {1.5f, 2.5f, 3.5f, 4.5f, 5.5f})
        for (const glm::vec2 side : {glm::vec2(way, 0), glm::vec2(0, way), glm::vec2(0, -way)}) {
            sim::TransformUtils::SetPosition(
                frame, foe, sim::TransformUtils::Position(frame, self) + ToSim(glm::vec3(side.x, 0, side.y)));
            Play(10);
            sim::EventAvatarPropertyChange harm;
            harm.Source = foe;
            harm.Target = CameraFollow::Followed();
            harm.Type = sim::RecoverType::Health;
            harm.Val = -10;
            harm.HarmSource = sim::HarmSource::Weapon;
            lockstep::SimEventDispatcher::Deliver(harm);
            int shown = 0;
            for (const engine::Object* sign : signs->Children()) {
                if (!sign->IsActive()) continue;
                ++shown;
                EXPECT_TRUE(isLeftFree(foe, sign->Rect->Position)) << side.x << ", " << side.y;
                EXPECT_TRUE(isLeftFree(self, sign->Rect->Position)) << side.x << ", " << side.y;
                EXPECT_LT(std::abs(sign->Rect->Position.y), engine::SizeOf(*signs).y / 2) << side.x << ", " << side.y;
            }
            EXPECT_GE(shown, 1);
        }
}

// Whoever stands still beside somebody else is soon hit.
TEST_F(BattleTest, WoundsAreFelt) {
    struct Felt : engine::Device::Vibration {
        std::string& Log;
        explicit Felt(std::string& log) : Log(log) {}
        void Vibrate() override {}
        void Play(engine::Haptic pattern) override { Log += pattern == engine::Haptic::MediumImpact ? "hit " : ""; }
        void Pulse(float strength, float) override { Log += strength == 1 ? "end " : ""; }
    };
    std::string felt;
    engine::Device::SetVibration(std::make_unique<Felt>(felt));
    for (int frames = 0; frames < 6000 && felt.find("end") == felt.npos; frames += 10) {
        if (frames % 300 == 0)
            for (auto [entity, avatar] : Frame().All<sim::Avatar>())
                if (entity != self && Frame().Get<sim::CombatFsm>(entity).State != sim::CombatState::Death)
                    sim::TransformUtils::SetPosition(Frame(), entity,
                                                     sim::TransformUtils::Position(Frame(), self) + ToSim({3, 0, 0}));
        Play(10);
    }
    engine::Device::SetVibration(nullptr);
    EXPECT_NE(felt.find("hit"), felt.npos);
    EXPECT_NE(felt.find("end"), felt.npos);
}

} // namespace client
