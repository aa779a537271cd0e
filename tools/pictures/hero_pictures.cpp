#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/tables/avatar_asset_config.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"
#include "tools/pictures/stage.h"

namespace tools {

// In everyday dress, in festive dress, from behind, and what they set up.
int TakeHeroPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Heroes");
    const int count = int(client::AvatarAssetConfig::Instance().avatars.size());
    engine::Object* hero = nullptr;
    for (int i = 0; i < count; ++i) {
        const float x = (float(i) - float(count - 1) / 2) * 1.75f;
        MakeHero(stage.Middle + glm::vec3(x, 0, 3.2f), i).SetAngles({0, 180, 0});
        MakeHero(stage.Middle + glm::vec3(x, 0, 0.6f), i, ", festive").SetAngles({0, 180, 0});
        hero = &MakeHero(stage.Middle + glm::vec3(x, 0, -2), i);
    }
    float x = -1.5f;
    for (auto [view, look] : {std::pair("Views/LobsterPot", "Model/Look"), {"Views/LittleGun", "Stands/Look"}}) {
        engine::Object& thing = engine::Instantiate(*engine::Load<engine::Object>(view).Find(look));
        thing.Position = stage.Middle + glm::vec3(x, 0, -4);
        x += 3;
    }
    // What they leave where they fell.
    engine::Object& mark =
        engine::Instantiate(engine::Load<engine::Object>("Packages/Prefabs/Models/Things|Mark of the fallen 1"));
    mark.Position = stage.Middle + glm::vec3(x, 0, -4);
    hero->Get<client::EffectController>()->OnEnterDeath({}, &mark);
    stage.App.DrawsPixels = true;
    for (int i = 0; i < 3; ++i) stage.App.Frame(1 / 30.);
    Save(stage.App, std::filesystem::path(folder) / "heroes.png");
    return 0;
}

} // namespace tools
