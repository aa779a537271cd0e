#include <array>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/knapsack_control.h"
#include "client/hud/ui_pick_prop_control.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/slider.h"
#include "engine/ui/text.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/client/hud/hud_test.h"

namespace client {

struct HudKnapsackTest : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Players = 2});
        while (VorlanTools::GetFrame()->GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
        for (int i = 0; i < 20; ++i) app.Frame(0.1);
        Bag().BulletBagVal = 60;
        KnapsackControl::Open();
        app.Frame(0.1);
        panel = KnapsackControl::Instance.Get();
        ASSERT_NE(panel, nullptr);
    }
    void TearDown() override {
        KnapsackControl::Remove();
        battle.reset();
        HudTest::TearDown();
    }
    static sim::Knapsack& Bag() { return VorlanTools::GetFrame()->Get<sim::Knapsack>(CameraFollow::Self()); }
    void Pull(KnapsackItem& item, float left) { // drags it with a finger
        const glm::vec2 from = engine::LocalToScreen(item.Owner(), {0, 0});
        const glm::vec2 to = engine::LocalToScreen(item.Owner(), {-left, 0});
        engine::Pointers::Down(0, from);
        engine::Pointers::Move(0, (from + to) / 2.f);
        engine::Pointers::Move(0, to);
        engine::Pointers::Up(0, to);
    }
    static void GoTo(int32_t propId) { // moves the player to the item
        sim::Frame& frame = *VorlanTools::GetFrame();
        for (const auto& stored : sim::FrameExtensions::AllPropNode(frame))
            for (auto [id, node] : stored)
                for (const sim::PropInst& prop : sim::FrameExtensions::GetAllPropInst(frame, node))
                    if (prop.PropId == propId)
                        frame.Get<lockstep::Pose3D>(CameraFollow::Self()).Position = lockstep::FromXZ(node.Vector2);
    }
    std::unique_ptr<OfflineBattleScene> battle;
    KnapsackControl* panel = nullptr;
};

TEST_F(HudKnapsackTest, ATapTogglesTheDescriptionOfAnItem) {
    KnapsackItem& bullets = *panel->propItems[1];
    Object& detail = panel->knapsackDetail->Owner();
    Pull(bullets, 0);
    EXPECT_TRUE(detail.IsActive());
    EXPECT_TRUE(bullets.markImage->Owner().IsActive());
    panel->knapsackDetail->OnClickDiscard(); // opens the choice of the amount
    EXPECT_TRUE(panel->knapsackDiscard->Owner().IsActive());
    panel->knapsackDiscard->OnCancel();
    EXPECT_TRUE(detail.IsActive());
    Pull(bullets, 0);
    EXPECT_FALSE(detail.IsActive());
    EXPECT_FALSE(bullets.markImage->Owner().IsActive());
}

TEST_F(HudKnapsackTest, ItemsShowTheirAmountAndLimit) {
    const struct {
        int32_t Bombs, Bullets, Throws;
        std::array<const char*, 3> Texts; // null: the item is hidden
    } cases[] = {{0, 0, 0, {nullptr, nullptr, "0/3"}}, {21001, 60, 2, {"1/1", "60/200", "2/3"}}};
    for (const auto& each : cases) {
        Bag().TacId = each.Bombs;
        Bag().BulletBagVal = each.Bullets;
        Bag().TacVal = each.Throws;
        for (int i = 0; i < 5; ++i) app.Frame(0.1);
        for (size_t i = 0; i < each.Texts.size(); ++i) {
            const KnapsackPropItem& item = *panel->propItems[i];
            ASSERT_EQ(item.Owner().IsActive(), each.Texts[i] != nullptr) << i;
            if (each.Texts[i]) {
                EXPECT_EQ(item.numText->text, each.Texts[i]);
            }
        }
    }
}

// Teammates can pick up discarded throw charges.
TEST_F(HudKnapsackTest, ThrowChargesCanBeDiscarded) {
    Bag().TacVal = 3;
    for (int i = 0; i < 5; ++i) app.Frame(0.1);
    Pull(*panel->propItems[2], 0);
    panel->knapsackDetail->OnClickDiscard();
    ASSERT_TRUE(panel->knapsackDiscard->Owner().IsActive());
    panel->knapsackDiscard->slider->Set(2);
    panel->knapsackDiscard->OnClickDiscard();
    for (int i = 0; i < 10; ++i) app.Frame(0.1);
    EXPECT_EQ(Bag().TacVal, 1);
}

TEST_F(HudKnapsackTest, OnlyALongDragDiscardsAnItem) {
    KnapsackItem& bullets = *panel->propItems[1];
    KnapsackDiscard& amount = *panel->knapsackDiscard;
    Pull(bullets, 150);
    EXPECT_FALSE(amount.Owner().IsActive());
    EXPECT_EQ(bullets.dragNode->Rect->Position, glm::vec2(0));
    Pull(bullets, 220);
    ASSERT_TRUE(amount.Owner().IsActive());
    amount.slider->Set(20);
    amount.OnClickAddBtn();
    EXPECT_EQ(amount.numText->text, "21/60");
    amount.OnClickDiscard();
    for (int i = 0; i < 10; ++i) app.Frame(0.1);
    EXPECT_EQ(Bag().BulletBagVal, 39);
    EXPECT_FALSE(amount.Owner().IsActive());
}

TEST_F(HudKnapsackTest, DiscardedItemsCanBePickedUpAgain) {
    KnapsackItem& bomb = *panel->propItems[0];
    const int32_t kind = Bag().TacId;
    ASSERT_GT(kind, 0);
    Pull(bomb, 220);
    for (int i = 0; i < 10; ++i) app.Frame(0.1);
    ASSERT_EQ(Bag().TacId, 0);
    KnapsackControl::Instance->OnClickCancelKnapsack();
    GoTo(kind);
    for (int i = 0; i < 20; ++i) app.Frame(0.1);
    EXPECT_EQ(Bag().TacId, 0); // not picked up automatically
    ASSERT_EQ(UIPickPropControl::PickList.size(), 1u);
    const auto* place = UIPickPropControl::Find()->Owner().GetBelow<UIPickItem>();
    ASSERT_NE(place, nullptr);
    const glm::vec2 at = engine::LocalToScreen(place->Owner(), {0, 0});
    engine::Pointers::Down(0, at);
    engine::Pointers::Up(0, at);
    for (int i = 0; i < 10; ++i) app.Frame(0.1);
    EXPECT_EQ(Bag().TacId, kind);
}

} // namespace client
