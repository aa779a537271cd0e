#include <filesystem>

#include "client/effects/effect_controller.h"
#include "client/tables/avatar_asset_config.h"
#include "client/tables/battle_asset_config.h"
#include "client/tables/multilingual_asset_config.h"
#include "client/tables/skin_asset_config.h"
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

// heroes.png: each hero in the first two skins and from behind, with portrait and name. heroes-battle.png: all heroes
// and the objects that their abilities place, from the battle's camera angle.
int TakeHeroPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Heroes", 1760, 900);
    const auto& heroes = client::AvatarAssetConfig::Instance().avatars;
    stage.Look(stage.Open + glm::vec3(0, 14, -12.5f), stage.Open + glm::vec3(0, 0, 0.3f), 29);
    std::vector<Object*> made;
    auto stand = [&](int i, float x, float z, float angle, size_t skin = 0) {
        made.push_back(&MakeHero(stage.Open + glm::vec3(x, 0, z), i, skin));
        made.back()->SetAngles({0, angle, 0});
    };
    auto draw = [&](const char* name) {
        stage.App.DrawsPixels = true;
        for (int i = 0; i < 3; ++i) stage.App.Frame(1 / 30.);
        Save(stage.App, std::filesystem::path(folder) / name);
    };
    const float apart = 15.75f / float(heroes.size());
    for (int i = 0; i < int(heroes.size()); ++i) {
        const float x = (float(i) - float(heroes.size() - 1) / 2) * apart;
        stand(i, x, 2.6f, 180);
        if (client::SkinAssetConfig::GetHeroSkinList(heroes[size_t(i)].id)->size() > 1) stand(i, x, 0.4f, 180, 1);
        stand(i, x, -1.7f, 0);
        Caption(stage.Open + glm::vec3(x, 0, -3.1f), heroes[size_t(i)].sprites[0].Path,
                client::MultilingualAssetConfig::GetContentByKey(heroes[size_t(i)].nameKey));
    }
    draw("heroes.png");

    for (Object* each : made) each->Destroy();
    engine::Scene::Find("Captions")->SetActive(false);
    stage.Look(stage.Open + glm::vec3(0, 14, -11), stage.Open + glm::vec3(0, 0, 0.5f));
    for (int i = 0; i < 2 * int(heroes.size()); ++i)
        stand(i, float(i * 4 % 9 - 4) * 2 + float(i / 9), float(i * 7 % 4) * 1.7f - 2.6f, float(i) * 80);
    Make("Packages/Prefabs/Models/Things|Lobster pot", stage.Open + glm::vec3(-10.5f, 0, 0));
    Make("Packages/Prefabs/Models/Things|Little gun", stage.Open + glm::vec3(11, 0, 0));
    draw("heroes-battle.png");
    return 0;
}

// Objects on the maps, and the marks that heroes leave where they die.
int TakeThingPictures(const std::string& folder) {
    DrawInto(folder);
    Stage stage("Things");
    const std::vector<std::string> rows[] = {
        {"Packages/Prefabs/Models/Things|Barrel", "Packages/Prefabs/Models/Things|Well",
         "Packages/Prefabs/Models/Things|Bell post", "Packages/Prefabs/Models/Things|Pump",
         "Packages/Prefabs/Models/Things|Costumes", "Packages/Prefabs/Models/Things|Winch",
         "Packages/Prefabs/Models/Things|Anvil", "Prefabs/Battle/Interactables|Teleport"},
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
    const int heroes = int(client::AvatarAssetConfig::Instance().avatars.size());
    for (int i = 0; i < heroes; ++i) {
        auto leave = [&](const std::string& mark, float z) {
            Make(mark,
                 stage.Middle + glm::vec3((float(i) - float(heroes - 1) / 2) * 12.5f / float(heroes) + 0.6f, 0, z))
                .FindBelow("player")
                ->SetActive(false); // the board with the portrait of the dead player
        };
        leave(client::BattleAssetConfig::GetBattleModel("DeathPoint_" + std::to_string(i + 1)).Path, -2);
        for (const auto* skin : *client::SkinAssetConfig::GetHeroSkinList(1001 + i))
            if (skin->markReference.IsSet()) leave(skin->markReference.Path, -3.4f);
    }
    for (int i = 0; i < 40; ++i) {
        stage.App.DrawsPixels = i >= 38;
        stage.App.Frame(1 / 30.);
    }
    Save(stage.App, std::filesystem::path(folder) / "things.png");
    return 0;
}

} // namespace tools
