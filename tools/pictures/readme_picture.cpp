#include <filesystem>
#include <string>

#include "client/bridge/camera_follow.h"
#include "client/bridge/vorlan_tools.h"
#include "client/framework/game_data.h"
#include "client/setup/offline_battle_scene.h"
#include "engine/app/application.h"
#include "engine/app/input.h"
#include "engine/scene/object.h"
#include "engine/scene/scene.h"
#include "sim/model/components.h"
#include "sim/model/frame.h"
#include "tools/pictures/pictures.h"

namespace tools {

// The start of a fight on the harbour's market. One of these pictures is kept as tools/pictures/battle.png.
int TakeReadmePicture(const std::string& folder) {
    DrawInto(folder);
    engine::Application app({.Title = "Battle"});
    engine::Input::SetUsesTouch(true); // shows the touch controls
    client::GameData::BattleOpenNewbieTip = client::GameData::BattleOpenPoisonTip = false;
    client::OfflineBattleScene battle({.Map = "Harbour", .Players = 12, .Seed = 5, .Steered = false});
    app.DrawsPixels = false;
    sim::Frame& frame = *client::VorlanTools::GetFrameVerified();
    while (frame.GameStatus() != sim::GameStatus::Gaming) app.Frame(1 / 30.);
    for (int i = 0; i < 320; ++i) app.Frame(1 / 30.); // until the bots have picked up weapons

    // The others approach from the far side, so that they face the camera.
    const lockstep::EntityHandle own = client::CameraFollow::Self();
    frame.Get<lockstep::Pose3D>(own).Position = lockstep::FixedVector3(4, 0, -15);
    for (int i = 0; i < 12; ++i) app.Frame(1 / 30.); // the camera follows
    const int places[][2] = {{-5, 0}, {-3, 2}, {1, 3}, {4, 2}, {5, -1}};
    size_t next = 0;
    for (auto [entity, avatar] : frame.All<sim::Avatar>()) {
        if (entity == own || next == std::size(places)) continue;
        const auto [x, z] = places[next++];
        frame.Get<lockstep::Pose3D>(entity).Position =
            frame.Get<lockstep::Pose3D>(own).Position + lockstep::FixedVector3(x, 0, z);
    }
    engine::Scene::Find("GuidePanel")->Parent()->SetActive(false); // the tips for beginners
    app.DrawsPixels = true;
    for (int i = 0; i < 40; ++i) {
        app.Frame(1 / 30.);
        if (i % 4 == 3) Save(app, std::filesystem::path(folder) / ("battle-" + std::to_string(i) + ".png"));
    }
    return 0;
}

} // namespace tools
