#include "client/bridge/camera_follow.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/ui_kda_billboard.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/hud/ui_prop_show.h"
#include "client/hud/ui_weapon_item.h"
#include "client/input/ui_attack_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/widgets/duv_text.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/weapon_utils.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "tests/client/hud/hud_test.h"

namespace client {

using HudItemsTest = BattleTest;

static size_t ShownBelow(const Object& parent) {
    size_t count = 0;
    for (const Object* child : parent.Children()) count += child->IsActive();
    return count;
}

TEST_F(HudItemsTest, AThirdKillIsQueuedUntilTheOldestEntryEnds) {
    auto* feed = engine::Scene::Find("KillNews")->Get<UIKdaBillboard>();
    feed->SetEnabled(false); // removes the battle's own entries
    feed->SetEnabled(true);
    std::vector<lockstep::EntityHandle> others;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>())
        if (entity != self) others.push_back(entity);
    std::string first;
    for (size_t i = 0; i < 3; ++i) {
        sim::EventKdaBillboard kill;
        kill.Killer = self;
        kill.Victim = others[i];
        kill.HarmSource = sim::HarmSource::Weapon;
        feed->OnKdaBillboardEvent(kill);
        if (i == 0) first = feed->itemContent->GetBelow<UIKdaBillboardItem>()->deathNameText->text;
    }
    EXPECT_EQ(ShownBelow(*feed->itemContent), 2u);
    for (int i = 0; i < 11; ++i) app.Frame(0.1);
    EXPECT_EQ(ShownBelow(*feed->itemContent), 2u);
    for (Object* child : feed->itemContent->Children())
        if (child->IsActive()) {
            EXPECT_NE(child->Get<UIKdaBillboardItem>()->deathNameText->text, first);
        }
}

// In the crew mode the player is only knocked down; in the fruit fight they also die at once. The feed shows both.
TEST_F(ModeTest, TheFeedShowsKnockDownsAndDeaths) {
    for (const int mode : {2, 4}) {
        SCOPED_TRACE(mode);
        Begin(mode);
        auto* feed = engine::Scene::Find("KillNews")->Get<UIKdaBillboard>();
        feed->SetEnabled(false); // removes the battle's own entries
        feed->SetEnabled(true);
        Strike(self);
        int outs = 0, falls = 0;
        for (const auto* notice : feed->itemContent->AllBelow<UIKdaBillboardItem>()) {
            if (notice->deathNameText->text != RoomData::GetData(self)->Name) continue;
            outs += notice->killNode->IsActive();
            falls += notice->fallNode->IsActive();
        }
        EXPECT_EQ(outs, mode == 4);
        EXPECT_EQ(falls, 1);
        battle.reset();
    }
}

TEST_F(HudItemsTest, AWeaponSlotHighlightsLowAmmunition) {
    sim::KnapsackUtils::AddProp(Frame(), self, 14001, -1, 0, false);
    auto* slot = UIEquipmentControl::Instance->weapon1->Get<UIWeaponItem>();
    auto& hands = Frame().Get<sim::WeaponContainer>(self);
    const struct {
        int32_t Bullets, Clip;
        bool IsLow;
    } cases[] = {{3, 30, true}, {4, 30, false}, {1, 5, true}, {2, 5, false}};
    for (const auto& each : cases) {
        hands.First.BulletNum = each.Bullets;
        hands.First.ClipSize = each.Clip;
        slot->UpdateItem(Frame(), self, 1, hands.CurIndex);
        EXPECT_EQ(slot->numText->text.starts_with("<color=#f33c0b>"), each.IsLow) << each.Bullets << "/" << each.Clip;
    }
    hands.First.WeaponId = 0;
    slot->UpdateItem(Frame(), self, 1, hands.CurIndex);
    EXPECT_FALSE(slot->bulletNode->IsActive());
    EXPECT_FALSE(slot->markImg->IsActive());
    EXPECT_FALSE(slot->nameText->Owner().IsActive()) << "the gun is gone";
}

TEST_F(HudItemsTest, ThePistolsSlotShowsItsClipAndSelectsIt) {
    const auto* pistol = UIEquipmentControl::Instance->weapon0->Get<UIWeaponItem>();
    EXPECT_TRUE(pistol->markImg->IsActiveInScene());
    EXPECT_TRUE(pistol->numText->text.ends_with(">12")) << pistol->numText->text;
    sim::KnapsackUtils::AddProp(Frame(), self, 14001, -1, 0, false);
    Play(2);
    EXPECT_FALSE(pistol->markImg->IsActive());
    pistol->Owner().Get<engine::Button>()->Click();
    Play(40);
    EXPECT_TRUE(pistol->markImg->IsActive());
    EXPECT_EQ(sim::WeaponUtils::Weapon(Frame(), self).WeaponId, 12001);
}

TEST_F(HudItemsTest, TheSwitchButtonNeedsTwoFoundGuns) {
    const auto inHand = [this] { return sim::WeaponUtils::Weapon(Frame(), self).WeaponId; };
    const Object& change = *UIAttackControl::Instance->switchBtn;
    sim::KnapsackUtils::AddProp(Frame(), self, 14001, -1, 0, false);
    Play(2);
    EXPECT_EQ(inHand(), 14001);
    EXPECT_FALSE(change.IsActive()) << "there is no second gun";
    sim::KnapsackUtils::AddProp(Frame(), self, 13001, -1, 0, false);
    Play(2);
    ASSERT_TRUE(change.IsActive());
    change.Get<engine::Button>()->Click();
    Play(40);
    EXPECT_EQ(inHand(), 13001);
}

// An upgrade costs clips, and an icon over the hero confirms it. The price warns if no clip would be left.
TEST_F(HudItemsTest, TheButtonOnAGunUpgradesIt) {
    sim::KnapsackUtils::AddProp(Frame(), self, 14001, -1, 0, false);
    const auto* slot = UIEquipmentControl::Instance->weapon1->Get<UIWeaponItem>();
    const auto gun = [&] { return Frame().Get<sim::WeaponContainer>(self).First.WeaponId; };
    const int32_t before = gun();
    auto& bag = Frame().Get<sim::Knapsack>(self).BulletBagVal;
    bag = 10;
    Play(2);
    EXPECT_FALSE(slot->upgradeBtnNode->IsActive());
    for (const int32_t clips : {120, 150}) {
        bag = clips;
        Play(2);
        EXPECT_EQ(slot->upgradePrice->text, clips == 120 ? "<color=#ffa62e>120" : "<color=#ffffff>120");
    }
    ASSERT_TRUE(slot->upgradeBtnNode->IsActive());
    slot->upgradeBtnNode->Get<engine::Button>()->Click();
    Play(12);
    EXPECT_EQ(gun(), before / 10 * 10 + 3);
    EXPECT_EQ(Frame().Get<sim::Knapsack>(self).BulletBagVal, 30);
    const Object* sign = engine::Scene::Find("Weapon upgrade");
    ASSERT_TRUE(sign);
    EXPECT_EQ(sign->Parent(), engine::Scene::Find("UIGameInfo50"));
    EXPECT_GT(sign->Rect->Position.y, 0); // above the hero, who is in the middle of the screen
    Play(40);
    EXPECT_FALSE(sign->IsActiveInScene());
}

TEST_F(HudItemsTest, ItemsWithinReachAreListedInRowsOfFour) {
    const auto at = Frame().Get<lockstep::Pose3D>(self).Position;
    std::vector<sim::PropInst> props;
    for (int32_t i = 0; i < 6; ++i) props.push_back({.InstId = 9000 + i, .PropId = 14001 + i % 3, .Value = 20});
    sim::FrameExtensions::AddPropNode(Frame(), {at.X, at.Z}, props);
    Play(12);
    auto* panel = UIPickPropControl::Find();
    ASSERT_TRUE(panel);
    EXPECT_GE(UIPickPropControl::TotalCount(), 6);
    EXPECT_TRUE(panel->pickNode->IsActive());
    EXPECT_EQ(panel->GetItemCount(), (UIPickPropControl::TotalCount() + 3) / 4);
}

TEST_F(HudItemsTest, PickedItemsShowAtTheRightEdgeDespiteANotch) {
    for (const float notch : {0.f, 120.f}) {
        engine::Screen::SetSafeArea(notch, 0, 1280 - notch, 720);
        Object& feed =
            engine::Instantiate(engine::Template("Prefabs/Battle/News|Picked"), engine::Scene::Find("MainUINode"));
        sim::EventSelectProp picked;
        picked.Entity = self;
        picked.PropId = 14001;
        feed.Get<UIPropShow>()->OnSelectProp(picked);
        Play(2);
        const engine::Rect& notice = *feed.GetBelow<UIPropShowItem>()->Owner().Rect;
        EXPECT_NEAR(notice.World.Center.x + notice.Size.x / 2, 640 - 24, 14);
        EXPECT_NEAR(notice.World.Center.y + notice.Size.y / 2, 360 - 172, 1);
        feed.Destroy();
    }
    engine::Screen::SetSafeArea(0, 0, 1280, 720);
}

} // namespace client
