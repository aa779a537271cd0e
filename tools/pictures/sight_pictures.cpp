#include <filesystem>

#include "client/bridge/camera_follow.h"
#include "client/bridge/world_camera.h"
#include "engine/render/camera.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"
#include "tools/pictures/stage.h"

namespace tools {

// One battle per map; the camera moves from landmark to landmark.
int TakeSightPictures(const std::string& folder) {
    struct Sight {
        const char* Name;
        glm::vec3 Place;
    };
    const std::pair<const char*, std::vector<Sight>> maps[] = {
        {"Harbour", {{"market", {0, 0, 1}}, {"pier", {3, 0, -84}}, {"meadow", {-30, 0, 70}}}},
        {"Quarry", {{"pond", {1, 0, -2}}, {"rim", {20, 0, 20}}}},
        {"Orchard", {{"crossing", {0, 0, 0}}, {"edge", {20, 0, -30}}}},
        {"Yard", {{"middle", {0, 0, 0}}}}};
    DrawInto(folder);
    engine::Application app({.Title = "Sights"});
    for (const auto& [map, sights] : maps) {
        client::OfflineBattleScene battle({.Map = map, .Players = 2});
        app.DrawsPixels = false;
        for (int i = 0; i < 470; ++i) app.Frame(1 / 30.); // until the battle has started
        for (engine::Object* panels : engine::Scene::Find("MainUINode")->Children())
            if (panels->Rect) panels->SetActive(false);
        engine::Camera& camera = *client::WorldCamera;
        const glm::vec3 offset = camera.Eye() - client::CameraFollow::Instance->PlayerPosition();
        client::CameraFollow::NeedUpdate = false;
        for (const Sight& sight : sights) {
            camera.Owner().SetWorldPosition(sight.Place + offset);
            for (int i = 0; i < 40; ++i) {
                app.DrawsPixels = i > 37;
                app.Frame(1 / 30.);
            }
            Save(app, std::filesystem::path(folder) / (std::string(map) + "-" + sight.Name + ".png"));
        }
        client::CameraFollow::NeedUpdate = true;
    }
    return 0;
}

} // namespace tools
