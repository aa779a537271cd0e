#include <algorithm>
#include <unordered_map>

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_base.h"
#include "client/bridge/numbers.h"
#include "client/bridge/room_data.h"
#include "client/bridge/vorlan_tools.h"
#include "client/hud/air_drop_clock.h"
#include "client/hud/ui_buff_icons.h"
#include "client/hud/ui_damageable_info.h"
#include "client/hud/ui_emote_control.h"
#include "client/hud/ui_health_view.h"
#include "client/hud/ui_info_control.h"
#include "client/hud/ui_main_player_info.h"
#include "client/hud/ui_other_player_info.h"
#include "client/input/joystick.h"
#include "client/input/ui_input_control.h"
#include "client/net/battle_match_data.h"
#include "client/screens/ui_combat_control.h"
#include "client/screens/ui_watch_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/emote_asset_config.h"
#include "common/errors.h"
#include "engine/app/device.h"
#include "engine/app/settings.h"
#include "engine/scene/scene.h"
#include "engine/scene/template.h"
#include "engine/ui/button.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/rectangle.h"
#include "engine/ui/text.h"
#include "lockstep/session/dispatcher.h"
#include "lockstep/session/runner.h"
#include "lockstep/session/sim_game.h"
#include "sim/combat/buff_main_system.h"
#include "sim/graphs/param_utils.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/model/components.h"
#include "sim/model/events.h"
#include "sim/model/frame.h"
#include "sim/model/npc_spawn.h"
#include "sim/runtime/transform_utils.h"
#include "sim/tables/npc_config.h"
#include "tests/client/hud/hud_test.h"
#include "tests/client/net/fake_voice.h"

namespace client {

using lockstep::EntityHandle;
using sim::CombatState, sim::GameStatus;

// Look renders a frame without a tick, so that a test can change the state that the display reads.
struct PanelTest : BattleTest {
    void Look(double seconds = 1e-4) { app.Frame(seconds); } // too short for a tick
};

static bool IsShown(const Ref<Object>& object) { return object && object->IsActive(); }

// A reused panel would show the weapon and bullets of the last battle in its first frame.
TEST_F(PanelTest, PanelsAreCreatedAnewForEachBattle) {
    const std::vector<Ref<Object>> panels = {&UIInfoControl::Instance->Owner(), &UIMainPlayerInfo::Instance->Owner(),
                                             &UIInputControl::Instance->Owner()};
    battle.reset();
    Look();
    for (size_t i = 0; i < panels.size(); ++i) EXPECT_FALSE(panels[i]) << i;
}

// An online client may have shown a wrong end of the battle, until it receives a correct snapshot.
TEST_F(PanelTest, ASnapshotCanRevertTheEndOfABattle) {
    lockstep::SimGame& game = *lockstep::SessionRunner::Default()->Game();
    const std::vector<std::byte> right = game.VerifiedFrame()->Serialize();
    std::vector<EntityHandle> losers;
    for (auto [entity, avatar] : Frame().All<sim::Avatar>()) losers.push_back(entity);
    std::erase(losers, *std::ranges::find_if(losers, [&](EntityHandle each) { return each != self; }));
    for (EntityHandle each : losers) { // all at once
        auto& health = VorlanTools::GetFrameVerified()->Get<sim::Damageable>(each);
        health.Health = health.ReplyHealth = 0;
    }
    Play(30);
    ASSERT_EQ(Frame().GameStatus(), GameStatus::End);
    ASSERT_FALSE(IsShown(&UIInputControl::Instance->Owner()));
    game.LoadSnapshot(right);
    Play(10);
    EXPECT_TRUE(IsShown(&UIInputControl::Instance->Owner()));
    EXPECT_FALSE(UIWatchControl::IsShow);
}

// The client was restarted: in its first frame the player is already dead.
TEST_F(PanelTest, DeadPlayersWhoRejoinGetTheWatchPanel) {
    auto& health = VorlanTools::GetFrameVerified()->Get<sim::Damageable>(self);
    health.Health = health.ReplyHealth = 0;
    Play(10);
    ASSERT_TRUE(UIWatchControl::IsShow);
    engine::Object& anew = engine::NewObject("Anew");
    anew.SetActive(false);
    engine::Instantiate(UICombatControl::Instance->Owner(), &anew);
    UICombatControl::Remove();
    Play(1);
    ASSERT_FALSE(UIWatchControl::IsShow);
    anew.SetActive(true);
    Play(10);
    EXPECT_TRUE(UIWatchControl::IsShow);
}

TEST_F(PanelTest, HealthDropsAtOnceAndTheLossShrinksSlowly) {
    UIHealthView& bar = *UIMainPlayerInfo::Instance->healthView;
    auto& health = Frame().Get<sim::Damageable>(self);
    health = {};
    health.Health = health.MaxHealth = 1000;
    bar.InitEntity(self, true);
    EXPECT_FLOAT_EQ(bar.healthBar->fillAmount, 1);

    health.Health = 600;
    Look();
    EXPECT_FLOAT_EQ(bar.healthBar->fillAmount, 0.6f);
    EXPECT_GT(bar.harmBar->fillAmount, 0.95f);
    std::vector<UIHealthShowHarmView*> blows = bar.Owner().AllBelow<UIHealthShowHarmView>();
    ASSERT_EQ(blows.size(), 1u);
    EXPECT_NEAR(blows[0]->Owner().Rect->Position.x, blows[0]->harmBarLength * 0.6f, 0.01f);
    Look(); // the same loss isn't shown twice
    EXPECT_EQ(bar.Owner().AllBelow<UIHealthShowHarmView>().size(), 1u);

    Play(30);
    EXPECT_NEAR(bar.harmBar->fillAmount, 0.6f, 0.01f);
    health.Health = 900; // healing is animated
    Look(0.01);
    EXPECT_GT(bar.healthBar->fillAmount, 0.6f);
    EXPECT_LT(bar.healthBar->fillAmount, 0.8f);

    health.Armor = health.MaxArmor = 300; // more than the maximum health: the bar is rescaled
    bar.InitEntity(self, true);
    EXPECT_EQ(bar.Owner().AllBelow<UIHealthShowHarmView>().size(), 0u);
    EXPECT_FLOAT_EQ(bar.healthBar->fillAmount, 900 / 1300.f);
    EXPECT_FLOAT_EQ(bar.baseArmorBar->fillAmount, 1200 / 1300.f);
    Look();
    EXPECT_FALSE(IsShown(UIMainPlayerInfo::Instance->armorTipNode));

    health.Health = 100;
    health.Armor = 0;
    bar.InitEntity(self, true);
    Look();
    EXPECT_TRUE(IsShown(bar.lowHealthEffectNode));
    EXPECT_TRUE(IsShown(UIMainPlayerInfo::Instance->armorTipNode)) << "the armour is used up";
}

TEST_F(PanelTest, AnEmoteShowsOverItsSenderForAWhile) {
    UIMainPlayerInfo& panel = *UIMainPlayerInfo::Instance;
    auto* wheel = engine::Scene::Find("Emote")->Get<UIEmoteControl>();
    ASSERT_TRUE(wheel);
    Play(100); // the cooldown also applies at the start
    auto drag = [&](glm::vec2 to) {
        wheel->joystick->Press(1, {0, 0});
        wheel->joystick->DragTo(1, to / 2.f);
        wheel->joystick->DragTo(1, to);
        wheel->joystick->Release(1);
        Play(6);
    };
    drag({10, 10}); // released in the middle: cancelled
    EXPECT_FALSE(panel.emoteImg->Owner().IsActive());
    EXPECT_TRUE(wheel->joystick->IsEnabled());
    drag({-70, 20}); // to the left
    const UIEmoteItem& left = *wheel->emoteItems[1];
    EXPECT_TRUE(panel.emoteImg->Owner().IsActive());
    EXPECT_EQ(panel.emoteImg->sprite, EmoteAssetConfig::GetEmote(left.Id()).sprite.Path);
    EXPECT_FALSE(wheel->joystick->IsEnabled());
    Play(95);
    EXPECT_FALSE(panel.emoteImg->Owner().IsActive());
    EXPECT_TRUE(wheel->joystick->IsEnabled());
}

TEST_F(PanelTest, TheBossCountdownEndsAlsoAfterASkippedSecond) {
    const auto& warning = UIInfoControl::Instance->Owner().Get<AirDropClock>()->airDropNode;
    sim::Frame& frame = Frame();
    const auto spawns = frame.Resolve(frame.Global()->NpcSpawnList);
    const auto elite = std::find_if(spawns.begin(), spawns.end(), [](const sim::GNpcSpawn& each) {
        return sim::NpcConfig::GetNpcData(each.NpcId).IsElite;
    });
    ASSERT_NE(elite, spawns.end());
    frame.Global()->GameStartTick = frame.Number() + 20 - elite->Spawn;
    Look();
    Look();
    EXPECT_TRUE(IsShown(warning));
    frame.Global()->GameStartTick -= 30; // skips the last second
    Look();
    Look();
    EXPECT_FALSE(IsShown(warning));
}

TEST_F(PanelTest, TheInfoPanelShowsTheBossCountdownAndSplashes) {
    UIInfoControl& info = *UIInfoControl::Instance;
    const AirDropClock& clock = *info.Owner().Get<AirDropClock>();
    const struct {
        int32_t Ticks;
        bool IsShown;
        const char* Text;
    } cases[] = {{299, true, "10"}, {60, true, "3"}, {10, true, "1"}, {9, false, "1"}};
    for (const auto& each : cases) {
        info.UpdateAirDropTip(each.Ticks);
        EXPECT_EQ(IsShown(clock.airDropNode), each.IsShown) << each.Ticks;
        EXPECT_EQ(clock.airdropText->text, each.Text) << each.Ticks;
    }
    // A splash fades out over its duration, which is given in ticks.
    sim::EventSplashScreen splash;
    splash.Entity = self;
    splash.Duration = 30;
    splash.Alpha = 1;
    lockstep::SimEventDispatcher::Deliver(splash);
    const engine::Image& image = *info.Owner().FindBelow("Splash")->Get<engine::Image>();
    Play(15);
    EXPECT_TRUE(image.Owner().IsActive());
    EXPECT_NEAR(image.color.A, 128, 6);
    Play(16);
    EXPECT_FALSE(image.Owner().IsActive());
}

// Widgets of a layout that show a state graph variable.
TEST_F(PanelTest, PicturesAndBarsFollowGraphVariables) {
    const std::unique_ptr<engine::Object> original(&engine::ReadTemplate(R"({"Name": "Panel", "Children": [
        {"Name": "Level", "UIVarNode": {"keyName": "Fury", "nodes": ["#N0", "#N1", "#N2"]}, "Children": [{"Name": "N0"}, {"Name": "N1"}, {"Name": "N2"}]},
        {"Name": "Bar", "UIVarImg": {"keyName": "Fury", "maxVal": 4, "node": "#Fill", "fillImg": "#Fill"}, "Children": [{"Name": "Fill", "Rect": ["Center", 0, 0, 9, 9], "Image": "White"}]}]})",
                                                                         "test"));
    engine::Object& panel = engine::Instantiate(*original, &engine::Canvas::Main->Owner());
    EntityWidgets widgets;
    widgets.Collect(panel);
    widgets.SetE(self);
    const int32_t key = sim::SdGraphConfig::GetVarKey("Fury");
    const struct {
        float Value;
        int Picture; // -1: none
        float Fill;  // 0: hidden
    } cases[] = {{2.9f, 2, 0.5f}, {1, 1, 0.25f}, {0, 0, 0}, {-0.5f, -1, 0}, {1, 1, 0.25f}};
    for (const auto& each : cases) {
        sim::ParamUtils::ChangeNodeValue(Frame(), self, key, FromFloat(each.Value), false);
        Look();
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(panel.FindBelow("N" + std::to_string(i))->IsActive(), i == each.Picture) << each.Picture;
        const engine::Object& fill = *panel.FindBelow("Fill");
        EXPECT_EQ(fill.IsActive(), each.Fill > 0) << each.Picture;
        if (each.Fill > 0) {
            EXPECT_FLOAT_EQ(fill.Get<engine::Image>()->fillAmount, each.Fill);
        }
    }
    panel.Destroy();
}

TEST_F(PanelTest, EachActiveBuffHasAnIcon) {
    const engine::Object& content = *engine::Scene::Find("BuffContent");
    for (int32_t buff : {203, 204}) sim::BuffMainSystem::AddBuff(Frame(), self, self, buff, 30);
    Play(2);
    std::vector<UIBuffIconItem*> icons = content.AllBelow<UIBuffIconItem>();
    ASSERT_EQ(icons.size(), 2u);
    EXPECT_NE(engine::LocalPosition(icons[0]->Owner()), engine::LocalPosition(icons[1]->Owner()));
    EXPECT_LT(icons[0]->timeImg->fillAmount, 1);
    Play(40);
    EXPECT_EQ(content.AllBelow<UIBuffIconItem>().size(), 0u);
    sim::BuffMainSystem::AddBuff(Frame(), self, self, 203, 30); // reuses a pooled icon
    Play(2);
    icons = content.AllBelow<UIBuffIconItem>();
    ASSERT_EQ(icons.size(), 1u);
    EXPECT_TRUE(icons[0]->timeNode->IsActive());
}

// Players who hide or are out of sight have no panel; all others have one with their name.
TEST_F(HudTest, PanelsDontRevealHiddenPlayers) {
    OfflineBattleScene battle({.Players = 22, .Seed = 7, .Steered = false});
    int shown = 0, hidden = 0;
    for (int i = 0; i < 30 * 100 && !HasFailure(); ++i) {
        app.Frame(1 / 30.);
        if (i % 7) continue;
        sim::Frame& frame = *VorlanTools::GetFrame();
        std::unordered_map<EntityHandle, UIOtherPlayerInfo*> panels;
        const Object* layer = engine::Scene::Find("UIGameInfo50");
        for (auto* panel : layer->AllBelow<UIOtherPlayerInfo>()) {
            ASSERT_TRUE(panel->View());
            EXPECT_TRUE(panels.emplace(panel->View()->EntityHandle, panel).second); // one panel for each player
        }
        EXPECT_FALSE(panels.contains(CameraFollow::Followed()));
        for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
            const RoomData* data = RoomData::GetData(entity);
            auto found = panels.find(entity);
            const bool isShown = found != panels.end() && IsShown(found->second->node);
            shown += isShown;
            hidden += !isShown;
            if (!isShown || !data) continue;
            EXPECT_TRUE(data->InCamera);
            EXPECT_NE(data->InvisibleType, InvisibleType::Absolutely);
            EXPECT_FALSE(data->InBlindSpot && !data->ViewBlockBeFound);
            EXPECT_EQ(found->second->nameText->text.find('_'), std::string::npos);
            const auto* kda = frame.TryGet<sim::KdaRecord>(entity);
            if (kda && kda->DeadTic) {
                EXPECT_LE(frame.Number() - kda->DeadTic, found->second->delayHideTick + 1);
            }
        }
    }
    EXPECT_GT(shown, 20);
    EXPECT_GT(hidden, 20);
}

// The bots are moved next to the player, who is soon hit.
TEST_F(BattleTest, HitsVibrateTheDevice) {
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

// A voice channel that refuses the first attempt to join.
TEST_F(PanelTest, VoiceButtonsFollowTheChannel) {
    const Object& info = UIInfoControl::Instance->Owner();
    const auto states = [&] { // of the microphone's button, and who speaks
        std::string shown;
        for (const char* each : {"Mic", "MicNone", "MicOff", "Speaker1"})
            if (info.FindBelow(each)->IsActiveInScene()) shown += std::string(each) + " ";
        return shown;
    };
    info.FindBelow("Voice")->SetActive(true); // as in online battles
    Play(1);
    EXPECT_EQ(states(), "") << "there is no voice chat";

    const int32_t mate = BattleMatchData::LocalPlayers[1].UserId;
    tests::VoiceOn voice(mate);
    voice.Service->JoinError = std::make_exception_ptr(common::Error("no network"));
    BattleData::IsLocal = false;
    BattleMatchData::TeamSize = 3;
    Play(10);
    EXPECT_EQ(states(), "Mic MicNone MicOff ");
    Play(160);
    EXPECT_EQ(states(), "Mic MicOff ") << "the player hasn't agreed to be heard";
    VoiceChatUtil::AllowMic(true);
    VoiceChatUtil::SetOpenMic(false);
    info.FindBelow("Mic")->Get<engine::Button>()->Click();
    voice.Service->Other->Speak(true);
    Play(1);
    EXPECT_EQ(states(), "Mic Speaker1 ");
    EXPECT_EQ(info.FindBelow("Speaker1")->GetBelow<engine::Text>()->text, BattleMatchData::GetName(mate));
}

} // namespace client
