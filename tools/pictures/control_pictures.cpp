#include <SDL.h>

#include <cstdio>
#include <filesystem>
#include <glm/vec2.hpp>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "sim/actors/knapsack_utils.h"
#include "sim/combat/ability_utils.h"
#include "sim/model/ability.h"
#include "sim/model/frame.h"
#include "tools/pictures/fingers.h"
#include "tools/pictures/pictures.h"

namespace tools {
namespace {

using glm::vec2;

// Touch input, frames and screenshots.
struct Hands {
    engine::Application& App;
    std::filesystem::path Folder;

    void Play(int frames) {
        for (int i = 0; i < frames; ++i) App.Frame(1 / 30.);
    }
    void Finger(uint32_t what, int id, vec2 at) {
        Touch(what, id, at);
        Play(1);
    }
    void Push(int id, vec2 from, vec2 offset) {
        Finger(SDL_FINGERDOWN, id, from);
        Finger(SDL_FINGERMOTION, id, from + offset / 2.f);
        Finger(SDL_FINGERMOTION, id, from + offset);
    }
    void Save(const char* name) {
        App.DrawsPixels = true;
        Play(3);
        tools::Save(App, Folder / (std::string(name) + ".png"));
        App.DrawsPixels = false;
    }
};

} // namespace

int TakeControlPictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Battle"});
    client::OfflineBattleScene battle({});
    Hands hands{app, folder};
    app.DrawsPixels = false;
    while (client::VorlanTools::GetFrameVerified()->GameStatus() != sim::GameStatus::Gaming) hands.Play(1);
    hands.Play(30);
    constexpr vec2 Move{187, 562}, Attack{1136, 580}, Ability{990, 624}, Prop{1022, 512}, Cancel{1136, 345};
    hands.Save("controls-1-rest");
    hands.Push(1, Move, {60, -20});
    hands.Push(2, Attack, {70, -50});
    hands.Play(8);
    hands.Save("controls-2-attack");
    hands.Finger(SDL_FINGERUP, 2, Attack);
    hands.Finger(SDL_FINGERUP, 1, Move);
    hands.Play(40);
    hands.Push(2, Ability, {40, -50});
    hands.Save("controls-3-ability");
    hands.Finger(SDL_FINGERMOTION, 2, Cancel);
    hands.Save("controls-4-called-off");
    hands.Finger(SDL_FINGERUP, 2, Cancel);
    hands.Push(2, Prop, {50, -40});
    hands.Save("controls-5-prop");
    hands.Finger(SDL_FINGERUP, 2, Prop);
    hands.Play(8);
    hands.Save("controls-6-throw");
    hands.Play(8);
    hands.Save("controls-7-flight");
    hands.Play(40);
    hands.Save("controls-8-landed");
    hands.Push(2, Ability, {-50, -40});
    hands.Finger(SDL_FINGERUP, 2, Ability);
    hands.Play(45);
    hands.Save("controls-9-cooling");
    // The indicators of other heroes' abilities while aiming.
    for (int id : {105, 107, 109}) {
        sim::Frame& frame = *client::VorlanTools::GetFrameVerified();
        sim::AbilityUtils::ChangeAbility(frame, client::CameraFollow::Self(), id, false, false);
        frame.Get<sim::AbilityContainer>(client::CameraFollow::Self()).StartCoolDownTick = -10000;
        hands.Play(10);
        hands.Push(2, Ability, {-70, 10});
        hands.Play(20);
        hands.Save(("controls-aim-" + std::to_string(id)).c_str());
        hands.Finger(SDL_FINGERMOTION, 2, Cancel);
        hands.Finger(SDL_FINGERUP, 2, Cancel);
    }
    // A prop that is used without aiming, so its control is a button instead of a stick.
    sim::KnapsackUtils::AddTac(*client::VorlanTools::GetFrameVerified(), client::CameraFollow::Self(), 24001, 0, false);
    hands.Play(150);
    hands.Finger(SDL_FINGERDOWN, 2, Prop);
    hands.Save("controls-snap");
    hands.Finger(SDL_FINGERUP, 2, Prop);
    hands.Push(1, Move, {60, -20});
    hands.Play(8);
    hands.Save("controls-snap-eaten");
    return 0;
}

} // namespace tools
