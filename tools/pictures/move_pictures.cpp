#include <filesystem>
#include <string_view>
#include <tuple>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/world_camera.h"
#include "client/effects/main_camera_control.h"
#include "client/setup/offline_battle_scene.h"
#include "client/views/player_view.h"
#include "engine/animation/animator.h"
#include "engine/animation/skeleton.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"

namespace tools {
namespace {

using engine::Object;

struct Pose {
    const char* State;
    int Layer;
    float Time; // normalized time in the state, 0 to 1
    const char *Hero, *Weapon, *Controller;
};
constexpr int MovesInRow = 8;
constexpr float MovesDistance = 1.75f;
const std::string Fighters = "Packages/Prefabs/Models/Fighters|", Hands = "Packages/Prefabs/Models/Hands|";

const Pose Moves[] = {{"Idle", 0, 0, "Hedda", "Rifle", "Hero"},
                      {"Aim", 1, 0, "Hedda", "Rifle", "Hero"},
                      {"Attack", 1, 0.2f, "Hedda", "Rifle", "Hero"},
                      {"Reload", 1, 0.4f, "Hedda", "Rifle", "Hero"},
                      {"Reload", 1, 0.7f, "Hedda", "Rifle", "Hero"},
                      {"SwitchIn", 1, 0.2f, "Hedda", "Rifle", "Hero"},
                      {"Spell", 1, 0.25f, "Hedda", "Rifle", "Hero"},
                      {"Emote", 1, 0.3f, "Hedda", "Rifle", "Hero"},
                      {"Idle", 0, 0, "Corvin", "Pistol", "Pistol"},
                      {"Aim", 1, 0, "Corvin", "Pistol", "Pistol"},
                      {"Attack", 1, 0.2f, "Corvin", "Pistol", "Pistol"},
                      {"Attack", 1, 0.1f, "Tansy", "Shotgun", "Shotgun"},
                      {"Attack", 1, 0.6f, "Tansy", "Shotgun", "Shotgun"},
                      {"Aim", 1, 0, "Ilmari", "LongRifle", "Long rifle"},
                      {"Attack", 1, 0.3f, "Corvin", "Smg", "Submachine gun"},
                      {"Idle", 0, 0, "Ilmari", "", "Fists"},
                      {"Aim", 1, 0, "Ilmari", "", "Fists"},
                      {"Attack", 1, 0.35f, "Ilmari", "", "Fists"},
                      {"Attack2", 1, 0.35f, "Ilmari", "", "Fists"},
                      {"Throwing", 1, 0, "Tansy", "Keg bomb", "Hero"},
                      {"Throw", 1, 0.3f, "Tansy", "", "Hero"},
                      {"Drink", 1, 0, "Tansy", "Brew", "Hero"},
                      {"PreSpell", 1, 0, "Corvin", "Pistol", "Pistol"},
                      {"Pick", 0, 0.36f, "Hedda", "Rifle", "Hero"},
                      {"Fall", 0, 0.3f, "Hedda", "Rifle", "Hero"},
                      {"Death", 0, 0.3f, "Hedda", "", "Hero"},
                      {"Death", 0, 1, "Corvin", "", "Hero"},
                      {"Charge", 2, 0, "Hedda", "Shotgun", "Shotgun"},
                      {"Roll", 2, 0.2f, "Tansy", "Smg", "Submachine gun"},
                      {"Roll", 2, 0.55f, "Tansy", "Smg", "Submachine gun"},
                      {"Win", 0, 0.4f, "Corvin", "Rifle", "Hero"},
                      {"Hit", 3, 0.2f, "Ilmari", "Rifle", "Hero"},
                      {"Idle", 0, 0, "Tansy", "Rifle", "Exhausted"},
                      {"Idle", 0, 0.5f, "Ilmari", "Pistol", "Exhausted, pistol"},
                      {"Move", 0, 0, "Hedda", "Shotgun", "Exhausted, shotgun"},
                      {"Move", 0, 0.5f, "Corvin", "", "Exhausted, fists"}};

Object& Make(const Pose& pose, glm::vec3 at) {
    Object& made = engine::Instantiate(engine::Load<Object>(Fighters + pose.Hero));
    made.Position = at;
    engine::CharacterModel& body = *made.Get<client::PlayerModel>()->body;
    if (*pose.Weapon) {
        Object& weapon = engine::Instantiate(engine::Load<Object>(Hands + pose.Weapon), body.hand.Get());
        weapon.Scale = glm::vec3(1.15f);
        body.Owner().Get<engine::Skeleton>()->isArmed = true;
    }
    auto& animator = *body.Owner().Get<engine::Animator>();
    animator.SetController(std::string("Animations/Hero|") + pose.Controller);
    return made;
}

void LookFrom(glm::vec3 from, glm::vec3 at) {
    Object& camera = client::WorldCamera->Owner();
    camera.SetWorldPosition(from);
    camera.SetWorldRotation(engine::LookAlong(at - from));
}

glm::vec3 Place(glm::vec3 middle, size_t column) {
    return middle + glm::vec3((float(column) - 3.5f) * MovesDistance, 0, 0);
}
void Clear(engine::Application& app, const std::vector<Object*>& made) {
    for (Object* each : made) each->Destroy();
    app.DrawsPixels = false;
    app.Frame(1 / 30.);
}

// One row of poses, close up and from the battle's camera angle.
void DrawRow(engine::Application& app, glm::vec3 middle, size_t first, const std::filesystem::path& folder) {
    std::vector<Object*> made;
    for (size_t i = first; i < std::min(first + MovesInRow, std::size(Moves)); ++i) {
        made.push_back(&Make(Moves[i], Place(middle, i - first)));
        made.back()->SetWorldRotation(engine::FromAngles({0, 150, 0}));
    }
    const auto pose = [&] {
        for (size_t i = 0; i < made.size(); ++i) {
            const Pose& each = Moves[first + i];
            auto& animator = *made[i]->Get<client::PlayerModel>()->body->Owner().Get<engine::Animator>();
            animator.speed = 0;
            for (const auto& [state, parameter] : {std::pair{"Death", "Dead"}, {"Fall", "Falling"}})
                animator.Set(engine::IdOfParameter(parameter), each.State == std::string_view(state));
            animator.Play(each.State, each.Layer, each.Time);
        }
    };
    for (int view = 0; view < 2; ++view) {
        if (view == 0)
            LookFrom(middle + glm::vec3(0, 4, -9), middle + glm::vec3(0, 1, 0));
        else
            LookFrom(middle + glm::vec3(0, 10, -7.9f), middle);
        for (int frame = 0; frame < 3; ++frame) {
            app.DrawsPixels = frame > 0;
            pose();
            app.Frame(1 / 30.);
        }
        Save(app, folder / ("moves-" + std::to_string(first / MovesInRow + 1) + (view ? "-game" : "") + ".png"));
    }
    Clear(app, made);
}

// The heroes' animations in the lobby.
void DrawShows(engine::Application& app, glm::vec3 middle, const std::filesystem::path& folder) {
    constexpr std::tuple<const char*, const char*, float> Shows[] = {
        {"Hedda", "Show", 0.1f}, {"Nerea", "Show", 0.2f},     {"Corvin", "Show", 0.28f},  {"Soren", "Show", 0.42f},
        {"Tansy", "Show", 0.6f}, {"Ilmari", "Stretch", 0.4f}, {"Nerea", "Stretch", 0.6f}, {"Marit", "Wonder", 0.3f}};
    std::vector<Object*> made;
    for (const auto& [hero, state, time] : Shows) {
        made.push_back(
            &engine::Instantiate(engine::Load<Object>(std::string("Packages/Prefabs/Models/Heroes|") + hero)));
        made.back()->Position = Place(middle, made.size() - 1);
        made.back()->SetWorldRotation(engine::FromAngles({0, 165, 0}));
    }
    LookFrom(middle + glm::vec3(0, 3, -9), middle + glm::vec3(0, 1, 0));
    for (int frame = 0; frame < 3; ++frame) {
        app.DrawsPixels = frame > 0;
        for (size_t i = 0; i < made.size(); ++i) {
            auto& animator = *made[i]->Get<engine::Animator>();
            animator.speed = 0;
            animator.Play(std::get<1>(Shows[i]), 0, std::get<2>(Shows[i]));
        }
        app.Frame(1 / 30.);
    }
    Save(app, folder / "moves-shows.png");
    Clear(app, made);
}

// Running in eight directions, while aiming at the camera or facing forward.
void DrawRun(engine::Application& app, glm::vec3 middle, bool isAiming, const std::filesystem::path& folder) {
    std::vector<Object*> made;
    for (int i = 0; i < MovesInRow; ++i) {
        made.push_back(
            &Make(isAiming ? Pose{"", 0, 0, "Hedda", "Rifle", "Hero"} : Pose{"", 0, 0, "Tansy", "", "Fists"}, middle));
        made.back()->SetWorldRotation(engine::FromAngles({0, isAiming ? 180.f : float(i) * 45, 0}));
    }
    constexpr int Frames = 20;
    for (int frame = 0; frame <= Frames; ++frame) {
        for (int i = 0; i < MovesInRow; ++i) {
            const float angle = glm::radians(float(i) * 45), left = float(Frames - frame) / 30 * 4.8f;
            made[size_t(i)]->Position =
                Place(middle, size_t(i)) - glm::vec3(std::sin(angle), 0, std::cos(angle)) * left;
            auto& animator = *made[size_t(i)]->Get<client::PlayerModel>()->body->Owner().Get<engine::Animator>();
            animator.Set(engine::IdOfParameter("Move"), true);
            animator.Set(engine::IdOfParameter("Aiming"), isAiming);
        }
        LookFrom(middle + glm::vec3(0, 4, -9), middle + glm::vec3(0, 1, 0));
        app.DrawsPixels = frame + 1 >= Frames;
        app.Frame(1 / 30.);
    }
    Save(app, folder / (isAiming ? "moves-run-aiming.png" : "moves-run.png"));
    Clear(app, made);
}

} // namespace

int TakeMovePictures(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Heroes"});
    client::OfflineBattleScene battle({.Map = "Drill", .Players = 2, .Steered = true});
    app.DrawsPixels = false;
    for (int i = 0; i < 60; ++i) app.Frame(1 / 30.);
    client::CameraFollow::NeedUpdate = false;
    const glm::vec3 middle = client::CameraFollow::Instance->PlayerPosition() + glm::vec3(3.5f, 0, 0);
    for (client::PlayerView* view : std::vector(client::PlayerView::Views))
        view->Owner().SetActive(false); // hides the battle's own characters
    if (auto& screen = client::MainCameraControl::Instance->gameUINode) screen->SetActive(false);
    for (size_t first = 0; first < std::size(Moves); first += MovesInRow) DrawRow(app, middle, first, folder);
    DrawShows(app, middle, folder);
    for (const bool isAiming : {true, false}) DrawRun(app, middle, isAiming, folder);
    client::CameraFollow::NeedUpdate = true;
    return 0;
}

} // namespace tools
