#include <SDL.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <functional>
#include <optional>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/own_hero.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/input/ui_attack_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/tables/avatar_asset_config.h"
#include "engine/app/application.h"
#include "sim/actors/prop_box_utils.h"
#include "sim/combat/combat_utils_harm.h"
#include "sim/combat/weapon_utils.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tools/pictures/delayed_connection.h"
#include "tools/pictures/fingers.h"
#include "tools/pictures/pictures.h"

namespace tools {
namespace {

constexpr int Rate = 30, Every = 6; // frames per second; every 6th frame is saved

struct Camera {
    engine::Application& App;
    std::filesystem::path Folder;
    int Time = 0; // in frames

    void Play(int frames) {
        App.DrawsPixels = false;
        for (int i = 0; i < frames; ++i, ++Time) App.Frame(1. / Rate);
    }
    void Take(const std::string& name, int every = Every) {
        for (int i = 1; i <= every; ++i, ++Time) {
            App.DrawsPixels = i + 1 >= every;
            App.Frame(1. / Rate);
        }
        App.DrawsPixels = false;
        char time[16];
        std::snprintf(time, sizeof time, "-%06.2f", double(Time) / Rate);
        Save(App, Folder / (name + time + ".png"));
    }
};

// A bot plays the player's hero. Saves a few seconds whenever it fights, loses health or dies.
void FilmBattle(Camera& camera, const std::string& map, int players, int seconds) {
    client::OfflineBattleScene battle({.Map = map, .Players = players, .Seed = 4, .Steered = false});
    camera.Time = 0;
    int until = 0, pictures = 0, lastHealth = 0, rest = 0;
    while (client::VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) { // one picture per second
        camera.Play(Rate);
        camera.Take(map + "-start");
    }
    // Without a frame the battle has returned to the lobby.
    while (camera.Time < seconds * Rate && pictures < 80 && client::VorlanTools::GetFrameVerified()) {
        const sim::Frame& frame = *client::VorlanTools::GetFrameVerified();
        const auto* health = frame.TryGet<sim::Damageable>(client::CameraFollow::Self());
        const int now = health ? health->Health : 0;
        const bool isNew = (battle.IsFighting() || now < lastHealth) && camera.Time > rest;
        if (isNew || (now <= 0 && lastHealth > 0)) {
            until = camera.Time + (now <= 0 ? 4 : 2) * Rate;
            rest = until + 8 * Rate; // pause, so that the pictures show different moments
        }
        lastHealth = now;
        if (camera.Time < until) {
            camera.Take(map);
            ++pictures;
        } else
            camera.Play(2);
    }
}

// Each hero uses the ability on players in front of it.
void FilmCasts(Camera& camera) {
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    for (size_t hero = 0; hero < heroes.size(); ++hero) {
        client::OfflineBattleScene battle({.Players = 6, .Hero = int(hero)});
        while (client::VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) camera.Play(1);
        camera.Play(40);
        sim::Frame& frame = *client::VorlanTools::GetFrameVerified();
        const auto place = frame.Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position;
        int side = -1;
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (entity != client::CameraFollow::Self() && side < 2)
                frame.Get<lockstep::Pose3D>(entity).Position = place + lockstep::FixedVector3(3 * side++, 0, 4);
        camera.Time = 0;
        camera.Play(3);
        Touch(SDL_FINGERDOWN, 2, {990, 624});
        camera.Play(1);
        Touch(SDL_FINGERMOTION, 2, {992, 600});
        camera.Play(1);
        Touch(SDL_FINGERMOTION, 2, {994, 564});
        camera.Take("cast-" + heroes[hero].desc);
        Touch(SDL_FINGERUP, 2, {994, 564});
        for (int i = 0; i < 9; ++i) camera.Take("cast-" + heroes[hero].desc);
    }
}

// A short staged event of the player's hero, by default ten pictures per second.
struct Scene {
    std::string Name;
    std::string Map = "Drill";
    int Players = 2;
    float Seconds = 3;
    lockstep::FixedVector3 At{0, 0, 12};            // the hero's position
    lockstep::FixedVector3 Foe{0, 0, 4};            // the other players' position, relative to At
    bool HoldsFoes = false;                         // resets the others to their position before each picture
    std::function<void(sim::Frame&)> Prepare = {};  // called once, before the first picture
    std::function<void(int, sim::Frame&)> Act = {}; // called before each picture with its number
    int Every = 3;                                  // frames per picture
    int Hero = 0;
    int Wait = 0; // frames of the battle to skip before the scene
};

constexpr glm::vec2 Move{187, 562}, Attack{1136, 580}, Prop{1022, 512}, Ability{990, 624}, WatchNext{1111, 645};

void Push(glm::vec2 stick, glm::vec2 offset, int picture, int from, int to) {
    if (picture == from) Touch(SDL_FINGERDOWN, 2, stick);
    if (picture >= from && picture < to) Touch(SDL_FINGERMOTION, 2, stick + offset * (picture == from ? 0.5f : 1.f));
    if (picture == to) Touch(SDL_FINGERUP, 2, stick + offset);
}

void DrawSubmachineGun(sim::Frame& frame) {
    sim::WeaponUtils::AddWeapon(frame, client::CameraFollow::Self(), 15001, 1500, -1, false);
    client::OwnHero::SwitchToSlot(2);
}

void Weaken(sim::Frame& frame, bool own) {
    for (auto [entity, body] : frame.All<sim::Damageable>())
        if (frame.Has<sim::Avatar>(entity) && (entity == client::CameraFollow::Self()) == own) body->Health = 1;
}

std::vector<Scene> Scenes() {
    const lockstep::FixedVector3 far{0, 0, 60}, aside{-14, 0, -26};
    return {
        {.Name = "throw",
         .Seconds = 3.2f,
         .Foe = {0, 0, 5},
         .Act = [](int i, sim::Frame&) { Push(Prop, {0, -48}, i, 1, 6); }},
        {.Name = "acts", // throws, switches weapons, shoots in two directions, switches back, rolls
         .Seconds = 8,
         .Foe = {9, 0, 3},
         .Prepare =
             [](sim::Frame& frame) {
                 sim::WeaponUtils::AddWeapon(frame, client::CameraFollow::Self(), 13001, 1300, -1, false, 2);
             },
         .Act =
             [](int i, sim::Frame&) {
                 Push(Prop, {0, -48}, i, 5, 20);
                 if (i == 65) client::OwnHero::SwitchToSlot(1);
                 Push(Attack, {0, 70}, i, 100, 110);
                 Push(Attack, {0, -70}, i, 140, 150);
                 if (i == 180) client::OwnHero::SwitchToSlot(2);
                 Push(Ability, {-45, 45}, i, 205, 212);
             },
         .Every = 1,
         .Hero = 1},
        {.Name = "melee",
         .Foe = {0, 0, 1},
         .HoldsFoes = true,
         .Prepare =
             [](sim::Frame& frame) {
                 const lockstep::EntityHandle self = client::CameraFollow::Self();
                 frame.Get<sim::WeaponContainer>(self).Default = {};
                 sim::WeaponUtils::AddWeapon(frame, self, 11001, 1100, -1, false); // fists
             },
         .Act = [](int i, sim::Frame&) { Push(Attack, {0, -70}, i, 3, 25); }},
        {.Name = "run",
         .At = {-8, 0, 12},
         .Foe = aside,
         .Act = [](int i, sim::Frame&) { Push(Move, {70, 0}, i, 1, 20); }},
        {.Name = "breath", // runs until the stamina is used up
         .Seconds = 6,
         .At = {-8, 0, 12},
         .Foe = aside,
         .Prepare = [](sim::Frame& frame) { frame.Get<sim::Avatar>(client::CameraFollow::Self()).Vigor = 12; },
         .Act = [](int i, sim::Frame&) { Push(Move, {70, 0}, i, 1, 30); }},
        {.Name = "box",
         .Map = "Harbour",
         .Seconds = 4,
         .At = {0, 0, 27},
         .Foe = far,
         .Prepare =
             [](sim::Frame& frame) {
                 for (auto&& [id, box] : frame.Resolve(frame.Global()->PropBoxDict)) {
                     frame.Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position = {box.Vector2.X, 0,
                                                                                           box.Vector2.Y - 1};
                     return;
                 }
             }},
        {.Name = "shots",
         .Seconds = 0.6f,
         .Foe = aside,
         .Prepare = DrawSubmachineGun,
         .Act = [](int i, sim::Frame&) { Push(Attack, {0, -70}, i, 1, 25); },
         .Every = 1},
        {.Name = "reload",
         .Foe = aside,
         .Prepare = DrawSubmachineGun,
         .Act =
             [](int i, sim::Frame&) {
                 Push(Attack, {0, -70}, i, 1, 8);
                 if (i == 10) client::UIAttackControl::Instance->OnClickReloadBullet();
             }},
        {.Name = "hurt", .Players = 3, .Seconds = 4},
        {.Name = "death", .Players = 5, .Seconds = 8, .Prepare = [](sim::Frame& frame) { Weaken(frame, true); }},
        {.Name = "dust", // the marks of dead characters after four seconds
         .Map = "Quarry",
         .Players = 2,
         .Seconds = 7,
         .At = {0, 0, 0},
         .HoldsFoes = true,
         .Prepare = [](sim::Frame& frame) { Weaken(frame, false); },
         .Act = [](int i, sim::Frame&) { Push(Attack, {0, -70}, i, 1, 8); }},
        {.Name = "watch",  // the player falls, and watches two others
         .Map = "Harbour", // where nobody respawns
         .Players = 5,
         .Seconds = 9,
         .Act =
             [](int i, sim::Frame& frame) {
                 const lockstep::EntityHandle self = client::CameraFollow::Self();
                 sim::HarmInfo harm;
                 harm.Val = 100000;
                 harm.SourceEntity = self;
                 if (i == 5) sim::CombatUtils::DealDamage(frame, self, harm);
                 if (i == 65 || i == 78) Touch(SDL_FINGERDOWN, 2, WatchNext);
                 if (i == 66 || i == 79) Touch(SDL_FINGERUP, 2, WatchNext);
             }},
        {.Name = "gun", // Pilar places her turret and steps aside
         .Seconds = 4,
         .Foe = {0, 0, 6},
         .HoldsFoes = true,
         .Act =
             [](int i, sim::Frame&) {
                 Push(Ability, {2, -60}, i, 1, 5);
                 Push(Move, {60, -40}, i, 12, 24);
             },
         .Every = 2,
         .Hero = 8},
        {.Name = "boss", // the boss throws its anchor at the player
         .Map = "Harbour",
         .Seconds = 12,
         .Foe = far,
         .HoldsFoes = true,
         .Act =
             [](int, sim::Frame& frame) {
                 for (auto [entity, npc] : frame.All<sim::Npc>())
                     if (npc->IsElite)
                         frame.Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position =
                             frame.Get<lockstep::Pose3D>(entity).Position + lockstep::FixedVector3(2, 0, -5);
                 frame.Get<sim::Damageable>(client::CameraFollow::Self()).Health = 1000;
             },
         .Every = 6,
         .Wait = 2700},
        {.Name = "noticed", // a monster notices the player
         .Map = "Harbour",
         .Seconds = 4,
         .Foe = far,
         .Prepare =
             [](sim::Frame& frame) {
                 for (auto [entity, npc] : frame.All<sim::Npc>())
                     if (npc->Id == 4)
                         frame.Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position =
                             frame.Get<lockstep::Pose3D>(entity).Position + lockstep::FixedVector3(0, 0, -4);
             },
         .Wait = 120},
        {.Name = "comes", // the boss appears on the market
         .Map = "Harbour",
         .Seconds = 5,
         .At = {3, 0, -24},
         .Foe = far,
         .Wait = 2640},
        {.Name = "line", // the hero pulls an enemy to herself
         .Foe = {0, 0, 6},
         .HoldsFoes = true,
         .Act = [](int i, sim::Frame&) { Push(Ability, {0, -60}, i, 3, 6); },
         .Every = 1,
         .Hero = 6},
        {.Name = "missed", // the ability that pulls an enemy, without a target
         .Seconds = 2,
         .Foe = aside,
         .Act = [](int i, sim::Frame&) { Push(Ability, {45, -45}, i, 3, 6); },
         .Hero = 6},
        {.Name = "pot", // Marit places her lobster pot
         .Seconds = 2,
         .Foe = aside,
         .Act = [](int i, sim::Frame&) { Push(Ability, {45, -45}, i, 3, 6); },
         .Hero = 4},
        {.Name = "hoard", // the boss's chest bursts
         .Map = "Harbour",
         .Seconds = 4,
         .At = {0, 0, 27},
         .Foe = far,
         .Prepare = [](sim::Frame& frame) { sim::PropBoxUtils::GeneratePropBox(frame, {0, 0, 28}, 6, {}, 0); },
         .Every = 4},
        {.Name = "lids", // Osvald's lids stop an enemy's bullets
         .Seconds = 2.4f,
         .Foe = {2, 0, 5},
         .HoldsFoes = true,
         .Act =
             [](int i, sim::Frame& frame) {
                 if (i == 6) frame.Get<sim::AbilityContainer>(client::CameraFollow::Self()).HasCommand = true;
                 for (auto [entity, input] : frame.All<sim::InputLink>()) {
                     if (entity == client::CameraFollow::Self()) continue;
                     input->TargetAttackTick = 2;
                     input->TargetAttackDirection = lockstep::FixedVector2(-2, -5).Normalized();
                 }
             },
         .Every = 2,
         .Hero = 5},
        {.Name = "win",
         .Map = "Harbour",
         .Seconds = 12,
         .At = {0, 0, 27},
         .Foe = {0, 0, 3},
         .HoldsFoes = true,
         .Prepare = [](sim::Frame& frame) { Weaken(frame, false); },
         .Act = [](int i, sim::Frame&) { Push(Attack, {0, -70}, i, 3, 12); }},
        {.Name = "well", .Map = "Harbour", .Seconds = 4, .At = {-6, 0, -6}, .Foe = far},
        {.Name = "costume", .Map = "Harbour", .Seconds = 5, .At = {-58, 0, -61}, .Foe = far},
        {.Name = "winch", .Map = "Harbour", .Seconds = 7, .At = {64, 0, -73}, .Foe = far},
        {.Name = "bell", .Map = "Harbour", .Seconds = 4, .At = {0, 0, 59}, .Foe = aside},
        {.Name = "anvil", .Map = "Harbour", .Seconds = 7, .At = {39, 0, 16}, .Foe = {2, 0, -4}, .HoldsFoes = true},
        {.Name = "roof", // an enemy behind a house becomes visible for ten pictures, as if it fired
         .Map = "Harbour",
         .At = {-47, 0, 50},
         .Foe = {-6, 0, 3},
         .HoldsFoes = true,
         .Act =
             [](int i, sim::Frame& frame) {
                 for (auto [entity, hides] : frame.All<sim::AvatarInvisible>())
                     hides->ManifestDuration = i >= 10 && i < 20 ? frame.Number() + 30 : 0;
             }},
        {.Name = "booster", .Map = "Harbour", .Seconds = 3, .At = {0, 0, 26}, .Foe = far},
        {.Name = "spawner", .Map = "Harbour", .Seconds = 2, .At = {45, 0, -2}, .Foe = far, .Wait = 200},
        {.Name = "teleport", .Map = "Harbour", .Seconds = 5, .At = {0, 0, -97}, .Foe = far},
        {.Name = "poison",
         .Map = "Harbour",
         .Seconds = 10,
         .Foe = {0, 0, -20},
         // Just inside the circle, where it shrinks next.
         .Prepare =
             [](sim::Frame& frame) {
                 const auto& circle = frame.Get<sim::PoisonCircle>(frame.Global()->PoisonCircleEntity);
                 const auto centre = circle.StartPosition;
                 const lockstep::FixedVector3 direction(centre.X > 0 ? -1 : 1, 0, 0);
                 frame.Get<lockstep::Pose3D>(client::CameraFollow::Self()).Position =
                     centre + direction * (circle.CurrRadius - 12);
                 client::GameData::BattleOpenPoisonTip = true; // the tip for beginners
             },
         .Act = [](int i, sim::Frame&) { Push(Move, {-70, 0}, i, 60, 90); },
         .Wait = 2160},
    };
}

void FilmScene(Camera& camera, const Scene& scene) {
    client::OfflineBattleScene battle({.Map = scene.Map, .Players = scene.Players, .Hero = scene.Hero});
    while (client::VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) camera.Play(1);
    for (int i = 0; i < 40 + scene.Wait; ++i) { // keeps everyone alive until the scene starts
        for (auto [entity, body] : client::VorlanTools::GetFrameVerified()->All<sim::Damageable>())
            body->Health = body->MaxHealth;
        camera.Play(1);
    }
    const auto place = [&scene](sim::Frame& frame, bool withOwn) {
        int others = 0;
        for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
            auto& at = frame.Get<lockstep::Pose3D>(entity).Position;
            if (entity != client::CameraFollow::Self())
                at = scene.At + scene.Foe + lockstep::FixedVector3(2 * others++, 0, 0);
            else if (withOwn)
                at = scene.At;
        }
    };
    place(*client::VorlanTools::GetFrameVerified(), true);
    if (scene.Prepare) scene.Prepare(*client::VorlanTools::GetFrameVerified());
    camera.Play(12);
    camera.Time = 0;
    for (int i = 0; camera.Time < scene.Seconds * Rate; ++i) {
        sim::Frame* frame = client::VorlanTools::GetFrameVerified();
        if (!frame) return; // the battle has returned to the lobby
        if (scene.HoldsFoes && frame->GameStatus() == sim::GameStatus::Gaming) place(*frame, false);
        if (scene.Act) scene.Act(i, *frame);
        camera.Take("scene-" + scene.Name, scene.Every);
    }
}

} // namespace

int TakeFilms(const std::string& folder, std::string which) {
    DrawInto(folder);
    int roundTrip = 0; // ms
    for (const auto& [before, time] : {std::pair("online-", 120), {"online60-", 60}, {"online200-", 200}})
        if (which.starts_with(before)) {
            which.erase(0, std::string_view(before).size());
            roundTrip = time;
        }
    const std::vector<Scene> scenes = Scenes();
    const bool isScene = which == "scenes" || std::ranges::count(scenes, which, &Scene::Name);
    engine::Application app({.Title = "Films", .Width = isScene ? 800 : 1280, .Height = isScene ? 450 : 720});
    std::optional<DelayedConnection> wire;
    if (roundTrip > 0) wire.emplace(roundTrip);
    Camera camera{app, folder};
    bool isKnown = isScene || which == "casts";
    for (const auto& [map, players, seconds] :
         {std::tuple{"Harbour", 22, 200}, {"Quarry", 12, 150}, {"Orchard", 10, 150}, {"Yard", 1, 60}})
        if (which.empty() || which == map) {
            FilmBattle(camera, map, players, seconds);
            isKnown = true;
        }
    if (!isKnown) FilmBattle(camera, which, 12, 60); // any other map
    if (which.empty() || which == "casts") FilmCasts(camera);
    for (const Scene& scene : scenes)
        if (which == "scenes" || which == scene.Name) FilmScene(camera, scene);
    return 0;
}

} // namespace tools
