#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <set>

#include "client/bridge/battle_state.h"
#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/prop_skin_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "client/views/player_view.h"
#include "common/content.h"
#include "engine/animation/animator.h"
#include "engine/app/application.h"
#include "engine/render/renderer.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/sim_game.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/content_folder.h"

namespace client {

// Each player's character has a view of its own near its position, and RoomData.
static void CheckViews() {
    sim::Frame& frame = *VorlanTools::GetFrame();
    std::set<const EntityViewBase*> seen;
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        const EntityViewBase* view = EntityViewUpdaterPool::ViewOf(entity);
        ASSERT_TRUE(view);
        EXPECT_EQ(view->EntityHandle, entity);
        EXPECT_TRUE(seen.insert(view).second) << "two characters share a view";
        const glm::vec3 at = ToScene(frame.Get<lockstep::Pose3D>(entity).Position);
        EXPECT_LT(glm::distance(view->Owner().Position, at), 2.5f)
            << "the view may be ahead by this distance in a dash";
        const RoomData* data = RoomData::GetData(entity);
        ASSERT_TRUE(data);
        EXPECT_EQ(data->UserId, avatar->UserId);

        // Its animation matches its state, and a dead one has a death mark.
        const PlayerView* shown = PlayerView::GetView(entity);
        ASSERT_TRUE(shown && shown->PlayerAcUpdater());
        const auto* fsm = frame.TryGet<sim::CombatFsm>(entity);
        const engine::Animator& animator = *shown->PlayerAcUpdater()->animator;
        const bool isDead = fsm && fsm->State == sim::CombatState::Death;
        if (animator.Owner().IsActiveInScene()) {
            EXPECT_EQ(animator.Get(engine::IdOfParameter("Dead")) != 0, isDead);
        }
        EXPECT_TRUE(!fsm || fsm->State != sim::CombatState::Attack ||
                    animator.Get(engine::IdOfParameter("Aiming")) != 0);
        const int32_t deathTick = frame.Get<sim::KdaRecord>(entity).DeadTic;
        if (isDead && deathTick > 0 && frame.Number() > deathTick + 15) {
            const engine::Ref<engine::Object>& mark = shown->Model()->deathNode;
            EXPECT_TRUE(mark->IsActiveInScene());
            ASSERT_EQ(mark->Children().size(), 1u);
            EXPECT_EQ(mark->Children()[0]->Name, shown->Model()->body->model + "'s mark")
                << "each hero needs a mark in Things.json, and its name in BattleAssetConfig.battleModels";
        }

        // Its model has the right skin and weapon.
        const PlayerView* player = PlayerView::GetView(entity);
        ASSERT_TRUE(player && player->Model() && player->Weapon());
        const int32_t skin = avatar->SkinId != 0 ? avatar->SkinId : avatar->AvatarId * 100 + 1;
        EXPECT_TRUE(SkinAssetConfig::GetSkinData(skin).name.starts_with(player->Model()->body->model));
        if (const int32_t weapon = player->Weapon()->WeaponId(); weapon != 0) {
            EXPECT_EQ(weapon, sim::WeaponUtils::Weapon(frame.Get<sim::WeaponContainer>(entity)).WeaponId);
            EXPECT_EQ(player->RightMountPoint()->Children().size(), 1u);
        }
    }
    for (auto [entity, npc] : frame.All<sim::Npc>()) EXPECT_FALSE(RoomData::GetData(entity));
}

TEST(BattleViews, ShowAllCharactersAndAreDeletedAfterwards) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    const size_t renderers = engine::Renderer::Live.size();
    for (int round = 0; round < 3; ++round) {
        {
            OfflineBattleScene battle({.Players = 22, .Seed = 3 + round, .Steered = false});
            for (int i = 0; i < 30 * 60; ++i) {
                app.Frame(1 / 30.);
                if (i % 90 != 89) continue;
                CheckViews();
                const lockstep::EntityHandle own = CameraFollow::Self();
                EXPECT_EQ(VorlanTools::GetFrame()->Get<sim::InputLink>(own).Player,
                          VorlanTools::GetVorlanGame()->LocalPlayers().front());
                const auto* fsm = VorlanTools::GetFrame()->TryGet<sim::CombatFsm>(own);
                EXPECT_TRUE(!fsm || fsm->State == sim::CombatState::Death || CameraFollow::IsFollowSelf());
            }
        }
        app.Frame(1 / 30.);
        EXPECT_EQ(engine::Renderer::Live.size(), renderers);
        EXPECT_FALSE(EntityViewUpdaterPool::Instance());
        EXPECT_FALSE(VorlanTools::GetFrameVerified());
    }
}

// Pooled views are reused for other characters, with their skins and weapons.
TEST(BattleViews, ShowTheNewCharacterWhenReused) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    OfflineBattleScene battle({.Players = 22, .Seed = 3, .Steered = false});
    for (int i = 0; i < 30 * 60; ++i) app.Frame(1 / 30.);
    sim::Frame& frame = *VorlanTools::GetFrame();
    std::vector<std::pair<lockstep::EntityHandle, lockstep::EntityView>> shown;
    for (auto [entity, avatar] : frame.All<sim::Avatar>())
        shown.emplace_back(entity, frame.Get<lockstep::EntityView>(entity));
    std::map<const EntityViewBase*, lockstep::EntityHandle> owners;
    for (const auto& [entity, view] : shown) {
        owners[EntityViewUpdaterPool::ViewOf(entity)] = entity;
        frame.Remove<lockstep::EntityView>(entity);
    }
    for (int i = 0; i < 10; ++i) app.Frame(1 / 30.);
    EXPECT_TRUE(PlayerView::Views.empty());
    std::rotate(shown.begin(), shown.begin() + 7, shown.end());
    for (const auto& [entity, view] : shown) frame.Set(entity, view);
    for (int i = 0; i < 30; ++i) app.Frame(1 / 30.);
    int changed = 0;
    for (const auto& [entity, view] : shown) {
        const auto former = owners.find(EntityViewUpdaterPool::ViewOf(entity));
        changed += former != owners.end() && former->second != entity;
    }
    EXPECT_GT(changed, 10);
    CheckViews();
}

TEST(BattleViews, DissolveDeadCharactersUntilTheyRespawn) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Views", .Headless = true});
    OfflineBattleScene battle({.Map = "Quarry", .Players = 2, .Steered = false});
    const auto frame = [] { return VorlanTools::GetFrameVerified(); };
    while (frame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    const lockstep::EntityHandle self = CameraFollow::Self();
    const auto& look =
        *EntityViewUpdaterPool::ViewOf(self)->Owner().GetBelow<engine::CharacterModel>(engine::Which::All);
    const auto play = [&](int ticks) {
        while (ticks-- > 0) app.Frame(1 / 30.);
    };
    play(10);
    sim::HarmInfo harm;
    harm.Val = 100000;
    harm.SourceEntity = self;
    sim::CombatUtils::ReceiveDamage(*frame(), self, harm);
    play(60);
    ASSERT_EQ(frame()->Get<sim::CombatFsm>(self).State, sim::CombatState::Death);
    EXPECT_TRUE(look.castShadows);
    play(50);
    EXPECT_FALSE(look.castShadows) << "a dissolved model has no shadow";
    play(60);
    ASSERT_NE(frame()->Get<sim::CombatFsm>(self).State, sim::CombatState::Death);
    EXPECT_TRUE(look.castShadows);
}

TEST(BattleViews, HaveMountPointsInBothHands) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Title = "Views", .Headless = true});
    OfflineBattleScene battle({.Map = "Quarry", .Players = 2, .Steered = false});
    while (VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    const Object& hero = EntityViewUpdaterPool::ViewOf(CameraFollow::Self())->Owner();
    const auto& effects = *hero.Get<EffectController>();
    const Object *left = effects.GetMountPoint(EffectMountPoint::LeftHand),
                 *right = effects.GetMountPoint(EffectMountPoint::RightHand);
    ASSERT_TRUE(left && right);
    for (const Object* hand : {left, right})
        EXPECT_NEAR(glm::distance(hand->WorldPosition(), hero.ToWorld({0, 0.9f, 0})), 0.6f, 0.4f);
    EXPECT_GT(glm::distance(left->WorldPosition(), right->WorldPosition()), 0.1f);
}

// Before the fight the camera flies down to the player's character, and health bars are hidden. Then it follows the
// character, and the bars are visible.
TEST(BattleViews, BeginWithACameraFlight) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    OfflineBattleScene battle({.Players = 4, .Seed = 3});
    float highest = 0, last = 0;
    bool hidBars = false;
    for (int i = 0; i < 30 * 20; ++i) {
        app.Frame(1 / 30.);
        last = CameraFollow::Instance->CameraPosition().y;
        if (CameraFollow::NeedUpdate) continue;
        highest = std::max(highest, last);
        hidBars |= !BattleState::BarsShow;
    }
    EXPECT_GT(highest, 30);
    EXPECT_LT(last, 20);
    EXPECT_TRUE(hidBars && BattleState::BarsShow && CameraFollow::NeedUpdate);
}

// The first battles fill pools, which stay. Later battles must not add to them.
TEST(BattleViews, DoNotLeakOverFiftyBattles) {
    common::SetContentFolder(SourceContentFolder);
    engine::Application app({.Headless = true});
    size_t renderers = 0, subscriptions = 0;
    for (int round = 0; round < 50; ++round) {
        {
            OfflineBattleScene battle({.Players = 22, .Seed = 3, .Steered = false});
            for (int i = 0; i < 30 * (round < 5 ? 20 : 1); ++i) app.Frame(1 / 30.);
            EXPECT_GT(PlayerView::Views.size(), 0u);
        }
        app.Frame(1 / 30.);
        EXPECT_TRUE(PlayerView::Views.empty());
        const size_t now = lockstep::SimEventDispatcher::SubscriptionCount(), left = engine::Renderer::Live.size();
        if (round > 5) { // the first, longer battles end with other panels open
            EXPECT_LE(now, subscriptions) << round;
            EXPECT_LE(left, renderers) << round;
        }
        subscriptions = now;
        renderers = left;
    }
}

} // namespace client
