#include <cstdio>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/hud/device_signs.h"
#include "client/hud/ui_emote_control.h"
#include "client/hud/ui_info_control.h"
#include "client/hud/ui_main_player_info.h"
#include "client/hud/ui_other_player_info.h"
#include "client/input/joystick.h"
#include "client/input/ui_attack_control.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "engine/scene/scene.h"
#include "sim/combat/buff_main_system.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/buff_config.h"
#include "sim/tables/table_load.h"
#include "tools/pictures/pictures.h"

// The panels above heroes and the info bar, in states that seldom occur together.
namespace tools {

namespace {

struct PanelStage {
    engine::Application& App;
    const std::string& Folder;
    client::OfflineBattleScene Battle{{.Players = 12, .Seed = 5}};

    sim::Frame& Frame() { return *client::VorlanTools::GetFrameVerified(); }
    lockstep::EntityHandle Self() { return client::CameraFollow::Self(); }
    void Play(int frames) {
        for (int i = 0; i < frames; ++i) App.Frame(1 / 30.);
    }
    void Save(const char* name) {
        App.DrawsPixels = true;
        for (int i = 0; i < 3; ++i) App.Frame(0.001); // too short for a simulation tick
        tools::Save(App, Folder + "/panels-" + name + ".png");
        App.DrawsPixels = false;
    }
    // Moves eight other players around the player's hero.
    void Gather() {
        const lockstep::FixedVector3 middle = Frame().Get<lockstep::Pose3D>(Self()).Position;
        int place = 0;
        for (auto [entity, avatar] : Frame().All<sim::Avatar>()) {
            if (entity == Self()) continue;
            auto& pose = Frame().Get<lockstep::Pose3D>(entity);
            const int row = place / 4, column = place % 4;
            pose.Position = middle + lockstep::FixedVector3(column * 4 - 6, 0, row * 4 - 3);
            if (++place == 8) break;
        }
    }
};

} // namespace

int TakePanelPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Panels"});
    app.DrawsPixels = false;
    PanelStage stage{app, folder};
    while (stage.Frame().GameStatus() != sim::GameStatus::Gaming) stage.Play(1);
    stage.Play(100);
    client::GameData::BattleOpenNewbieTip = true;

    auto& info = *client::UIInfoControl::Instance;
    auto& health = stage.Frame().Get<sim::Damageable>(stage.Self());
    info.Owner().Get<client::BatterySign>()->testBatteryValue = 0.7f;
    health.Armor = health.MaxArmor = 200;
    for (int buff : {201, 203, 204, 205}) sim::BuffMainSystem::AddBuff(stage.Frame(), {}, stage.Self(), buff, 300);
    stage.Frame().Global()->TeamPlayerNum = 3;
    info.Owner().FindBelow("Voice")->SetActive(true);
    stage.Gather();
    stage.Play(4);
    info.UpdateAirDropTip(170);
    stage.Save("1-crowd");

    health.Armor = 0;
    health.Health = 300;
    app.Frame(0.03);
    stage.Save("2-hurt");

    auto* wheel = engine::Scene::Find("Emote")->Get<client::UIEmoteControl>();
    wheel->joystick->Press(1, {0, 0});
    wheel->joystick->DragTo(1, {-30, 50});
    wheel->joystick->DragTo(1, {-40, 70});
    stage.Save("3-emotes");
    wheel->joystick->Release(1);
    stage.Play(8);
    stage.Save("4-emote");

    auto& hands = stage.Frame().Get<sim::WeaponContainer>(stage.Self());
    sim::WeaponUtils::Slot(hands, hands.CurIndex)->BulletNum = 3;
    stage.Play(2);
    stage.Save("5-bullets");
    client::UIAttackControl::Instance->OnClickReloadBullet();
    stage.Play(9);
    stage.Save("6-reload");

    const auto here = stage.Frame().Get<lockstep::Pose3D>(stage.Self()).Position;
    std::vector<sim::PropInst> props;
    for (int32_t i = 0; i < 6; ++i) props.push_back({.InstId = 9000 + i, .PropId = 14001 + i % 3, .Value = 20});
    sim::FrameExtensions::AddPropNode(stage.Frame(), {here.X, here.Z}, props);
    stage.Play(12);
    stage.Save("7-reach");

    for (const sim::BuffData& buff : sim::FindInvariantTable<sim::BuffConfig>(stage.Frame(), "BuffConfig")->Buffs)
        sim::BuffMainSystem::AddBuff(stage.Frame(), {}, stage.Self(), buff.Id, 6);
    stage.Play(3);
    stage.Save("8-buffs");
    stage.Play(6);

    for (auto [entity, npc] : stage.Frame().All<sim::Npc>()) {
        const auto there = stage.Frame().Get<lockstep::Pose3D>(entity).Position;
        stage.Frame().Get<lockstep::Pose3D>(stage.Self()).Position = there + lockstep::FixedVector3(3, 0, 1);
        break;
    }
    stage.Play(40);
    stage.Save("9-monster");
    stage.Play(700); // until the next reading of the battery
    stage.Save("10-watching");
    return 0;
}

} // namespace tools
