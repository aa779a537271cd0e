#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/views/player_view.h"
#include "engine/assets/assets.h"
#include "engine/scene/scene.h"
#include "tools/pictures/pictures.h"
#include "tools/pictures/stage.h"

namespace tools {

using engine::Object;

static Object& Make(const std::string& path, glm::vec3 place) {
    Object& made = engine::Instantiate(engine::Load<Object>(path));
    made.Position += place;
    return made;
}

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
    for (const char* thing : {"Lobster pot", "Little gun"}) {
        Make(std::string("Packages/Prefabs/Models/Things|") + thing, stage.Middle + glm::vec3(x, 0, -4));
        x += 3;
    }
    // What they leave where they fell.
    engine::Object& mark =
        engine::Instantiate(engine::Load<engine::Object>("Packages/Prefabs/Models/Things|Hedda's mark"));
    mark.Position = stage.Middle + glm::vec3(x, 0, -4);
    hero->Get<client::EffectController>()->OnEnterDeath({}, &mark);
    stage.App.DrawsPixels = true;
    for (int i = 0; i < 3; ++i) stage.App.Frame(1 / 30.);
    Save(stage.App, std::filesystem::path(folder) / "heroes.png");
    return 0;
}

// What stands and lies on maps, and what each hero leaves where he falls.
int TakeThingPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Things");
    const std::vector<std::string> rows[] = {
        {"Packages/Prefabs/Models/Things|Barrel", "Packages/Prefabs/Models/Things|Well",
         "Packages/Prefabs/Models/Things|Bell post", "Packages/Prefabs/Models/Things|Pump",
         "Prefabs/Battle/Interactables|Teleport"},
        {"Views/AppleBush", "Views/PearBush", "Views/PlumBush", "Views/Basket0", "Views/Basket1"},
        {"Views/Apple", "Views/Pear", "Views/Plum", "Packages/Prefabs/Models/Things|Little gun",
         "Packages/Prefabs/Models/Things|Lobster pot"}};
    float z = 4.6f;
    for (const auto& row : rows) {
        for (size_t i = 0; i < row.size(); ++i) {
            Object& made = Make(row[i], stage.Middle + glm::vec3(float(i) * 2.4f - 4, 0, z));
            if (Object* fruit = made.Find(i % 2 ? "Half" : "Heap")) fruit->SetActive(true);
        }
        z -= 2.7f;
    }
    for (client::PlayerView* view : std::vector(client::PlayerView::Views)) view->Owner().SetActive(false);
    Object& wreck = engine::Instantiate(*engine::Load<Object>("Prefabs/Battle/Stands|Barrel").Find("Remains/Wreck"));
    wreck.Position = stage.Middle + glm::vec3(-2.6f, 0, 6.6f);
    wreck.SetActive(true);
    for (int i = 1; i <= 9; ++i)
        Make(client::BattleAssetConfig::GetBattleModel("DeathPoint_" + std::to_string(i)).Path,
             stage.Middle + glm::vec3((float(i) - 5) * 1.5f, 0, -3));
    for (int i = 0; i < 40; ++i) {
        stage.App.DrawsPixels = i >= 38;
        stage.App.Frame(1 / 30.);
    }
    Save(stage.App, std::filesystem::path(folder) / "things.png");
    return 0;
}

} // namespace tools
