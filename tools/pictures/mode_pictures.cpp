#include <SDL.h>

#include <cstdio>
#include <functional>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/numbers.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/ui_manager.h"
#include "client/hud/knapsack_control.h"
#include "client/hud/ui_emote_control.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/input/joystick.h"
#include "client/input/ui_prop_control.h"
#include "client/screens/ui_set.h"
#include "client/setup/offline_battle_scene.h"
#include "client/views/building_view.h"
#include "client/widgets/ui_dialog_controller.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/scene/scene.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/match/frame_extensions.h"
#include "sim/match/frame_extensions_props.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/model/knapsack.h"
#include "sim/model/versus.h"
#include "sim/tables/reward_game_config.h"
#include "tools/pictures/pictures.h"

// Screenshots of every mode from start to end, each in three aspect ratios.
namespace tools {

namespace {

struct Mode {
    const char *Name, *Map;
    int Id; // id in the lobby's table of modes; 0: the map's own mode
    bool HasTeammates, HasRespawns;
};
constexpr Mode Modes[] = {{"alone", "Harbour", 1, false, false},
                          {"crew", "Harbour", 2, true, false},
                          {"bounty", "Quarry", 3, false, true},
                          {"fruit", "Orchard", 4, true, true},
                          {"yard", "Yard", 0, false, false}};
constexpr int Widths[] = {1600, 1280, 960}; // at a height of 720; the widest first, as the window can only shrink
constexpr int Desk = 1280;                  // this width shows keyboard and mouse controls, the others touch controls

struct Player {
    engine::Application& App;
    std::string Folder, Moment; // Moment: name of the only screenshot to save; empty: all
    const Mode& Of;
    client::OfflineBattleScene Battle{{.Map = Of.Map, .Players = Of.Id ? 0 : 1, .Mode = Of.Id}};
    int Pictures = 0;
    bool Lives = true; // Play keeps the hero alive

    sim::Frame& Frame() { return *client::VorlanTools::GetFrameVerified(); }
    lockstep::EntityHandle Self() { return client::CameraFollow::Self(); }
    bool IsTeammate(lockstep::EntityHandle entity) {
        return client::CameraFollow::IsFlag(sim::SquadUtils::Flag(Frame(), entity), true);
    }
    void Play(double seconds) {
        for (int i = 0; i < int(seconds * 30) && client::VorlanTools::GetFrameVerified(); ++i) {
            auto* body = Frame().TryGet<sim::Damageable>(Self());
            if (Lives && body && body->Health > 0) {
                body->Health = body->MaxHealth * 2 / 3;
                body->InvincibleTime = 2;
            }
            if (auto* lessons = client::UINewbieControl::Find()) {
                lessons->OnMaskClick();
                lessons->tipText->Close();
            }
            App.Frame(1 / 30.);
        }
    }
    void Resize(int width) {
        SDL_SetWindowSize(SDL_GetWindowFromID(1), width, 720);
        engine::Input::SetUsesTouch(width != Desk);
    }
    void Save(const char* name) {
        ++Pictures;
        if (!Moment.empty() && Moment != name) return;
        for (const int width : Widths) {
            Resize(width);
            for (int i = 0; i < 10; ++i) App.Frame(1 / 30.); // until the layout has adapted
            char file[80];
            std::snprintf(file, sizeof file, "/%s-%02d-%s-%d.png", Of.Name, Pictures, name, width);
            tools::Save(App, Folder + file); // also draws the frame
        }
        Resize(Widths[0]);
    }
    // Moves two teammates beside the player's hero, and two enemies in front of it, or all enemies far away (isQuiet).
    void Gather(bool isQuiet = false) {
        const auto middle = Frame().Get<lockstep::Pose3D>(Self()).Position;
        int mates = 0, foes = 0;
        for (auto [entity, avatar] : Frame().All<sim::Avatar>()) {
            auto& place = Frame().Get<lockstep::Pose3D>(entity).Position;
            if (entity == Self()) continue;
            if (IsTeammate(entity) && mates < 2) place = middle + lockstep::FixedVector3(mates++ ? 2 : -2, 0, -1);
            if (!IsTeammate(entity) && isQuiet) place = lockstep::FixedVector3(0, 0, 60);
            if (!IsTeammate(entity) && !isQuiet && foes < 2)
                place = middle + lockstep::FixedVector3(foes++ ? 5 : -4, 0, 4);
        }
    }
    void Strike(lockstep::EntityHandle victim, lockstep::EntityHandle by) {
        if (auto* body = Frame().TryGet<sim::Damageable>(victim)) body->InvincibleTime = 0;
        sim::CombatUtils::ReceiveDamage(Frame(), victim, {sim::HarmSource::Weapon, 99999, false, {}, by}, 0, 0, true);
    }
    lockstep::EntityHandle Foe() {
        for (auto [entity, avatar] : Frame().All<sim::Avatar>())
            if (entity != Self() && !IsTeammate(entity) && Frame().Get<sim::Damageable>(entity).Health > 0)
                return entity;
        return {};
    }
    void StrikeAll(bool mates) {
        std::vector<lockstep::EntityHandle> victims;
        for (auto [entity, avatar] : Frame().All<sim::Avatar>())
            if (entity != Self() && IsTeammate(entity) == mates) victims.push_back(entity);
        for (const auto victim : victims) Strike(victim, mates ? Foe() : Self());
    }
};

void TakeStart(Player& player) {
    while (player.Frame().GameStatus() == sim::GameStatus::Matching) player.Play(0.1);
    player.Play(3);
    player.Save("waits");
    for (int i = 0; i < 4 && player.Frame().GameStatus() != sim::GameStatus::Gaming; ++i) {
        player.Play(3);
        player.Save("before");
    }
    while (player.Frame().GameStatus() != sim::GameStatus::Gaming) player.Play(0.1);
    player.Play(1);
    player.Save("begins");
}

void TakeControls(Player& player) {
    player.Gather();
    player.Play(2);
    player.Save("fight");
    client::UIMap::Show();
    client::LocalCommand::SendMarkCommand(false, lockstep::FixedVector3(-20, 0, 25));
    player.Play(1);
    player.Save("map");
    client::UIMap::Hide();
    client::KnapsackControl::Open();
    player.Play(1);
    player.Save("bag");
    client::KnapsackControl::Hide();
    player.Play(0.5);
    auto hold = [&player](client::Joystick& stick, glm::vec2 offset, const char* name) {
        stick.Press(1, {0, 0});
        stick.DragTo(1, offset / 2.f);
        stick.DragTo(1, offset);
        player.Play(0.3);
        player.Save(name);
        stick.Cancel();
    };
    if (auto* prop = client::UIPropControl::Instance.Get()) hold(*prop->joystick, {-40, 50}, "throw");
    if (auto* wheel = engine::Scene::Find("Emote"))
        hold(*wheel->Get<client::UIEmoteControl>()->joystick, {-40, 60}, "emote");
    const auto* avatar = player.Frame().TryGet<sim::Avatar>(player.Self());
    while (avatar && player.Frame().Number() < avatar->ForbiddenSurrenderTick) player.Play(0.1);
    client::UISet::Show();
    player.Play(1);
    player.Save("settings");
    if (auto* settings = engine::Scene::Find("MainUINode")->GetBelow<client::UISet>()) settings->OnLeaveRoom();
    player.Play(1);
    player.Save("give-up");
    client::UISet::CloseLeaveQuestion();
    client::UISet::Hide();
    player.Play(0.5);
}

// The hero carries fruit, far from the team's basket and the teammates, so that the edge markers show.
void TakeSigns(Player& player) {
    sim::Frame& frame = player.Frame();
    auto& bag = frame.Get<sim::Knapsack>(player.Self());
    if (!bag.Fruits) frame.Allocate(bag.Fruits);
    frame.Resolve(bag.Fruits).Add(1, 2);
    for (auto [goal, basket] : frame.All<sim::VersusSettle>()) {
        if (basket->AreaId != sim::SquadUtils::Flag(frame, player.Self()) % 2) continue;
        const auto place = frame.Get<lockstep::Pose3D>(goal).Position;
        const int side = place.X > 0 ? -1 : 1;
        int mates = 0;
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (entity != player.Self() && player.IsTeammate(entity))
                frame.Get<lockstep::Pose3D>(entity).Position = place + lockstep::FixedVector3(3 * mates++ - 5, 0, 0);
        frame.Get<lockstep::Pose3D>(player.Self()).Position = place + lockstep::FixedVector3(26 * side, 0, 20);
    }
    player.Play(1);
    player.Save("signs");
}

// Moves the hero to the place with the most props.
void TakeLoot(Player& player) {
    const sim::PropNode* richest = nullptr;
    int maxCount = 0;
    for (const auto& nodes : sim::FrameExtensions::AllPropNode(player.Frame()))
        for (auto&& [key, node] : nodes)
            if (const int count = int(player.Frame().Resolve(node.Props).Count());
                node.NodeId != 0 && count > maxCount) {
                richest = &node;
                maxCount = count;
            }
    if (!richest) return;
    player.Frame().Get<lockstep::Pose3D>(player.Self()).Position = lockstep::FromXZ(richest->Vector2);
    player.Play(1.5);
    player.Save("loot");
}

// The hero inside the largest building, and at two distances behind it.
void TakeCovered(Player& player) {
    const client::BuildingView* largest = nullptr;
    for (const client::BuildingView* each : client::BuildingView::BuildingViews)
        if (!largest || each->outData.Extents.x > largest->outData.Extents.x) largest = each;
    if (!largest) return;
    const float back = largest->outData.Center.z + largest->outData.Extents.z / 2;
    for (const auto& [name, behind] : {std::pair{"indoors", 0.f}, {"covered", back - 1.5f}, {"behind", back + 0.3f}}) {
        player.Frame().Get<lockstep::Pose3D>(player.Self()).Position =
            client::ToSim(largest->Owner().WorldPosition() + glm::vec3(0, 0, behind));
        player.Play(1.5);
        player.Save(name);
    }
}

void TakeFalls(Player& player) {
    player.Lives = false;
    if (player.Of.HasTeammates && !player.Of.HasRespawns) {
        player.Gather();
        player.Strike(player.Self(), player.Foe());
        player.Gather(true);
        player.Play(0.7);
        player.Save("downed");
        player.Play(1.5);
        player.Save("rescue");
        player.StrikeAll(true);
        player.Play(0.2);
    }
    player.Strike(player.Self(), player.Foe());
    player.Play(0.2);
    player.Strike(player.Self(), player.Foe());
    player.Play(1);
    player.Save("dead");
    player.Play(2.5);
    player.Save("out");
    player.Play(4);
    player.Save(player.Of.HasRespawns ? "back" : "watches");
    player.Lives = true;
}

// Ends the mode's time with equal scores.
void TakeOvertime(Player& player) {
    sim::RewardGameConfig::GameDuration = player.Frame().Number() - player.Frame().Global()->GameStartTick + 10;
    for (auto [entity, kda] : player.Frame().All<sim::KdaRecord>()) kda->CurrData.RewardScore = 3;
    if (auto* info = player.Frame().TryGet<sim::RewardInfo>(player.Frame().Global()->PoisonCircleEntity))
        info->FirstScore = info->SecondScore = 3;
    player.Play(2);
    player.Save("overtime");
    player.Play(6);
    player.Save("overtime-on");
}

void TakePoison(Player& player) {
    for (int i = 0;
         i < 100 && !player.Frame().Get<sim::PoisonCircle>(player.Frame().Global()->PoisonCircleEntity).InShrink; ++i)
        player.Play(1);
    const auto& circle = player.Frame().Get<sim::PoisonCircle>(player.Frame().Global()->PoisonCircleEntity);
    player.Frame().Get<lockstep::Pose3D>(player.Self()).Position =
        circle.StartPosition + lockstep::FixedVector3(circle.CurrRadius - 1, 0, 0);
    player.Play(4);
    player.Save("poison");
}

void TakeEnd(Player& player) {
    if (player.Of.HasRespawns) {
        player.Frame().GameEnd();
    } else {
        player.StrikeAll(false);
        player.Play(0.2);
        player.StrikeAll(false);
    }
    player.Play(1.5);
    player.Save("end");
    player.Play(5);
    player.Save("end-later");
    player.Play(5);
    player.Save("end-last");
}

} // namespace

int TakeModePictures(const std::string& folder, const std::string& which) {
    DrawInto(folder);
    // The scene is drawn at a lower resolution to save time; the interface isn't affected.
    engine::Application app({.Title = "Modes", .Width = Widths[0], .RenderScale = 0.6f, .Samples = 1});
    app.DrawsPixels = false;
    const size_t dash = which.find('-');
    const std::string moment = dash == which.npos ? "" : which.substr(dash + 1);
    for (const Mode& mode : Modes) {
        if (!which.empty() && which.substr(0, dash) != mode.Name) continue;
        {
            Player player{app, folder, moment, mode};
            player.Resize(Widths[0]);
            TakeStart(player);
            TakeControls(player);
            if (mode.HasTeammates && mode.HasRespawns) TakeSigns(player);
            TakeLoot(player);
            TakeCovered(player);
            if (mode.Id && mode.Id < 4) TakePoison(player);
            if (mode.Id == 3) TakeOvertime(player);
            TakeEnd(player);
        }
        Player player{.App = app, .Folder = folder, .Moment = moment, .Of = mode, .Pictures = 30};
        while (player.Frame().GameStatus() != sim::GameStatus::Gaming) player.Play(0.1);
        player.Play(2);
        TakeFalls(player);
    }
    return 0;
}

} // namespace tools
