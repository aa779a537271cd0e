#include <cmath>
#include <filesystem>
#include <string>
#include <vector>

#include "client/bridge/camera_follow.h"
#include "client/bridge/world_camera.h"
#include "client/setup/offline_battle_scene.h"
#include "client/views/player_view.h"
#include "client/views/weapon_view.h"
#include "engine/animation/animator.h"
#include "engine/animation/skeleton.h"
#include "engine/app/application.h"
#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"

namespace tools {

using engine::Object;

// Heroes running towards the camera, out of the harbour's market.
int TakeWelcomePicture(const std::string& folder) {
    struct Runner {
        const char *Hero, *Weapon, *Controller;
        glm::vec3 Place;
        float Angle, Step; // Step: phase of the running animation, 0 to 1
    };
    const Runner runners[] = {{"Hedda", "Shotgun", "Shotgun", {-1.75f, 0, -14.4f}, 175, 0.1f},
                              {"Ilmari", "Rifle", "Hero", {1.8f, 0, -13.8f}, 205, 0.6f},
                              {"Corvin", "Smg", "Submachine gun", {-4.1f, 0, -12.6f}, 170, 0.5f},
                              {"Tansy", "Smg", "Submachine gun", {4.1f, 0, -12.2f}, 205, 0},
                              {"Osvald", "Pistol", "Pistol", {-1.6f, 0, -7.3f}, 170, 0.3f},
                              {"Marit", "Smg", "Submachine gun", {1.5f, 0, -6.9f}, 195, 0.8f}};
    DrawInto(folder);
    engine::Application app({.Title = "Welcome", .Width = 1920, .Height = 1080});
    client::OfflineBattleScene battle({.Map = "Harbour", .Players = 2});
    app.DrawsPixels = false;
    for (int i = 0; i < 60; ++i) app.Frame(1 / 30.);
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    for (client::PlayerView* view : std::vector(client::PlayerView::Views)) view->Owner().SetActive(false);

    client::CameraFollow::NeedUpdate = false;
    engine::Camera& camera = *client::WorldCamera;
    camera.fieldOfView = 37;
    const glm::vec3 from{0, 1.5f, -21.5f}, at{0, 2.1f, -10};
    camera.Owner().SetWorldPosition(from);
    camera.Owner().SetWorldRotation(engine::LookAlong(at - from));

    std::vector<Object*> heroes;
    for (const Runner& runner : runners) {
        Object& hero =
            engine::Instantiate(engine::Load<Object>(std::string("Packages/Prefabs/Models/Fighters|") + runner.Hero));
        hero.Position = runner.Place;
        hero.SetAngles({0, runner.Angle, 0});
        engine::CharacterModel& body = *hero.Get<client::PlayerModel>()->body;
        Object& weapon = engine::Instantiate(
            engine::Load<Object>(std::string("Packages/Prefabs/Models/Hands|") + runner.Weapon), body.hand.Get());
        weapon.Scale = glm::vec3(1.15f);
        body.Owner().Get<engine::Skeleton>()->isArmed = true;
        body.Owner().Get<engine::Animator>()->SetController(std::string("Animations/Hero|") + runner.Controller);
        heroes.push_back(&hero);
    }
    constexpr int Frames = 40; // enough to load the map's objects near the camera
    for (int frame = 0; frame <= Frames; ++frame) {
        for (size_t i = 0; i < heroes.size(); ++i) {
            const Runner& runner = runners[i];
            const float angle = glm::radians(runner.Angle), left = float(Frames - frame) / 30 * 4.8f;
            heroes[i]->Position = runner.Place - glm::vec3(std::sin(angle), 0, std::cos(angle)) * left;
            auto& animator = *heroes[i]->Get<client::PlayerModel>()->body->Owner().Get<engine::Animator>();
            animator.Set(engine::IdOfParameter("Move"), true);
            if (frame == Frames / 2) animator.Play("Move", 0, runner.Step);
        }
        app.DrawsPixels = frame + 1 >= Frames;
        app.Frame(1 / 30.);
    }
    Save(app, std::filesystem::path(folder) / "welcome.png");
    client::CameraFollow::NeedUpdate = true;
    return 0;
}

} // namespace tools
