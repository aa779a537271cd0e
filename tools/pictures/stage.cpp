#include "tools/pictures/stage.h"

#include "client/tables/avatar_asset_config.h"
#include "client/views/camera_follow.h"
#include "client/views/entity_view_pool.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"

namespace tools {

using engine::Object;

Stage::Stage(const std::string& title)
    : App({.Title = title}), Battle({.Map = "Drill", .Players = 2, .Steered = true}) {
    App.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) App.Frame(1 / 30.); // until the fight has begun
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    Middle = client::CameraFollow::Instance->PlayerPosition();
    if (client::EntityViewBase* own = client::EntityViewUpdaterPool::ViewOf(client::CameraFollow::GetEntity(false)))
        own->Owner().SetActive(false);
}

Object& MakeHero(glm::vec3 place, int number, const char* skin) {
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    Object& hero = engine::Instantiate(engine::Load<Object>("Packages/Prefabs/Effects/Host|Hero"));
    engine::Instantiate(
        engine::Load<Object>("Packages/Prefabs/Models/Fighters|" + heroes[size_t(number) % heroes.size()].desc + skin),
        hero.Find("Model"));
    hero.Position = place;
    hero.SetAngles({0, 20, 0});
    return hero;
}

} // namespace tools
