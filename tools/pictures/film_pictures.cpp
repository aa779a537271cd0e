#include <SDL.h>

#include <cstdio>
#include <filesystem>

#include "client/bridge/battle.h"
#include "client/screens/offline_battle.h"
#include "client/tables/avatar_asset_config.h"
#include "engine/app/application.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tools/pictures/fingers.h"
#include "tools/pictures/pictures.h"

namespace tools {
namespace {

constexpr int Rate = 30, Every = 6; // frames a second; one of so many is kept

struct Camera {
    engine::Application& App;
    std::filesystem::path Folder;
    int Time = 0; // in frames

    void Play(int frames) {
        App.DrawsPixels = false;
        for (int i = 0; i < frames; ++i, ++Time) App.Frame(1. / Rate);
    }
    void Take(const std::string& name) {
        for (int i = 1; i <= Every; ++i, ++Time) {
            App.DrawsPixels = i + 1 >= Every;
            App.Frame(1. / Rate);
        }
        App.DrawsPixels = false;
        char time[16];
        std::snprintf(time, sizeof time, "-%05.1f", double(Time) / Rate);
        Save(App, Folder / (name + time + ".png"));
    }
};

// A bot steers the own hero; whatever happens to him is filmed for a while.
void FilmBattle(Camera& camera, const std::string& map, int players, int seconds) {
    client::OfflineBattleScene battle({.Map = map, .Players = players, .Seed = 4, .Steered = false});
    camera.Time = 0;
    int until = 0, pictures = 0, lastHealth = 0, rest = 0;
    while (client::Battle::Frame().GameStatus() != sim::GameStatus::Gaming) { // it begins slowly
        camera.Play(Rate);
        camera.Take(map + "-start");
    }
    while (camera.Time < seconds * Rate && pictures < 80) {
        const sim::Frame& frame = client::Battle::Frame();
        const auto* health = frame.TryGet<sim::Damageable>(client::Battle::Own());
        const int now = health ? health->Health : 0;
        const bool isNew = (battle.IsFighting() || now < lastHealth) && camera.Time > rest;
        if (isNew || (now <= 0 && lastHealth > 0)) {
            until = camera.Time + (now <= 0 ? 4 : 2) * Rate;
            rest = until + 8 * Rate; // another scene each time
        }
        lastHealth = now;
        if (camera.Time < until) {
            camera.Take(map);
            ++pictures;
        } else
            camera.Play(2);
    }
}

// Each hero casts at somebody before him.
void FilmCasts(Camera& camera) {
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    for (size_t hero = 0; hero < heroes.size(); ++hero) {
        client::OfflineBattleScene battle({.Players = 6, .Hero = int(hero)});
        while (client::Battle::Frame().GameStatus() != sim::GameStatus::Gaming) camera.Play(1);
        camera.Play(40);
        sim::Frame& frame = client::Battle::Frame();
        const auto place = frame.Get<lockstep::Pose3D>(client::Battle::Own()).Position;
        int side = -1;
        for (auto [entity, avatar] : frame.All<sim::Avatar>())
            if (entity != client::Battle::Own() && side < 2)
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

} // namespace

int TakeFilms(const std::string& folder, const std::string& which) {
    DrawInto(folder);
    engine::Application app({.Title = "Films"});
    Camera camera{app, folder};
    const struct {
        const char* Map;
        int Players, Seconds;
    } battles[] = {{"Harbour", 22, 200}, {"Quarry", 12, 150}, {"Orchard", 12, 150}, {"Yard", 1, 30}};
    bool isKnown = false;
    for (const auto& battle : battles)
        if (which.empty() || which == battle.Map)
            FilmBattle(camera, battle.Map, battle.Players, battle.Seconds), isKnown = true;
    if (which.empty() || which == "casts")
        FilmCasts(camera);
    else if (!isKnown) // a new map
        FilmBattle(camera, which, 12, 60);
    return 0;
}

} // namespace tools
