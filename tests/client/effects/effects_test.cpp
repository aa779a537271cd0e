#include <algorithm>

#include "client/bridge/numbers.h"
#include "client/effects/effect_controller.h"
#include "client/effects/electric_arc_weapon.h"
#include "client/effects/electric_link.h"
#include "client/effects/path_arrows.h"
#include "client/hud/ui_signal_control.h"
#include "client/tables/effect_asset_config.h"
#include "engine/render/ground_mark.h"
#include "engine/render/renderer.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "tests/client/hud/hud_test.h"

namespace client {

// Effects on a single model, without a battle.
struct EffectsTest : HudTest {
    static constexpr int Blast = 5001, Level = 7005; // 2 s and 1 s long
    engine::Ref<engine::Object> Model = &engine::NewObject("Model");
    engine::Object& Middle = engine::NewObject("Middle", Model.Get());
    EffectController& Effects = MakeController();

    EffectController& MakeController() {
        auto& made = Model->Add<EffectController>();
        made.m_TopMountPoint = made.m_MiddleMountPoint = made.m_BottomMountPoint = &Middle;
        return made;
    }
    void TearDown() override {
        if (Model) Model->Destroy();
        HudTest::TearDown();
    }
    static sim::EffectInst Inst(int effect, int number) {
        sim::EffectInst inst;
        inst.EffectId = effect;
        inst.SrcInstId = number;
        return inst;
    }
    void Play(float seconds) {
        for (int i = 0; i < int(seconds * 30 + 0.5f); ++i) app.Frame(1 / 30.);
    }
    int Shown() const { return int(Middle.Children().size()); }
};

TEST_F(EffectsTest, EqualEffectsEndSeparatelyAndTheirObjectsAreReused) {
    for (int number : {1, 2}) Effects.AddEffectAsync({}, Inst(Blast, number), 1, {});
    Play(0.5f);
    ASSERT_EQ(Shown(), 2);
    const engine::Ref<engine::Object> first = Effects.GetEffectObj(Inst(Blast, 1)),
                                      second = Effects.GetEffectObj(Inst(Blast, 2));
    ASSERT_TRUE(first && second && first != second);
    Effects.RemoveEffect({}, Inst(Blast, 1));
    EXPECT_EQ(Shown(), 1);
    EXPECT_FALSE(first->IsActiveInScene());
    EXPECT_EQ(Effects.GetEffectObj(Inst(Blast, 2)), second.Get());
    EXPECT_TRUE(second->IsActiveInScene());
    Effects.AddEffectAsync({}, Inst(Blast, 3), 1, {});
    Play(0.1f);
    EXPECT_EQ(Effects.GetEffectObj(Inst(Blast, 3)), first.Get());
}

TEST_F(EffectsTest, GroundMarksFadeOut) {
    for (const int effect : {Blast, 5003, 4313, 8009}) { // scorch, tar, a crater, a hole
        Effects.AutoEffectAsync({}, Inst(effect, 1), 1, {});
        int strongest = 0, last = 0;
        for (int i = 0; i < 30 * 8; ++i) {
            app.Frame(1 / 30.);
            for (const auto* mark : Middle.AllBelow<engine::GroundMark>())
                if (mark->size.x > 2) strongest = std::max(strongest, last = mark->color.A);
        }
        EXPECT_GT(strongest, 100) << effect;
        EXPECT_LT(last, 30) << effect;
        EXPECT_EQ(Shown(), 0);
    }
}

TEST_F(EffectsTest, EffectsRemovedWhileLoadingNeverShow) {
    Effects.AddEffectAsync({}, Inst(4312, 1), 1, {});
    Effects.RemoveEffect({}, Inst(4312, 1));
    Play(0.5f);
    EXPECT_EQ(Shown(), 0);
}

// Many callers use the same SrcInstId for all their effects.
TEST_F(EffectsTest, AnEffectsTimerDoesNotEndALaterOne) {
    Effects.AutoEffectAsync({}, Inst(Blast, 1), 1, {});
    Play(1.5f);
    Effects.AutoEffectAsync({}, Inst(Blast, 1), 1, {});
    Play(1);
    EXPECT_EQ(Shown(), 1);
    Play(1.5f);
    EXPECT_EQ(Shown(), 0);
}

TEST_F(EffectsTest, DestroyingAModelKeepsThePoolIntact) {
    Effects.AddEffectAsync({}, Inst(Level, 1), 1, {});
    Play(0.2f);
    ASSERT_EQ(Shown(), 1);
    Model->Destroy();
    app.Frame(0);
    engine::Object& next = engine::NewObject("Next");
    auto& effects = next.Add<EffectController>();
    effects.m_MiddleMountPoint = &next;
    for (int number = 1; number <= 6; ++number) effects.AddEffectAsync({}, Inst(Level, number), 1, {});
    Play(0.2f);
    EXPECT_EQ(next.Children().size(), 6u);
    next.Destroy();
}

// Fire or light on a hidden character must not reveal it, at any frame rate.
TEST_F(EffectsTest, HideWithTheirModel) {
    for (const double seconds : {1 / 30., 1 / 60., 1 / 144.}) {
        Effects.SetStealthAlpha(1, true);
        EXPECT_TRUE(Middle.IsActive());
        Effects.SetStealthAlpha(0, false);
        for (double gone = 0; gone < 1.5; gone += seconds) app.Frame(seconds);
        EXPECT_FALSE(Middle.IsActive());
        EXPECT_EQ(Effects.RealAlpha(), 0);
    }
}

// An effect makes a respawned character translucent at first, but must not reveal a hidden one.
TEST_F(EffectsTest, StealthEffectsNeverRevealHiddenCharacters) {
    constexpr int ComesBack = 8001; // 0.6 s long
    for (const float alpha : {1.f, 0.2f, 0.f}) {
        Effects.SetStealthAlpha(alpha, true);
        Effects.AutoEffectAsync({}, Inst(ComesBack, 1), 1, {});
        Play(0.3f);
        EXPECT_EQ(Effects.RealAlpha(), std::min(alpha, 0.2f));
        Play(0.6f);
        EXPECT_EQ(Effects.RealAlpha(), alpha);
    }
}

// The link's object is one unit long along its X axis.
TEST_F(EffectsTest, ALinkReachesFromEndToEnd) {
    engine::Object& other = engine::NewObject("Other");
    engine::Object& beam = engine::NewObject("Beam");
    Model->Position = {1, 0, 2};
    other.Position = {4, 1, -5};
    auto& link = beam.Add<ElectricLink>();
    link.m_Self = Model;
    link.m_Target = &other;
    app.Frame(1 / 30.);
    glm::vec3 ends[] = {beam.ToWorld({-0.5f, 0, 0}), beam.ToWorld({0.5f, 0, 0})};
    if (glm::distance(ends[0], other.Position) < 1) std::swap(ends[0], ends[1]);
    EXPECT_LT(glm::distance(ends[0], Model->Position), 1e-3f);
    EXPECT_LT(glm::distance(ends[1], other.Position), 1e-3f);
    other.Destroy();
    beam.Destroy();
}

// Lightning reaches its end, and leaves sparks there.
TEST_F(EffectsTest, AnArcReachesItsTarget) {
    engine::Object& weapon = engine::NewObject("Weapon");
    engine::Object &bolt = engine::NewObject("Bolt", &weapon), &hit = engine::NewObject("Hit", &weapon);
    auto& arc = weapon.Add<ElectricArcWeapon>();
    arc.m_ElectricArcs = {&bolt};
    arc.m_ElectricHit = &hit;
    arc.m_UsePos = arc.m_NoTargetRandom = true;
    arc.m_TargetPos = {3, 1, 6};
    arc.m_ScaleCorrect = 1;
    app.Frame(1 / 30.);
    arc.Fire({});
    app.Frame(1 / 30.);
    EXPECT_LT(glm::distance(bolt.ToWorld({0.5f, 0, 0}), arc.m_TargetPos), 1e-3f);
    EXPECT_LT(glm::distance(bolt.ToWorld({-0.5f, 0, 0}), weapon.Position), 1e-3f);
    Play(0.6f);
    EXPECT_FALSE(arc.IsShown() || bolt.IsActive());
    EXPECT_TRUE(hit.IsActive());
    EXPECT_LT(glm::distance(hit.WorldPosition(), arc.m_TargetPos), 1e-3f);
    weapon.Destroy();
}

// In the yard, arrows lead from each corner to the guns. Those behind the player are hidden, and shown again when the
// player goes back.
TEST_F(HudTest, GuidesHideArrowsThatThePlayerHasPassed) {
    OfflineBattleScene battle({.Map = "Yard", .Players = 1});
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    const auto guides = engine::Scene::Find("Guides")->AllBelow<ScanGlowController>();
    ASSERT_FALSE(guides.empty());
    const auto stand = [&](glm::vec3 at) { // moves the player, and returns the number of hidden arrows
        VorlanTools::GetFrameVerified()->Get<lockstep::Pose3D>(CameraFollow::Self()).Position = ToSim(at);
        for (int i = 0; i < 40; ++i) app.Frame(1 / 30.);
        return std::ranges::count_if(guides[0]->ArrowArr, [](auto& arrow) { return !arrow->Owner().IsActive(); });
    };
    const engine::Object& guide = guides[0]->Owner();
    EXPECT_EQ(stand(guide.ToWorld({0, 0, 0})), 0);
    EXPECT_EQ(stand(guide.ToWorld({0, 0, 4})), 2);
    EXPECT_EQ(stand(guide.ToWorld({0, 0, 0})), 0);
}

// The path out of the poison leads around a container.
TEST_F(HudTest, ArrowsLeadAroundObstacles) {
    OfflineBattleScene battle({.Map = "Harbour", .Players = 2});
    while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    engine::Scene::Find<UISignalControl>()->Owner().SetActive(false); // it would clear the target
    const glm::vec3 container(-76, 0, -66), end = container + glm::vec3(3, 0, 0);
    VorlanTools::GetFrameVerified()->Get<lockstep::Pose3D>(CameraFollow::Self()).Position =
        ToSim(container - glm::vec3(3, 0, 0));
    for (int i = 0; i < 30; ++i) {
        PathArrowController::SetTargetPoint(end);
        app.Frame(1 / 30.);
    }
    const auto& trail = *engine::Scene::Find<PathArrowController>();
    ASSERT_GT(trail.Count(), 2);
    for (int i = 0; i < trail.Count(); ++i) {
        const glm::vec3 away = glm::abs(trail.Arrows()[size_t(i)].Position - container);
        EXPECT_TRUE(away.x > 1.2f || away.z > 3) << i;
    }
    EXPECT_LT(glm::distance(trail.Arrows()[size_t(trail.Count() - 1)].Position, end), 1);
}

} // namespace client
