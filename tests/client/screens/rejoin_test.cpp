#include <glm/geometric.hpp>
#include <utility>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/effects/effect_controller.h"
#include "client/hud/ui_info_control.h"
#include "client/screens/mode_waiting.h"
#include "client/screens/ui_combat_control.h"
#include "client/screens/ui_reward_watch_control.h"
#include "client/screens/ui_versus_watch_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/views/prop_views.h"
#include "client/widgets/duv_text.h"
#include "common/log.h"
#include "engine/render/renderer.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "lockstep/session/sim_game.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/combat/buff_main_system.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/reward_system.h"
#include "sim/model/events.h"
#include "sim/model/kda.h"
#include "sim/tables/birth_config.h"
#include "sim/tables/npc_config.h"
#include "sim/tables/prototype_config.h"
#include "tests/client/hud/hud_test.h"

// Players who rejoin a running battle have missed all earlier events.
namespace client {

// A rejoining client starts the camera's flight to the hero when the other clients have finished it.
TEST_F(ModeTest, ARejoinAtTheStartOfTheFightShowsTheHero) {
    for (const int mode : {3, 4}) {
        SCOPED_TRACE(mode);
        battle.reset();
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Players = 0, .Mode = mode});
        do {
            UIRewardLoadControl::Remove();
            UIVersusLoad::Remove();
            Play(1);
        } while (sim::FrameExtensions::BanTicks(Frame()) < sim::BirthConfig::BanInteractTime1 - 30);
        while (Frame().GameStatus() != sim::GameStatus::Gaming) Play(1);
        Play(30);
        EXPECT_LT(glm::distance(CameraFollow::Instance->CameraPosition(), CameraFollow::Instance->PlaceOverSelf()), 3);
    }
}

// Sets which character is the local player's. A rejoining client doesn't know it at first, and has no rank until then.
struct Own : FollowedEntity {
    static void Is(lockstep::EntityHandle entity) { BecomeSelf(*VorlanTools::GetFrameVerified(), entity); }
};
TEST_F(BattleTest, ARejoinAfterDeathShowsTheRank) {
    auto& health = Frame().Get<sim::Damageable>(self);
    health.Health = health.ReplyHealth = 0;
    Play(10);
    auto& result = Frame().Get<sim::KdaRecord>(self).ResultData;
    const auto known = std::exchange(result, {});
    ASSERT_NE(known.Rank, 0);
    engine::Object& anew = engine::NewObject("Anew");
    anew.SetActive(false);
    engine::Instantiate(UICombatControl::Instance->Owner(), &anew);
    UICombatControl::Remove();
    Play(1);
    Own::Is({});
    anew.SetActive(true);
    Play(2);
    Own::Is(self);
    result = known;
    Play(5);
    EXPECT_TRUE(UIWatchControl::Find()->defeatedNode->IsActive());
}

// A client without a connection misses the events in between.
TEST_F(ModeTest, AResyncRemovesAnOutdatedHint) {
    Begin(4);
    ASSERT_TRUE(UIInfoControl::Instance->tip->Owner().IsActive());
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const std::vector<std::byte> now = game.VerifiedFrame()->Serialize();
    game.LoadSnapshot(now);
    Play(2);
    EXPECT_FALSE(UIInfoControl::Instance->tip->Owner().IsActive());
}

// The effects above a character follow the current state.
TEST_F(ModeTest, AResyncUpdatesTheEffectsOfCharacters) {
    Begin(3);
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foe = entity;
    auto& effects = *EntityViewUpdaterPool::ViewOf(foe)->Owner().Get<EffectController>();
    const sim::EffectInst burning{5006, 0, 1, {}, {}}, crown{5016, 0, 0, {}, {}}, ice{5013, 0, 0, {}, {}};
    effects.AddEffectAsync(foe, burning, 1, {});
    Play(5);
    ASSERT_TRUE(effects.GetEffectObj(burning));
    Frame().Get<sim::KdaRecord>(foe).CurrData.IsBountyTarget = true;
    sim::BuffMainSystem::AddBuff(Frame(), self, foe, 211, 30);
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const std::vector<std::byte> now = game.VerifiedFrame()->Serialize();
    game.LoadSnapshot(now);
    Play(5);
    EXPECT_FALSE(effects.GetEffectObj(burning));
    EXPECT_TRUE(effects.GetEffectObj(crown));
    EXPECT_TRUE(effects.GetEffectObj(ice)) << "the foe is still frozen";
    Frame().Get<sim::KdaRecord>(foe).CurrData.IsBountyTarget = false;
    Play(40);
    EXPECT_FALSE(effects.GetEffectObj(crown));
    EXPECT_FALSE(effects.GetEffectObj(ice));
}

TEST_F(ModeTest, ABountyTargetHasOneCrownAtAnyScore) {
    Begin(3);
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) foe = entity;
    int crowns = 0;
    lockstep::SimEventDispatcher::Subscribe<sim::EventEffectEvent>(&crowns, [&](sim::EventEffectEvent& event) {
        if (event.EffectInst.EffectId == 5016) crowns += event.EventType == sim::EffectEventType::Add ? 1 : -1;
    });
    for (const int32_t score : {4, 7}) {
        Frame().Get<sim::KdaRecord>(foe).CurrData.RewardScore = score;
        Frame().Get<sim::RewardInfo>(Frame().Global()->PoisonCircleEntity).FirstScore = score;
        sim::RewardSystem::CheckBounty(Frame());
        Play(2);
        EXPECT_EQ(crowns, 1);
    }
    Defeat(foe);
    Play(5);
    EXPECT_EQ(crowns, 0);
    lockstep::SimEventDispatcher::UnsubscribeAll(&crowns);
}

// A bot's hero has no poses until the next tick.
TEST_F(ModeTest, AResyncBetweenTwoTicksKeepsAllViews) {
    BattleTest::Begin({.Players = 6, .Steered = false});
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const int64_t before = common::SimLog::ErrorCount();
    for (int i = 0; i < 60; ++i) {
        Play(10);
        game.LoadSnapshot(game.VerifiedFrame()->Serialize());
        app.Frame(0.001);
    }
    EXPECT_EQ(common::SimLog::ErrorCount(), before);
}

// In a wrong state, a handle or an id can belong to another thing than in the right one.
TEST_F(ModeTest, AResyncReplacesTheViewsOfOtherThings) {
    Begin(1);
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const std::vector<std::byte> before = game.VerifiedFrame()->Serialize();
    const auto place = [&](int away) {
        return Frame().Get<lockstep::Pose3D>(self).Position + lockstep::FixedVector3(away, 0, 0);
    };
    const auto monster = [&](int32_t id) {
        lockstep::FixedVector3 beside = place(3);
        return sim::NpcConfig::CreateNpc(Frame(), 1, id, 900, -1, &beside, {}, -1, 0);
    };
    const struct {
        std::function<lockstep::EntityHandle()> Create;
        const char* Model;
        int BoxAway;
    } states[] = {
        {[&] { return monster(4); }, "Dock crab", 1},
        {[&] { return monster(5); }, "Marsh hound", 2},
        {[&] { return Frame().Create(sim::PrototypeConfig::GetPrototype("Lobster pot")); }, "Lobster pot", 3},
    };
    lockstep::EntityHandle thing;
    int32_t box = 0;
    for (const auto& state : states) {
        SCOPED_TRACE(state.Model);
        game.LoadSnapshot(before);
        const lockstep::EntityHandle made = state.Create();
        const int32_t boxMade = sim::PropBoxUtils::GeneratePropBox(Frame(), place(state.BoxAway), 1, {}, 0);
        if (thing) {
            ASSERT_EQ(made, thing);
            ASSERT_EQ(boxMade, box);
        }
        thing = made;
        box = boxMade;
        const float boxX = ToFloat(place(state.BoxAway).X);
        Play(5);
        std::vector<std::string> models;
        ASSERT_TRUE(EntityViewUpdaterPool::ViewOf(thing));
        for (const auto* model : EntityViewUpdaterPool::ViewOf(thing)->Owner().AllBelow<engine::ModelRenderer>())
            models.push_back(model->model);
        EXPECT_TRUE(std::ranges::count(models, state.Model)) << testing::PrintToString(models);
        ASSERT_TRUE(PropBoxControl::GetView(box));
        EXPECT_FLOAT_EQ(PropBoxControl::GetView(box)->Owner().Position.x, boxX);
    }
}

// The watched player may have died while the client was disconnected.
TEST_F(ModeTest, AResyncStopsWatchingADeadPlayer) {
    Begin(1);
    Defeat(self);
    Play(5);
    CameraFollow::IsWatchOther = true;
    CameraFollow::FindNextFollow({});
    Play(2);
    const lockstep::EntityHandle watched = CameraFollow::Followed();
    ASSERT_NE(watched, self);
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    Frame().Get<sim::CombatFsm>(watched).State = sim::CombatState::Death;
    const std::vector<std::byte> later = game.VerifiedFrame()->Serialize();
    game.LoadSnapshot(later);
    Play(2);
    EXPECT_NE(CameraFollow::Followed(), watched);
}

// The battle may have ended while the client was disconnected.
TEST_F(ModeTest, ARejoinAfterTheEndShowsTheResult) {
    for (const int mode : {1, 3, 4}) {
        SCOPED_TRACE(mode);
        battle.reset();
        Begin(mode);
        lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
        const std::vector<std::byte> before = game.VerifiedFrame()->Serialize();
        Frame().GameEnd();
        const std::vector<std::byte> ended = game.VerifiedFrame()->Serialize();
        game.LoadSnapshot(before);
        Play(5);
        ASSERT_FALSE(BattleState::IsSelfEnd);
        game.LoadSnapshot(ended);
        Play(5);
        EXPECT_TRUE(UIWatchControl::IsShow || UIRewardWatchControl::IsShow || UIVersusWatchControl::IsShow);
        EXPECT_TRUE(BattleState::IsSelfEnd);
    }
}

} // namespace client
