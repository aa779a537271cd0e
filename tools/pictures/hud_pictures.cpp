#include <SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "client/bridge/camera_follow.h"
#include "client/bridge/local_command.h"
#include "client/bridge/sight.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/framework/game_event.h"
#include "client/hud/knapsack_control.h"
#include "client/hud/ui_map.h"
#include "client/hud/ui_newbie_control.h"
#include "client/hud/ui_newbie_text_control.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/graphs/sd_graph_config.h"
#include "sim/match/squad_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "sim/tables/reward_game_config.h"
#include "tools/pictures/pictures.h"

namespace tools {

namespace {

struct Screen {
    int Width, Height;
    const char* Name;
};
enum class Opens { Nothing, Map, Bag, Sparks, Film, Fall, Overtime, Keys };
struct View {
    const char* Map;
    int Players;
    double From; // seconds from the start of the battle to the picture
    Opens What;
    const char* Name;
    int Mode = 0; // id in the lobby's table of modes; 0: the map's first mode
};
constexpr Screen Screens[] = {{1280, 720, "16x9"}, {1600, 720, "20x9"}, {1024, 768, "4x3"}};
// "desk" must stay last: it enables the key hints for all later views.
constexpr View Views[] = {{"Harbour", 22, 16, Opens::Nothing, "signals"},
                          {"Harbour", 22, 40, Opens::Map, "map"},
                          {"Harbour", 22, 78, Opens::Nothing, "poison"},
                          {"Harbour", 12, 24, Opens::Bag, "bag"},
                          {"Quarry", 12, 30, Opens::Nothing, "reward"},
                          {"Orchard", 10, 40, Opens::Sparks, "versus"},
                          {"Orchard", 10, 16, Opens::Nothing, "prices"},
                          {"Yard", 1, 4, Opens::Nothing, "challenge"},
                          {"Yard", 1, 8, Opens::Film, "lessons"},
                          {"Harbour", 0, 24, Opens::Nothing, "crew", 2},
                          {"Harbour", 0, 24, Opens::Fall, "rescue", 2},
                          {"Quarry", 0, 50, Opens::Overtime, "overtime", 3},
                          {"Orchard", 0, 9, Opens::Nothing, "fruit-start", 4},
                          {"Harbour", 0, 24, Opens::Keys, "desk", 2}};

// Enables all optional hints. They stay enabled in the following battles.
void ShowAllSigns() {
    client::GameData::BattleOpenNewbieTip = client::GameData::BattleOpenPoisonTip = true;
    client::Sight::SetAutoScout(true);
}

// Keeps the player's hero alive, or the display would follow another player.
void KeepAlive() {
    sim::Frame* frame = client::VorlanTools::GetFrameVerified();
    auto* health = frame ? frame->TryGet<sim::Damageable>(client::CameraFollow::Self()) : nullptr;
    if (health && health->Health > 0) health->InvincibleTime = 2;
}

// The player's hero is downed beside a teammate, who starts the rescue.
void Fall() {
    sim::Frame* frame = client::VorlanTools::GetFrameVerified();
    const lockstep::EntityHandle self = client::CameraFollow::Self();
    const auto place = frame->Get<lockstep::Pose3D>(self).Position;
    lockstep::EntityHandle foe;
    for (auto [entity, avatar] : frame->All<sim::Avatar>()) {
        const bool isMate = client::CameraFollow::IsFlag(sim::SquadUtils::Flag(*frame, entity), true);
        if (!isMate) foe = entity;
        if (isMate && entity != self)
            frame->Get<lockstep::Pose3D>(entity).Position = place + lockstep::FixedVector3(-2, 0, 1);
    }
    frame->Get<sim::Damageable>(self).InvincibleTime = 0;
    sim::CombatUtils::ReceiveDamage(*frame, self, {sim::HarmSource::Weapon, 9999, false, {}, foe}, 0, 0, true);
}
void Type(SDL_Scancode key) { // key hints show after the first key press
    for (const uint32_t what : {SDL_KEYDOWN, SDL_KEYUP}) {
        SDL_Event event{};
        event.type = what;
        event.key.keysym.scancode = key;
        SDL_PushEvent(&event);
    }
}
// Equal scores when the time is up.
void Tie() {
    sim::RewardGameConfig::GameDuration = 30 * 30;
    sim::Frame* frame = client::VorlanTools::GetFrameVerified();
    if (!frame) return;
    for (auto [entity, kda] : frame->All<sim::KdaRecord>()) kda->CurrData.RewardScore = 3;
    if (auto* info = frame->TryGet<sim::RewardInfo>(frame->Global()->PoisonCircleEntity))
        info->FirstScore = info->SecondScore = 3;
}

void Take(const std::string& folder, const Screen& screen, const std::string& which) {
    engine::Application app({.Title = "Display", .Width = screen.Width, .Height = screen.Height});
    ShowAllSigns();
    for (const View& view : Views) {
        if (!which.empty() && which != view.Name) continue;
        app.Frame(0); // destroys the objects of the previous battle
        const bool isPlayed = view.Players != 1;
        client::OfflineBattleScene battle(
            {.Map = view.Map, .Players = view.Players, .Steered = !isPlayed, .Mode = view.Mode});
        constexpr double Step = 1.0 / 30;
        for (double now = 0; now < view.From; now += Step) {
            app.DrawsPixels = now > view.From - 4 * Step;
            if (now > view.From - 1 && view.What == Opens::Map) {
                client::UIMap::Show();
                client::LocalCommand::SendMarkCommand(false, lockstep::FixedVector3(-20, 0, 45));
            }
            if (now > view.From - 1 && view.What == Opens::Bag) client::KnapsackControl::Open();
            if (auto* lessons = client::UINewbieControl::Find(); lessons && view.What == Opens::Film) {
                if (now < view.From - 2) lessons->OnMaskClick();
                lessons->tipText->Close();
                if (std::abs(now - view.From + 1.4) < Step / 2)
                    lessons->OnNewbieEvent(sim::SdGraphConfig::GetNewbieKey("Aim demo"), true);
            }
            if (view.What == Opens::Sparks && std::abs(now - view.From + 0.3) < Step / 2)
                client::GameEvent::DispatchEvent("FruitSettleFxReach");
            if (view.What == Opens::Overtime) Tie();
            if (view.What == Opens::Keys && std::abs(now - view.From + 0.5) < Step / 2) Type(SDL_SCANCODE_W);
            if (view.What == Opens::Fall && std::abs(now - view.From + 3) < Step / 2) Fall();
            app.Frame(Step);
            if (view.What != Opens::Fall || now < view.From - 4) KeepAlive();
        }
        Save(app, folder + "/hud-" + view.Name + "-" + screen.Name + ".png");
        client::UIMap::Hide();
    }
    app.Frame(0);
}

} // namespace

int TakeHudPictures(const std::string& folder, const std::string& which) {
    if (!which.empty() && std::ranges::find(Views, which, &View::Name) == std::end(Views)) {
        std::string names;
        for (const View& view : Views) names += std::string(names.empty() ? "" : "|") + view.Name;
        std::fprintf(stderr, "./play pictures FOLDER hud [%s]\n", names.c_str());
        return 2;
    }
    DrawInto(folder);
    for (const Screen& screen : Screens) Take(folder, screen, which);
    return 0;
}

} // namespace tools
