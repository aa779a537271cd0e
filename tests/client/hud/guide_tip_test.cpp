#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_event.h"
#include "client/hud/ui_guide_tip_view.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/scene/scene.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tests/client/hud/hud_test.h"

namespace client {

struct HudGuideTipTest : HudTest {
    void SetUp() override {
        battle = std::make_unique<OfflineBattleScene>(OfflineBattleOptions{.Players = 1});
        while (Frame().GameStatus() != sim::GameStatus::Gaming) app.Frame(0.1);
        tips = engine::Scene::Find("GuideTip")->Get<UIGuideTipView>();
        for (int i = 0; i < 50 && tips->CurrentId() == 0; ++i) app.Frame(0.1);
        firstHint = tips->CurrentId();
        minShowTime = tips->minShowTime;
        maxShowTime = tips->maxShowTime;
        tips->poisonTipId = tips->weaponTipId = tips->bloodTipId = tips->pickWeaponTipId = 0;
        NextBattle();
    }
    void TearDown() override {
        tips->minShowTime = minShowTime; // the panel is kept for the next battle
        tips->maxShowTime = maxShowTime;
        battle.reset();
        HudTest::TearDown();
    }
    void NextBattle() const { // resets the counters of shown hints
        tips->SetEnabled(false);
        tips->SetEnabled(true);
    }
    static sim::Frame& Frame() { return *VorlanTools::GetFrame(); }
    int32_t After(int32_t id) { // requests a hint and returns the one that shows then
        GameEvent::DispatchEvent("GuideTip", {id});
        app.Frame(0);
        return tips->CurrentId();
    }
    std::unique_ptr<OfflineBattleScene> battle;
    UIGuideTipView* tips = nullptr;
    int32_t firstHint = 0; // the hint that the battle shows by itself
    int32_t minShowTime = 0, maxShowTime = 0;
};

TEST_F(HudGuideTipTest, HintsShowOneAfterTheOtherAndNotTooOften) {
    constexpr int32_t Crates = 1;
    EXPECT_EQ(firstHint, Crates);
    EXPECT_EQ(After(1), 1);
    EXPECT_EQ(After(2), 1); // the first one keeps its minimum time
    EXPECT_EQ(After(4), 1); // the queue is full
    tips->minShowTime = 0;
    app.Frame(0);
    EXPECT_EQ(tips->CurrentId(), 2);
    tips->maxShowTime = 0;
    app.Frame(0);
    EXPECT_EQ(tips->CurrentId(), 0);
    EXPECT_FALSE(tips->node->IsActive());
    for (int i = 0; i < 3; ++i) { // its limit is 3, and one more is allowed
        EXPECT_EQ(After(1), 1);
        app.Frame(0);
    }
    EXPECT_EQ(After(1), 0);
}

TEST_F(HudGuideTipTest, HintLimitsApplyPerBattle) {
    constexpr int32_t Bush = 2, SixTeams = 10; // hints: limited to 1 per battle, plus one more; unlimited
    for (int battle = 1; battle <= 5; ++battle, NextBattle())
        for (const int32_t id : {Bush, SixTeams})
            for (int time = 1; time <= 4; ++time) {
                EXPECT_EQ(After(id), time <= 2 || id == SixTeams ? id : 0) << "battle " << battle << ", " << time;
                tips->maxShowTime = 0;
                app.Frame(0);
                tips->maxShowTime = maxShowTime;
            }
}

TEST_F(HudGuideTipTest, HintsDontRevealWhatAClosedCrateHolds) {
    using namespace sim::FrameExtensions;
    constexpr int32_t Gun = 7, Shotgun = 14001, Crate = 9001;
    tips->minShowTime = 0;
    tips->weaponTipId = Gun;
    auto& place = Frame().Get<lockstep::Pose3D>(CameraFollow::Self()).Position;
    place = place + lockstep::FixedVector3(0, 0, 60);
    const int32_t inside =
        AddPropNode(Frame(), place.XZ(), sim::PropInst{.InstId = 9000, .PropId = Shotgun, .Value = 6}, Crate);
    AddPropBox(Frame(), (*GetAllPropBox(Frame()).begin()).Value.Id, Crate, place.XZ(), inside, 0);
    for (const bool isOpen : {false, true}) {
        GetPropBox(Frame(), Crate)->CanPick = isOpen;
        for (int i = 0; i < 3; ++i) app.Frame(1e-4); // too short for a tick
        EXPECT_EQ(tips->CurrentId() == Gun, isOpen);
    }
}

// Only modes with teams have knock-downs: single players are defeated at once.
TEST_F(ModeTest, AKnockDownShowsTheHintToCrawlToAFriend) {
    constexpr int32_t Fallen = 5;
    for (const int mode : {1, 2}) {
        Begin(mode);
        auto* tips = engine::Scene::Find("GuideTip")->Get<UIGuideTipView>();
        const int32_t minShowTime = std::exchange(tips->minShowTime, 0);
        Strike(self);
        bool isTold = false;
        for (int i = 0; i < 20; ++i, Play(1)) isTold |= tips->CurrentId() == Fallen;
        EXPECT_EQ(isTold, mode == 2);
        tips->minShowTime = minShowTime;
        battle.reset();
    }
}

TEST_F(HudGuideTipTest, WarnsOfThePoisonJustInsideTheCircle) {
    const lockstep::EntityHandle entity = Frame().Global()->PoisonCircleEntity;
    auto& circle = Frame().Get<sim::PoisonCircle>(entity);
    auto& center = Frame().Get<lockstep::Pose3D>(entity).Position;
    const auto hero = Frame().Get<lockstep::Pose3D>(CameraFollow::Self()).Position;
    tips->minShowTime = tips->maxShowTime = 0;
    const struct {
        int Distance;
        bool IsWarned;
    } cases[] = {{3, false}, {6, true}, {9, true}, {12, false}};
    for (const auto& each : cases) {
        circle.CurrRadius = 10;
        center = hero;
        center.X += each.Distance;
        tips->poisonTipId = 3;
        app.Frame(0);
        tips->poisonTipId = 0;
        app.Frame(0);
        EXPECT_EQ(tips->CurrentId(), each.IsWarned ? 3 : 0) << each.Distance;
        app.Frame(0);
    }
}

} // namespace client
