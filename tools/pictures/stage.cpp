#include "tools/pictures/stage.h"

#include "client/bridge/camera_follow.h"
#include "client/bridge/entity_view_pool.h"
#include "client/bridge/world_camera.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/skin_asset_config.h"
#include "engine/assets/assets.h"
#include "engine/render/camera.h"
#include "engine/scene/maths.h"
#include "engine/scene/scene.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"

namespace tools {

using engine::Object;

Stage::Stage(const std::string& title, int width, int height)
    : App({.Title = title, .Width = width, .Height = height}), Battle({.Map = "Drill", .Players = 2, .Steered = true}) {
    App.DrawsPixels = false;
    for (int i = 0; i < 470; ++i) App.Frame(1 / 30.); // until the battle has started
    for (Object* panels : engine::Scene::Find("MainUINode")->Children())
        if (panels->Rect) panels->SetActive(false);
    Middle = client::CameraFollow::Instance->PlayerPosition();
    if (client::EntityViewBase* own = client::EntityViewUpdaterPool::ViewOf(client::CameraFollow::Followed()))
        own->Owner().SetActive(false);
}

void Stage::Look(glm::vec3 from, glm::vec3 at, float fieldOfView) {
    client::CameraFollow::NeedUpdate = false;
    static const float usual = client::WorldCamera->fieldOfView;
    client::WorldCamera->fieldOfView = fieldOfView > 0 ? fieldOfView : usual;
    Object& camera = client::WorldCamera->Owner();
    camera.SetWorldPosition(from);
    camera.SetWorldRotation(engine::LookAlong(at - from));
}

void Caption(glm::vec3 place, const std::string& sprite, const std::string& name, float size) {
    static engine::Ref<Object> canvas;
    if (!canvas) {
        canvas = &engine::NewObject("Captions");
        canvas->Add<engine::Canvas>();
    }
    const glm::vec3 at = client::WorldCamera->WorldToScreen(place);
    auto add = [&](float below, float width, float height) -> Object& {
        Object& made = engine::NewObject("Part", canvas.Get());
        made.Rect = std::make_unique<engine::Rect>();
        made.Rect->AnchorMin = made.Rect->AnchorMax = {0, 0};
        made.Rect->Position = glm::vec2(at) / engine::Screen::Unit() - glm::vec2(0, below);
        made.Rect->SizeDelta = {width, height};
        return made;
    };
    add(0, size + 12, size + 12).Add<engine::Image>().sprite = "Card";
    add(0, size, size).Add<engine::Image>().sprite = sprite;
    auto& text = add(size / 2 + 24, 180, 26).Add<engine::Text>();
    text.text = name;
    text.size = 22;
    text.outline = 2;
}

Object& MakeHero(glm::vec3 place, int number, size_t skin) {
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    const auto& skins = *client::SkinAssetConfig::GetHeroSkinList(heroes[size_t(number) % heroes.size()].id);
    Object& hero = engine::Instantiate(engine::Load<Object>("Packages/Prefabs/Effects/Host|Hero"));
    engine::Instantiate(engine::Load<Object>(skins.at(skin)->battleReference), hero.Find("Model"));
    hero.Position = place;
    hero.SetAngles({0, 20, 0});
    return hero;
}

} // namespace tools
